#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

#include "apps/notify/application_table.h"

namespace notify {

class ItemKey;

// What a number of an item key is kept as in a simple reply. Without a name it is passed over.
struct ReplyField {
  const char* name = nullptr;
  bool is_text = false;
};

// What a simple reply tells of its item, from a key of at least that many parts on.
struct ReplyItem {
  int32_t parts = 0;
  const char* application = nullptr;
  std::array<ReplyField, 3> fields{};
};

// Everything in which the notifications of one application differ from those of the others.
struct Kind {
  // What its item keys begin with.
  char letter;
  Application application;
  // What pages call it, and what the registry files it under.
  const char* name;
  const char* registry_name;
  // The registry keeps them by their time of change, or else as they came.
  bool stands_by_time = false;

  // The properties that the numbers of an item key become, in their order. A null is passed over.
  std::array<const char*, 3> key_numbers;
  // The properties that name an item. Several notifications can be about the same one.
  std::array<const char*, 2> item_ids;
  // A property that names a part of an item, for those who ask for that part alone.
  const char* part_id = nullptr;
  // Sets what only notifications of this kind tell.
  void (*set_details)(const HInternalAlertData& alert, const ItemKey& key,
                      HObject& entry) = nullptr;

  // The module without which they do not count, and the store that tells whether they still hold.
  // Without a store that is "Personal", or each library's own.
  const char* module;
  const char* store = nullptr;

  // Who causes one is notified too, when he is among those concerned.
  bool notifies_sender = false;
  ReplyItem reply{};
};

std::span<const Kind> GetKinds();
// Null when there is none. The name ignores case.
const Kind* FindKind(char letter);
const Kind* FindKind(std::string_view name);
const Kind* FindKind(Application application);

}  // namespace notify

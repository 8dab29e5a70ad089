#pragma once

#include <cstdint>
#include <optional>

#include "foundation/text/string.h"

// Names a file that is kept from one request to the next, such as the draft of a search.
//
// The files lie in three folders, the slots, which take turns by the hour. Whoever makes a key of
// the present slot has the next one emptied after his commit, so a file lasts one to two hours.
class HDBTempFileKey {
 public:
  // A new key: "2-120-812-u5" tells the slot, the seconds past the hour, the process and the user.
  // A guest's ends with "g" and the last number of his address.
  HDBTempFileKey();
  // A key that came back with a request. A text of any other form, and the key of another user,
  // name no file.
  explicit HDBTempFileKey(const HString& text);

  // 1 to 3; 0, and no text, for a key that names no file.
  int32_t GetSlot() const { return slot_; }
  const HString& GetText() const { return text_; }

  std::optional<HString> GetPath() const;
  std::optional<HString> GetSlotDirectory() const;
  // Makes sure of the folder that the file lies in.
  bool MakeDirectories() const;

 private:
  void ExpireNextSlot() const;

  int32_t slot_ = 0;
  HString text_;
};

// The slot of this hour.
int32_t GetDBTempFileSlot();
// The folder of the three slots.
HString GetDBTempFileRoot();

#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "objectdb/model/target.h"

class HToDoHistoryRelation;
class HToDoRelation;
class HTreeSet;

// One thing to do. Beside the keys below it tells its "Memo", the "TimeStamp" of its last change,
// and perhaps where it came from (ToDoOrigin).
class HToDoItem : public HTarget {
 public:
  static constexpr char kClassName[] = "ToDoItem";
  static constexpr char kName[] = "Name";
  static constexpr char kCategory[] = "Category";
  static constexpr char kPriority[] = "Priority";
  // Missing when it is not due on any day.
  static constexpr char kLimitDate[] = "LimitDate";
  // While it is finished: 1, and the day on which that was.
  static constexpr char kFinish[] = "Finish";
  static constexpr char kEndDate[] = "EndDate";

  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }

  // Also "Late" (1 after its day, 0 until then, empty without one), and the tags that pages put
  // around a late one ("BSet", "BEnd") and around a finished one ("SSet", "SEnd").
  HValue GetProperty(const char* name) override;

  bool IsFinished() { return GetProperty(kFinish).GetLong() != 0; }

 private:
  HValue GetLate();
};

// The operations serve the acting user: kErrorNobodyLoggedIn without one. An id that names none of
// his to-dos is kErrorObjectMissing, except in the lists of ids, which pass over it.

enum class ToDoState { kOpen, kFinished };

// The event, message or record that a to-do was made from.
struct ToDoOrigin {
  HString application{};    // "FromApp"
  uint32_t event_id = 0;    // "EID"
  uint32_t message_id = 0;  // "MID"
  uint32_t store_id = 0;    // "DBID"
};

struct ToDoFields {
  HString name{};
  HString category{};
  // An invalid date for none.
  HDate limit{};
  // The higher, the earlier in a list.
  int32_t priority = 0;
  HString memo{};
};

// What is missing of these is made.
HTarget& ToDoGetRoot();
HTreeSet& ToDoGetElements();
HToDoRelation& ToDoGetCurrentRelation();
HToDoHistoryRelation& ToDoGetHistoryRelation();

HToDoItem& ToDoGetItem(uint32_t id);

// Answers the new to-do's id. kErrorBlankText for a name that is empty or no UTF-8, here and below.
uint32_t ToDoEntry(const ToDoFields& fields, ToDoState state = ToDoState::kOpen,
                   const std::optional<ToDoOrigin>& origin = {});
// Its origin stays.
void ToDoModify(uint32_t id, const ToDoFields& fields, ToDoState state);
void ToDoSetFields(HToDoItem& item, const ToDoFields& fields,
                   const std::optional<ToDoOrigin>& origin = {});

// Finishes a to-do on that day (today for an invalid one), or opens it again. One that is in this
// state already stays exactly as it is. kErrorInternal when a list refuses it.
void ToDoItemSetFinishOn(HToDoItem& item, ToDoState state, const HDate& day);
// The same for today.
void ToDoItemSetFinish(HToDoItem& item, ToDoState state);
void ToDoSetFinish(uint32_t id, ToDoState state);
void ToDoSetFinishList(std::span<const uint32_t> ids, ToDoState state);

// False when there was none of that id.
bool ToDoDelete(uint32_t id);
void ToDoDeleteList(std::span<const uint32_t> ids);
void ToDoDeleteFinished();

// Replaces the chosen ids and answers how many there are; no ids change nothing.
int32_t ToDoSetDraftIDs(std::span<const uint32_t> ids);

// Moves the finished to-dos of an older store from its "History" to "Histories". kErrorInternal
// when one is refused there.
void ToDoConvertHistory();

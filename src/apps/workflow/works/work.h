#pragma once

#include <cstdint>

#include "objectdb/model/target.h"
#include "objectdb/trees/number_maps.h"

// A form that somebody has filled in and sent. It tells its form ("FID", "Name"), its applicant
// ("UID", "User"), "Subject", "SerialNo", "Status" and when it was last sent ("TimeStamp"), and has
// the lists "Items", "Files" and, as its route, "Titles".
//
// Pages also read "Readable" (1 or empty), "StatusLabel", and "CurrentType": the user's Handling.
class HWorkFlowWork : public HTarget {
 public:
  static constexpr char kClassName[] = "WorkFlowWork";

  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }
  HValue GetProperty(const char* name) override;
};

// The pages of all works. With "Authorize" they hold only those that the user manages.
class HWorkFlowWorkCollection : public HBTreeCollection<HDWordItem> {
 public:
  using HBTreeCollection::HBTreeCollection;
  void SetProperty(const char* name, const HValue& value) override;

 protected:
  bool IsFiltered() override { return authorize_ || HBTreeCollection::IsFiltered(); }
  bool Accepts(HObject* work) override;
  bool MayBeHead(HObject* work) override;

 private:
  bool authorize_ = false;
};

// Frees the works that its pages refuse: a manager may have few of many.
class HWorkFlowCollection : public HTreeSet {
 public:
  static constexpr char kClassName[] = "WorkFlowCollection";

  using HTreeSet::HTreeSet;
  const char* GetClassName() const override { return kClassName; }

 protected:
  HObject* NewCollection() override {
    SetCanDeactivate(true);
    return &collection_;
  }

 private:
  HWorkFlowWorkCollection collection_{*this};
};

namespace workflow {

inline constexpr char kStatus[] = "Status";
inline constexpr char kRunning[] = "WorkSend";
// Decided, while steps of confirmation remain.
inline constexpr char kDecided[] = "WorkDecision";
inline constexpr char kCompleted[] = "WorkApprove";
inline constexpr char kRejected[] = "WorkReject";
inline constexpr char kWithdrawn[] = "WorkCancel";

// Flags of a work. The first marks the deciding step of a route too, the second the step at which a
// work was withdrawn.
inline constexpr char kDecision[] = "Decision";
inline constexpr char kCanceled[] = "Canceled";
inline constexpr char kSentBack[] = "SentBack";
inline constexpr char kResent[] = "ReSent";

// What a user is to do with a work that he holds. The numbers are stored.
enum class Handling : int32_t {
  kNone = -1,
  kApprove = 0,
  kDecide = 1,
  kConfirm = 2,
  kCorrect = 3,
  kEnd
};

// The "UID" of a work, a member or a change; 0 without one.
inline uint32_t GetUserId(HObject& object) { return object.GetProperty("UID").GetDWord(); }

// Notes in the work that this member of its deciding step is the one whom lists name.
void NameDecider(HObject& work, HObject& member);

}  // namespace workflow

workflow::Handling WorkFlowGetCurrentType(HObject& work, uint32_t user_id);
// kErrorCannotMakeObject when the work keeps something else under the name of that record.
void WorkFlowSetCurrentType(HObject& work, uint32_t user_id, workflow::Handling handling);
void WorkFlowClearCurrentType(HObject& work, uint32_t user_id);
// For all who hold the work.
void WorkFlowSetAllCurrentTypes(HObject& work, workflow::Handling handling);

// The status in people's words; empty for a work without one.
HString WorkFlowGetStatusLabel(HObject& work);

// kErrorTooManyWorks when the installation holds as many works as it may.
void WorkFlowCheckWorkLimit();

// Where the pages before and after begin, in the managers' list of all works; -1 for none.
// kErrorNotPermitted for other users.
struct WorkFlowPages {
  int32_t previous = -1;
  int32_t next = -1;
};
WorkFlowPages WorkFlowGetWorkPages(int32_t start, int32_t page_size);

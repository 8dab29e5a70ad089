#include "apps/schedule/events/belongings.h"

#include <algorithm>

#include "apps/comments/attach_files.h"
#include "apps/comments/follows.h"
#include "apps/comments/message_database.h"
#include "apps/schedule/stored_data.h"
#include "foundation/error_codes.h"
#include "server/named_objects.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/personal_logic.h"

using namespace schedule;

namespace {

using Event = HCalendarEvent;

constexpr char kThreads[] = "EventFollows";

AttachFileArea GetEventArea() { return AttachFileArea("Calendar"); }

AttachFileArea GetCommentArea(uint32_t store_number) {
  return AttachFileArea(HString::Formatted("Calendar/Comment/%lu", store_number));
}

HTreeSet* FindThreads(uint32_t store_number) {
  HObject* calendar = store_number != 0 ? FindCalendarRootOf(store_number) : nullptr;
  return calendar ? FindEventFollows(*calendar) : nullptr;
}

HObject* FindThread(Event& event, uint32_t store_number) {
  HTreeSet* threads = FindThreads(store_number);
  return threads ? threads->GetByOID(event.GetNumber(Event::kThreadId)) : nullptr;
}

}  // namespace

namespace CalendarLogic {

void AttachDraftFiles(HCalendarEvent& event, std::span<const uint32_t> draft_ids) {
  if (draft_ids.empty()) return;
  int64_t total_size = 0;
  for (const uint32_t id : draft_ids) {
    total_size += HPersonalLogic::GetDraftFile(id).GetProperty("Size").GetLong();
  }
  HPersonalLogic::CheckAttachedFileSize(total_size);
  if (!event.FindList(Event::kUsers)) throw HServerException(kErrorObjectMissing);
  for (const uint32_t id : draft_ids) {
    AttachDraftFile(event, id, GetEventArea()).SetProperty("TimeStamp", GetNow());
  }
}

void RemoveAttachments(HCalendarEvent& event, std::span<const uint32_t> file_ids) {
  HCollection* files = AsCollection(event.GetObject(kAttachFiles));
  for (const uint32_t id : file_ids) {
    if (!files || !files->RemoveByOID(id)) continue;
    GetCurrentSystem().GetFileTransaction().AddRemove(GetEventArea().GetPath(id));
  }
}

void RemoveEventAttachments(HCalendarEvent& event) { RemoveAttachFiles(event, GetEventArea()); }

}  // namespace CalendarLogic

HObject* ResolveEventFollow(HCalendarEvent& event) {
  return FindThread(event, event.GetNumber(Event::kThreadStore));
}

HObject& GetOrCreateEventFollow(HCalendarEvent& event, uint32_t store_number) {
  if (store_number == 0) store_number = event.GetNumber(Event::kThreadStore);
  HObject* thread = FindThread(event, store_number);
  return thread ? *thread : CreateEventFollow(event, store_number);
}

HObject& CreateEventFollow(HCalendarEvent& event, uint32_t store_number) {
  HTreeSet& threads = GetEventFollows(store_number != 0 ? GetCalendarRootOf(store_number)
                                                        : GetWritableCalendarRoot(store_number));
  HObject* thread = NewObjectLike(HTarget::kClassName, &threads);
  if (!threads.Add(thread)) throw HServerException(kErrorInternal);
  std::vector<Event*> sharers = CalendarLogic::GetTemporaryEvents(event);
  sharers.push_back(&event);
  for (Event* sharer : sharers) {
    sharer->SetPropertyDWord(Event::kThreadStore, store_number);
    sharer->SetPropertyDWord(Event::kThreadId, thread->GetOID());
  }
  return *thread;
}

bool DeleteEventFollow(HCalendarEvent& event) {
  HObject* thread = ResolveEventFollow(event);
  if (!thread) return true;
  const uint32_t store_number = event.GetNumber(Event::kThreadStore);
  for (HMapWalk follows(FindMessageFollows(*thread)); HObject* follow = follows.Next();) {
    RemoveFollowFiles(store_number, *follow);
  }
  return FindThreads(store_number)->RemoveByOID(thread->GetOID());
}

void RenumberEventFollows(HObject& thread) { RenumberFollows(thread, FollowThread::kEvent); }

HTreeSet* FindEventFollows(HObject& calendar) {
  return dynamic_cast<HTreeSet*>(calendar.GetObject(kThreads));
}

HTreeSet& GetEventFollows(HObject& calendar) {
  return GetOrCreateChild<HTreeSet>(calendar, kThreads);
}

void AttachCommentFiles(uint32_t store_number, HObject& follow,
                        std::span<const uint32_t> draft_ids) {
  AttachDraftFilesTo(follow, draft_ids, GetCommentArea(store_number));
}

void RemoveFollowFiles(uint32_t store_number, HObject& follow) {
  RemoveAttachFiles(follow, GetCommentArea(store_number));
}

void schedule::ReleaseBelongings(HCalendarEvent& event) {
  CalendarLogic::RemoveEventAttachments(event);
  const bool shares_thread = std::ranges::any_of(CalendarLogic::GetTemporaryEvents(event),
                                                 [&](Event* other) { return other != &event; });
  if (!shares_thread) DeleteEventFollow(event);
}

/*
 * Connects the page commands for whole libraries with the functions for searches, notices,
 * reminders and logs. Most methods turn positional arguments into a named request or writer and
 * pass it on. Task drafts and log entries take their library from the request, while notices, sort
 * defaults and search steps get it as an argument. A search over many libraries runs in steps, and
 * its key lets another call look up the progress.
 */
#include "commands/db/db_command.h"

#include "commands/db/library_request.h"
#include "dbapp/core/library.h"
#include "dbapp/schema/notices/notify_list.h"
#include "dbapp/schema/temp_file_key.h"
#include "dbapp/schema/views/defaults.h"
#include "dbapp/search/drafts/library_search_draft.h"
#include "dbapp/search/drafts/library_searcher.h"
#include "dbapp/search/drafts/search_draft.h"
#include "dbapp/search/logs/log_writers.h"
#include "dbapp/search/notices/notice_history.h"
#include "dbapp/search/notices/record_notices.h"
#include "dbapp/search/notices/reminders.h"
#include "dbapp/search/tasks/task_search.h"
#include "foundation/page_state.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

HValue CreateSession(const HArgs&) { return HDBTempFileKey().GetText(); }

HValue GetSearchProgress(const HArgs& arguments) {
  return &GetLibrarySearchDraft(arguments[0].GetString());
}

HValue GetSimpleSearchDraft(const HArgs& arguments) {
  // All seven arguments are needed; with fewer, the draft is not touched.
  if (arguments.GetCount() < 7) return HValue();
  // Page state is found by type, so this local type gives the method a draft that no other code
  // can reach by accident. A second call on the same page fills the same object again.
  struct TaskDraft : HDBSearchDraft {};
  HDBSearchDraft& draft = GetPageState<TaskDraft>();
  BuildTaskSearchDraft(GetSentLibrary(), draft,
                       {.worker = arguments[0].GetString(),
                        .worker_name = arguments[1].GetString(),
                        .status = arguments[2].GetString(),
                        .status_name = arguments[3].GetString(),
                        .first_deadline = arguments[4].GetDate(),
                        .last_deadline = arguments[5].GetDate(),
                        .started_only = arguments[6].GetLong() != 0});
  return &draft;
}

HValue GetNotices(const HArgs& arguments) {
  const uint32_t library = arguments[0].GetDWord();
  // Dropping has to come first, so that the list fetched next no longer holds notices of a deleted
  // library.
  DropNoticesIfDeleted(library);
  return &GetNotifyList(library);
}

HValue GetNoticeSubject(const HArgs& arguments) {
  return ShowRecordNoticeSubject(Require(GetDBObjectItemAt(arguments, 0)), arguments[1].GetDWord(),
                                 arguments[2].GetDWord());
}

HValue Remind(const HArgs&) {
  // This must stay the first step: it throws in a web request before any reminder goes out.
  RequireCommandLine();
  RunAllReminders();
  return HValue();
}

HValue Search(const HArgs& arguments) {
  // Here it counts whether the argument is blank, whereas with_subfolders is read as a number and
  // is off at 0. The search covers either the records or the names and memos, never both.
  const bool in_records = !arguments[5].IsEmpty();
  const LibrarySearchRequest request{.text = arguments[0].GetString(),
                                     .key = arguments[2].GetString(),
                                     .folder = arguments[3].GetDWord(),
                                     .with_subfolders = arguments[4].GetLong() != 0,
                                     .in_records = in_records,
                                     .in_name = !in_records,
                                     .in_memo = !in_records};
  const uint32_t from_library = arguments[1].GetDWord();
  HDBLibrarySearcher& searcher = HDBLibrarySearcher::GetInstance();
  // A page passes the last answer back as from_library: after an answer of 12 the next call
  // continues at library 12. Passing 0 starts from the beginning, so a page has to stop when it
  // gets 0.
  return from_library != 0 ? searcher.Continue(request, from_library) : searcher.Start(request);
}

// 0 for a text, such as "all".
uint32_t GetPartId(const HValue& part) {
  // The type decides and not the content: the text "12" gives 0 as well, so an id has to arrive as
  // a number.
  return part.GetType() == HValue::kString ? 0 : part.GetDWord();
}

HValue LogRecordList(const HArgs& arguments) {
  // The constructor takes only the library and the view. The other fields must be set before
  // Write, which makes the entry.
  HDBRecordListLogWriter writer(GetSentLibrary(), GetPartId(arguments[0]));
  writer.query = GetPartId(arguments[1]);
  writer.quick_search = arguments[2].GetString();
  writer.sort_key = arguments[3].GetString();
  writer.ascending = arguments[4].GetLong() != 0;
  writer.Write();
  return HValue();
}

HValue LogRecordView(const HArgs& arguments) {
  HDBRecordViewLogWriter(GetSentLibrary(), arguments[0].GetDWord(), GetPartId(arguments[1]))
      .Write();
  return HValue();
}

// The names on the left are what pages write and CallMethod looks up. Changing one breaks the
// pages that use it, while the functions can be renamed freely.
constexpr Named<HCommandBase::Method> kMethods[] = {
    {"CreateSession", CreateSession},
    {"GetLibrarySearchDraft", GetSearchProgress},
    {"GetSimpleSearchDraft", GetSimpleSearchDraft},
    {"GetNotifyList", GetNotices},
    {"CountNotices", [](const HArgs&) { return HValue(CountRecordNotices()); }},
    {"GetNoticeSubject", GetNoticeSubject},
    {"Remind", Remind},
};

// A lambda converts to Method only if it returns exactly HValue, which is why the result of
// GetDefaultReverse is wrapped.
constexpr Named<HCommandBase::Method> kDatabaseMethods[] = {
    {"Search", Search},
    {"DefaultSortID", [](auto& arguments) { return GetDefaultSortKey(arguments[0].GetDWord()); }},
    {"DefaultReverse",
     [](auto& arguments) { return HValue(GetDefaultReverse(arguments[0].GetDWord())); }},
};

constexpr Named<HCommandBase::Method> kLogMethods[] = {
    {"LogRecordList", LogRecordList},
    {"LogRecordView", LogRecordView},
};

}  // namespace

HDBCommand::HDBCommand() : HCommandBase(kMethods) {}
HDBDatabaseCommand::HDBDatabaseCommand() : HCommandBase(kDatabaseMethods) {}
HDBLibraryLogCommand::HDBLibraryLogCommand() : HCommandBase(kLogMethods) {}

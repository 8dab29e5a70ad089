/*
 * Turns changes of tasks and documents into history entries, and unread items into rows for the
 * start page. AddProjectHistory takes an opened item, looks up when the login user last read it,
 * and hands both to the task or the document helper; these choose the event to tell and share
 * AddEntry. Mentions take another way: they are built from a comment or from a stored
 * notification. HNotifiedProjects joins the mentions with the unread lists of the flagged
 * projects.
 */
#include "apps/projects/notices.h"

#include "apps/comments/comment_thread.h"
#include "apps/notify/alerts/alert_data.h"
#include "apps/notify/history/histories.h"
#include "apps/notify/lists/top_page.h"
#include "apps/projects/documents/discussion.h"
#include "apps/projects/documents/documents.h"
#include "apps/projects/rights.h"
#include "apps/projects/store.h"
#include "apps/projects/unread.h"
#include "foundation/page_state.h"
#include "foundation/values/flag.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace projects;
using namespace HProjectLogic;

namespace {

// What a page says that it has opened.
constexpr uint32_t kOpenedDocument = 0;
constexpr uint32_t kOpenedTask = 1;

// The last thing that has happened to a task or a document.
struct Event {
  notify::Person person;
  HValue time;
  // Only DescribeCreation sets another value.
  HistoryOperation operation = HistoryOperation::kChanged;
};

Event DescribeCreation(HObject& node) {
  return {notify::GetPerson(node, kUserId, "Creator"), node.GetProperty(kCreationTime),
          HistoryOperation::kAdded};
}

Event DescribeChange(HObject& node) {
  return {notify::GetPerson(node, "MID", "Modifier"), node.GetProperty(kChangeTime)};
}

Event DescribeComment(HObject& comment) {
  return {notify::GetPerson(comment, kUserId, "User"), comment.GetProperty("TimeStamp")};
}

// Null when the login user has caused the change himself, or has read it.
HNoticeHistory* AddEntry(HNoticeHistoryList& list, HProject& project, HObject& node,
                         const HValue& read_time, const Event& change) {
  const Event creation = DescribeCreation(node);
  // A node that he has never read, made by somebody else, is told as created, whatever has
  // happened since. If user 5 creates it and user 7 changes it, then user 9, who has not read it,
  // gets an entry with kAdded and user 5. So does user 7, although the last change is his own,
  // since is_new outranks is_known below.
  const bool is_new = read_time.IsEmpty() && creation.person.id != FindLoginUserId();
  const bool is_known =
      change.person.id == FindLoginUserId() || notify::IsReadSince(read_time, change.time);
  if (!is_new && is_known) return nullptr;
  const Event& event = is_new ? creation : change;
  // The creator and the creation time go in with either event; the modifier is whoever caused the
  // event that is told, so for a new node it is the creator again.
  return &list.AddHistory({.type = HistoryDataType::kProject,
                           .oid = project.GetProjectId(),
                           .subject = GetText(project, kName),
                           .data = GetText(node, kName),
                           .event_time = event.time,
                           .creation_time = creation.time,
                           .creator = creation.person,
                           .modifier = event.person,
                           .id1 = node.GetOID(),
                           .operation = event.operation});
}

HNoticeHistory* AddTaskHistory(HNoticeHistoryList& list, HProject& project, uint32_t task_id,
                               const HValue& read_time) {
  HObject* task = FindNode(project, kTask, task_id);
  // Needs both the task and the login user's notification for it; otherwise the opened task leaves
  // no entry, even if it has changed.
  if (!task || !IsTaskNotified(project.GetProjectId(), task_id, FindLoginUserId())) return nullptr;
  HNoticeHistory* entry = AddEntry(list, project, *task, read_time, DescribeChange(*task));
  if (!entry) return nullptr;
  entry->SetProperty("TID", task_id);
  notify::CopyParameters(*task, {kStart, kFinish}, *entry);
  return entry;
}

HNoticeHistory* AddDocumentHistory(HNoticeHistoryList& list, HProject& project,
                                   uint32_t document_id, const HValue& read_time) {
  const uint32_t project_id = project.GetProjectId();
  HObject* document = FindNode(project, kDocument, document_id);
  // A mention since the last reading is enough, even for a user who is not notified of the
  // document.
  if (!document || !(IsDocumentNotified(project_id, document_id, FindLoginUserId()) ||
                     IsMentionedSince(project_id, document_id, FindLoginUserId(),
                                      notify::ToSeconds(read_time)))) {
    return nullptr;
  }
  const bool is_edited = IsDocumentContentsNotify(project_id, document_id);
  // Tells the later of two things, the edit or the newest comment. The comment is used without a
  // test, so IsDocumentContentsNotify has to be true for a document that has none.
  const Event change = is_edited ? DescribeChange(*document)
                                 : DescribeComment(*comments::FindNewestComment(*document));
  HNoticeHistory* entry = AddEntry(list, project, *document, read_time, change);
  if (!entry) return nullptr;
  entry->SetProperty("DID", document_id);
  entry->SetProperty("Read", TrueOrEmpty(!read_time.IsEmpty()));
  // Set only for an edit of a document that he has read before; a first reading or a new comment
  // leaves it empty.
  entry->SetProperty("IsModify", TrueOrEmpty(!read_time.IsEmpty() && is_edited));
  return entry;
}

class HNotifiedProjects : public HTopPageList {
  // Adds one item for each unread task or document, so a project with three of them comes up three
  // times with three times, besides its mentions.
  std::vector<notify::News> CollectNews() override {
    auto news = notify::ListMentionNews(notify::Application::kProject, kProjectId);
    for (const uint32_t project_id : ListFlaggedProjects(FindLoginUserId())) {
      // A project may still be flagged for a user who cannot read it; its unread items are left
      // out.
      if (!IsAccessRead(project_id)) continue;
      for (const UnreadListKeys& keys : {kUnreadTasks, kUnreadDocuments}) {
        const UnreadList list = GetUnreadList(GetProject(project_id), FindLoginUserId(), keys);
        for (const uint32_t id : list.ListUnread(FindReadTimes(project_id))) {
          news.push_back({.id = project_id, .time = notify::ToSeconds(list.GetTime(id))});
        }
      }
    }
    return news;
  }

  HObject* MakeRow(const notify::News& news) override { return MakeIdRow(kProjectId, news); }
};

}  // namespace

// The checks come before anything is written to the alert. The document's name is appended last,
// after what InitCommentMentionAlert has put in.
void InitProjectMentionAlert(HInternalAlertData& alert, uint32_t project_id, uint32_t document_id,
                             uint32_t item_id, HObject* comment) {
  HObject* document = FindDocument(project_id, document_id);
  if (!document || !comment) return;
  comments::InitCommentMentionAlert(alert, MakeAlertKey(project_id, document_id), item_id, *comment,
                                    GetText(GetProject(project_id), kName));
  alert.lines.push_back(GetText(*document, kName));
}

// Holds as long as the comment can be found by all three ids: project, document and comment.
bool IsProjectNotificationValid(HObject& notification) {
  return ExistsDocumentComment(GetId(notification, kProjectId), GetId(notification, "DID"),
                               GetId(notification, "FID"));
}

// Takes the title and the comment's text from the notification itself, without loading the project
// or the document. The entry goes to the mention history, not to a list of the caller's.
HNoticeHistory* AddProjectNotificationHistory(HObject& notification) {
  HistoryRecord record = notify::DescribeNotification(notification, HistoryDataType::kProject,
                                                      GetId(notification, kProjectId));
  record.data = GetText(notification, "DocTitle");
  record.id1 = GetId(notification, "DID");
  record.id2 = GetId(notification, "FID");
  HNoticeHistory& entry = GetMentionHistoryList().AddHistory(record);
  notify::CopyParameters(notification, {kProjectId, "DID"}, entry);
  entry.SetProperty("CommentData", notification.GetProperty("Data"));
  return &entry;
}

HNoticeHistory* AddProjectHistory(HNoticeHistoryList& list, const notify::OpenedItem& item) {
  // Tested before GetProject, so that an item of another kind answers null instead of raising an
  // error for its project.
  if (item.third_id != kOpenedDocument && item.third_id != kOpenedTask) return nullptr;
  HProject& project = GetProject(item.id);
  HRecord* read_times = FindReadTimes(item.id);
  // No record of read times gives an empty value, which the helpers take as never read.
  const HValue read_time = read_times ? read_times->GetValueAt(item.second_id) : HValue();
  const auto add = item.third_id == kOpenedTask ? AddTaskHistory : AddDocumentHistory;
  return add(list, project, item.second_id, read_time);
}

HRowList& GetNotifiedProjectIds() { return GetPageState<HNotifiedProjects>(); }

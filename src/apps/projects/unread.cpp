#include "apps/projects/unread.h"

#include <algorithm>

#include "apps/notify/notifications/registry.h"
#include "apps/notify/stamps.h"
#include "apps/projects/notices.h"
#include "apps/projects/rights.h"
#include "apps/projects/store.h"
#include "objectdb/trees/map_walk.h"
#include "server/named_objects.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace projects;

namespace {

constexpr char kReadTimes[] = "Read";

void Notify(HProject& project, uint32_t user_id, const UnreadListKeys& keys, uint32_t id) {
  using namespace HProjectLogic;
  if (user_id == FindLoginUserId() || !IsProjectMember(project.GetProjectId(), user_id)) return;
  UnreadList(&GetMemberRecord(project, user_id), keys).Notify(id);
  FlagProjectForUser(project.GetProjectId(), user_id);
}

std::vector<uint32_t> ListWatchers(HObject& task) {
  std::vector<uint32_t> users;
  if (HObject* parent = FindParent(task)) users.push_back(GetId(*parent, kLeaderId));
  for (HObject* member : ListRelated(task, kMembers)) users.push_back(GetId(*member, kUserId));
  return users;
}

// A new task is news to its members, but not to who made it.
bool WasNewTo(HObject& task, uint32_t user_id) {
  const auto is_user = [user_id](HObject* member) { return GetId(*member, kUserId) == user_id; };
  return GetId(task, kUserId) != user_id &&
         std::ranges::any_of(ListRelated(task, kMembers), is_user);
}

void Unflag(HObject* user_record, uint32_t project_id) {
  HVector* flags = user_record ? AsVector(user_record->GetObject(kNotify)) : nullptr;
  if (flags && flags->Contains(project_id)) flags->Remove(project_id);
}

void UnflagIfNoNotices(HProject& project, uint32_t user_id) {
  if (HasNotices(project, user_id)) return;
  HProjectLogic::UnflagProjectForUser(project.GetProjectId(), user_id);
}

bool IsNotified(uint32_t project_id, uint32_t user_id, const UnreadListKeys& keys, uint32_t id) {
  HProject* project = FindProject(project_id);
  return project && HasId(ListFlaggedProjects(user_id), project_id) &&
         GetUnreadList(*project, user_id, keys).Contains(id);
}

struct Mention {
  uint32_t document_id;
  int32_t time;
};

// The newest first.
std::vector<Mention> ListMentions(uint32_t project_id) {
  std::vector<Mention> mentions;
  for (HObject* entry : notify::ListNotifications(notify::Application::kProject)) {
    if (GetId(*entry, kProjectId) != project_id || !IsProjectNotificationValid(*entry)) continue;
    mentions.push_back({GetId(*entry, "DID"), notify::GetSeconds(*entry, kChangeTime)});
  }
  return mentions;
}

void AddOnce(HProject& project, const NodeKind& kind, uint32_t id, HCollection& collection) {
  if (collection.ContainsOID(id)) return;
  if (HObject* node = FindNode(project, kind, id)) collection.Add(node);
}

}  // namespace

namespace projects {

UnreadList GetUnreadList(HProject& project, uint32_t user_id, const UnreadListKeys& keys) {
  return {FindMemberRecord(project, user_id), keys};
}

bool HasNotices(HProject& project, uint32_t user_id) {
  return !GetUnreadList(project, user_id, kUnreadTasks).IsEmpty() ||
         !GetUnreadList(project, user_id, kUnreadDocuments).IsEmpty();
}

std::vector<uint32_t> ListFlaggedProjects(uint32_t user_id) {
  HObject* record = HProjectLogic::FindUserRecord(user_id);
  return ListIds(record ? record->GetObject(kNotify) : nullptr);
}

HRecord* FindReadTimes(uint32_t project_id) {
  HObject* record = FindPersonalRecord(project_id);
  return record ? AsRecord(record->GetObject(kReadTimes)) : nullptr;
}

void Unnotify(HProject& project, uint32_t user_id, const UnreadListKeys& keys, uint32_t id) {
  if (GetUnreadList(project, user_id, keys).Remove(id)) UnflagIfNoNotices(project, user_id);
}

void UnnotifyAll(HProject& project, const UnreadListKeys& keys, uint32_t id) {
  for (HMapWalk walk(FindMemberRecords(project)); HObject* member = walk.Next();) {
    Unnotify(project, GetId(*member, kUserId), keys, id);
  }
}

}  // namespace projects

namespace HProjectLogic {

void NotifyTask(HProject& project, HObject& task, uint32_t user_id) {
  Notify(project, user_id, kUnreadTasks, task.GetOID());
}

void UnnotifyTask(HProject& project, HObject& task, uint32_t user_id) {
  Unnotify(project, user_id, kUnreadTasks, task.GetOID());
}

void NotifyTaskStarted(HProject& project, HObject& task) {
  for (const uint32_t user_id : ListWatchers(task)) NotifyTask(project, task, user_id);
}

void NotifyTaskFinished(HProject& project, HObject& task) { NotifyTaskStarted(project, task); }

void UnnotifyTaskReopened(HProject& project, HObject& task) {
  for (const uint32_t user_id : ListWatchers(task)) {
    if (WasNewTo(task, user_id)) {
      GetUnreadList(project, user_id, kUnreadTasks)
          .SetBack(task.GetOID(), task.GetProperty(kCreationTime));
    } else {
      UnnotifyTask(project, task, user_id);
    }
  }
}

void NotifyDocument(uint32_t user_id, HProject& project, HObject& document) {
  Notify(project, user_id, kUnreadDocuments, document.GetOID());
}

void NotifyDocumentReaders(HProject& project, HObject& document) {
  for (const uint32_t user_id : ListReaders(document)) NotifyDocument(user_id, project, document);
}

void FlagProjectForUser(uint32_t project_id, uint32_t user_id) {
  auto& flags = GetOrCreateChild<HProjectValues>(GetUserRecord(user_id), kNotify);
  if (!flags.Contains(project_id)) flags.Add(project_id);
}

void UnflagProjectForUser(uint32_t project_id, uint32_t user_id) {
  Unflag(FindUserRecord(user_id), project_id);
}

void UnflagProjectForAll(uint32_t project_id) {
  for (HMapWalk walk(FindUserRecords()); HObject* record = walk.Next();) Unflag(record, project_id);
}

void UpdateProjectFlag(uint32_t project_id, uint32_t user_id) {
  HProject& project = GetProject(project_id);
  GetMemberRecord(project, user_id);
  UnflagIfNoNotices(project, user_id);
}

void UpdateProjectFlags(uint32_t project_id) {
  for (HListWalk walk(AsCollection(GetUsersObject())); HObject* user = walk.Next();) {
    UpdateProjectFlag(project_id, user->GetOID());
  }
}

bool IsTaskNotified(uint32_t project_id, uint32_t task_id, uint32_t user_id) {
  return IsNotified(project_id, user_id, kUnreadTasks, task_id);
}

bool IsDocumentNotified(uint32_t project_id, uint32_t document_id, uint32_t user_id) {
  return IsNotified(project_id, user_id, kUnreadDocuments, document_id);
}

void SetReadTime(uint32_t project_id, uint32_t id) {
  GetOrCreateChild<HRecord>(GetPersonalProjectRecord(project_id), kReadTimes)
      .SetValueAt(id, notify::GetNow());
}

void PurgeReadNotifications(HProject& project) {
  const uint32_t project_id = project.GetProjectId();
  for (const UnreadListKeys& keys : {kUnreadTasks, kUnreadDocuments}) {
    GetUnreadList(project, FindLoginUserId(), keys).RemoveRead(FindReadTimes(project_id));
  }
  UpdateProjectFlag(project_id, FindLoginUserId());
}

void CollectUnreadTasks(HProject& project, HCollection& tasks) {
  tasks.RemoveAll();
  const UnreadList list = GetUnreadList(project, FindLoginUserId(), kUnreadTasks);
  for (const uint32_t id : list.ListUnread(FindReadTimes(project.GetProjectId()))) {
    AddOnce(project, kTask, id, tasks);
  }
}

void CollectUnreadDocuments(HProject& project, HCollection& documents, NewDocuments which) {
  documents.RemoveAll();
  const std::vector<Mention> mentions = ListMentions(project.GetProjectId());
  const auto add_mentions_after = [&](int32_t time) {
    for (const Mention& mention : mentions) {
      if (mention.time > time) AddOnce(project, kDocument, mention.document_id, documents);
    }
  };
  if (which == NewDocuments::kAll) {
    const UnreadList list = GetUnreadList(project, FindLoginUserId(), kUnreadDocuments);
    for (const uint32_t id : list.ListUnread(FindReadTimes(project.GetProjectId()))) {
      add_mentions_after(notify::ToSeconds(list.GetTime(id)));
      AddOnce(project, kDocument, id, documents);
    }
  }
  add_mentions_after(INT32_MIN);
}

void TouchProject(HProject& project, const HValue& time) {
  const notify::Person person = notify::GetActingPerson();
  project.SetProperty("LastModified", time);
  project.SetProperty("LastModifier", person.name);
  project.SetPropertyDWord("LastMID", person.id);
  PurgeReadNotifications(project);
  NoteListedState(project);
}

void TouchProject(HProject& project) { TouchProject(project, notify::GetNow()); }

void UpdateProject(uint32_t project_id) { TouchProject(GetProject(project_id)); }

}  // namespace HProjectLogic

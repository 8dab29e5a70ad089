#pragma once

#include <cstdint>

#include "apps/comments/unread_list.h"

class HCollection;
class HProject;

// What is new to whom. A member record has two unread lists, of tasks and of documents, and a user
// is flagged with the projects in which his lists hold anything. Reading only notes a time in his
// own store: lists and flag are cleaned when he next changes the project.
namespace projects {

inline constexpr UnreadListKeys kUnreadTasks{"TaskNotified", "TNTS", "Record"};
inline constexpr UnreadListKeys kUnreadDocuments{"DocNotified", "DNTS", "Record"};

enum class NewDocuments { kAll, kMentionsOnly };

UnreadList GetUnreadList(HProject& project, uint32_t user_id, const UnreadListKeys& keys);
bool HasNotices(HProject& project, uint32_t user_id);
std::vector<uint32_t> ListFlaggedProjects(uint32_t user_id);
// When the login user has read which task or document; null when he has read none.
HRecord* FindReadTimes(uint32_t project_id);

// Takes an id out of a user's list, and his flag with the last one.
void Unnotify(HProject& project, uint32_t user_id, const UnreadListKeys& keys, uint32_t id);
// The same for all who have ever had a part in the project.
void UnnotifyAll(HProject& project, const UnreadListKeys& keys, uint32_t id);

}  // namespace projects

namespace HProjectLogic {

// Only members are notified, and nobody of his own doing.
void NotifyTask(HProject& project, HObject& task, uint32_t user_id);
void UnnotifyTask(HProject& project, HObject& task, uint32_t user_id);
// These three concern the leader of the task's parent, and its members.
void NotifyTaskStarted(HProject& project, HObject& task);
void NotifyTaskFinished(HProject& project, HObject& task);
// Takes the news of the finish back. To members who have not seen it the task is still new.
void UnnotifyTaskReopened(HProject& project, HObject& task);
void NotifyDocument(uint32_t user_id, HProject& project, HObject& document);
// All in its "Notify".
void NotifyDocumentReaders(HProject& project, HObject& document);

void FlagProjectForUser(uint32_t project_id, uint32_t user_id);
void UnflagProjectForUser(uint32_t project_id, uint32_t user_id);
void UnflagProjectForAll(uint32_t project_id);
// Takes the flag away when both lists are empty; it never sets one. Who has no member record gets
// one.
void UpdateProjectFlag(uint32_t project_id, uint32_t user_id);
void UpdateProjectFlags(uint32_t project_id);

// Whether the user is flagged and his list holds the id, read or not. They make nothing.
bool IsTaskNotified(uint32_t project_id, uint32_t task_id, uint32_t user_id);
bool IsDocumentNotified(uint32_t project_id, uint32_t document_id, uint32_t user_id);

// The rest concerns the login user. He reads a task or a document now.
void SetReadTime(uint32_t project_id, uint32_t id);
void PurgeReadNotifications(HProject& project);
// Fill the collection anew, the newest first. Documents in which he is mentioned count as unread.
void CollectUnreadTasks(HProject& project, HCollection& tasks);
void CollectUnreadDocuments(HProject& project, HCollection& documents,
                            projects::NewDocuments which);

// Every change ends with this: it notes when and by whom the project was last changed, and what
// lists must know of it, and purges what he has read.
void TouchProject(HProject& project, const HValue& time);
// The same at the request's time.
void TouchProject(HProject& project);
void UpdateProject(uint32_t project_id);

}  // namespace HProjectLogic

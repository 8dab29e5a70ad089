#pragma once

// The stored names that more than one module uses. Forms send their fields under the same ones.
namespace projects {

// The store, and the area of its files.
inline constexpr char kStore[] = "Project";
inline constexpr char kFileArea[] = "Project";

// Children.
inline constexpr char kProjects[] = "Projects";
inline constexpr char kUsers[] = "Users";
inline constexpr char kNotify[] = "Notify";
inline constexpr char kItems[] = "Items";

// Relations.
inline constexpr char kParent[] = "Parent";
inline constexpr char kThemes[] = "Themes";
inline constexpr char kTasks[] = "Tasks";
inline constexpr char kDocuments[] = "Documents";
inline constexpr char kMembers[] = "Members";

// Properties.
inline constexpr char kProjectId[] = "PID";
inline constexpr char kName[] = "Name";
inline constexpr char kMemo[] = "Memo";
inline constexpr char kContents[] = "Contents";
inline constexpr char kFileName[] = "FileName";
inline constexpr char kPrivate[] = "Private";
inline constexpr char kLeaderId[] = "LID";
inline constexpr char kLeader[] = "Leader";
// The creator of a thing; on a member record, its user.
inline constexpr char kUserId[] = "UID";
inline constexpr char kCreationTime[] = "CTime";
inline constexpr char kChangeTime[] = "MTime";
// The days that are planned, and those on which work began and ended.
inline constexpr char kFirstDay[] = "SetDate";
inline constexpr char kLastDay[] = "EndDate";
inline constexpr char kStart[] = "Start";
inline constexpr char kFinish[] = "Finish";
inline constexpr char kLate[] = "Late";

// The field of a form that names the parent.
inline constexpr char kParentField[] = "Pos";

}  // namespace projects

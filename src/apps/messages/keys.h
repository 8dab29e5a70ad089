#pragma once

// The stored names that several modules of the application use.
namespace messages::key {

// What messages, entries, follows and folder elements have alike.
inline constexpr char kSubject[] = "Subject";
inline constexpr char kData[] = "Data";
inline constexpr char kHtmlData[] = "HtmlData";
inline constexpr char kUrl[] = "URL";
inline constexpr char kCreated[] = "CTime";
inline constexpr char kCreatorId[] = "UID";
inline constexpr char kCreator[] = "Creator";
inline constexpr char kCreatorGroup[] = "Group";
// The latest change that readers see: an edit, or the newest follow.
inline constexpr char kModified[] = "MTime";
inline constexpr char kModifierId[] = "MID";
inline constexpr char kModifier[] = "Modifier";
inline constexpr char kModifierGroup[] = "ModifierGroup";
// The latest edit of the text itself.
inline constexpr char kEdited[] = "ContentsMTime";
inline constexpr char kEditorId[] = "ContentsMID";
inline constexpr char kEditor[] = "ContentsModifier";
inline constexpr char kEditorGroup[] = "ContentsModifierGroup";
// The latest change of any kind.
inline constexpr char kTimeStamp[] = "TimeStamp";
inline constexpr char kVersion[] = "Version";
inline constexpr char kName[] = "Name";

// Attachments: the ids of shared files, and a follow's one uploaded file.
inline constexpr char kFileIds[] = "FileIDs";
inline constexpr char kFileId[] = "FileID";
// Older attachments: a message's list of them, and the name of one or of a follow's.
inline constexpr char kOlderFiles[] = "Files";
inline constexpr char kFileName[] = "FileName";

// A personal message.
inline constexpr char kDatabaseId[] = "DBID";
inline constexpr char kDatabaseType[] = "DatabaseType";
inline constexpr char kReceiverIds[] = "UIDs";
inline constexpr char kReceiverNames[] = "Names";
inline constexpr char kReceiversText[] = "Receivers";
inline constexpr char kDroppedIds[] = "OutUIDs";
inline constexpr char kDroppedTimes[] = "OutTimes";
inline constexpr char kDeletedIds[] = "DeleteUIDs";
inline constexpr char kDeletedTimes[] = "DeleteTimes";
inline constexpr char kRemovedIds[] = "RemoveUIDs";
inline constexpr char kReadTimes[] = "ReadTimes";
inline constexpr char kLastFollowIds[] = "LastFollowIDs";
inline constexpr char kEditable[] = "EditableByReceivers";
inline constexpr char kUseConfirm[] = "UseConfirm";
// The frozen copy that dropped receivers see, and their folder elements.
inline constexpr char kDroppedAt[] = "OutTime";
inline constexpr char kLastFollowId[] = "LastFollowID";

// An entry of the board, and its box.
inline constexpr char kDisableFollow[] = "DisableFollow";
inline constexpr char kEnableTerm[] = "EnableTerm";
inline constexpr char kPublishAt[] = "PublishDateTime";
inline constexpr char kFinishAt[] = "FinishDateTime";
inline constexpr char kBox[] = "BoxMessages";
inline constexpr char kBoxOfNews[] = "BoxWhatsNew";
inline constexpr char kGroupId[] = "GID";
inline constexpr char kCategoryId[] = "CID";
inline constexpr char kAccess[] = "Access";
// Of boxes and of folders: what they hold, by the time of its latest change.
inline constexpr char kWhatsNew[] = "WhatsNew";

// A folder element.
inline constexpr char kElementType[] = "ElementType";
inline constexpr char kMessageId[] = "EID";
inline constexpr char kSent[] = "Sent";
inline constexpr char kRead[] = "Read";
inline constexpr char kAccessed[] = "ATime";
inline constexpr char kExcerpt[] = "AlertData";
inline constexpr char kFileCount[] = "FileCount";
inline constexpr char kReceiverCount[] = "ReceiversCount";
inline constexpr char kFolder[] = "Folder";

}  // namespace messages::key

/*
 * Posts, imports, edits and moves the entries of the board. An import goes through the ordinary
 * post and then overwrites what that wrote, so the right to post and the board's limit hold for it
 * too. Posting, importing and editing end with StampBulletinChange, which reads the entry's term;
 * the term must therefore be stored before that call and before the waiting list is filled in. A
 * move leaves the term alone and files the entry and its attachments under another box.
 */
#include "apps/messages/board/entries.h"

#include "apps/comments/simple_replies.h"
#include "apps/files/file_changes.h"
#include "apps/messages/board/boxes.h"
#include "apps/messages/board/subscriptions.h"
#include "apps/messages/board/terms.h"
#include "apps/messages/board/whats_new.h"
#include "apps/messages/message.h"
#include "apps/messages/threads.h"
#include "apps/messages/writing.h"
#include "objectdb/model/relation.h"
#include "server/input.h"
#include "server/relations.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace messages;

namespace {

constexpr char kImporter[] = "システム管理者";

// The board's own settings allow what they do not name.
bool BoardAllows(const char* setting) {
  const HValue value = GetBoard().GetProperty(setting);
  return value.IsEmpty() || value.GetLong() != 0;
}

uint32_t GetChosenGroup(const MessageForm& form) {
  const uint32_t group_id = form.GetId(key::kGroupId);
  // An id of 0 stands for no group and passes without a lookup.
  if (group_id != 0 && !IsExistingGroup(group_id)) throw HQXException(kErrorUnknownBox);
  return group_id;
}

// One line of an import, checked. The errors are thrown.
class ImportedLine {
 public:
  enum Field { kCreated, kCreator, kGroup, kPublish, kFinish, kSubject, kData };

  // Keeps only a view of the fields, so the caller's strings must outlive the line. The time of
  // creation is read first because ReadEnd measures both ends of the term against it.
  explicit ImportedLine(std::span<const HString> fields) : fields_(fields) {
    if (!ParseDateTimeText(Get(kCreated).View(), created_) || created_.GetTime() < 0) {
      throw HServerException(kErrorBadDate);
    }
    term_.publish = ReadEnd(kPublish, kErrorBadPublishDate, kErrorPublishTimePast);
    term_.finish = ReadEnd(kFinish, kErrorBadFinishDate, kErrorFinishTimePast);
    if (term_.IsReversed()) throw HQXException(kErrorTermReversed);
  }

  // Makes an entry that the login user has just posted look like this line's.
  void WriteTo(HTarget& entry) const {
    // The post has recorded the importing user's id. The line knows its writer only by name, and
    // with the id left in place CheckMayEdit would take the importer for the writer.
    entry.RemoveProperty(key::kCreatorId);
    entry.SetProperty(key::kSubject, Get(kSubject));
    entry.SetProperty(key::kData, Get(kData));
    entry.SetPropertyTimeStamp(key::kCreated, created_.GetTime());
    entry.SetProperty(key::kCreator, Get(kCreator));
    entry.SetProperty(key::kCreatorGroup, Get(kGroup));
    entry.SetProperty(key::kEdited, GetNow());
    entry.SetProperty(key::kModifier, kImporter);
    entry.SetProperty(key::kEditor, kImporter);
    // IsWaiting and IsFinished look at this flag first and ignore stored times without it.
    if (term_.publish || term_.finish) entry.SetProperty(key::kEnableTerm, true);
    if (term_.publish) entry.SetProperty(key::kPublishAt, *term_.publish);
    if (term_.finish) entry.SetProperty(key::kFinishAt, *term_.finish);
  }

 private:
  // A short line is no error: its missing fields read as empty. One with five fields ends at the
  // finishing time and gives an entry without subject and text.
  HString Get(size_t field) const { return field < fields_.size() ? fields_[field] : HString(); }

  std::optional<HDateTime> ReadEnd(Field field, int32_t error_invalid, int32_t error_past) const {
    if (Get(field).IsEmpty()) return std::nullopt;
    HDateTime moment;
    if (!ParseDateTimeText(Get(field).View(), moment)) throw HQXException(error_invalid);
    // The measure is the line's time of creation, not the present, so an old entry whose term is
    // long over can still be imported. Created at 10:00, it may be published at 10:00 but not at
    // 9:00 of that day.
    if (moment < created_) throw HQXException(error_past);
    return moment;
  }

  std::span<const HString> fields_;
  HDateTime created_;
  BulletinTerm term_;
};

// The form's fields, with the board's defaults for follows and without files.
HProperties MakeImportFields(const MessageForm& form) {
  HProperties fields;
  for (const HProperty& field : form.GetFields()) {
    if (!IsSameName(field.name.View(), "File")) fields.SetValue(field.name, field.value);
  }
  // Set after the form's fields are copied, so that the board's answer stands in place of a field
  // of the same name. It decides over follows and simple replies alike.
  const bool can_follow = BoardAllows("CanFollow");
  fields.SetValue("CanFollow", can_follow);
  fields.SetValue("SimpleReplyConfig", true);
  fields.SetValue("SimpleReplyEnable", can_follow);
  fields.SetValue("SimpleReplyNameSelect", GetDefaultSimpleReplyName());
  return fields;
}

void Import(const MessageForm& form, std::span<const HString> fields) {
  // Either field is enough here, while PostToChosenBox insists on the group's.
  if (form.Get(key::kGroupId).IsEmpty() && form.Get(key::kCategoryId).IsEmpty()) {
    throw HQXException(kErrorNoBoxChosen);
  }
  const uint32_t group_id = GetChosenGroup(form);
  // Checked before the post, so that a bad date or a reversed term throws while there is no entry
  // yet.
  const ImportedLine line(fields);
  const uint32_t id =
      PostBulletinMessage(MakeImportFields(form), group_id, form.GetId(key::kCategoryId));
  HTarget& entry = GetMessage(id, MessageKind::kBulletin);
  line.WriteTo(entry);
  // The post filed the entry under the present; WriteTo has since given it the line's time of
  // creation, under which it must stand in its box.
  kBoxEntries.File(GetEntryBox(entry), entry, entry.GetProperty(key::kCreated));
  // The post filled in the waiting list before the line's term was stored.
  RefileWaitingEntry(entry);
  StampBulletinChange(entry, GetNow().GetLong());
}

// The box of an entry that the login user may edit.
HTarget& CheckMayEdit(HTarget& entry) {
  HTarget* found = FindRelated(&entry, key::kBox);
  if (!found) throw HQXException(kErrorUnknownBox);
  HTarget& box =
      GetOrCreateBulletinBox(GetId(*found, key::kGroupId), GetId(*found, key::kCategoryId));
  const bool is_writer = GetId(entry, key::kCreatorId) == RequireLoginUserId();
  if (!IsAdministrator() && (!is_writer || IsBoxDenied(box, kCreates))) {
    throw HQXException(kErrorMayNotEditEntry);
  }
  return box;
}

}  // namespace

// The login, the right to post and the limit are checked before the entry is created, so a refusal
// leaves none behind. The lists come afterwards, as they need the finished entry.
uint32_t PostBulletinMessage(const MessageForm& form, uint32_t group_id, uint32_t category_id) {
  HTarget& writer = GetMessageUserEntry(RequireLoginUserId(), MessageKind::kBulletin);
  HTarget& box = GetOrCreateBulletinBox(group_id, category_id);
  if (IsBoxDenied(box, kCreates)) throw HServerException(kErrorNoRight);
  CheckBulletinLimit();

  HTarget& entry =
      CreateMessageFromForm(GetMessageTreeSet(MessageKind::kBulletin), form, MessageKind::kBulletin,
                            form.HasFiles() ? GetBoxFileTarget(box) : FileTarget());
  GetMessageFollowNumbers(entry);
  StampBulletinUpdate(entry);
  kBoxEntries.File(box, entry, GetNow());
  GetOrCreateListRelation(writer, key::kSent, "User", kOneToMany).AddHead(&entry);
  AddToWaitingList(entry);
  // Each post is also the occasion to clear the waiting list of entries whose time has come; the
  // new one stays if its time is still ahead.
  ReleaseDueWaitingEntries();
  StampBulletinChange(entry, GetNow().GetLong());
  return entry.GetOID();
}

// Turns a line's error into its code, so that the caller can go on with the next line.
int32_t ImportBulletinMessage(const MessageForm& form, std::span<const HString> fields) {
  try {
    Import(form, fields);
    return 0;
  } catch (const HServerException& error) {
    // A full board concerns the whole import, not this line: the following ones would meet the
    // same limit.
    if (error.GetCode() == kErrorBoardFull) throw;
    return error.GetCode();
  }
}

uint32_t EditBulletinMessage(const MessageForm& form, uint32_t entry_id) {
  if (!BoardAllows("CanModify")) throw HQXException(kErrorEditingForbidden);
  const uint32_t editor_id = RequireLoginUserId();
  HTarget& entry = GetMessage(entry_id, MessageKind::kBulletin);
  HTarget& box = CheckMayEdit(entry);
  const uint32_t writer_id = GetId(entry, key::kCreatorId);

  // Comes before the other changes because it throws on a bad term; the texts and attachments are
  // then still the old ones. An entry that has already appeared may keep a publishing time that
  // has passed.
  SetBulletinTerm(entry, form, TermCheck::kWhileWaiting);
  form.CopyTextsTo(entry, {key::kSubject, key::kData, key::kHtmlData});
  ApplySimpleReplyConfig(entry, form.GetFields(), ItemAge::kExisting);
  if (form.HasFiles()) {
    FileTarget files = GetBoxFileTarget(box);
    // New files belong to the entry's writer, even when an administrator adds them.
    files.owners = {writer_id};
    AttachFiles(entry, form, files);
  }
  // After CheckMayEdit an editor who is not the writer can only be an administrator, and for him
  // the rights to the files are skipped.
  RemoveAttachmentsFromForm(entry, MessageKind::kBulletin, form,
                            editor_id == writer_id ? FileRights::kChecked : FileRights::kSkipped);
  StampEdit(entry, form.GetText(key::kCreatorGroup));
  StampBulletinUpdate(entry);
  // The new term may have ended the wait, begun one or moved its time.
  RefileWaitingEntry(entry);
  MarkBulletinEntryAccessed(entry_id);
  StampBulletinChange(entry, GetNow().GetLong());
  return entry_id;
}

void MoveBulletinMessage(uint32_t entry_id, uint32_t group_id, uint32_t category_id,
                         MessageActor actor) {
  HTarget& entry = GetMessage(entry_id, MessageKind::kBulletin);
  // Tested before the target box is fetched, which would create it if need be.
  if (!FindRelated(&entry, key::kBox) || !FindRelated(&entry, key::kBoxOfNews)) {
    throw HServerException(kErrorObjectMissing);
  }
  HTarget& box = GetOrCreateBulletinBox(group_id, category_id);
  // Filed under its time of creation, the entry takes its place by age in the new box instead of
  // coming in as the latest.
  kBoxEntries.File(box, entry, entry.GetProperty(key::kCreated));
  // A move is no change of the entry: it keeps its time, and its place in the whole board's list
  // need not be touched.
  FileBulletinWhatsNew(entry, TimeOf(entry, key::kModified), BulletinLists::kBoxOnly);
  for (HTarget* file : ListThreadFiles(entry)) {
    CabinetMoveFile(
        file->GetOID(), GetBulletinBoxFileFolder(box).GetOID(),
        actor == MessageActor::kSystem ? CabinetAccessCheck::kSkip : CabinetAccessCheck::kApply);
  }
}

// Moves as the system, so the cabinet's access check is skipped for the files. An exception ends
// the loop, and the ids after it are not reached.
void MoveBulletinMessages(std::span<const uint32_t> entry_ids, uint32_t group_id,
                          uint32_t category_id) {
  for (const uint32_t id : entry_ids) {
    MoveBulletinMessage(id, group_id, category_id, MessageActor::kSystem);
  }
}

namespace messages {

uint32_t PostToChosenBox(const MessageForm& form) {
  // Asks whether the field is filled in before reading its number, since an id of 0 would pass as
  // a box without a group.
  if (form.Get(key::kGroupId).IsEmpty()) throw HQXException(kErrorNoBoxChosen);
  return PostBulletinMessage(form, GetChosenGroup(form), form.GetId(key::kCategoryId));
}

}  // namespace messages

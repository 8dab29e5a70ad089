/*
 * Keeps the files of cards, drafts and profiles. Each file has an entry in its owner's "Files"
 * list, a slot on the owner that holds the entry's id, and contents stored under a name made from
 * that id. FileSet changes the three together for one owner, and the functions after it choose the
 * right FileSet and run removals, uploads, copies or moves over the slots. Entries and ids change
 * at once, whereas the contents are handed to GetFileSteps() and change with the commit.
 */
#include "apps/address/editing/card_files.h"

#include <vector>

#include "apps/address/cards.h"
#include "apps/address/members.h"
#include "foundation/files/image_file.h"
#include "foundation/values/named_table.h"
#include "server/file_steps.h"
#include "server/paths.h"
#include "server/stored.h"
#include "server/system.h"
#include "server/uploads.h"
#include "system/login_user.h"

using namespace address;
using AddressLogic::CardForm;
using AddressLogic::ItemKind;

namespace {

constexpr char kFiles[] = "Files";
constexpr char kFileName[] = "FileName";
constexpr char kSize[] = "Size";

// Where the id of a file is kept: in a property, or else as the value of an item.
struct Slot {
  // When this is set it decides, and item_id is ignored.
  const char* field = nullptr;
  uint32_t item_id = 0;
};

// What a stored file is called, in the three parts that the file steps take.
struct StoredName {
  const char* folder;
  uint32_t id;
  // 0 where one id is enough: entry 5 of a card gives "Address", 5, 0, but entry 5 of a draft of
  // user 12 gives "Personal", 12, 5.
  uint32_t second_id;
};

// The files of one card, draft or profile.
class FileSet {
 public:
  static FileSet OfCard(HRecord& card) { return {card, card, "Address", 0}; }
  // The user in the file name is the logged-in one, so the draft must be his.
  static FileSet OfDraft(HRecord& draft) {
    return {draft, draft, "Personal", RequireLoginUserId()};
  }
  // A profile has its "Files" list on the user but its item values in a separate record; for cards
  // and drafts both are the same object.
  static FileSet OfProfile(HTarget& user, HRecord& values) { return {user, values, "Plexon", 0}; }

  bool HasList() const { return FindList() != nullptr; }

  // Without an upload the former file stays. With one, the former file must go first, because Add
  // overwrites the id by which it is found.
  void Store(Slot slot, HFileItem* upload) {
    if (!upload) return;
    RemoveFile(Find(slot));
    HObject& entry = Add(slot, upload->GetFileName());
    // Only a draft's item files get their size noted here, not its picture.
    if (IsDraft() && !slot.field) entry.SetProperty(kSize, upload->GetSize());
    const StoredName name = GetName(entry);
    GetFileSteps().AddStoredFile(&upload->file, name.folder, name.id, name.second_id);
  }

  // A former file of this slot is not removed; the slot just gets the id of the new entry.
  void CopyFrom(const FileSet& source, Slot slot) {
    if (HObject* original = source.Find(slot)) Transfer(source, *original, slot, false);
  }

  // The slot is emptied even if the source has no file for it, so a file that was taken out of a
  // draft disappears from the card too. The source's entry is removed only after Transfer, which
  // still needs its name and id.
  void MoveFrom(FileSet& source, Slot slot) {
    HObject* original = source.Find(slot);
    Remove(slot);
    if (!original) return;
    Transfer(source, *original, slot, true);
    source.FindList()->Remove(original);
    source.SetId(slot, HValue());
  }

  void Remove(Slot slot) {
    // Before SetId, since Find needs the id that is cleared there.
    RemoveFile(Find(slot));
    SetId(slot, HValue());
  }

  // These two leave the ids where they are.
  void RemoveFileOf(Slot slot) { RemoveFile(Find(slot)); }
  void RemoveAllFiles() {
    for (HObject* entry : ListMembers<HTarget>(FindList())) RemoveFile(entry);
  }

 private:
  FileSet(HTarget& owner, HRecord& values, const char* folder, uint32_t user_id)
      : owner_(owner), values_(values), folder_(folder), user_id_(user_id) {}

  // OfDraft is the only maker that passes a user id, so a nonzero one marks a draft.
  bool IsDraft() const { return user_id_ != 0; }
  HCollection* FindList() const { return AsCollection(owner_.GetObject(kFiles)); }

  HObject* Find(Slot slot) const {
    const HValue id =
        slot.field ? owner_.GetProperty(slot.field) : values_.GetValueAt(slot.item_id);
    // Without a list the answer is null, so looking for a file never makes the list.
    return HasList() ? FindList()->GetByOID(id.GetDWord()) : nullptr;
  }

  void SetId(Slot slot, const HValue& id) {
    if (slot.field) {
      owner_.SetProperty(slot.field, id);
    } else {
      values_.SetValueAt(slot.item_id, id);
    }
  }

  StoredName GetName(const HObject& entry) const {
    if (IsDraft()) return {folder_, user_id_, entry.GetOID()};
    return {folder_, entry.GetOID(), 0};
  }

  // A new entry for the slot; its contents are the caller's to queue.
  HObject& Add(Slot slot, const HValue& file_name) {
    HTarget& entry = AddMember(GetOrCreateList(owner_, kFiles));
    StampNow(entry, "TimeStamp");
    entry.SetProperty(kFileName, file_name);
    // The entry has its id only once it is in the list, and the slot can point to it from here on.
    SetId(slot, entry.GetOID());
    return entry;
  }

  // The target gets an entry and an id of its own, so the stored name changes as well: entry 3 in
  // the draft of user 12 may go from Personal/12/3 to Address/40.
  void Transfer(const FileSet& source, HObject& original, Slot slot, bool move) {
    HObject& entry = Add(slot, original.GetProperty(kFileName));
    const StoredName from = source.GetName(original);
    const StoredName to = GetName(entry);
    if (IsDraft()) {
      // Measured at the source, because the target's file is not written before the commit.
      const int64_t size = GetAttachedFileSizeByIds(from.folder, from.id, from.second_id);
      entry.SetProperty(kSize, static_cast<uint32_t>(size));
    }
    GetFileSteps().CopyStoredFileTo(from.folder, from.id, from.second_id, to.folder, to.id,
                                    to.second_id, move);
  }

  void RemoveFile(HObject* entry) {
    if (!entry) return;
    // Made while the entry is still in the list, as its id is part of the name.
    const StoredName name = GetName(*entry);
    GetFileSteps().RemoveStoredFile(name.folder, name.id, name.second_id);
    FindList()->Remove(entry);
  }

  HTarget& owner_;
  HRecord& values_;
  const char* folder_;
  uint32_t user_id_;
};

// The slots whose files go from one card to another.
std::vector<Slot> ListSlots(ItemKind kind) {
  std::vector<Slot> slots;
  // A company has no picture slot, and a disabled picture is neither copied nor moved.
  if (kind == ItemKind::kPerson && !IsFieldDisabled(kind, kImage)) slots.push_back({kImage});
  for (const HObject* item : ListFileItems(kind)) slots.push_back({.item_id = item->GetOID()});
  return slots;
}

void ApplyRemovals(FileSet files, const HProperties& arguments) {
  for (const HValue& named : ListArguments(arguments, "Remove")) {
    // Anything but the picture's name is read as a number: "15" removes the file of item 15.
    const bool is_picture = IsSameName(named.GetString(), kImage);
    files.Remove(is_picture ? Slot{kImage} : Slot{.item_id = named.GetDWord()});
  }
}

void StoreUploads(FileSet files, ItemKind kind, const CardForm& form) {
  if (!form.uploads) return;
  HFileItem* picture = kind == ItemKind::kPerson ? form.uploads->Find(kImage) : nullptr;
  if (picture) {
    // Name and contents are both checked before any slot is touched, so a refused picture does not
    // displace the former one. For other kinds `picture` is null, and Store then does nothing.
    RequireImageFileName(picture->GetFileName());
    RequireImageFile(picture->file.GetTempPath());
  }
  files.Store({kImage}, picture);
  for (const HObject* item : ListFileItems(kind)) {
    files.Store({.item_id = item->GetOID()}, form.uploads->GetFileItemByNumber(item->GetOID()));
  }
}

void ApplyDraftForm(HRecord& draft, ItemKind kind, const CardForm& form) {
  // Removals come first, so a form that removes a file and uploads another for the same slot ends
  // with the new one.
  ApplyRemovals(FileSet::OfDraft(draft), form.arguments);
  StoreUploads(FileSet::OfDraft(draft), kind, form);
}

void CopyFiles(FileSet target, const FileSet& source, ItemKind kind) {
  for (const Slot slot : ListSlots(kind)) target.CopyFrom(source, slot);
}

}  // namespace

namespace AddressLogic {

void RemoveCardFiles(HRecord& card, const HProperties& arguments) {
  ApplyRemovals(FileSet::OfCard(card), arguments);
}

void SetCardFile(HRecord& card, const char* field, HFileItem* upload) {
  FileSet::OfCard(card).Store({field}, upload);
}

void SetCardItemFile(HRecord& card, HObject& definition, HFileItem* upload) {
  FileSet::OfCard(card).Store({.item_id = definition.GetOID()}, upload);
}

void SetDraftFile(HRecord& draft, const char* field, HFileItem* upload) {
  FileSet::OfDraft(draft).Store({field}, upload);
}

void SetDraftItemFile(HRecord& draft, HObject& definition, HFileItem* upload) {
  FileSet::OfDraft(draft).Store({.item_id = definition.GetOID()}, upload);
}

void ApplyPersonDraftFiles(HRecord& draft, const CardForm& form) {
  ApplyDraftForm(draft, ItemKind::kPerson, form);
}

void ApplyCompanyDraftFiles(HRecord& draft, const CardForm& form) {
  ApplyDraftForm(draft, ItemKind::kCompany, form);
}

void CopyCardFilesToDraft(HRecord& draft, HRecord& card, ItemKind kind) {
  CopyFiles(FileSet::OfDraft(draft), FileSet::OfCard(card), kind);
}

void CopyCardFiles(HRecord& card, HRecord& source, ItemKind kind) {
  CopyFiles(FileSet::OfCard(card), FileSet::OfCard(source), kind);
}

void MoveDraftFilesToCard(HRecord& card, HRecord& draft, ItemKind kind) {
  FileSet source = FileSet::OfDraft(draft);
  // A draft that never had a file leaves the card's files alone. Once it has a list, even an empty
  // one, each slot of the card is replaced or emptied.
  if (!source.HasList()) return;
  for (const Slot slot : ListSlots(kind)) FileSet::OfCard(card).MoveFrom(source, slot);
}

}  // namespace AddressLogic

namespace address {

void StoreCardUploads(HRecord& card, ItemKind kind, const CardForm& form) {
  StoreUploads(FileSet::OfCard(card), kind, form);
}

void RemoveProfileFiles(HTarget& user, HRecord& values, const HProperties& arguments) {
  ApplyRemovals(FileSet::OfProfile(user, values), arguments);
}

void StoreProfileUploads(HTarget& user, HRecord& values, const CardForm& form) {
  StoreUploads(FileSet::OfProfile(user, values), ItemKind::kUserProfile, form);
}

void RemoveAllCardFiles(HRecord& card) { FileSet::OfCard(card).RemoveAllFiles(); }

void RemoveAllDraftFiles(HRecord& draft) { FileSet::OfDraft(draft).RemoveAllFiles(); }

void RemoveFilesOfItem(ItemKind kind, uint32_t item_id) {
  const Slot slot{.item_id = item_id};
  if (kind == ItemKind::kUserProfile) {
    for (HTarget* user : ListMembers<HTarget>(AsCollection(GetUsersObject()))) {
      HRecord* values = AsRecord(user->GetObject("Items"));
      // A user without "Items" has no values that could name a file.
      if (values) FileSet::OfProfile(*user, *values).RemoveFileOf(slot);
    }
    return;
  }
  // Any kind that reaches this line and is not a person is treated as a company.
  const bool of_persons = kind == ItemKind::kPerson;
  VisitCards(of_persons ? AddressLogic::GetPersonCards() : AddressLogic::GetCards(), 0,
             [slot](HRecord& card) {
               FileSet::OfCard(card).RemoveFileOf(slot);
               return true;
             });
}

}  // namespace address

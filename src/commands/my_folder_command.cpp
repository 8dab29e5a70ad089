#include "commands/my_folder_command.h"

#include "apps/messages/folders/folders.h"
#include "apps/messages/folders/memos.h"
#include "apps/messages/folders/search.h"
#include "apps/messages/folders/trash.h"
#include "server/arguments.h"
#include "server/response.h"

namespace {

MessageForm Sent() { return MessageForm::OfRequest(); }

uint32_t GetSentFolder(const char* name) {
  return ResolvePersonalFolderId(Sent().Get(name), UnknownFolder::kIsError);
}

MemoText GetSentMemo() { return {Sent().GetText("Subject"), Sent().GetText("Data")}; }

OwnMessage ToWithdrawal(const HValue& flag) {
  return flag.GetLong() != 0 ? OwnMessage::kWithdrawn : OwnMessage::kStays;
}

// False for a deletion that was refused.
bool Report(deletion::Progress result, const HValue& more) {
  if (result == deletion::Progress::kRefused) return false;
  if (!more.IsEmpty()) {
    HCGIArgs::GetInstance().SetValue(more.GetString(), result == deletion::Progress::kRemains);
  }
  return true;
}

HValue Add(const HArgs&) {
  return AddPersonalFolder(Sent().GetText("Name"), Sent().GetText("Memo"), Sent().GetId("PID"));
}

HValue Modify(const HArgs&) {
  ModifyPersonalFolder(Sent().GetId("FID"), Sent().GetText("Name"), Sent().GetText("Memo"),
                       Sent().GetId("PID"));
  return HValue();
}

HValue Delete(const HArgs& arguments) {
  Report(DeletePersonalFolder(Sent().GetId("FID"), {ToWithdrawal(arguments[0])}), arguments[1]);
  return HValue();
}

HValue Move(const HArgs&) {
  MovePersonalFolder(Sent().GetId("FID"), Sent().GetId("PID"));
  return HValue();
}

HValue DeleteAllElements(const HArgs& arguments) {
  if (arguments.GetCount() < 4) return false;
  const uint32_t folder = ResolvePersonalFolderId(arguments[0], UnknownFolder::kIsZero);
  if (folder == 0) return HValue();
  Subfolders subfolders = Subfolders::kUntouched;
  if (arguments[1].GetLong() != 0) {
    subfolders = arguments[2].GetLong() != 0 ? Subfolders::kDeleted : Subfolders::kEmptied;
  }
  return Report(DeletePersonalFolderContents(folder, subfolders, {}), arguments[3]);
}

HValue MoveElements(const HArgs&) {
  MoveFolderElements(Sent().GetIds("EID"), GetSentFolder("PID"));
  return HValue();
}

HValue DeleteElements(const HArgs& arguments) {
  std::vector<uint32_t> ids = Sent().GetIds("EID");
  DeletePersonalElements(ids, {ToWithdrawal(arguments[0])});
  return HValue();
}

HValue RemoveElement(const HArgs& arguments) {
  return !arguments.IsEmpty() &&
         RemoveFolderElementById(arguments[0].GetDWord(), ToWithdrawal(arguments[1]));
}

HValue CleanTrashes(const HArgs&) {
  RequireCommandLine();
  CleanAllPersonalTrashes();
  return HValue();
}

HValue AddSentMemo(const HArgs&) { return AddMemo(GetSentMemo(), GetSentFolder("FID")); }

HValue ModifySentMemo(const HArgs&) {
  ModifyMemo(Sent().GetId("EID"), GetSentMemo());
  return HValue();
}

HValue EnumParentFolders(const HArgs& arguments) {
  if (HObject* folder = arguments[0].GetObject()) {
    int32_t lines = 0;
    const messages::FolderOptions options{.selected_id = folder->GetOID(), .with_marks = true};
    WriteOutput(messages::FormatFolderOptions(*folder, options, lines).View());
  }
  return HValue();
}

constexpr Named<HCommandBase::Method> kMethods[] = {
    {"Add", Add},
    {"Modify", Modify},
    {"Delete", Delete},
    {"Move", Move},
    {"DeleteAllElements", DeleteAllElements},
    {"MoveElements", MoveElements},
    {"DeleteElements", DeleteElements},
    {"RemoveElement", RemoveElement},
    {"CleanTrashes", CleanTrashes},
    {"AddMemo", AddSentMemo},
    {"ModifyMemo", ModifySentMemo},
    {"GetSearch", [](const HArgs&) { return HValue(&GetPersonalFolderSearch()); }},
    {"EnumParentFolders", EnumParentFolders},
    {"CanUseTrash", [](const HArgs&) { return HValue(IsPersonalTrashUsed()); }},
    {"GetTrashDays", [](const HArgs&) { return HValue(GetPersonalTrashDays()); }},
};

}  // namespace

HMyFolderCommand::HMyFolderCommand() : HCommandBase(kMethods) {}

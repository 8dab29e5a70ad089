#include "apps/files/file_changes.h"
#include "foundation/values/properties.h"
#include "growth.h"
#include "server/uploads.h"

namespace {

// A visible folder compares each new name with all of its own, so the files are made in a hidden
// one, which then moves.
uint32_t MakeFolder(const char* name, int32_t count) {
  const uint32_t folder = CabinetGetHiddenFolder(name).GetOID();
  for (int32_t i = 0; i < count; ++i) {
    CabinetAddFile({}, {HString::Formatted("file%d.txt", i), 100}, folder);
  }
  return folder;
}

std::vector<Figure> Prepare(Installation& site, int32_t count) {
  const uint32_t folder = site.Post("taro", [&] { return MakeFolder("Large", count); });
  const uint32_t file = site.Post("taro", [&] {
    AddUpload("File", "wanted.txt", "the wanted content");
    const uint32_t id =
        CabinetAddUploadedFile({}, HMultiPart::GetInstance().Require("File"), folder);
    CabinetGetFolder(folder).SetParent(CabinetGetRootFolder());
    HProperties rights;
    rights.SetValue(std::to_string(site.GetGroupId("Sales")), int32_t{kReads});
    CabinetStoreFolderAccess(folder, rights);
    return id;
  });

  std::vector<Figure> figures{
      GetPage(site, "hanako", "download", "p=files/download&ID=" + std::to_string(file),
              "the wanted content"),
      GetPage(site, "hanako", "a folder's page", "p=files/folder&FID=" + std::to_string(folder),
              "file0.txt")};
  figures.back().is_linear = true;
  return figures;
}

// In the benchmark's own process, since no page of shared files adds one.
std::vector<Figure> PrepareAttachments(Installation& site, int32_t count) {
  const uint32_t folder = site.Post("taro", [&] { return MakeFolder("Message", count); });
  const auto attach = [&site, folder] {
    site.Post("taro", [&] { CabinetAddFile({}, {"new.txt", 100}, folder); });
  };
  return {{"a new attachment's record", attach, /*is_linear=*/true}};
}

const bool kAdded = AddGrowth({"files", 200, 200000, Prepare}) &&
                    AddGrowth({"attachments", 200, 200000, PrepareAttachments});

}  // namespace

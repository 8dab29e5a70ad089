#include "mobile/converted_installation.h"

#include <algorithm>
#include <filesystem>
#include <ostream>
#include <stdexcept>

#include "dbapp/search/conversion/connection_mode.h"
#include "dbapp/search/conversion/conversion.h"
#include "dbapp/search/conversion/id_mapping.h"
#include "dbapp/search/conversion/results.h"
#include "dbapp/search/mail/notify_headers.h"
#include "mobile/local_request.h"
#include "platform/directory_lock.h"
#include "platform/environment.h"
#include "platform/file_system.h"
#include "server/paths.h"
#include "server/system.h"
#include "system/upgrade.h"

namespace fs = std::filesystem;

namespace {

// Absolute, without links and without a separator at the end.
fs::path Resolve(const std::string& directory) {
  const fs::path path = fs::weakly_canonical(fs::absolute(directory));
  return path.has_filename() ? path : path.parent_path();
}

bool LiesWithin(const fs::path& path, const fs::path& directory) {
  return std::ranges::mismatch(directory, path).in1 == directory.end();
}

// Links are followed: through a copied one the conversion would write the original. The times stay,
// because waiting alerts are ordered by them, and the owner may write even what he had protected.
void CopyTree(const fs::path& source, const fs::path& target) {
  if (fs::is_directory(source)) {
    fs::create_directory(target, source);
    fs::permissions(target, fs::perms::owner_all, fs::perm_options::add);
    for (const fs::path& path : fs::directory_iterator(source)) {
      CopyTree(path, target / path.filename());
    }
  } else {
    fs::copy_file(source, target);
    fs::permissions(target, fs::perms::owner_write, fs::perm_options::add);
  }
  fs::last_write_time(target, fs::last_write_time(source));
}

// Everything has the owner and the permissions of before, and what is new belongs to whoever owns
// the data. Else what root has converted could not be written by the next request.
void RestoreOwners(const fs::path& source, const fs::path& target) {
  std::vector<fs::path> paths = {target};
  std::ranges::copy(fs::recursive_directory_iterator(target), std::back_inserter(paths));
  for (const fs::path& path : paths) {
    const fs::path original = source / path.lexically_relative(target);
    const bool is_new = !fs::exists(original);
    const std::error_code error =
        platform::CopyOwner(is_new ? source / "xn5/data" : original, path);
    if (error) throw std::system_error(error, path);
    if (!is_new) fs::permissions(path, fs::status(original).permissions());
  }
}

// A directory that goes with this object unless it was moved away.
class WorkingCopy {
 public:
  explicit WorkingCopy(const fs::path& path) : path_(path) { fs::remove_all(path_); }
  ~WorkingCopy() {
    std::error_code ignored;
    fs::remove_all(path_, ignored);
  }
  WorkingCopy(const WorkingCopy&) = delete;
  WorkingCopy& operator=(const WorkingCopy&) = delete;

 private:
  fs::path path_;
};

const char* Describe(ConnectionMode mode) {
  switch (mode) {
    case ConnectionMode::kJoinsNewGroupware:
      return "all users and groups are removed, and those that the libraries name no longer count";
    case ConnectionMode::kBringsUsers:
      return "the older product's users and groups replace all those of the groupware";
    case ConnectionMode::kSharesUsers:
      return "the libraries name the groupware's own users and groups already";
    case ConnectionMode::kJoinsOtherGroupware:
      return "the users and groups that the libraries name are another groupware's and no longer "
             "count";
    case ConnectionMode::kMatchesUsers:
      break;
  }
  return "users are matched by their accounts and groups by their names; ids inside records, such "
         "as their creators', are not mapped";
}

void ReportLines(std::ostream& report, const char* label, const std::vector<HString>& lines) {
  for (const HString& line : lines) report << label << ": " << line.View() << '\n';
}

void ConvertLibraries(std::ostream& report) {
  if (!NeedsConversion()) {
    report << "no libraries of an older product\n";
    return;
  }
  const ConnectionMode mode = GetConnectionMode();
  report << "mode " << static_cast<int32_t>(mode) << ": " << Describe(mode) << std::endl;
  RunConversion();
  ReportLines(report, "no counterpart", dbapp::GetUnmatchedUsersAndGroups());
  ReportLines(report, "broken", dbapp::GetConversionFailures());
  if (dbapp::IsCatalogueBroken()) throw std::runtime_error("the catalogue cannot be converted");
}

// Only the system object knows which store has failed.
void ReportFailedStore(std::ostream& report) {
  HString store = GetCurrentSystem().GetErrorInfo();
  store.Replace((GetDataDirectory() + "/").GetText(), "");
  if (!store.IsEmpty()) report << "failed: " << store.View() << '\n';
}

ConversionOutcome ConvertInPlace(const fs::path& directory, std::ostream& report) {
  bool is_complete = false;
  RunLocalRequest({.directory = directory, .method = RequestMethod::kCommandLine}, [&] {
    std::vector<HString> failures;
    try {
      // In this order: the upgrade raises the version by which the connection mode is decided.
      ConvertLibraries(report);
      failures = UpgradeStoredFormats();
      dbapp::EnsureNotifyPhrase();
    } catch (...) {
      ReportFailedStore(report);
      throw;
    }
    ReportLines(report, "broken", failures);
    is_complete = failures.empty() && dbapp::GetConversionFailures().empty();
  });
  return is_complete ? ConversionOutcome::kComplete : ConversionOutcome::kPartlyBroken;
}

}  // namespace

ConversionOutcome ConvertInstallation(const std::string& old_directory,
                                      const std::string& new_directory, std::ostream& report) {
  const fs::path source = Resolve(old_directory);
  const fs::path target = Resolve(new_directory);
  const fs::path draft = target.parent_path() / ("." + target.filename().string() + ".converting");
  if (!fs::is_directory(source / "xn5/data")) {
    throw std::runtime_error(old_directory + " is no installation");
  }
  if (LiesWithin(target, source) || LiesWithin(source, draft)) {
    throw std::runtime_error(new_directory + " must lie apart from " + old_directory);
  }
  // A second run would take this one's copy for what a killed one has left.
  const platform::DirectoryLock lock(target.parent_path());
  if (!lock.IsHeld()) throw std::runtime_error("cannot open " + target.parent_path().string());
  if (fs::exists(target)) throw std::runtime_error(new_directory + " exists already");

  const WorkingCopy copy(draft);
  CopyTree(source, draft);
  const ConversionOutcome outcome = ConvertInPlace(draft, report);
  if (platform::ProcessUser() == 0) RestoreOwners(source, draft);
  fs::rename(draft, target);
  return outcome;
}

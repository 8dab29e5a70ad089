/*
 * Runs pieces of a conversion as separate transactions and records which of them failed.
 * ConvertPiece commits what came before, does the work and commits again; on an exception it drops
 * the changes and writes a note in a commit of its own. Notes go to two places: marks in the
 * catalogue that outlast the process, and the Failures in the page state, which supply the lines
 * for display.
 */
#include "dbapp/search/conversion/results.h"

#include <algorithm>

#include "dbapp/core/design_part.h"
#include "dbapp/schema/catalogue/templates.h"
#include "dbapp/schema/catalogue/upkeep.h"
#include "foundation/page_state.h"
#include "objectdb/stores/database_manager.h"
#include "server/server.h"
#include "server/thrown.h"
#include "system/data_system.h"

using namespace dbapp;

namespace {

constexpr char kResults[] = "Convert";
constexpr char kBrokenTemplates[] = "BrokenTemplates";
constexpr char kBrokenUsers[] = "BrokenUsers";
constexpr char kBrokenRoot[] = "BrokenRoot";

// The two vectors grow together: a piece and its line have the same position.
struct Failures {
  std::vector<ConversionPiece> pieces;
  std::vector<HString> lines;
};

// Enters the id into the list of the broken, and answers what the member is called.
HString NoteBrokenMember(const char* noun, HObject* members, uint32_t id, HValues& broken) {
  AddOnce(broken, id);
  // The member serves only for its name. If it cannot be found the id is noted all the same, and
  // the text reads like "library 12 ()".
  auto* member = FindMember<HObject>(members, id);
  return HString::Formatted("%s %lu (%s)", noun, id,
                            member ? member->GetProperty("Name").GetString() : HString());
}

HString NoteBroken(const ConversionPiece& piece) {
  HTarget& catalogue = GetDBStore();
  switch (piece.kind) {
    case ConversionPiece::kLibrary:
      return NoteBrokenMember("library", catalogue.GetObject(kLibrariesKey), piece.id,
                              GetOrCreateChild<HValues>(catalogue, kBrokenLibrariesKey));
    case ConversionPiece::kTemplate:
      return NoteBrokenMember("template", catalogue.GetObject(kTemplatesKey), piece.id,
                              GetOrCreateChild<HValues>(catalogue, kBrokenTemplates));
    case ConversionPiece::kUser:
      return NoteBrokenMember("user", GetUsersObject(), piece.id,
                              GetOrCreateChild<HValues>(GetOrCreateConvertResults(), kBrokenUsers));
    case ConversionPiece::kCatalogue:
      // The catalogue has no id to list, so it leaves the switch and is marked by a flag.
      break;
  }
  SetFlag(catalogue, kBrokenRoot, true);
  return "the catalogue";
}

void NoteFailure(const ConversionPiece& piece, const HString& cause) {
  // NoteBroken runs before the check for duplicates, so the mark in the catalogue is set on every
  // failure, while the line and the log entry are made once per piece.
  const HString line = HString::Formatted("%s: %s", NoteBroken(piece), cause);
  Failures& failures = GetPageState<Failures>();
  if (std::ranges::count(failures.pieces, piece) != 0) return;
  failures.pieces.push_back(piece);
  failures.lines.push_back(line);
  GetCurrentServer().LogError(HString::Formatted("not converted: %s", line));
}

HString DescribeFailure(std::exception_ptr failure) {
  HString text = HString::Formatted("error %ld", HThrown(failure).code);
  const HString& details = GetCurrentSystem().GetErrorInfo();
  if (!details.IsEmpty()) text.AppendFormat(", %s", details);
  return text;
}

}  // namespace

void MarkConvertResult(const char* name) {
  SetFlag(GetOrCreateChild<HTarget>(GetOrCreateConvertResults(), "Result"), name, true);
}

HTarget* dbapp::FindConvertResults() { return FindChild<HTarget>(GetDBStore(), kResults); }

HTarget& dbapp::GetOrCreateConvertResults() {
  return GetOrCreateChild<HTarget>(GetDBStore(), kResults);
}

void dbapp::ForgetConvertResults() {
  HTarget& catalogue = GetDBStore();
  // The ids of broken users need no entry here, since they lie within kResults.
  for (const char* name : {kResults, kBrokenLibrariesKey, kBrokenTemplates}) {
    catalogue.RemoveObject(name);
  }
  catalogue.RemoveProperty(kBrokenRoot);
}

void dbapp::ReopenStoresForWriting() {
  HQXDataSystem& system = GetDBDataSystem();
  system.CommitAndClose();
  for (const char* store : {"Plexon", "DB", "Personal"}) {
    system.SetStoreMode(store, HDatabaseEntry::kWrite);
  }
  system.SetLibraryMode(HDatabaseEntry::kWrite);
}

bool dbapp::ConvertPiece(const ConversionPiece& piece, const std::function<void()>& work) {
  HQXDataSystem& system = GetDBDataSystem();
  // A failure must not take the caller's changes with it. No page restarts after a commit, so
  // whatever is caught below is a failure.
  system.CommitAndClose();
  // Clears details left by earlier work, which DescribeFailure would otherwise add to this piece's
  // cause.
  system.SetErrorInfo(HString());
  try {
    work();
    // Inside the try block, so that a commit that fails counts as a failure of the piece.
    system.CommitAndClose();
    return true;
  } catch (...) {
    const HString cause = DescribeFailure(std::current_exception());
    // The order matters: the cause is read first, then the half-done changes are dropped, and only
    // then is the note written, which would be lost with them otherwise.
    system.CloseStores();
    NoteFailure(piece, cause);
    system.CommitAndClose();
    return false;
  }
}

bool dbapp::IsCatalogueBroken() { return HasFlag(GetDBStore(), kBrokenRoot); }

const std::vector<HString>& dbapp::GetConversionFailures() {
  return GetPageState<Failures>().lines;
}

bool dbapp::HasTimeRunOut(int32_t start_time, int32_t limit_seconds) {
  // The difference is taken in 64 bits, so it cannot overflow. With a start of 1000 and a limit of
  // 30, time is left at 1030 and has run out at 1031.
  return limit_seconds > 0 && int64_t{CurrentTimeStamp()} - start_time > limit_seconds;
}

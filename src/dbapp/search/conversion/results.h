// A conversion is done in pieces, each of which is committed whole or not at all, and notes in the
// catalogue how they went:
//
//   Convert                       the users and groups that were matched       id_mapping.h
//     Result                      a flag for each kind of setting that was taken over
//     BrokenUsers                 the ids of those whose personal data stays unconverted
//   BrokenDBs, BrokenTemplates    the ids of the stores that stay as they were
//   BrokenRoot                    a flag: the catalogue itself could not be converted
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "foundation/text/string.h"

class HTarget;

// Sets the flag of that name in "Result".
void MarkConvertResult(const char* name);

namespace dbapp {

// "Convert".
HTarget* FindConvertResults();
HTarget& GetOrCreateConvertResults();
// Drops all that an earlier run has noted.
void ForgetConvertResults();

// Commits and closes all stores; those that a conversion changes open for writing from then on,
// also on a command line.
void ReopenStoresForWriting();

// A library, a template or a user by the id, or the catalogue.
struct ConversionPiece {
  enum Kind { kLibrary, kTemplate, kUser, kCatalogue };

  Kind kind;
  uint32_t id = 0;

  bool operator==(const ConversionPiece&) const = default;
};

// Does the work and commits it. If it throws, all that it changed is dropped, and the piece is
// noted as broken instead, once however often it fails; the answer is false then. Either way every
// stored object dies.
bool ConvertPiece(const ConversionPiece& piece, const std::function<void()>& work);

bool IsCatalogueBroken();

// A line for each piece that broke in this process, as the error log has it too: "library 12
// (Orders): error kErrorNewerFormat".
const std::vector<HString>& GetConversionFailures();

// Whether more than so many seconds have passed since the start; never with a limit of 0.
bool HasTimeRunOut(int32_t start_time, int32_t limit_seconds);

}  // namespace dbapp

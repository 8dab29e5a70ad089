#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "foundation/values/lists.h"
#include "foundation/values/properties.h"

namespace reports {

// The fields of one line of an import, from the first on.
class ImportLine {
 public:
  explicit ImportLine(const HStringList& fields)
      : fields_(fields), next_(fields.GetHeadPosition()) {}

  bool HasField() const { return next_ != nullptr; }
  // The next field without the white space at its ends; empty after the last.
  HString Take();
  // Its parts between ";" in the same way, but for empty ones.
  std::vector<HString> TakeList();

 private:
  const HStringList& fields_;
  HStringList::Position next_;
};

// A company or a member; the id is 0 for one that is only a name.
struct ImportedName {
  uint32_t id = 0;
  HString name{};
};
using ImportedNames = std::vector<ImportedName>;

}  // namespace reports

namespace HReportLogic {

// Makes a report of texts, through the request's draft. They are, as far as they go:
//
//   subject, the author's name, his group, the time of creation ("2024/5/1 9:30"),
//   companies, the partner, members, the date, start and end ("9:30"),
//   an answer for each item of the form but those for files,
//   any text to make it private, and the users to notify
//
// The partner and the times are left out where the form has them disabled.
//
// Answers 0, or without a report: -1 for a null `start`, kErrorUnknownCompany for an unknown
// company, kErrorBlankText without members, or the code of what has failed. Only
// kErrorTooManyReports, too many reports, is raised.
int32_t CreateReportFromArguments(const HStringList& arguments, HStringList::Position start);

// Each takes one field, and does nothing after the last.
void ReadImportText(reports::ImportLine& line, const HString& name, HProperties& form);
void ReadImportValue(reports::ImportLine& line, uint32_t item_id, HProperties& form);
// Each is "CODE/NAME", where the card with that code counts, or a name alone. False for an unknown
// code.
bool ReadImportCompanies(reports::ImportLine& line, reports::ImportedNames& companies);
void ReadImportMembers(reports::ImportLine& line, reports::ImportedNames& members);
// Adds the ids of those who are users, under that name.
void ReadImportUser(reports::ImportLine& line, const HString& name, HProperties& form);

}  // namespace HReportLogic

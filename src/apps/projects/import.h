#pragma once

#include <cstdint>
#include <span>

#include "apps/projects/tree/tasks.h"

// Fills a project from rows of text, through the operations that pages use. The caller splits the
// file, and makes the project first (NewProject). A row begins with its kind:
//
//   Project     name, first day, last day, private, finish, memo, leader, N, N members
//   Theme       name, path of the parent, first day, last day, leader, memo
//   Task        name, path of the parent, first day, last day, start, finish, memo,
//               a value for each item, N, N members
//   Item        name, type, columns, rows
//   Link        name, address, new window
//   Milestone   day, name, memo
//
// A user is two fields, his name and his id; a day is written "2024/5/1". A theme or a task whose
// parent has one of that name changes it.
namespace projects {

// Hands out the fields of a row one by one, without white space at their ends.
class RowFields {
 public:
  explicit RowFields(std::span<const HString> fields) : rest_(fields) {}

  bool HasMore() const { return !rest_.empty(); }
  // Empty beyond the last.
  HString Take();
  // kErrorBlankText beyond the last.
  HString Require();

 private:
  std::span<const HString> rest_;
};

}  // namespace projects

// Each answers 0, or why the row was refused, and then nothing has changed: kErrorBlankText for a
// missing field, kErrorBadDate for a day that is none, one of the import's codes of errors.h, or
// the error of the operation.
namespace HProjectLogic {

// The parameters tell the project's "PID". "Off" makes tasks new to nobody. Items, links and
// milestones are passed over unless "New" says that the project was made for this import.
int32_t ImportRow(std::span<const HString> row, HObject* parameters);

// What follows the kind.
int32_t ImportProjectRow(projects::RowFields& fields, uint32_t project_id);
int32_t ImportThemeRow(projects::RowFields& fields, uint32_t project_id);
int32_t ImportTaskRow(projects::RowFields& fields, uint32_t project_id, projects::Notices notices);
int32_t ImportItemRow(projects::RowFields& fields, uint32_t project_id);
int32_t ImportLinkRow(projects::RowFields& fields, uint32_t project_id);
int32_t ImportMilestoneRow(projects::RowFields& fields, uint32_t project_id);

// The user whom the next two fields name, by his id first. 0 when there is none, and when a project
// is given of which he is no member.
uint32_t ParseUserField(projects::RowFields& fields, uint32_t project_id = 0);

}  // namespace HProjectLogic

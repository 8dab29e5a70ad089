// Libraries for tests. All of it works within a request.
#pragma once

#include <gmock/gmock.h>

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "dbapp/core/access/access_settings.h"
#include "dbapp/core/indexes/creator_index.h"
#include "dbapp/core/indexes/sort_definitions.h"
#include "dbapp/core/indexes/time_indexes.h"
#include "dbapp/core/records/record_update.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/catalogue/library_files.h"
#include "dbapp/schema/fields/field_changes.h"
#include "dbapp/schema/folders/folder.h"
#include "dbapp/schema/queries/query.h"
#include "dbapp/schema/records/record_list.h"
#include "server/arguments.h"
#include "server/stored.h"
#include "support/installation.h"

namespace test_library {

using Values = std::map<uint32_t, HValue>;
using Numbers = std::vector<uint32_t>;

// The arguments of "Type=Number&Name=Price", typed as a request's are.
inline HProperties Form(std::string_view query) {
  HStringArray pairs;
  pairs.AddSplit(query, '&');
  HProperties form;
  for (const HString& pair : pairs) {
    const int sign = pair.FindChar('=');
    form.Add(pair.Left(sign))->value = ParseArgument(pair.MidFrom(sign + 1));
  }
  return form;
}

template <class... Arguments>
HProperties Form(const char* format, const Arguments&... arguments) {
  return Form(HString::Formatted(format, arguments...).View());
}

// In a folder of its own. Only the visitor may edit it.
inline uint32_t MakeLibrary(const char* name = "Orders") {
  HDBDatabase& entry = AddCatalogueEntry(AddMember<HDBFolder>(dbapp::GetAllFolders()));
  entry.SetPropertyText("Name", name);
  SetAccessFromValues(GetOrCreateAccessChild(entry, HDBDatabase::kEditAccess),
                      Form("%lu=15", dbapp::GetVisitorId()));
  CreateLibraryRoot(entry).SetPropertyText("Name", name);
  return entry.GetOID();
}

// Values and indexes as an editor keeps them, without its checks and calculations.
inline uint32_t AddRecord(uint32_t library, const Values& values) {
  const dbapp::RecordUpdate update(GetLibraryRoot(library));
  for (const auto& [field, value] : values) update.GetRecord().SetValueAt(field, value);
  return update.GetRecord().GetNumber();
}

inline void EditRecord(uint32_t library, uint32_t number, const Values& values) {
  HTarget& root = GetLibraryRoot(library);
  HDBRecord& record = dbapp::GetRecord(root, number);
  const dbapp::RecordUpdate update(root, record);
  TouchRecordModified(root, record);
  for (const auto& [field, value] : values) record.SetValueAt(field, value);
}

inline HValue GetValue(uint32_t library, uint32_t number, uint32_t field) {
  return dbapp::GetRecord(GetLibraryRoot(library, LibraryMode::kAsOpen), number).GetValueAt(field);
}

// The records on the list's page; none for no list.
inline Numbers ListPage(HObject* list) {
  Numbers numbers;
  for (HDBRecord* record : ListMembers<HDBRecord>(list)) numbers.push_back(record->GetNumber());
  return numbers;
}

// A stored query with one condition "EQ".
inline HDBQuery& AddQuery(uint32_t library, uint32_t field, const char* text) {
  HDBQuery& query = GetOrCreateLibraryQueries(library).AddNew();
  HTarget& condition = query.AddCondition(1);
  condition.SetProperty("FID", field);
  condition.SetProperty("Expr", "EQ");
  condition.SetProperty("Text", text);
  return query;
}

}  // namespace test_library

inline void PrintTo(const HValue& value, std::ostream* out) {
  *out << "type " << value.GetType() << " \"" << value.GetString() << '"';
}

// Designing a library and filling it, as its designer and its users would.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "dbapp/schema/notices/notification_condition.h"
#include "dbapp/schema/views/view.h"
#include "foundation/values/properties.h"
#include "sample/sample.h"

class HDBQuery;

namespace sample {

using Arguments = std::vector<RequestArgument>;
// Subjects of an access list, "All", "Creator" or an id, with their rights (HDBRights).
using Grants = std::vector<std::pair<HValue, int32_t>>;

HProperties MakeForm(const Arguments& arguments);
HProperties MakeAccessForm(const Grants& grants);

// Fields go by the names that they were given here, without the company's markup.
class LibraryBuilder {
 public:
  // A new library in that folder, whose design only the owner may change.
  LibraryBuilder(const Company& company, const char* owner, uint32_t folder, const HString& name,
                 const char* memo);

  uint32_t GetId() const { return id_; }
  uint32_t operator[](std::string_view field) const;

  // A request of the owner, long ago. The operations below it belong into one.
  void Design(const std::function<void()>& work) const;
  HTarget& GetRoot() const;
  void AddField(const char* name, const char* type, Arguments settings = {});
  // The setting "Options".
  HString JoinLines(std::initializer_list<const char*> choices) const;
  HDBView& AddView(const char* name, HDBView::Kind kind,
                   std::initializer_list<const char*> fields) const;
  HDBQuery& AddQuery(const char* name) const;
  HTarget& AddCondition(HDBQuery& query, const char* field, const char* operation,
                        const HValue& text) const;
  void AddRule(const NotificationRuleSettings& settings) const;

  // Each of these is one request. The values stand under the names of their fields; a part of a
  // field follows its name behind a blank: "作業時間 _Hour".
  uint32_t AddRecord(const char* account, const When& when, const Arguments& values) const;
  void EditRecord(const char* account, const When& when, uint32_t record,
                  const Arguments& values) const;
  void HandleTask(const char* account, const When& when, uint32_t record, const Arguments& values,
                  const HString& comment) const;
  // The file, if one is named, holds the text too.
  void Comment(const char* account, const When& when, uint32_t record, const HString& text,
               const HString& file_name = {}) const;
  // A draft file of the user, for the value of a File field.
  uint32_t Upload(const char* account, const When& when, const HString& name,
                  std::string_view bytes) const;

 private:
  void SendValues(uint32_t record, const Arguments& values) const;
  void LockRecord(uint32_t record) const;

  const Company& company_;
  const char* owner_;
  uint32_t id_ = 0;
  std::map<std::string, uint32_t, std::less<>> fields_;
};

}  // namespace sample

/*
 * Makes a report out of one line of text fields by filling the request's draft and handing it to
 * CreateReport. ReadReport takes the fields in the order of the format, through one ImportLine
 * that moves on with each take. Import then refuses what is incomplete, fills and checks the
 * draft, creates the report, and adds the companies and the members who are no users. Errors
 * travel as exceptions up to CreateReportFromArguments, which turns them into codes.
 */
#include "apps/reports/import.h"

#include <algorithm>

#include "apps/address/cards.h"
#include "apps/comments/simple_replies.h"
#include "apps/reports/draft.h"
#include "apps/reports/form.h"
#include "apps/reports/life_cycle.h"
#include "foundation/text/text_functions.h"
#include "server/input.h"
#include "server/uploads.h"

using namespace reports;
using namespace HReportLogic;

namespace {

constexpr int32_t kNothingRead = -1;

// What a line tells.
struct ImportedReport {
  Stamp creation;
  DraftHead head;
  ImportedNames companies;
  ImportedNames members;
  HProperties form;
  Privacy privacy = Privacy::kPublic;
};

notify::Person ReadAuthor(ImportLine& line) {
  const HString name = line.Take();
  const HTarget* user = FindUserByName(name);
  // An unknown author keeps his name with id 0, and CreateReport then subscribes nobody as the
  // author.
  return {user ? user->GetOID() : 0, name};
}

// Empty for a text that is none.
HValue ReadTimeStamp(ImportLine& line) {
  HDateTime moment;
  int32_t seconds = 0;
  const bool is_valid =
      ParseDateTimeText(line.Take(), moment) && HTimeStamp::SetDateTime(seconds, moment);
  return is_valid ? HValue::TimeStamp(seconds) : HValue();
}

// The calls cannot change places, since each takes what comes next. With the partner and the times
// enabled the answers start at the 11th field, with both disabled at the 8th.
void ReadReport(ImportLine line, ImportedReport& report) {
  report.head.subject = line.Take();
  report.creation.person = ReadAuthor(line);
  ReadImportText(line, kGroup, report.form);
  report.creation.time = ReadTimeStamp(line);
  if (!ReadImportCompanies(line, report.companies)) throw HQXException(kErrorUnknownCompany);
  if (IsBuiltInEnabled(kPartnerItem)) report.head.partner = line.Take();
  ReadImportMembers(line, report.members);
  ParseSlashDate(line.Take(), report.head.date);
  if (IsBuiltInEnabled(kTimeItem)) {
    ParseColonTime(line.Take(), report.head.start);
    ParseColonTime(line.Take(), report.head.end);
  }
  // Disabled items are listed too, so disabling one does not shift the fields behind it;
  // CreateReport leaves its answer out.
  for (const FormItem& item : ListAllItems()) {
    if (!item.is_file) ReadImportValue(line, item.id, report.form);
  }
  // Any text counts, even "0" or "no".
  if (!line.Take().IsEmpty()) report.privacy = Privacy::kPrivate;
  ReadImportUser(line, kNotify, report.form);
}

void FillDraft(ImportedReport& report) {
  HProperties& form = report.form;
  for (const ImportedName& member : report.members) form.Add("Member")->value = member.id;
  form.SetValue("SimpleReplyConfig", 1);
  form.SetValue("SimpleReplyEnable", 1);
  form.SetValue("SimpleReplyNameDirect", GetDefaultSimpleReplyName());
  // Must come before both setters, or it would wipe what they store.
  ClearDraft();
  SetDraftNotify(form);
  SetDraft(report.head, form, HMultiPart());
}

// All that can be refused is refused before the report is made: a failure is only answered, and so
// the request goes on to commit.
void Import(ImportLine line) {
  ImportedReport report;
  ReadReport(line, report);
  // AddReportCompany would throw on a blank name when the report already exists, so that is ruled
  // out here. A part that is just "/" gives such a name.
  if (report.members.empty() ||
      std::ranges::any_of(report.companies, &HString::IsEmpty, &ImportedName::name)) {
    throw HServerException(kErrorBlankText);
  }
  FillDraft(report);
  // The members may all be plain names with id 0, which the draft cannot resolve to users; that
  // there is at least one was tested above.
  CheckDraft(MemberRule::kOptional);

  const uint32_t report_id = CreateReport(report.creation, report.privacy);
  for (const auto& [id, name] : report.companies) AddReportCompany(report_id, id, name);
  for (const auto& [id, name] : report.members) {
    // Users have already come in through the draft, so adding them here would list them twice.
    if (id == 0) AddReportMember(report_id, id, name);
  }
}

HString Trimmed(HString text) {
  text.Trim();
  return text;
}

}  // namespace

namespace reports {

HString ImportLine::Take() { return Trimmed(fields_.GetNextOrEmpty(next_)); }

std::vector<HString> ImportLine::TakeList() {
  HArgs parts;
  SplitText(Take(), ";", parts);
  std::vector<HString> list;
  for (int32_t i = 0; i < parts.GetCount(); ++i) list.push_back(Trimmed(parts[i].GetString()));
  // Follows the trimming, so that parts of mere white space go too: "a; ;b" gives "a" and "b".
  std::erase_if(list, [](const HString& part) { return part.IsEmpty(); });
  return list;
}

}  // namespace reports

namespace HReportLogic {

int32_t CreateReportFromArguments(const HStringList& arguments, HStringList::Position start) {
  if (!start) return kNothingRead;
  try {
    Import(ImportLine(arguments));
    return 0;
  } catch (const HToolsException& error) {
    if (error.GetCode() == kErrorTooManyReports) throw;
    return error.GetCode();
  }
}

void ReadImportText(ImportLine& line, const HString& name, HProperties& form) {
  // An empty field still adds an empty value; a missing one adds nothing.
  if (line.HasField()) form.Add(name)->value = line.Take();
}

void ReadImportValue(ImportLine& line, uint32_t item_id, HProperties& form) {
  ReadImportText(line, HString::Formatted("%lu", item_id), form);
}

bool ReadImportCompanies(ImportLine& line, ImportedNames& companies) {
  for (const HString& part : line.TakeList()) {
    const std::string_view text = part.View();
    const size_t slash = text.find('/');
    // "C1/Mill" looks up the card C1 and takes the name from it, "Mill" is a name alone, and
    // "/A/B" is the name "A/B", so a name may contain a slash if the part begins with one.
    if (slash == 0 || slash == text.npos) {
      companies.push_back({.name = Trimmed(HString(text.substr(slash == 0 ? 1 : 0)))});
      continue;
    }
    HRecord* card = AddressLogic::FindCompanyBySign(Trimmed(HString(text.substr(0, slash))));
    if (!card) return false;
    // AddReportCompany does not look for duplicates, so a second mention of a card is dropped
    // here.
    if (std::ranges::count(companies, card->GetOID(), &ImportedName::id) > 0) continue;
    companies.push_back({card->GetOID(), card->GetProperty("LongName").GetString()});
  }
  return true;
}

void ReadImportMembers(ImportLine& line, ImportedNames& members) {
  for (const HString& name : line.TakeList()) {
    HTarget* user = FindUserByName(name);
    members.push_back(user ? ImportedName{user->GetOID(), user->GetProperty(kName).GetString()}
                           : ImportedName{.name = name});
  }
}

void ReadImportUser(ImportLine& line, const HString& name, HProperties& form) {
  for (const HString& user_name : line.TakeList()) {
    // Names that belong to no user are dropped here, whereas ReadImportMembers keeps them.
    if (const HTarget* user = FindUserByName(user_name)) form.Add(name)->value = user->GetOID();
  }
}

}  // namespace HReportLogic

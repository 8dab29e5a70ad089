/*
 * Answers the properties that pages read from projects, themes, tasks and documents, many of them
 * computed at the moment of asking. Each GetProperty looks the name up in a table of its own and
 * passes what it does not know to its base class, down to the stored record. View and marks are
 * caught on writing, so they stay in memory. A chart row needs the view to be set before its spans
 * are read.
 */
#include "apps/projects/objects/nodes.h"

#include <utility>

#include "apps/comments/comment_thread.h"
#include "apps/projects/objects/path_markup.h"
#include "apps/projects/store.h"
#include "apps/projects/unread.h"
#include "apps/users/membership.h"
#include "foundation/values/flag.h"
#include "server/stored.h"
#include "server/system.h"

using namespace projects;

namespace {

bool IsNamed(const char* name, std::string_view wanted) { return name && IsSameName(name, wanted); }

// Climbs from the node to the top and puts each name in front. For task T in theme A of project P
// this gives P\A\T, or A > T below the project, which is known by having no parent. The node's own
// name is there in any case.
HString JoinPath(HObject& node, const char* separator, PathStart start) {
  HString path = GetText(node, kName);
  for (HObject* above = FindParent(node); above; above = FindParent(*above)) {
    if (start == PathStart::kBelowProject && !FindParent(*above)) break;
    path = GetText(*above, kName) + separator + path;
  }
  return path;
}

// The order of the tests decides. With first day 3 and last day 9, a task not started on day 5 is
// late, a started one is on time, and on day 10 both are late until they are finished. The last
// day itself is not late yet. The late mark outranks a start, but not a finish.
HValue GetStatus(HObject& task) {
  const HValue today = GetCurrentSystem().GetRequestDate();
  const auto is_past = [&](const char* key) { return task.GetProperty(key).Compare(today) < 0; };
  if (HasValue(task, kFinish)) return HProjectTask::kStatusFinished;
  if (HasValue(task, kLate) || is_past(kLastDay)) return HProjectTask::kStatusLate;
  if (HasValue(task, kStart)) return HProjectTask::kStatusOnTime;
  return is_past(kFirstDay) ? HProjectTask::kStatusLate : HValue();
}

HValue JoinMemberNames(HObject& task) {
  if (!FindRelation(task, kMembers)) return HValue();
  HString names;
  for (HObject* member : ListRelated(task, kMembers)) {
    HObject* user = users::FindUser(GetId(*member, kUserId));
    // The user's present name is preferred; the one kept with the member serves when the user is
    // gone. Blank names are skipped together with their separator.
    const HString name = GetText(user ? *user : *member, kName);
    if (!name.IsEmpty()) names += names.IsEmpty() ? name : ", " + name;
  }
  return names;
}

}  // namespace

HValue HProjectObject::GetProperty(const char* name) {
  struct Span {
    Spans (HProjectObject::*measure)();
    HValue Spans::*part;
  };
  static constexpr Named<Span> kSpans[] = {
      {"PreSpan", {&HProjectObject::MeasurePlan, &Spans::before}},
      {"Span", {&HProjectObject::MeasurePlan, &Spans::bar}},
      {"PostSpan", {&HProjectObject::MeasurePlan, &Spans::behind}},
      {"RPreSpan", {&HProjectObject::MeasureWork, &Spans::before}},
      {"RSpan", {&HProjectObject::MeasureWork, &Spans::bar}},
      {"RPostSpan", {&HProjectObject::MeasureWork, &Spans::behind}},
  };
  // Measured anew on each request, so a changed view or period shows at once.
  if (const Span* span = FindNamed(kSpans, name)) return (this->*span->measure)().*span->part;
  if (const bool* mark = FindMark(name)) return TrueOrEmpty(*mark);
  if (IsNamed(name, "Class")) return GetClassName();
  if (IsNamed(name, "PathString")) return JoinPath(*this, "\\", PathStart::kProject);
  if (IsNamed(name, "PathWay")) return JoinPath(*this, " > ", PathStart::kBelowProject);
  return HRecord::GetProperty(name);
}

// Both ways of writing go through SetUnstored first; a setter that left it out would store the
// view and the marks with the record.
void HProjectObject::SetProperty(const char* name, const HValue& value) {
  if (!SetUnstored(name, value)) HRecord::SetProperty(name, value);
}

void HProjectObject::PutProperty(const char* name, const HValue& value) {
  if (!SetUnstored(name, value)) HRecord::PutProperty(name, value);
}

// Gives the place of the mark, so that reading and writing share one table. Null means that the
// name is no mark.
bool* HProjectObject::FindMark(const char* name) {
  static constexpr Named<bool HProjectObject::*> kMarks[] = {{"Enable", &HProjectObject::enable_},
                                                             {"Child", &HProjectObject::child_},
                                                             {"Next", &HProjectObject::next_}};
  const auto* mark = FindNamed(kMarks, name);
  return mark ? &(this->**mark) : nullptr;
}

bool HProjectObject::SetUnstored(const char* name, const HValue& value) {
  static constexpr Named<HValue HProjectObject::*> kView[] = {
      {"ViewDate", &HProjectObject::view_date_}, {"ViewMonth", &HProjectObject::view_months_}};
  if (const auto* part = FindNamed(kView, name)) {
    this->** part = value;
    return true;
  }
  bool* mark = FindMark(name);
  // Any value that is not empty sets the mark; an empty one clears it.
  if (mark) *mark = !value.IsEmpty();
  return mark != nullptr;
}

Period HProjectObject::GetView() const {
  return GetViewedPeriod(view_date_.GetDate(), view_months_.GetLong());
}

Spans HProjectObject::MeasurePlan() { return MeasureSpans(GetPeriod(*this), GetView()); }

Spans HProjectObject::MeasureWork() {
  // Without a start there is no bar, only an empty row for the view. A task started on day 3 and
  // not finished has a bar up to the date of the request, so it grows from day to day.
  if (!HasValue(*this, kStart)) return MeasureEmptyRow(GetView());
  const HDate last = HasValue(*this, kFinish) ? GetProperty(kFinish).GetDate()
                                              : GetCurrentSystem().GetRequestDate();
  return MeasureSpans({GetProperty(kStart).GetDate(), last}, GetView());
}

HValue HProject::GetProperty(const char* name) {
  if (!IsNamed(name, kName)) return HProjectObject::GetProperty(name);
  // The name is looked up in the list under the project's id; without an element there it is
  // empty, whatever the record may hold.
  HObject* element = FindListElement(GetProjectId());
  return element ? element->GetProperty(kName) : HValue();
}

HObject* HProject::GetObject(const char* name) {
  static constexpr Named<NewDocuments> kDocumentLists[] = {
      {"DocNotified", NewDocuments::kAll}, {"DocMentionNotified", NewDocuments::kMentionsOnly}};
  if (const NewDocuments* which = FindNamed(kDocumentLists, name)) {
    // The flag is raised by the first request under either name, so the list is filled once and
    // later changes do not show in this object. The pointer handed out is to a member and lasts no
    // longer than the project.
    if (!std::exchange(has_documents_, true)) {
      HProjectLogic::CollectUnreadDocuments(*this, unread_documents_, *which);
    }
    return &unread_documents_;
  }
  if (!IsNamed(name, "TaskNotified")) return HProjectObject::GetObject(name);
  if (!std::exchange(has_tasks_, true)) HProjectLogic::CollectUnreadTasks(*this, unread_tasks_);
  return &unread_tasks_;
}

uint32_t HProject::GetProjectId() { return GetId(*this, kProjectId); }

HValue HProjectTheme::GetProperty(const char* name) {
  static constexpr Named<HString (*)(HObject&)> kComputed[] = {{"Path", FormatThemePath},
                                                               {"LinkPath", FormatThemeLinkPath}};
  // FormatThemePath asks the parent for its own "Path", so a nested theme comes back here once for
  // each theme above it.
  if (const auto* compute = FindNamed(kComputed, name)) return (*compute)(*this);
  return HProjectObject::GetProperty(name);
}

HValue HProjectTask::GetProperty(const char* name) {
  // Looked up before the record, so a stored value under one of these names is not seen here. The
  // lambdas only turn markup into an HValue to fit the table.
  static constexpr Named<HValue (*)(HObject&)> kComputed[] = {
      {kStatus, GetStatus},
      {kMembers, JoinMemberNames},
      {"Link", [](HObject& task) { return HValue(FormatTaskLink(task)); }},
      {"Path", [](HObject& task) { return HValue(FormatTaskPath(task)); }},
      {"LinkPath", [](HObject& task) { return HValue(FormatTaskLinkPath(task)); }},
  };
  if (const auto* compute = FindNamed(kComputed, name)) return (*compute)(*this);
  return HProjectObject::GetProperty(name);
}

HValue HProjectDoc::GetProperty(const char* name) {
  struct Keys {
    const char* of_comment;
    const char* of_document;
  };
  static constexpr Named<Keys> kLatest[] = {
      {"LastModified", {"TimeStamp", kChangeTime}},
      {"LastNotified", {"TimeStamp", kChangeTime}},
      {"LastMID", {kUserId, "MID"}},
      {"LastNID", {kUserId, "MID"}},
      {"LastModifier", {"User", "Modifier"}},
      {"LastNotifier", {"User", "Modifier"}},
  };
  // Answered here because a document does not derive from HProjectObject.
  if (IsNamed(name, "Class")) return kClassName;
  const Keys* keys = FindNamed(kLatest, name);
  if (!keys && !IsNamed(name, "ContentsNotify")) return HTarget::GetProperty(name);

  HObject* comment = comments::FindNewestComment(*this);
  // Without a comment the order is -1, so the document's own change counts and the comment is not
  // touched below. For a change at 10:00 and a comment at 10:05 the order is positive: "LastMID"
  // is the comment's user, and "ContentsNotify" is false. At equal times the document's values are
  // given, yet "ContentsNotify" is false as well.
  const int order =
      comment ? comment->GetProperty("TimeStamp").Compare(GetProperty(kChangeTime)) : -1;
  if (!keys) return order < 0;
  return order > 0 ? comment->GetProperty(keys->of_comment) : GetProperty(keys->of_document);
}

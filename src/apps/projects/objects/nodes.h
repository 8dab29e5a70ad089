#pragma once

#include "apps/projects/objects/lists.h"
#include "apps/projects/objects/spans.h"
#include "objectdb/model/record.h"

// What projects, themes and tasks share. Beside what is stored, pages read:
//
//   Class                        the name of its class
//   PreSpan, Span, PostSpan      its row of the bar chart, in days, once "ViewDate" and "ViewMonth"
//                                (a number of months) are set
//   RPreSpan, RSpan, RPostSpan   the same for the days that were worked, until today at most
//   Enable, Child, Next          marks that they set themselves, or the filter of the tree does
//   PathString                   the names from the project down, joined by backslashes
//   PathWay                      the same without the project, joined by " > "
//
// The view and the marks are not stored.
class HProjectObject : public HRecord {
 public:
  static constexpr char kClassName[] = "ProjectObject";

  using HRecord::HRecord;
  const char* GetClassName() const override { return kClassName; }
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  void PutProperty(const char* name, const HValue& value) override;

 private:
  bool* FindMark(const char* name);
  // False for a name that is stored.
  bool SetUnstored(const char* name, const HValue& value);
  projects::Period GetView() const;
  projects::Spans MeasurePlan();
  projects::Spans MeasureWork();

  HValue view_date_;
  HValue view_months_;
  bool enable_ = true;
  bool child_ = false;
  bool next_ = false;
};

// Its "Name" is that of its element in the list of projects. The children "TaskNotified" and
// "DocNotified" are what is new to the login user, as it was when they were first asked for.
// "DocMentionNotified" is only where he is mentioned; it shares one collection with "DocNotified",
// and the name that is asked first fills it.
class HProject : public HProjectObject {
 public:
  static constexpr char kClassName[] = "Project";

  using HProjectObject::HProjectObject;
  const char* GetClassName() const override { return kClassName; }
  HValue GetProperty(const char* name) override;
  HObject* GetObject(const char* name) override;

  uint32_t GetProjectId();

 private:
  HProjectNotifiedCollection unread_tasks_;
  HProjectNotifiedCollection unread_documents_;
  bool has_tasks_ = false;
  bool has_documents_ = false;
};

// "Path" and "LinkPath" are markup: see path_markup.h.
class HProjectTheme : public HProjectObject {
 public:
  static constexpr char kClassName[] = "ProjectTheme";

  using HProjectObject::HProjectObject;
  const char* GetClassName() const override { return kClassName; }
  HValue GetProperty(const char* name) override;
};

// "Link", "Path" and "LinkPath" are markup. "Members" are their names, joined by ", ", and hide the
// relation from pages. "Status" is one of those below, or empty while its first day is to come.
class HProjectTask : public HProjectObject {
 public:
  static constexpr char kClassName[] = "ProjectTask";
  static constexpr char kStatus[] = "Status";
  static constexpr char kStatusLate[] = "Late";
  static constexpr char kStatusOnTime[] = "OK";
  static constexpr char kStatusFinished[] = "Finish";

  using HProjectObject::HProjectObject;
  const char* GetClassName() const override { return kClassName; }
  HValue GetProperty(const char* name) override;
};

// "LastModified", "LastMID" and "LastModifier" tell its last change or its newest comment, which
// ever is later; so do "LastNotified", "LastNID" and "LastNotifier". "ContentsNotify" is 1 while no
// comment has followed the last change, else 0.
class HProjectDoc : public HTarget {
 public:
  static constexpr char kClassName[] = "ProjectDoc";

  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }
  HValue GetProperty(const char* name) override;
};

#pragma once

#include "apps/projects/unreached/search/searches.h"
#include "apps/projects/unreached/search/walk.h"

// The projects, themes, tasks and documents that a search finds, "Rows" at a time, in the order of
// their trees. A private project is only searched for its members.
//
// Pages set "SearchText", or the child "SearchExpr" with "SearchAND", and tell each of the children
// "SearchProject", "SearchTheme", "SearchTask" and "SearchDoc" where to look. The scope is set by
// "EnableProject", "EnableTheme", "EnableTask", "EnableDoc", "Reverse", "UID", "ProjectStatus",
// "TaskStatus", "MemberProject", "SearchSetDate" and "SearchEndDate".
//
// A page begins at the position "HPID", "HTID", "HKID", "HBID", whether that matches or not. The
// same names with P, N and L for the H tell the previous, the next and the last page. The page is
// built once, when it is first walked or a position is read.
class HProjectCollection : public HObject, public HCollection {
 public:
  // The numbers are those that pages know.
  enum Kind : int32_t { kProjects = 1, kThemes = 2, kTasks = 4, kDocuments = 8 };

  HView GetInterface(HInterfaceKind kind) override;
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  HObject* GetObject(const char* name) override;
  bool SetObject(const char* name, HObject* object) override;
  HIterator* GetIterator() override;

  virtual void Build();
  virtual void SetKindEnabled(Kind kind, bool is_enabled);
  virtual bool IsKindEnabled(Kind kind) const;

 private:
  // The position whose id of that level the name means.
  uint32_t* FindPositionId(const char* name);
  HObject& GetSearch(projects::Level level);
  bool MatchKind(HObject& node, projects::Level level);
  void FillPage();
  // The match that lies a page before a position, or before the end; the first when there are
  // fewer.
  projects::Position FindPageBefore(const projects::Position& end);

  projects::Scope scope_;
  int32_t rows_ = 0;
  HProjectMapSearch project_search_;
  // For themes, tasks and documents.
  std::array<HProjectListSearch, projects::kLevels - 1> node_searches_;

  bool is_built_ = false;
  HProjectNotifiedCollection page_;
  projects::Position head_{};
  projects::Position previous_{};
  projects::Position next_{};
  projects::Position last_{};
};

namespace HProjectLogic {

// The one of this page.
HProjectCollection& GetProjectCollection();

}  // namespace HProjectLogic

#include "dbapp/values/relations/relation_links.h"

#include "dbapp/schema/design_part.h"
#include "dbapp/schema/fields/field.h"
#include "dbapp/schema/fields/field_relation.h"
#include "dbapp/schema/library.h"
#include "server/arguments.h"
#include "server/html/html_writer.h"
#include "server/server.h"

using namespace dbapp;

namespace {

std::vector<HDBFieldRelation*> ListRelations(uint32_t library) {
  HTarget& root = GetLibraryRoot(library, LibraryMode::kAsOpen);
  return ListMembers<HDBFieldRelation>(root.GetObject(kFieldRelationsKey));
}

void WriteIcon() {
  const HString folder = HCGIArgs::GetInstance().GetValue("IMG_PATH").GetString();
  WriteHtmlTagStart("img");
  WriteHtmlAttribute("border", "0");
  WriteHtmlAttribute("src", HString::Formatted("%s/zl_relation16.png", folder));
  WriteHtmlAttribute("align", "absMiddle");
  WriteHtmlTagEnd();
}

void WriteCaption(const HString& name) {
  WriteHtmlTagStart("span");
  WriteHtmlAttribute("style", "font-weight:normal;font-size:80%");
  WriteHtmlTagEnd();
  WriteHtmlEscaped(name);
  WriteHtmlEndTag("span");
}

}  // namespace

bool CanFollowFieldRelation(uint32_t library, uint32_t relation) {
  HTarget& root = GetLibraryRoot(library, LibraryMode::kAsOpen);
  return Require(FindFieldRelation(root, relation)).IsUsable();
}

bool IsFuzzyRelation(HTarget& root, uint32_t relation) {
  return HasFlag(Require(FindFieldRelation(root, relation)), HDBFieldRelation::kFuzzy);
}

std::vector<HDBFieldRelation*> CollectLinkRelations(uint32_t library, HDBField& field,
                                                    RelationLinkPlace place) {
  const char* shows_link = place == RelationLinkPlace::kForm ? HDBFieldRelation::kLinksInForms
                                                             : HDBFieldRelation::kLinksInLists;
  std::vector<HDBFieldRelation*> relations = ListRelations(library);
  std::erase_if(relations, [&](HDBFieldRelation* relation) {
    return !HasFlag(*relation, shows_link) || relation->GetSourceField() != &field ||
           !relation->IsUsable();
  });
  return relations;
}

uint32_t FindRelationInRequest(uint32_t library, const HProperties& arguments) {
  for (HDBFieldRelation* relation : ListRelations(library)) {
    const uint32_t id = relation->GetOID();
    if (arguments.Find(HString::Formatted("RL%lu", id).View())) return id;
  }
  return 0;
}

void WriteRelationLink(uint32_t library, uint32_t record, HDBFieldRelation& relation) {
  const char* page = HasFlag(relation, HDBFieldRelation::kSearches) ? "DBSearchResult" : "DBRecord";
  WriteHtmlTagStart("a");
  WriteHtmlAttribute("href", HString::Formatted("%s?page=%s&did=%lu&rid=%lu&rlid=%lu",
                                                GetCurrentServer().GetScriptAddress(), page,
                                                library, record, relation.GetOID()));
  WriteHtmlAttribute("target", "_blank");
  WriteHtmlTagEnd();
  WriteIcon();
  WriteCaption(relation.GetProperty(kPartName).GetString());
  WriteHtmlEndTag("a");
}

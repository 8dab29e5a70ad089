#include "dbapp/values/relations/relation_links.h"

#include "dbapp/core/design_part.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/field_relation.h"
#include "dbapp/core/library.h"
#include "dbapp/values/unreached/viewers/markup.h"
#include "foundation/values/properties.h"
#include "server/html/html_writer.h"
#include "server/server.h"

using namespace dbapp;

namespace {

std::vector<HDBFieldRelation*> ListRelations(uint32_t library) {
  HTarget& root = GetLibraryRoot(library, LibraryMode::kAsOpen);
  return ListMembers<HDBFieldRelation>(root.GetObject(kFieldRelationsKey));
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
  const HString address = HString::Formatted("%s?page=%s&did=%lu&rid=%lu&rlid=%lu",
                                             GetCurrentServer().GetScriptAddress(), page, library,
                                             record, relation.GetOID());
  markup::WriteStartTag("a", {{"href", address}, {"target", "_blank"}});
  markup::WriteStartTag("img", {{"border", "0"},
                                {"src", markup::GetIconAddress("zl_relation16.png")},
                                {"align", "absMiddle"}});
  markup::WriteElement("span", {{"style", "font-weight:normal;font-size:80%"}},
                       relation.GetProperty(kPartName).GetString());
  WriteHtmlEndTag("a");
}

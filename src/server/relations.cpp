#include "server/relations.h"

HMap& GetOrCreateMap(HObject& parent, const char* name, const char* class_name) {
  return Require(AsMap(GetOrCreateObject(&parent, name, kAnyView, class_name)));
}

HMap& GetOrCreateMapRelation(HObject& owner, const char* name, const char* peer_name,
                             const char* class_name) {
  return Require(AsMap(GetOrCreateRelation(&owner, name, kKeyed, peer_name, class_name)));
}

HCollection& GetOrCreateListRelation(HObject& owner, const char* name, const char* peer_name,
                                     int32_t kind, const char* class_name) {
  return Require(AsCollection(GetOrCreateRelation(&owner, name, kind, peer_name, class_name)));
}

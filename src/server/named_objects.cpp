#include "server/named_objects.h"

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/values/vector.h"
#include "objectdb/model/collection.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/relation.h"
#include "objectdb/model/target.h"
#include "objectdb/stores/database.h"
#include "server/system.h"

namespace {

constexpr const char* kMainStore = "Plexon";

HObject* RequireView(HObject* object, HInterfaceKind view) {
  if (!object || (view != kAnyView && object->GetInterface(view).IsEmpty())) {
    throw HServerException(kErrorObjectMissing);
  }
  return object;
}

HPersist* NewObject(HDatabase* store, const char* class_name) {
  HPersist* object = store ? store->CreateObject(class_name) : nullptr;
  if (!object) throw HServerException(kErrorCannotMakeObject);
  return object;
}

// The store that new children of the object belong to.
HDatabase* GetStoreOf(HObject* object) {
  if (HPersist* persist = AsPersist(object)) return persist->GetDatabase();
  auto* system = dynamic_cast<HSystem*>(object);
  return system ? system->GetDatabase(kMainStore) : nullptr;
}

}  // namespace

HObject* GetOrCreateObject(HObject* parent, const char* name, HInterfaceKind view,
                           const char* class_name) {
  if (!parent) throw HServerException(kErrorObjectMissing);
  HObject* child = parent->GetObject(name);
  if (!child && class_name) {
    HDatabase* const store = GetStoreOf(parent);
    const HMissingObjects missing(store);
    child = NewObject(store, class_name);
    if (!parent->SetObject(name, child)) throw HServerException(kErrorCannotMakeObject);
  }
  return RequireView(child, view);
}

HObject* GetOrCreateRelation(HObject* object, const char* name, int32_t kind, const char* peer_name,
                             const char* class_name) {
  HTarget* target = AsTarget(object);
  if (!target) throw HServerException(kErrorObjectMissing);
  if (HObject* relation = target->GetRelation(name)) return relation;
  const bool has_object = kind == kOneToMany || kind == kManyToMany || kind == kKeyed;
  if (!has_object || !peer_name || !class_name) throw HServerException(kErrorObjectMissing);
  const HMissingObjects missing(target->GetDatabase());
  HPersist* made = NewObject(target->GetDatabase(), class_name);
  if (!target->CreateRelation(name, made, peer_name, kind))
    throw HServerException(kErrorCannotMakeObject);
  return made;
}

HObject* GetCollectionOf(HObject* holder, uint32_t id, HInterfaceKind view) {
  HCollection* collection = AsCollection(holder);
  if (!collection) throw HServerException(kErrorObjectMissing);
  return RequireView(collection->GetByOID(id), view);
}

HPersist* NewObjectLike(const char* class_name, HObject* object) {
  HPersist* persist = AsPersist(object);
  return NewObject(persist ? persist->GetDatabase() : nullptr, class_name);
}

HPersist* NewObjectInDatabase(const char* class_name, const char* store_name) {
  HSystem& system = GetCurrentSystem();
  system.GetObject(store_name);  // opens the store on its first use
  return NewObject(system.GetDatabase(store_name), class_name);
}

HObject* FindCollectionItemByName(HCollection* collection, const HString& text, const char* key,
                                  uint32_t id_to_skip) {
  for (HListWalk items(collection); HObject* item = items.Next();) {
    if (item->GetOID() != id_to_skip && item->GetProperty(key).GetString() == text) return item;
  }
  return nullptr;
}

std::vector<uint32_t> ListIds(HObject* values) {
  std::vector<uint32_t> ids;
  const HVector* list = AsVector(values);
  for (int32_t i = 0; list && i < list->GetCount(); ++i) ids.push_back(list->GetAt(i).GetDWord());
  return ids;
}

HObject* GetUsersObject() {
  return RequireView(GetCurrentSystem().GetObject("Users"), HInterfaceKind::kCollection);
}

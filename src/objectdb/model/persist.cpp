/*
 * Tracks whether an object in memory matches its stored record, and lets collection items load and
 * unload objects by id. A change passes through SetModified, which queues the object with the
 * database once it has an id. Unloading is allowed only when nothing is unsaved and nobody outside
 * holds the object.
 */
#include "objectdb/model/persist.h"

#include "foundation/values/archive.h"
#include "objectdb/model/target.h"
#include "objectdb/stores/database.h"

HPersist::~HPersist() = default;

HView HPersist::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kPersist ? HView(this) : HObject::GetInterface(kind);
}

HPersist* HPersist::AsNeighbour(HObject* object) const {
  HPersist* other = AsPersist(object);
  return other && other->database_ == database_ ? other : nullptr;
}

void HPersist::SetModified() {
  if (modified_) return;
  modified_ = true;
  // An object without an id only keeps the flag; MakePersistent queues it later.
  if (oid_ != 0) database_->AddModified(this);
}

bool HPersist::MakePersistent() {
  if (!database_->AddObject(this)) return false;
  // Cleared first, because a change made before the object had an id may have set the flag, and
  // SetModified would then return without queuing the object.
  modified_ = false;
  SetModified();
  return true;
}

bool HPersist::Remove() { return oid_ != 0 && database_->RemoveObject(this); }

bool HPersist::IsUpToDate() const { return oid_ != 0 && !modified_ && storage_position_ >= 0; }

bool HPersist::CanUnload() {
  // References from the object's own parts do not keep it loaded: with two holders and two own
  // references it may go, with three holders it stays. The root always stays.
  return IsUpToDate() && CountHolders() <= CountOwnReferences() && database_->GetRoot() != this;
}

bool HPersist::Unload() { return CanUnload() && database_->UnloadObject(this); }

void HCollectionItem::Read(HArchive& archive) {
  // The old object is dropped first, or Resolve would go on answering it under the new id.
  object_.Set(nullptr);
  oid_ = archive.ReadDWord();
}

void HCollectionItem::Write(HArchive& archive) const { archive.WriteDWord(oid_); }

void HCollectionItem::SetObject(HPersist* object) {
  object_.Set(object);
  oid_ = object ? object->GetOID() : 0;
}

HPersist* HCollectionItem::Resolve(HDatabase* database, bool* newly_loaded) {
  if (newly_loaded) *newly_loaded = false;
  // An id of 0 means an empty item, for which the database is not asked.
  if (!object_.Get() && oid_ != 0) object_.Set(database->GetObject(oid_, newly_loaded));
  return GetLoaded();
}

bool HCollectionItem::CanUnload() const {
  HPersist* object = GetLoaded();
  return !object || object->CanUnload();
}

bool HCollectionItem::Unload() {
  HPersist* object = GetLoaded();
  return !object || object->Unload();
}

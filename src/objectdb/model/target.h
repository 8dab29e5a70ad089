#pragma once

#include <cstdint>
#include <memory>

#include "objectdb/model/named_members.h"
#include "objectdb/model/persist.h"
#include "objectdb/model/stored_properties.h"

class HRelationItem;

// A child under its name.
class HObjectItem : public HCollectionItem {
 public:
  using HCollectionItem::HCollectionItem;
};

// The stored object of most classes: named properties with a type, named children that it owns, and
// named relations to other objects. The three share one space of names: a name that one of them
// uses is refused by the others. ASCII case does not matter in names.
class HTarget : public HPersist {
 public:
  static constexpr char kClassName[] = "Object";

  explicit HTarget(HDatabase* database);
  ~HTarget() override;

  const char* GetClassName() const override { return kClassName; }
  HView GetInterface(HInterfaceKind kind) override;

  // Properties. Every write that is accepted marks the object modified. Object references are
  // refused.
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  void PutProperty(const char* name, const HValue& value) override;
  void RemoveProperty(const char* name) override;
  void RemoveAllProperties() override;
  bool CopyPropertiesTo(HObject* other) override;
  const HNamedMembers<HValue>& GetProperties() const { return properties_.GetAll(); }

  // Children. Only a new object of the same store can become one, and no ancestor; one that had the
  // name is removed from the store.
  HObject* GetObject(const char* name) override;
  bool SetObject(const char* name, HObject* object) override;
  bool RemoveObject(const char* name) override;
  virtual void RemoveAllObjects();
  // Ends the ownership: answers the object, which stays in the store. Null when there is no such
  // child.
  virtual HObject* DetachObject(const char* name);

  // Relations; the kinds are told in relation.h. A direct link of the same kind and name is
  // replaced, and ends also when the new one is refused by either side.
  virtual bool CreateRelation(const char* name, HObject* peer, const char* peer_name, int32_t kind);
  // The peer, or the relation's list or map; null when there is none.
  virtual HObject* GetRelation(const char* name);
  virtual HObject* GetRelationOfKind(const char* name, int32_t kind,
                                     HRelationItem** item = nullptr);
  virtual bool RemoveRelation(const char* name);

  bool MakePersistent() override;
  bool Remove() override;
  bool IsUpToDate() const override;
  bool CanUnload() override;
  bool Unload() override;
  void ReadBody(HDatabaseBuffer& buffer) override;
  void WriteBody(HDatabaseBuffer& buffer) const override;

 protected:
  // Whether the name may be written as a property. Marks the object modified when it answers true.
  virtual bool AcceptPropertyName(const char* name);
  int32_t CountOwnReferences() const override;

 private:
  friend class HRelation;

  // Whether the name may stand for a child or a relation.
  bool IsFreeName(const char* name) const;
  // Whether this is that new object, or lies somewhere below it.
  bool IsPartOf(HPersist& object) const;
  HPersist* ResolveChild(const char* name);

  bool CreateDirectRelation(const char* name, HPersist* peer, const char* peer_name, int32_t kind);
  bool CreateRelationObject(const char* name, HPersist* relation, const char* peer_name,
                            int32_t kind);
  HPersist* ResolveRelation(HRelationItem& item);
  // Ends the link on the other side.
  void UnlinkRelation(HRelationItem& item);
  bool LinkReverse(HTarget* peer, const char* name, const char* peer_name, int32_t kind);

  // What the other side of a relation asks for. `name` is the relation's name here, `peer_name` the
  // one on the side of `target`.
  void PutRelation(const char* name, HPersist* object, const char* peer_name, int32_t kind,
                   const HValue& key);
  bool AddRelationItem(const char* name, HTarget* target, const char* peer_name, int32_t kind,
                       const HValue& key = HValue());
  bool AddToRelationList(const char* name, HTarget* target, int32_t kind);
  // The reference back to the target; null when there is none of that kind and name.
  HRelationItem* FindBackReference(const char* name, HTarget* target, const char* peer_name,
                                   int32_t kind);
  bool RemoveBackReference(const char* name, HTarget* target, const char* peer_name, int32_t kind);
  bool RemoveFromRelationList(const char* name, HTarget* target, const char* peer_name,
                              int32_t kind);
  bool RemoveFromRelationMap(const char* name, HTarget* target, const char* peer_name,
                             const HValue& key);
  bool UpdateBackReferenceKey(const char* name, HTarget* target, const char* peer_name,
                              const HValue& key);

  HStoredProperties properties_;
  HNamedMembers<HObjectItem> children_;
  HNamedMembers<std::unique_ptr<HRelationItem>> relations_;
};

// Whether an object may have a child or a relation of that name: not empty, and none of
// "Properties", "Objects" and "Relations".
bool IsAllowedMemberName(const char* name);

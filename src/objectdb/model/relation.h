#pragma once

#include <cstdint>

#include "objectdb/model/container_list.h"
#include "objectdb/model/persist.h"

class HArchive;
class HTarget;

// How two stored objects are linked. The numbers are stored.
enum HRelationKind : int32_t {
  kOneToOne = 0,      // either side refers to the other
  kMemberOfList = 1,  // refers to the owner of a kOneToMany list that holds this object
  kOneToMany = 2,     // owns a list; each member refers back with kMemberOfList
  kManyToMany = 3,    // owns a list; each member owns one that holds this object
  kKeyed = 4,         // owns a map; each member refers back with kMemberOfMap
  kMemberOfMap = 5,   // refers to the owner of a kKeyed map, with this object's key there
};

// One side of a relation: the peer, or the list or map of peers that this side owns.
class HRelationItem : public HCollectionItem {
 public:
  HString name;
  // What the relation is called on the other side.
  HString peer_name;
  int32_t kind = kOneToOne;
  // The member's key in the owner's map, for kMemberOfMap.
  HValue key;

  // Whether the object is this side's own list or map of peers, and not the peer itself.
  bool OwnsObject() const { return kind >= kOneToMany && kind <= kKeyed; }

  // The name, the id, the peer's name, the kind and the key.
  void Read(HArchive& archive);
  void Write(HArchive& archive) const;
};

// The part of a relation's list or map that keeps the other side in step: members get a reference
// back when they come, and lose it when they go. A map calls the three operations itself and
// refuses the change when one answers false.
//
// The part works once its owner has found it (HTarget::GetRelation); before that it refuses every
// link.
class HRelation {
 public:
  virtual ~HRelation() = default;

  // Ties the part to the side that owns it. False when it is tied already.
  virtual bool Bind(HTarget* owner, const HRelationItem& item);
  // While the part is inactive the other side is taken care of by the caller, and nothing is done
  // here.
  virtual void SetActive(bool active) { active_ = active; }

  // A member is about to come in under the key (none in lists).
  virtual bool OnLink(HObject* peer, const HValue& key);
  // A member is about to go.
  virtual bool OnUnlink(HObject* peer);
  // A member moves to another key.
  virtual bool OnKeyChange(HObject* peer, const HValue& new_key);

 private:
  HTarget* GetOwner() const;

  // The owner stays in memory as long as the part does.
  HObjectPointer owner_;
  HString name_;
  HString peer_name_;
  int32_t kind_ = kOneToOne;
  bool active_ = true;
};

// A list that is one side of a relation. It links objects that are stored elsewhere: adding one
// does not adopt it, and removing one does not delete it. None comes or goes without its reference
// back, so AddLink and Detach are refused.
template <class List>
class HRelatedList : public List, public HRelation {
 public:
  using List::List;

  HView GetInterface(HInterfaceKind kind) override {
    if (kind == HInterfaceKind::kRelation) return static_cast<HRelation*>(this);
    return List::GetInterface(kind);
  }
  bool AddLink(HObject*) override { return false; }
  bool Detach(HObject*) override { return false; }

 protected:
  bool AcceptObject(HPersist* object) override { return OnLink(object, HValue()); }
  bool OnRemoveItem(HPersist* object) override { return OnUnlink(object); }
};

class HRelationList : public HRelatedList<HContainerList> {
 public:
  static constexpr char kClassName[] = "Relation";

  using HRelatedList::HRelatedList;
  const char* GetClassName() const override { return kClassName; }
};

// What views, queries, rules and the other named parts of a library's design have in common.
#pragma once

#include <cstdint>
#include <vector>

#include "objectdb/model/target.h"
#include "server/stored.h"

// What a test of a part does when the part, or something that it needs, is gone.
enum class OnMissingPart { kAnswerNo, kRaise };

namespace dbapp {

inline constexpr char kPartName[] = "Name";
// Of views, form views and rules: the ids of the fields that they show.
inline constexpr char kFieldIdsKey[] = "FIDs";

class DesignPart : public HTarget {
 public:
  using HTarget::HTarget;

  HString GetName() { return ReadText(kPartName); }

 protected:
  // The stored value, whatever a derived class tells pages under that name.
  HValue Read(const char* key) { return HTarget::GetProperty(key); }
  HString ReadText(const char* key) { return Read(key).GetString(); }
  int32_t ReadNumber(const char* key) { return Read(key).GetLong(); }
  uint32_t ReadId(const char* key) { return Read(key).GetDWord(); }
  bool ReadFlag(const char* key) { return ReadNumber(key) != 0; }
  void WriteFlag(const char* key, bool on) { SetFlag(*this, key, on); }

  // The child that lists values under that key, made when it is missing.
  HValues& GetValueList(const char* key) { return GetOrCreateChild<HValues>(*this, key); }
  // kErrorObjectMissing for a part that lies in no library.
  HTarget& GetOwnRoot();
};

// The parts of one class, in the order in which they are offered.
template <class Part>
class PartList : public HContainerList {
 public:
  using HContainerList::HContainerList;

  // Null for an unknown id, and for a member of another class.
  Part* FindPart(uint32_t id) { return FindMember<Part>(this, id); }
  std::vector<Part*> ListParts() { return ListMembers<Part>(this); }
  // An empty one at the end.
  Part& AddNew() { return AddMember<Part>(*this); }
};

// False for a missing part, or kErrorObjectMissing.
bool IsPresent(const HObject* part, OnMissingPart on_missing);

// kErrorBlankText for a name that is not UTF-8. One that another member of the list than `self` has
// throws the code as a plain number.
void CheckPartName(HObject& list, const HString& name, int32_t code, uint32_t self = 0);

// Leaves exactly these in the list.
void ReplaceValues(HVector& list, const std::vector<HValue>& values);

// The root of a library whose design is about to change, stamped with the time of that.
HTarget& StampLibraryRoot(uint32_t library);

}  // namespace dbapp

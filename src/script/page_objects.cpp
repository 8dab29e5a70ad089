#include "script/page_objects.h"

#include "foundation/values/named_table.h"
#include "objectdb/model/collection.h"
#include "objectdb/model/map.h"
#include "objectdb/model/record.h"
#include "objectdb/model/target.h"
#include "script/page_error.h"

namespace {

HValue GetCount(HObject* object) {
  if (HCollection* collection = AsCollection(object)) return collection->GetCount();
  if (const HVector* values = AsVector(object)) return values->GetCount();
  return HValue();
}

// A result that was reached from an object.
PageValue MakeResult(const PageValue& from, PageValue result) {
  if (result.GetObject()) {
    result.origin = from.origin;
    result.origin.Follow(from.GetObject());
  }
  return result;
}

}  // namespace

PageValue ReadMember(const PageValue& from, const char* name) {
  HObject* const object = from.GetObject();
  if (!object || IsHiddenName(name)) return {};
  PageValue value = object->GetProperty(name);
  if (value.IsNothing()) value = PageValue(object->GetObject(name));
  if (HTarget* target = value.IsNothing() ? AsTarget(object) : nullptr) {
    value = PageValue(target->GetRelation(name));
  }
  if (!value.IsNothing()) return MakeResult(from, std::move(value));
  if (IsSameName(name, "OID")) return HValue(object->GetOID());
  return IsSameName(name, "Count") ? GetCount(object) : HValue();
}

PageValue ReadElement(const PageValue& from, const HValue& key) {
  if (key.GetType() == HValue::kNone) return {};
  HObject* const object = from.GetObject();
  if (HMap* map = AsMap(object)) return MakeResult(from, PageValue(map->Seek(key)));
  if (key.GetType() != HValue::kString) {
    if (HRecord* record = AsRecord(object)) return record->GetValueAt(key.GetDWord());
    if (const HVector* values = AsVector(object)) {
      const int32_t place = key.GetLong();
      return place >= 0 && place < values->GetCount() ? values->GetAt(place) : HValue();
    }
    if (HCollection* collection = AsCollection(object)) {
      return MakeResult(from, PageValue(collection->GetByOID(key.GetDWord())));
    }
  }
  const HString name = key.GetString();
  return ReadMember(from, name);
}

PageValue CallMember(const PageValue& from, const char* name, const HArgs& arguments) {
  HObject* const object = from.GetObject();
  if (arguments.GetCount() == 1 && IsSameName(name, "Add")) {
    if (HVector* values = AsVector(object)) return HValue(values->Add(arguments[0]));
  }
  Origin origin = from.origin;
  origin.Follow(object);  // the call may end the object
  PageValue result = object->CallMethod(name, arguments);
  if (result.GetObject()) result.origin = std::move(origin);
  return result;
}

void SetMember(HObject& object, const char* name, const HValue& value) {
  if (HObject* const child = value.GetObject()) {
    object.SetObject(name, child);
  } else {
    object.SetProperty(name, value);
  }
}

void RemoveMember(HObject& object, const char* name) {
  if (!object.RemoveObject(name)) object.RemoveProperty(name);
}

ListWalk::ListWalk(const PageValue& list) {
  if (list.IsNothing()) return;
  HObject* const object = list.GetObject();
  if (HCollection* collection = AsCollection(object)) {
    iterator_ = collection->GetIterator();
  } else if (const HVector* values = AsVector(object)) {
    const auto walk = values->GetIterator();
    while (walk->HasNext()) values_.push_back(walk->Next());
    return;
  } else if (HMap* map = AsMap(object)) {
    object->SetProperty("CanIterate", 1);
    iterator_ = map->GetIterator();
  } else {
    throw PageError(kPageIsWrong, "not a list");
  }
  list_.Set(object);
  origin_ = list.origin;
  origin_.Follow(object);
}

bool ListWalk::Next(PageValue& item) {
  if (!iterator_) {
    if (next_value_ == values_.size()) return false;
    const HValue& value = values_[next_value_++];
    if (HObject* const row = value.GetObject()) row_number_ = row->GetProperty(kRowNumber);
    item = PageValue(value);
  } else {
    if (!list_.Get() || !origin_.IsAlive()) throw PageError(kPageIsWrong, "list is gone");
    if (!iterator_->HasNext()) return false;
    item = PageValue(iterator_->Next());
    item.origin = origin_;
  }
  has_begun_ = true;
  return true;
}

/*
 * Keeps, for each object, a doubly linked list of the pointers that remember it, and gives the
 * answers of an object that knows no names. Set alone links and unlinks pointers, and it moves the
 * reference count in step with the list. Destruction empties the list, so that no pointer is left
 * with a dead object. The typed setters turn their argument into an HValue and pass it to the
 * virtual PutProperty, which here falls through to SetProperty; a class that overrides PutProperty
 * thus receives them all.
 */
#include "objectdb/model/object.h"

#include <string_view>

#include "foundation/values/vector.h"

void HObjectPointer::Set(HObject* object) {
  if (object == object_) return;
  // The first pointer has no previous_, so the object's own pointers_ has to move on instead. With
  // the list C, B, A, clearing C makes B the head, while clearing B joins C to A.
  if (object_) {
    (previous_ ? previous_->next_ : object_->pointers_) = next_;
    if (next_) next_->previous_ = previous_;
    object_->Release();
  }
  object_ = object;
  previous_ = nullptr;
  next_ = nullptr;
  if (!object) return;
  next_ = object->pointers_;
  if (next_) next_->previous_ = this;
  object->pointers_ = this;
  object->AddRef();
}

// Each Set(nullptr) unlinks the head, so pointers_ advances until the list is empty.
HObject::~HObject() {
  while (pointers_) pointers_->Set(nullptr);
}

// Leaves out one reference when a cache pointer is on the list: three references, one of them a
// cache, give 2. References taken by a bare AddRef count as holders too.
int32_t HObject::CountHolders() const {
  for (const HObjectPointer* pointer = pointers_; pointer; pointer = pointer->next_) {
    if (pointer->role_ == HObjectPointer::Role::kCache) return references_ - 1;
  }
  return references_;
}

HView HObject::GetInterface(HInterfaceKind) { return nullptr; }

HValue HObject::GetProperty(const char*) { return HValue(); }
void HObject::SetProperty(const char*, const HValue&) {}
void HObject::PutProperty(const char* name, const HValue& value) { SetProperty(name, value); }
void HObject::RemoveProperty(const char*) {}
void HObject::RemoveAllProperties() {}
bool HObject::CopyPropertiesTo(HObject*) { return false; }

void HObject::SetPropertyBytes(const char* name, const void* bytes, int32_t length) {
  const char* text = static_cast<const char*>(bytes);
  // Without a usable length the bytes are taken as null-terminated text, and null is stored as an
  // empty string.
  if (!text || length < 0) return SetPropertyText(name, text);
  PutProperty(name, std::string_view(text, static_cast<size_t>(length)));
}
void HObject::SetPropertyText(const char* name, const char* text) {
  PutProperty(name, text ? text : "");
}
void HObject::SetPropertyString(const char* name, const HString& text) { PutProperty(name, text); }
void HObject::SetPropertyLong(const char* name, int32_t number) { PutProperty(name, number); }
void HObject::SetPropertyDWord(const char* name, uint32_t number) { PutProperty(name, number); }
void HObject::SetPropertyDouble(const char* name, double number) { PutProperty(name, number); }
void HObject::SetPropertyTimeStamp(const char* name, int32_t seconds) {
  PutProperty(name, HValue::TimeStamp(seconds));
}
void HObject::SetPropertyDate(const char* name, const HDate& date) { PutProperty(name, date); }
void HObject::SetPropertyTime(const char* name, const HTime& time) { PutProperty(name, time); }
void HObject::SetPropertyDateTime(const char* name, const HDateTime& date_time) {
  PutProperty(name, date_time);
}

HObject* HObject::GetObject(const char*) { return nullptr; }
bool HObject::SetObject(const char*, HObject*) { return false; }
bool HObject::RemoveObject(const char*) { return false; }
HValue HObject::CallMethod(const char*, const HArgs&) { return HValue(); }

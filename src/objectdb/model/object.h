#pragma once

#include <cstdint>

#include "foundation/values/value.h"

class HArgs;
class HCalendar;
class HCollection;
class HMap;
class HObject;
class HPersist;
class HRecord;
class HRelation;
class HTarget;
class HVector;

// The views an object may offer besides its by-name operations.
enum class HInterfaceKind : int32_t {
  kPersist = 1,
  kTarget = 2,
  kVector = 3,
  kRecord = 4,
  kCollection = 5,
  kRelation = 6,
  kMap = 7,
  kCalendar = 8,
};

// Which kind an interface class is; no other class has one.
template <class Interface>
constexpr HInterfaceKind kInterfaceKind = Interface::no_such_view;
template <>
inline constexpr HInterfaceKind kInterfaceKind<HPersist> = HInterfaceKind::kPersist;
template <>
inline constexpr HInterfaceKind kInterfaceKind<HTarget> = HInterfaceKind::kTarget;
template <>
inline constexpr HInterfaceKind kInterfaceKind<HVector> = HInterfaceKind::kVector;
template <>
inline constexpr HInterfaceKind kInterfaceKind<HRecord> = HInterfaceKind::kRecord;
template <>
inline constexpr HInterfaceKind kInterfaceKind<HCollection> = HInterfaceKind::kCollection;
template <>
inline constexpr HInterfaceKind kInterfaceKind<HRelation> = HInterfaceKind::kRelation;
template <>
inline constexpr HInterfaceKind kInterfaceKind<HMap> = HInterfaceKind::kMap;
template <>
inline constexpr HInterfaceKind kInterfaceKind<HCalendar> = HInterfaceKind::kCalendar;

// What GetInterface answers: a pointer that knows which interface it is, or nothing. It is made
// from the interface's own pointer only (`static_cast<HMap*>(this)`), so that no view can be taken
// for another.
class HView {
 public:
  HView() = default;
  HView(std::nullptr_t) {}
  template <class Interface>
  HView(Interface* view) : kind_(kInterfaceKind<Interface>), view_(view) {}

  bool IsEmpty() const { return !view_; }
  // The view, or null when this is another one.
  template <class Interface>
  Interface* As() const {
    return kind_ == kInterfaceKind<Interface> ? static_cast<Interface*>(view_) : nullptr;
  }

 private:
  HInterfaceKind kind_{};
  void* view_ = nullptr;
};

// Remembers an object that somebody else may destroy. It counts as one reference to the object
// while it lives, and becomes null by itself when the object is destroyed: removed, unloaded, or
// gone with its closed store.
class HObjectPointer {
 public:
  // The pointer of a collection item is a cache: the item can load its object again.
  enum class Role : bool { kHold, kCache };

  HObjectPointer() = default;
  explicit HObjectPointer(Role role) : role_(role) {}
  explicit HObjectPointer(HObject* object) { Set(object); }
  HObjectPointer(const HObjectPointer& other) : role_(other.role_) { Set(other.object_); }
  HObjectPointer& operator=(const HObjectPointer& other) {
    Set(other.object_);
    return *this;
  }
  ~HObjectPointer() { Set(nullptr); }

  HObject* Get() const { return object_; }
  // Remembers another object, or none.
  void Set(HObject* object);

 private:
  friend class HObject;

  HObject* object_ = nullptr;
  HObjectPointer* previous_ = nullptr;
  HObjectPointer* next_ = nullptr;
  Role role_ = Role::kHold;
};

// The root of everything that pages can reach and stores can keep. A page resolves every name
// through it: a property is a value, an object is a child, a method is called. A class answers the
// names on its own list and hands every other one to its base; this base knows none.
class HObject {
 public:
  HObject() = default;
  HObject(const HObject&) = delete;
  HObject& operator=(const HObject&) = delete;
  virtual ~HObject();

  // The object's view of that kind, or none. Callers use the null-safe functions below.
  virtual HView GetInterface(HInterfaceKind kind);
  // The object's id in its store; 0 for an object that is not stored.
  virtual uint32_t GetOID() const { return 0; }

  // The property's value; the empty value for a name that the object does not know.
  virtual HValue GetProperty(const char* name);
  // Sets the property; an empty value or an empty string removes it.
  virtual void SetProperty(const char* name, const HValue& value);
  // Keeps the value as it is given, an empty string too. The typed setters below all come here.
  virtual void PutProperty(const char* name, const HValue& value);
  virtual void RemoveProperty(const char* name);
  virtual void RemoveAllProperties();
  // Hands every property to the other object's SetProperty. False when this object has no stored
  // properties.
  virtual bool CopyPropertiesTo(HObject* other);

  void SetPropertyBytes(const char* name, const void* bytes, int32_t length);
  void SetPropertyText(const char* name, const char* text);
  void SetPropertyString(const char* name, const HString& text);
  void SetPropertyLong(const char* name, int32_t number);
  void SetPropertyDWord(const char* name, uint32_t number);
  void SetPropertyDouble(const char* name, double number);
  void SetPropertyTimeStamp(const char* name, int32_t seconds);
  void SetPropertyDate(const char* name, const HDate& date);
  void SetPropertyTime(const char* name, const HTime& time);
  void SetPropertyDateTime(const char* name, const HDateTime& date_time);

  // The child object of that name, or null.
  virtual HObject* GetObject(const char* name);
  // Makes the object the child of that name. False when it is refused.
  virtual bool SetObject(const char* name, HObject* object);
  virtual bool RemoveObject(const char* name);

  // Calls a method by name; the empty value for a name that the object does not know.
  virtual HValue CallMethod(const char* name, const HArgs& args);

  // References keep a stored object from being unloaded; they never free anything. Whoever keeps a
  // pointer beyond one call remembers it in an HObjectPointer, or adds a reference and releases it.
  void AddRef() { ++references_; }
  // Answers how many references are left.
  int32_t Release() { return --references_; }
  int32_t GetRefCount() const { return references_; }

 protected:
  // The references to this object, but for that of the one collection item which keeps it loaded.
  int32_t CountHolders() const;

 private:
  friend class HObjectPointer;

  int32_t references_ = 0;
  HObjectPointer* pointers_ = nullptr;
};

// The object's view of that type; null for no object and for an object without that view.
template <class Interface>
Interface* QueryView(HObject* object) {
  return object ? object->GetInterface(kInterfaceKind<Interface>).template As<Interface>()
                : nullptr;
}

inline HPersist* AsPersist(HObject* object) { return QueryView<HPersist>(object); }
inline HTarget* AsTarget(HObject* object) { return QueryView<HTarget>(object); }
inline HVector* AsVector(HObject* object) { return QueryView<HVector>(object); }
inline HRecord* AsRecord(HObject* object) { return QueryView<HRecord>(object); }
inline HCollection* AsCollection(HObject* object) { return QueryView<HCollection>(object); }
inline HRelation* QueryRelationPart(HObject* object) { return QueryView<HRelation>(object); }
inline HMap* AsMap(HObject* object) { return QueryView<HMap>(object); }
inline HCalendar* AsCalendar(HObject* object) { return QueryView<HCalendar>(object); }

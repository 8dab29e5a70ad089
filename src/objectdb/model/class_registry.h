#pragma once

#include <cstdint>
#include <string_view>

class HDatabase;
class HPersist;

// Knows one persistent class: what it is called in stored records, and how to make an object of it.
//
// The registry of the process turns class names back into objects. Each folder has one function
// that enters its classes (`RegisterObjectDatabaseClasses` here); the entry point calls them all
// before the first store opens.
class HObjectRegisterBase {
 public:
  // A new object of the class for that store, not stored yet.
  virtual HPersist* CreateObject(HDatabase* database) const = 0;
  virtual const char* GetClassName() const = 0;

  // Enters a class under its name. A later one replaces an earlier one of the same name. The
  // register must live as long as the process.
  static void Register(const HObjectRegisterBase* entry);
  static void Unregister(const HObjectRegisterBase* entry);
  // A new object of the class of exactly that name. When there is none: null, or HToolsException 6
  // where creation is strict. The store takes the object into its care: call
  // HDatabase::CreateObject.
  static HPersist* CreateObjectByName(HDatabase* database, std::string_view class_name);

  // Whether creating an object of an unknown class throws; off at the start.
  static void SetStrictCreation(bool strict);
  static bool GetStrictCreation();
  static int32_t LongestClassNameLength();

 protected:
  ~HObjectRegisterBase() = default;
};

template <class T>
class HObjectRegister final : public HObjectRegisterBase {
 public:
  HPersist* CreateObject(HDatabase* database) const override { return new T(database); }
  const char* GetClassName() const override { return T::kClassName; }
};

template <class T>
inline constexpr HObjectRegister<T> kObjectRegister{};

// Enters each of the classes: `RegisterClasses<HProject, HProjectTask>();`.
template <class... Classes>
void RegisterClasses() {
  (HObjectRegisterBase::Register(&kObjectRegister<Classes>), ...);
}

// The persistent classes of this folder: objects, records, lists, relations and maps.
void RegisterObjectDatabaseClasses();

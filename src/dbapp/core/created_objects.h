#pragma once

#include <memory>
#include <utility>
#include <vector>

// The base of what is made for a page and outlives the call that made it: iterators, search
// results. Such an object ends with the page, when the stores may be closed already, so its
// destructor must not use a stored object.
class HDBObjectCreator {
 public:
  // Owns the objects of one run of a page.
  class HDBObjectList {
   public:
    static HDBObjectList& GetInstance();

    void Add(std::unique_ptr<HDBObjectCreator> object) { objects_.push_back(std::move(object)); }
    void Remove(HDBObjectCreator* object);

   private:
    std::vector<std::unique_ptr<HDBObjectCreator>> objects_;
  };

  virtual ~HDBObjectCreator() = default;

  // A new object that lives until the page ends or it is released.
  template <class T, class... Arguments>
  static T& Make(Arguments&&... arguments) {
    auto owned = std::make_unique<T>(std::forward<Arguments>(arguments)...);
    T& object = *owned;
    HDBObjectList::GetInstance().Add(std::move(owned));
    return object;
  }
};

// Deletes such an object at once.
void ReleaseCreatedObject(HDBObjectCreator* object);

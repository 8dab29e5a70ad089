#pragma once

#include <deque>
#include <vector>

#include "objectdb/model/collection.h"
#include "objectdb/model/object.h"
#include "server/arguments.h"

// A list that can only be walked: the object is its own collection and iterator.
class HWalkedList : public HObject, public HCollection, public HIterator {
 public:
  HView GetInterface(HInterfaceKind kind) override {
    return kind == HInterfaceKind::kCollection ? HView(static_cast<HCollection*>(this)) : HView();
  }
};

// "Args" on pages: the arguments of the request, as they are when the walk begins. Each step
// answers this object, whose "Name" and "Value" are then those of the next argument.
class HSystemArgs : public HWalkedList {
 public:
  HValue GetProperty(const char* name) override;
  HIterator* GetIterator() override;
  bool HasNext() override { return next_ < arguments_.size(); }
  // HInvalidArgumentException past the end.
  HObject* Next() override;

 private:
  std::vector<HProperty> arguments_;
  size_t next_ = 0;
};

// A hint for the user. It answers no names.
class HAssistantMessage : public HObject {
 public:
  int32_t id = 0;
  HString subject;
  HString text;
  int32_t kind = 0;
};

// "AssistantMessages" on pages. Nobody writes such messages on phones, so there are none.
class HAssistantMessages : public HWalkedList {
 public:
  HIterator* GetIterator() override;
  bool HasNext() override { return next_ < messages_.size(); }
  // HInvalidArgumentException past the end.
  HObject* Next() override;

 private:
  std::deque<HAssistantMessage> messages_;
  size_t next_ = 0;
};

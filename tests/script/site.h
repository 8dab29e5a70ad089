#pragma once

#include <string>

#include "../objectdb/memory_database.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/value_list.h"
#include "objectdb/trees/string_maps.h"
#include "objectdb/trees/time_maps.h"
#include "server/system.h"
#include "support/temp_directory.h"

// What the pages of these tests reach by name:
//
//   Store, Calendar  the root of a store: "People", a list of Ann, Bob and Cid; "Words", a value
//                    list of "a" and 2; "SharedCalendar", a map of a meeting and a lunch on
//                    2024-5-1 and a trip on the next day; "Scores", a record with "high" under 7
//   Users            the people
//   Login            Ann, but only with the argument "user"
//   Command, x       see the methods in site.cpp
class TestSystem : public HSystem {
 public:
  TestSystem();
  HValue GetProperty(const char* name) override;
  HObject* GetObject(const char* name) override;
  HValue CallMethod(const char* name, const HArgs& arguments) override;

  MemoryDatabase store;

 private:
  class Command : public HObject {
   public:
    explicit Command(TestSystem& system) : system_(system) {}
    // Pages know one object for each application; here they are all the same.
    HObject* GetObject(const char*) override { return this; }
    HValue CallMethod(const char* name, const HArgs& arguments) override;

   private:
    TestSystem& system_;
  };

  Command command_{*this};
};

// An installation with page files. Requests are served by processes of their own, as in reality.
class Site {
 public:
  Site();

  void Write(const std::string& page, const std::string& text) const {
    WriteFile("xn5/page/mobile/" + page + ".html", text);
  }
  void WriteFile(const std::string& name, const std::string& text) const {
    directory_.Write(name, text);
  }

  // The answer without its head.
  std::string Get(const std::string& page, const std::string& query = "",
                  const char* method = "GET") const;
  // The head of the last answer.
  std::string GetHead() const;
  // The answer to a page of this text.
  std::string Run(const std::string& text, const std::string& query = "") const {
    Write("test", text);
    return Get("test", query);
  }
  // What the log says of the last failure, from the page on.
  std::string GetFailure() const;

 private:
  const TempDirectory directory_;
};

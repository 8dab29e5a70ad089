/*
 * Tests that a record list gives the same records whichever way it is paged. Each page hands over
 * the head and id from which its neighbour is opened, and request carries them from one call to
 * the next.
 */
#pragma once

#include <algorithm>

#include "test_library.h"

namespace test_library {

// Goes through the list page by page to its end and back again.
inline Numbers PageThrough(uint32_t library, RecordListRequest request) {
  const auto turn_to = [&](HObject* list, const char* head, const char* id) {
    request.head = list->GetProperty(head).GetDWord();
    request.head_id = list->GetProperty(id);
    return request.head != 0;
  };
  const auto open = [&] {
    HObject* list = BuildRecordRowSet(library, request);
    // Small pages make even short lists turn several times.
    if (list) list->SetProperty("Rows", 4);
    return list;
  };
  Numbers forwards;
  HObject* list = open();
  if (!list) return forwards;
  for (; forwards.size() < 1000; list = open()) {
    std::ranges::copy(ListPage(list), std::back_inserter(forwards));
    if (!turn_to(list, "Next", "NID")) break;
  }
  // Starts from the last page, still held in list, and puts each earlier page in front.
  Numbers backwards = ListPage(list);
  while (backwards.size() < 1000 && turn_to(list, "Prev", "PID")) {
    const Numbers page = ListPage(list = open());
    backwards.insert(backwards.begin(), page.begin(), page.end());
  }
  EXPECT_EQ(backwards, forwards);
  return forwards;
}

}  // namespace test_library

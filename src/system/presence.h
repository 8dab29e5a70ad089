#pragma once

#include <cstdint>

#include "system/status_files.h"

// Who is in the office, and who has come and gone today, as other programs of the installation note
// it. The name of a marker is a moment, fourteen digits of local time, ".", and a word: "Come",
// "Out" or "Quit".
struct PresenceStatus {
  HString word;
  // Invalid without a marker.
  HDateTime moment;
};

// The working day that a moment belongs to: before that hour it is still the day before.
HDate GetTimeCardDate(HDateTime moment, int32_t day_change_hour);

// Markers in the folder "Where", one folder for each user.
class HWhereStatusFileManager : public HStatusFileManager {
 public:
  static HWhereStatusFileManager& GetInstance();

  // What the latest marker says; no word without one.
  PresenceStatus GetStatus(uint32_t user_id);
  // Removes the markers that are there now, after the commit.
  void RemoveMarkers(uint32_t user_id);
};

// Markers in the folder "TimeCard".
class HTimeCardStatusFileManager : public HStatusFileManager {
 public:
  static HTimeCardStatusFileManager& GetInstance();

  // What the latest marker of the working day says that the moment belongs to; "Pre" without one. A
  // working day begins at that hour.
  PresenceStatus GetStatus(uint32_t user_id, const HDateTime& now, int32_t day_change_hour);
};

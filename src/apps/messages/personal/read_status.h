#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "apps/messages/message_stores.h"
#include "objectdb/model/collection.h"
#include "system/status_files.h"

class HRecord;

// One row of the list of readers. Pages read "UID", "TimeStamp" (empty while he has not read) and
// "Index", his place among the receivers.
class HMessageStatus : public HObject {
 public:
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;

  HValue user_id;
  HValue time_stamp;
  HValue index;

 private:
  HValue* Find(const char* name);
};

// Who has read a message that asks for confirmation, and when. Reading must not need the message's
// store, so each read is first a marker file, "USER.YYYYMMDDhhmmss" in local time, in the message's
// folder: "Message/ID", or "Message/Confirmed/DATABASE/ID". An older marker is the user's id alone
// and tells its time by its creation. Whoever changes the message anyway folds the markers into its
// "ReadTimes" and "ReaderCount".
//
// As a collection it lists the readers that LoadReaders has loaded: the sender, then the receivers.
// Pages read "Size", and set "Reverse" and "Sort": "TimeStamp" puts the latest reader first and
// those who have not read last.
class HMessageStatusFileManager : public HStatusFileManager, public HCollection, public HIterator {
 public:
  // The request's one, whose queued steps follow the commit.
  static HMessageStatusFileManager& GetInstance();

  // `read_times` may be null. The time is empty for a user who has not read.
  bool IsRead(HRecord* read_times, const HDataObjectInfo& message, uint32_t user_id);
  HValue GetReadTime(const HDataObjectInfo& message, HRecord* read_times, uint32_t user_id);
  // Queues a marker with the request's time, unless the user has one.
  void MarkRead(const HDataObjectInfo& message, uint32_t user_id);

  // Writes a read into the message, unless one is there, and answers its "ReaderCount".
  int32_t RecordReadTime(HObject& message, HRecord& read_times, uint32_t user_id,
                         const HValue& time);
  // The same unless the user has a marker, whose time is the earlier one.
  void RecordReader(HObject& message, uint32_t user_id, const HValue& time);
  // False for a message that asks for no confirmation. Markers that come meanwhile stay for the
  // next time.
  bool FoldMarkers(HObject& message);

  // Without a time, the marker of the older form.
  void RemoveMarker(HObject& message, uint32_t user_id, std::optional<int32_t> time);
  void RemoveAllMarkers(HObject& message);

  // The receivers who have read, and the sender if he has. For the loaded message, the rows that
  // have a time.
  int32_t CountReaders(HObject& message);
  // False for a message that asks for no confirmation; kErrorInternal without "UIDs".
  bool LoadReaders(HObject& message);

  // These add to a path. False for a message of no known store, and for a time that is none.
  static bool BuildMessageDirectory(Parts& path, const HDataObjectInfo& message);
  static bool BuildMarkerPath(Parts& path, const HDataObjectInfo& message, uint32_t user_id,
                              std::optional<int32_t> time);
  // The user whom a marker's name tells, or 0 for any other name. A time in the name becomes the
  // file's time of creation.
  static uint32_t ParseMarkerName(HFileStatus& file);
  // Whether a text is a decimal number of 32 bits with its sign.
  static bool IsValidLongText(std::string_view text);
  // The user's marker in a folder.
  std::optional<HFileStatus> FindMarker(const HString& directory, uint32_t user_id);
  // Lists the message's folder, which is made when it is missing.
  bool LoadMarkers(HObject& message);

  HView GetInterface(HInterfaceKind kind) override;
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  void PutProperty(const char* name, const HValue& value) override { SetProperty(name, value); }
  HIterator* GetIterator() override;
  bool HasNext() override { return next_ < walk_.size(); }
  // HInvalidArgumentException past the end.
  HObject* Next() override;

 private:
  // The times of all who have read, from one listing of the folder.
  std::unordered_map<uint32_t, HValue> ListReadTimes(HObject& message);

  std::optional<MessageAddress> loaded_;
  std::deque<HMessageStatus> readers_;
  std::vector<HMessageStatus*> walk_;
  size_t next_ = 0;
  bool by_time_ = false;
  bool reverse_ = false;
};

// Carries out the queued steps of the request's manager.
void CommitMessageStatusFiles();

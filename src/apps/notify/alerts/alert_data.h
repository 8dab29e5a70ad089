#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "apps/notify/stamps.h"
#include "foundation/text/string.h"
#include "foundation/values/value.h"

// An alert tells one user that something happened to an item. As a file it is one value on each
// line: the fields of its kind, then whatever lines its application adds.
class HAlertData {
 public:
  enum class Kind : int32_t { kBase = 0, kInternal = 1, kExternalAdd = 3, kExternalDelete = 4 };

  HAlertData() = default;
  HAlertData(const HAlertData&) = default;
  HAlertData& operator=(const HAlertData&) = default;
  virtual ~HAlertData() = default;

  virtual Kind GetKind() const { return Kind::kBase; }
  // Whether it has a time, and the file that it was read from had all fields.
  bool IsValid() const { return has_all_fields_ && creation_time != 0; }
  virtual void Clear() { *this = HAlertData(); }

  // Fills the record from a file. False, and the record cleared, when that cannot be read.
  bool Read(const HString& path);
  // The same from the file's bytes: UTF-8 behind the coding marker, otherwise Shift_JIS.
  void ReadBytes(std::string_view bytes);
  // The file's content without the coding marker. A line break in a value becomes a blank.
  HString Format() const;

  // The line of the file, counted from 0; empty when there is none. The application's lines follow
  // the fields in a record that was built as in one that was read.
  HString GetLine(int32_t index) const;
  // What tells the item from all others of its application.
  virtual HString GetKey() const { return item_id; }

  HString event;
  // The item's object id in decimal, or the unique id of an external notification.
  HString item_id;
  HString app_name;
  // Time stamps; 0 for none.
  int32_t creation_time = 0;
  int32_t modification_time = 0;
  HString url;
  // For records that are built from stored data. No file holds it.
  HString suffix;
  // The application's own lines, without the fields.
  std::vector<HString> lines;

  HString file_path;
  int32_t file_time = 0;

 protected:
  // The fields in the order of their lines, and the way back.
  virtual std::vector<HString> FormatFields() const { return {}; }
  virtual void Parse(const std::vector<HString>& /*fields*/) {}

 private:
  bool has_all_fields_ = true;
};

// An alert of one of our own applications.
class HInternalAlertData : public HAlertData {
 public:
  // The index of the application's first line, for GetLine.
  static constexpr int32_t kFirstApplicationLine = 16;

  Kind GetKind() const override { return Kind::kInternal; }
  void Clear() override { *this = HInternalAlertData(); }
  // The container's key, "-" and the item's id; the id alone without a container.
  HString GetKey() const override;

  void SetItemID(uint32_t id) { item_id = HString::Formatted("%lu", id); }
  uint32_t GetItemID() const { return HValue(item_id).GetDWord(); }
  // Takes a person and his time from three properties of an item:
  // `alert.SetModifier(comment, "UID", "User", "TimeStamp")`.
  void SetCreator(HObject& item, const char* id_key, const char* name_key, const char* time_key);
  void SetModifier(HObject& item, const char* id_key, const char* name_key, const char* time_key);
  // Makes the user of this moment creator and modifier, at the request's time. When nobody acts,
  // they stay as they are.
  void StampWithActingUser();

  // The kind of the item's container and its key. Both are read back as text.
  HValue db_type;
  HValue db_key;
  notify::Person creator;
  notify::Person modifier;
  HString subject;
  // An excerpt of the content: see MakeExcerpt.
  HString data;
  int32_t file_count = 0;
  int32_t delay = 0;

 protected:
  std::vector<HString> FormatFields() const override;
  void Parse(const std::vector<HString>& fields) override;
};

// A notification from outside.
class HExternalAddAlertData : public HAlertData {
 public:
  Kind GetKind() const override { return Kind::kExternalAdd; }
  void Clear() override { *this = HExternalAddAlertData(); }

  int32_t type = 0;
  int32_t delay = 0;
  HString subject;
  HString data;
  // The sender.
  HString name;
  // When the file was read.
  int32_t read_time = 0;

 protected:
  std::vector<HString> FormatFields() const override;
  void Parse(const std::vector<HString>& fields) override;
};

// Withdraws a notification from outside.
class HExternalDeleteAlertData : public HAlertData {
 public:
  Kind GetKind() const override { return Kind::kExternalDelete; }

 protected:
  std::vector<HString> FormatFields() const override;
  void Parse(const std::vector<HString>& fields) override;
};

namespace notify {

// A text as alerts carry it: on one line, and at most its first 128 characters.
HString MakeExcerpt(const HString& text);

}  // namespace notify

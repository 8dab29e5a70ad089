#pragma once

#include <cstdint>
#include <initializer_list>
#include <vector>

#include "foundation/values/properties.h"
#include "server/stored.h"

class HMultiPart;
class HObject;

// What a page has sent for a message, an entry, a follow or a memo: its fields, of which a name may
// come several times, and its uploaded files. A field that is missing reads as empty.
class MessageForm {
 public:
  // Both must outlive the form.
  MessageForm(const HProperties& fields, HMultiPart* uploads = nullptr)
      : fields_(fields), uploads_(uploads) {}
  static MessageForm OfRequest();

  const HProperties& GetFields() const { return fields_; }
  HValue Get(const char* name) const { return fields_.GetValue(name); }
  HString GetText(const char* name) const { return Get(name).GetString(); }
  uint32_t GetId(const char* name) const { return Get(name).GetDWord(); }
  bool IsSet(const char* name) const { return Get(name).GetLong() != 0; }
  // The values of that name that are numbers, in order and each once.
  std::vector<uint32_t> GetIds(const char* name) const;

  // Stores the fields under their own names: as they were sent, or as texts.
  void CopyTo(HObject& object, std::initializer_list<const char*> names) const;
  void CopyTextsTo(HObject& object, std::initializer_list<const char*> names) const;

  // Null when no file was uploaded.
  HMultiPart* GetUploads() const;
  // The login user's draft files that are to be attached.
  std::vector<uint32_t> GetDraftIds() const { return GetIds("File"); }
  bool HasFiles() const { return GetUploads() || !GetDraftIds().empty(); }

 private:
  const HProperties& fields_;
  HMultiPart* uploads_;
};

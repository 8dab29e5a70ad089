#pragma once

#include <list>
#include <memory>
#include <vector>

#include "apps/mail/mime/mail_core.h"
#include "objectdb/model/collection.h"
#include "objectdb/model/object.h"

class HMailPart;
class HVCard;

// Parts that belong to somebody else, as a list for pages. In the place of an id it takes a
// position, counted from 0.
class HMailPartTmpList : public HObject, public HCollection, public HIterator {
 public:
  HView GetInterface(HInterfaceKind kind) override;

  void Append(HMailPart& part) { parts_.push_back(&part); }
  const std::vector<HMailPart*>& GetAll() const { return parts_; }
  void RemoveAll() override { parts_.clear(); }

  int32_t GetCount() override { return static_cast<int32_t>(parts_.size()); }
  bool IsEmpty() override { return parts_.empty(); }
  HObject* GetByOID(uint32_t position) override;
  HIterator* GetIterator() override;
  bool HasNext() override { return next_ < parts_.size(); }
  // HInvalidArgumentException after the last.
  HObject* Next() override;

 private:
  std::vector<HMailPart*> parts_;
  size_t next_ = 0;
};

// One part of a mail, as pages see it. It lives as long as the mail is in memory.
class HMailPart : public HObject, public HMailCore {
 public:
  HMailPart(HMailCore& parent, CMIMEEntity& entity, const HString& path);
  ~HMailPart() override;

  CMIMEEntity* GetEntity() override { return &entity_; }
  HMailParts& GetParts() override;
  HString GetPath() const override { return path_; }

  // Beside what its headers say: "Name", "TextData" (of a text without zero bytes), "Size",
  // "ParentType", "ContentId", "ContentDisposition", "IsInline" and "MultipartPath".
  HValue GetProperty(const char* name) override;
  // "Parts", and "VCard": the part read as an address card.
  HObject* GetObject(const char* name) override;
  // "Contents"([type]) sends its bytes as the answer.
  HValue CallMethod(const char* name, const HArgs& arguments) override;

 private:
  bool IsText();
  // A text as UTF-8, anything else as it is.
  CByteBuffer Decode();
  HValue GetTextData();
  HObject* ReadCard();

  HMailCore& parent_;
  CMIMEEntity& entity_;
  HString path_;
  std::unique_ptr<HMailParts> parts_;
  std::unique_ptr<HVCard> card_;
};

// The parts directly below a mail or a part, which it owns.
class HMailParts : public HMailPartTmpList {
 public:
  explicit HMailParts(HMailCore& owner);

  void RemoveAll() override {}
  auto begin() { return owned_.begin(); }
  auto end() { return owned_.end(); }

 private:
  std::list<HMailPart> owned_;
};

namespace mail {

// The parts of a mail that have none themselves, in their order; the mail itself when it has no
// parts. One that lies too deep counts too.
std::vector<HMailCore*> ListLeaves(HMailCore& mail);

}  // namespace mail

#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "apps/mail/mime/mail_parts.h"
#include "objectdb/model/target.h"

// A received mail. The object keeps the values of its header and, once it was opened, its text; so
// lists never parse MIME. Its source lies in a file as it came, under "Personal", the user's id and
// the mail's, and is read when something needs it.
//
// As a collection it is its leaf parts, in the order in which they stand.
class HMail : public HTarget, public HMailCore, public HCollection {
 public:
  static constexpr char kClassName[] = "Mail";

  using HCollection::Remove;
  using HTarget::HTarget;
  using HTarget::Remove;
  const char* GetClassName() const override { return kClassName; }
  HView GetInterface(HInterfaceKind kind) override;

  // Pages also read "Unread", "FileAttached", "IsBareFile", "SizeKB", "FromName", "FromMail",
  // "OrgName", "CharSet", "FileName" and what the content headers say; the text as "Data" and
  // "HtmlData"; and for an answer "ReplyTo", "ReplyCc", "ReplySubject", "ReplyContents",
  // "ForwardSubject" and "ForwardContents".
  HValue GetProperty(const char* name) override;
  // "Prefix" and "Key" are not stored: they name another folder than the user's for the source.
  void SetProperty(const char* name, const HValue& value) override;
  // Also "Parts".
  HObject* GetObject(const char* name) override;
  // "Contents"([type]) sends a body as the answer; "Reload"(charset) reads the text anew, with "-"
  // in the mail's own charset; "GetPartFromPath"(path); "GetAllAttachmentParts"([skip inline parts
  // [, leave out the text]]).
  HValue CallMethod(const char* name, const HArgs& arguments) override;

  HObject* GetByOID(uint32_t position) override { return ListLeaves().GetByOID(position); }
  HIterator* GetIterator() override { return ListLeaves().GetIterator(); }

  CMIMEEntity* GetEntity() override;
  HMailParts& GetParts() override;
  // Gives a new mail its source, which need not lie in any file yet.
  void SetSource(CMIMEEntity entity) { entity_ = std::move(entity); }
  // Says whose mail this is, and answers the size of its body of that kind.
  int32_t SetPersonalSource(const HString& key, mail::MimeKind kind);

  // Stores the text of the mail with it, unless that was done and is not forced. A charset, if
  // given, counts instead of the mail's own. False, with nothing changed, without a source.
  bool UpgradeScheme(bool force = false, const HString& charset = HString());
  // The same text as "Data", for those who look at many mails: the mail stays unchanged.
  HString PeekText();
  // Stores what decoding has found out, as "CharSet" and "ConvertFailure".
  void SetCharsetInfo(const HMailCore& core);

  // The mail itself for an empty path; null when the path names no part.
  HMailCore* FindPartByPath(std::string_view path);

  // What its page lists beside the letter, and what a forward takes along: the mail itself when it
  // is nothing but a file.
  std::vector<HMailCore*> ListFiles();
  bool IsBareFile();
  // Whether there are any, as it was noted when the mail was stored. It reads no source.
  bool BringsFiles();

 private:
  HString GetSourcePath();
  HMailPartTmpList& ListLeaves();
  HValue GetBodyProperty(const char* name);
  HValue GetCharsetProperty();
  HValue GetReplyTo();
  HValue Reload(const HArgs& arguments);
  HValue GetPartFromPath(const HArgs& arguments);
  HValue GetAllAttachmentParts(const HArgs& arguments);

  HString prefix_;
  HString key_;
  std::optional<CMIMEEntity> entity_;
  std::unique_ptr<HMailParts> parts_;
  HMailPartTmpList leaves_;
  HMailPartTmpList attachments_;
};

// Older data holds the source in the store, as the mail's child "Source". None is made any more.
class HMailSource : public HPersist {
 public:
  static constexpr char kClassName[] = "MailSource";

  using HPersist::HPersist;
  const char* GetClassName() const override { return kClassName; }

  CMIMEEntity& GetEntity() { return entity_; }

  // The length in four bytes, then the source.
  void ReadBody(HDatabaseBuffer& buffer) override;
  void WriteBody(HDatabaseBuffer& buffer) const override;

 private:
  CMIMEEntity entity_;
};

namespace mail {

// Stores the values of the header that lists show, and the time as "TimeStamp".
void StoreHeaderValues(HMail& mail, CMIMEEntity& header, std::optional<int32_t> time_stamp);
// The moment that the field "Date" tells; nothing when it tells none.
std::optional<int32_t> ReadDate(CMIMEEntity& header);
// A field as readable text that any store can hold; empty when it is missing. The position is that
// of CMIMEEntity::FindHeaderField.
HString ReadHeaderText(CMIMEEntity& header, const char* name, size_t* position = nullptr);

}  // namespace mail

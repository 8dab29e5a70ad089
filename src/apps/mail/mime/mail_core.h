#pragma once

#include <cstdint>
#include <optional>

#include "foundation/text/string.h"
#include "foundation/values/value.h"
#include "mailnet/mime_entity.h"

class HArgs;
class HMailParts;

namespace mail {

// The few kinds of content that mail tells apart.
enum class MimeKind : int32_t {
  kPlain,
  kHtml,
  kAlternative,
  kRelated,
  kMultipart,
  kApplication,
  kGif,
  kJpeg,
  kProgressiveJpeg,
  kPng,
  kVCard,
  kPartial,
  kOther,
  kUnknown,  // there is no content to look at
  kEnd,
};

// Parts that lie deeper than this are not looked into.
inline constexpr int32_t kDeepestPart = 10;

}  // namespace mail

// What a mail and each of its parts have in common: a MIME entity, and what its headers say.
// Everything is worked out when it is first asked for, and kept.
class HMailCore {
 public:
  virtual ~HMailCore() = default;

  // Null for a mail whose source is gone.
  virtual CMIMEEntity* GetEntity() = 0;
  // The parts directly below; none unless it is a multipart.
  virtual HMailParts& GetParts() = 0;
  // Where it lies: ".1.0" is the first part of the mail's second; empty for the mail itself.
  virtual HString GetPath() const { return HString(); }

  struct ContentHeaders {
    mail::MimeKind kind = mail::MimeKind::kUnknown;
    HString content_type;  // with its parameters
    HString mime_type;     // "text/plain", also where the part tells none
    HString main_type;
    HString subtype;
    HString content_id;
    HString disposition;
  };
  // All empty without an entity.
  const ContentHeaders& LoadContentHeaders();
  mail::MimeKind GetKind() { return LoadContentHeaders().kind; }
  // Whether it is a multipart that does have parts.
  bool IsContainer();
  bool IsInline();

  // The name of the file with "_" for blanks. Without one it is a name by the content's type, such
  // as "image.png" or "invite.ics".
  const HString& LoadFileName();
  // The name as it was sent; empty without one.
  const HString& GetDisplayFileName();
  // The second, or without one the first.
  HString GetOwnName() { return GetDisplayFileName().IsEmpty() ? file_name_ : display_file_name_; }

  // The bytes of the first body of that kind, without their transfer encoding; empty for none.
  CByteBuffer FindBody(mail::MimeKind kind);
  CByteBuffer GetBytes() { return FindBody(GetKind()); }
  int32_t GetBodySize(mail::MimeKind kind);
  // The kind that a text names; its own for no text.
  mail::MimeKind ChooseKind(const HValue& name);
  int32_t GetExifOrientation();

  // What decoding has found out so far: a charset that had to be guessed, and whether any text was
  // not what its charset says.
  const HString& GetCharset() const { return charset_; }
  bool HasConversionFailure() const { return conversion_failed_; }
  void TakeCharsetInfo(const CMIMEEntity& entity);
  void TakeCharsetInfo(const HMailCore& other);

 protected:
  // "ContentType", "Type", "MIMEType", "MainType", "SubType" and "ExifOrientation"; nothing for
  // other names.
  std::optional<HValue> GetContentProperty(const char* name);
  // The method "Contents" of pages: sends the body of the named kind, or its own, as the whole
  // answer. That finishes the request, and ends this object with its store.
  void SendContents(const HArgs& arguments);
  void SetCharset(const HString& charset, bool failed);

 private:
  std::optional<ContentHeaders> headers_;
  HString file_name_;
  HString display_file_name_;
  HString charset_;
  bool conversion_failed_ = false;
};

namespace mail {

// "text/plain", "multipart", "other" and so on.
const char* GetKindName(MimeKind kind);

// Leaves an entity with only its header, and answers how many bytes that has freed. Its parts go
// with its body.
size_t StripPartBodies(CMIMEEntity& entity);

}  // namespace mail

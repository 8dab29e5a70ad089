// Recognises the notification mails among those that a user receives (see notify_headers.h), and
// makes notices of them.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "apps/notify/notifications/external.h"
#include "foundation/text/string.h"

// A mail without a valid digest counts when its link begins with one of these, such as
// "https://a.example", in any case of its letters, and names that very host.
void AddAllowedNotifyPrefix(const HString& prefix);

// One reader serves for any number of mails. A mail that it cannot read is an ordinary one.
class HNotifyMail {
 public:
  virtual ~HNotifyMail() = default;

  // Whether this is a notification that names its application and a link, and has a valid digest or
  // an allowed link. The body may be cut short. A mail with more than 50 headers for notifications
  // is none.
  bool Load(std::string_view header, std::string_view body, int32_t receive_time);
  // Makes a notice of what was loaded; false when it is to stay a mail, too.
  virtual bool Consume() { return false; }

  // What its own headers leave out comes from the mail's sender, subject and date, and from a plain
  // text.
  const ExternalNotifyData& GetData() const { return mail_.data; }
  const HString& GetNotifyVersion() const { return mail_.version; }
  bool VerifyDigest() const;

  static bool IsAllowedUrl(std::string_view link);
  static bool MatchesUrlPrefix(std::string_view link, std::string_view prefix);
  // What stands before the "#" of a link; nothing when it has none.
  static std::optional<std::string_view> StripFragment(std::string_view link);

 private:
  struct Header {
    HString name;
    HString value;  // as it travelled, with its folds
  };
  struct Mail {
    std::vector<Header> headers;
    ExternalNotifyData data;
    HString version = "1.0";
    HString digest;
  };

  void ParseHeaderBlock(std::string_view block);
  void ParseHeaderLine(std::string_view line);
  bool HasTooManyHeaders() const;
  // The last header of that name, or null.
  const Header* FindHeader(std::string_view name) const;
  // Decoded and trimmed; empty when there is none.
  HString GetHeaderText(std::string_view name) const;
  bool ReadNotifyHeaders();
  void ApplyDefaults(std::string_view body);
  bool CheckLinks();
  HString BuildDigestSource() const;
  HString DecodeBody(std::string_view body) const;
  void SetNotifyDate(const HString& text);
  void SetAbstract(std::string_view text);

  Mail mail_;
};

// For the user of this moment: a mail of this installation also gives the notice of its record or
// library, and any other becomes an external notification instead.
class HNotifyMailPersonal : public HNotifyMail {
 public:
  bool Consume() override;
};

namespace dbapp {

// Once, at start-up: the mail application then shows every received mail to such a reader, unless
// the company or the user has switched external notifications off.
void RegisterNotificationReader();

}  // namespace dbapp

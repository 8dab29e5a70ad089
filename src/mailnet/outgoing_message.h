#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/text/string.h"
#include "mailnet/encodings.h"
#include "mailnet/mail_address.h"
#include "mailnet/socket_io.h"

// A mail to be sent: addresses, header texts, body and attachments, all given in UTF-8.
//
// It is written in its charset, in which a text that does not fit turns the whole mail to UTF-8.
// What would break out of its header line is refused: the setter answers false, with
// kMailBadSetting as the last error, and changes nothing.
class COutgoingMessage {
 public:
  // Any charset that ICU knows; an unknown one is refused and leaves UTF-8. It comes before the
  // texts.
  bool SetCharset(const char* charset);

  bool SetFrom(std::string_view text) { return SetAddress(from_, text); }
  bool SetReplyTo(std::string_view text) { return SetAddress(reply_to_, text); }
  bool SetSender(std::string_view text) { return SetAddress(sender_, text); }
  // Each takes a comma-separated list, leaves out what is no address, and answers whether any was.
  // Bcc is shown nowhere in the mail.
  bool AddTo(std::string_view list) { return AddAddresses(to_, list); }
  bool AddCc(std::string_view list) { return AddAddresses(cc_, list); }
  bool AddBcc(std::string_view list) { return AddAddresses(bcc_, list); }

  // An empty text removes the line.
  void SetSubject(std::string_view text) { SetHeaderText(subject_, text); }
  void SetComments(std::string_view text) { SetHeaderText(comments_, text); }
  void SetMailer(std::string_view text) { SetHeaderText(mailer_, text); }
  // Message ids, written as they are.
  bool SetReferences(std::string_view text) { return SetRawText(references_, text); }
  bool SetInReplyTo(std::string_view text) { return SetRawText(in_reply_to_, text); }
  // Adds the line "X-name: value". The values of notifications are written as they are: their
  // digest covers every byte.
  bool AddXHeader(std::string_view name, std::string_view value);
  // 1 (urgent) to 5.
  bool SetPriority(int32_t priority);
  // The time zone of the date as hours and minutes: 900 is +09:00. This machine's by default.
  bool SetTimeZone(int32_t offset);

  // The body with its content type, "text/plain" or "text/html", and the plain text that stands for
  // it where HTML is not shown.
  void SetBody(std::string_view body, const HString& content_type,
               std::string_view alternative = {});
  void AddAttachment(std::string data, const HString& content_type, std::string_view name,
                     bool is_inline = false);

  // What header texts are encoded with.
  const CharsetEncoder& GetCharset() const { return charset_; }

  // Writes the mail from its first header line to its last line end, piece by piece, until `write`
  // answers false. The host is this machine's name in the message id.
  using Writer = std::function<bool(std::string_view)>;
  bool WriteMessage(const HString& host, const Writer& write) const;

  MailError GetLastError() const { return error_; }

 protected:
  struct XHeader {
    HString name;  // with its "X-"
    HString value;
  };
  struct Attachment {
    std::string data;
    HString content_type;
    HString name;
    bool is_inline;
    // A mail travels as it is: nothing may encode one within another.
    bool is_encoded = true;
  };

  bool Fail(MailError error);

  std::optional<MailAddressEntry> from_, reply_to_, sender_;
  std::vector<MailAddressEntry> to_, cc_, bcc_;
  HString subject_, comments_, mailer_, references_, in_reply_to_;
  std::vector<XHeader> x_headers_;
  std::string body_, alternative_;
  HString content_type_ = "text/plain";
  std::vector<Attachment> attachments_;
  MailError error_ = kMailNoError;

 private:
  bool SetAddress(std::optional<MailAddressEntry>& entry, std::string_view text);
  bool AddAddresses(std::vector<MailAddressEntry>& entries, std::string_view list);
  void SetHeaderText(HString& field, std::string_view text);
  bool SetRawText(HString& field, std::string_view text);
  // Turns the mail to UTF-8 when its charset lacks a character of the text.
  void RequireCharsetFor(std::string_view text);
  std::string FormatHeader(const HString& host) const;
  std::string FormatBody() const;
  std::string FormatText(const HString& content_type, std::string_view text) const;
  std::string FormatAttachmentHeader(const Attachment& attachment) const;

  CharsetEncoder charset_;
  int32_t priority_ = 0;
  std::optional<int32_t> zone_offset_;  // seconds east of Greenwich
};

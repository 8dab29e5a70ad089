#include "apps/mail/sending/outgoing_copy.h"

#include "apps/mail/layout.h"
#include "apps/mail/mailbox/elements.h"
#include "apps/mailer/errors.h"
#include "apps/notify/stamps.h"
#include "foundation/error_codes.h"
#include "server/html/html_text.h"
#include "server/mime_types.h"
#include "server/stored.h"

namespace mail {

namespace {

HString GetTypeByName(const HString& name) {
  HMIMEFile file;
  file.SetFileName(name);
  return file.GetType();
}

class Builder {
 public:
  explicit Builder(const Sender& sender) : sender_(sender) {}

  MessageAndCopy Build(const Letter& letter) {
    message_.SetCharset(mailer::kMailCharset);
    SetAddresses(letter);
    SetText(letter);
    const int64_t text_size = size_;
    if (!letter.address_card.IsEmpty()) {
      message_.AddAttachment(std::string(letter.address_card.View()), "text/x-vcard", "user.vcf");
    }
    if (letter.forwarded_id != 0) AttachPartsOf(letter.forwarded_id);
    for (const uint32_t id : letter.file_ids) AttachUpload(id);
    for (const Attachment& attachment : letter.attachments) AttachBytes(attachment);

    copy_.SetPropertyDWord(kSize, static_cast<uint32_t>(keeps_files_ ? size_ : text_size));
    FileNewElement(copy_, HMailLogic::GetSent());
    return {std::move(message_), copy_.GetOID()};
  }

 private:
  void SetAddresses(const Letter& letter) {
    const HQXSendAccountItem& account = sender_.account;
    if (!message_.SetFrom(account.from)) throw HQXException(mailer::kErrorNoSender);
    if (!AddRecipients(letter)) throw HQXException(mailer::kErrorNoRecipient);
    copy_.SetProperty(kTimeStamp, notify::GetNow());
    copy_.SetPropertyDWord(kAccountId, account.id);
    copy_.SetProperty(kFrom, account.from);
    copy_.SetProperty(kTo, letter.to);
    copy_.SetProperty(kCc, letter.cc);
    copy_.SetProperty(kBcc, letter.bcc);
  }

  // Who writes a mail is told of an address that is none. What is forwarded leaves it out.
  bool AddRecipients(const Letter& letter) {
    if (!sender_.is_interactive) return message_.AddTo(letter.to);
    const int32_t count = mailer::AddRecipients(message_, &COutgoingMessage::AddTo, letter.to) +
                          mailer::AddRecipients(message_, &COutgoingMessage::AddCc, letter.cc) +
                          mailer::AddRecipients(message_, &COutgoingMessage::AddBcc, letter.bcc);
    return count > 0;
  }

  void SetText(const Letter& letter) {
    MailText body = letter.body;
    HString quote = letter.quote;
    if (!body.is_html) {
      // Both, or a long line of the quote would hide it in the body.
      for (HString* lines : {&body.text, &quote}) {
        *lines = HMailLogic::ApplyAutoNewLine(settings_, *lines);
      }
    }
    const HString text = HMailLogic::AppendSignature(
        body, letter.signature, HMailLogic::FindSignaturePosition(settings_, body, quote));
    Count(text.GetLength());
    const HString plain = body.is_html ? HtmlToPlainText(text) : text;

    message_.SetSubject(letter.subject);
    message_.SetMailer(mailer::kMailerName);
    if (body.is_html) {
      message_.SetBody(text, "text/html", plain);
      copy_.SetProperty(kHtmlData, text);
    } else {
      message_.SetBody(text, "text/plain");
    }
    // An id that no header could hold is no reason to refuse the answer.
    message_.SetReferences(letter.references);
    message_.SetInReplyTo(letter.references);
    copy_.SetProperty(kSubject, letter.subject);
    copy_.SetProperty(kData, plain);
  }

  void AttachPartsOf(uint32_t mail_id) {
    auto& mail = RequireClass<HMail>(HMailLogic::GetElement(mail_id));
    for (HMailCore* file : mail.ListFiles()) {
      std::string bytes = file->GetBytes();
      if (bytes.empty()) continue;
      Count(std::ssize(bytes));
      const HString name = file->GetOwnName();
      HMailLogic::SaveSentFile(GetFiles(), bytes, name);
      message_.AddAttachment(std::move(bytes), file->LoadContentHeaders().mime_type, name);
    }
  }

  // The entry keeps its id, and so its file.
  void AttachUpload(uint32_t id) {
    if (HCollection* files = AsCollection(copy_.GetObject(kFiles));
        files && files->ContainsOID(id)) {
      return;
    }
    HCollection& list = GetUploads().ContainsOID(id) ? GetUploads() : GetPreparedFiles();
    auto* found = FindMember<HTarget>(&list, id);
    if (!found) throw HServerException(kErrorFileMissing);
    HTarget& entry = *found;
    const int64_t size = HMailLogic::StatUploadFile(id);
    if (size == 0) return;
    Count(size);
    auto bytes = ReadFileBytes(GetStoredPath(id));
    if (!bytes) throw HServerException(kErrorFileMissing);
    if (!list.Detach(&entry) || !GetFiles().AddLink(&entry)) throw HServerException(kErrorInternal);
    if (!keeps_files_) RemoveStoredBytes(id);
    Attach(entry, *std::move(bytes));
  }

  void AttachBytes(const Attachment& attachment) {
    HTarget& entry = AddMember(GetFiles());
    entry.SetProperty(kFileName, attachment.name);
    if (attachment.bytes.empty()) return;
    Count(std::ssize(attachment.bytes));
    if (keeps_files_) StoreBytes(entry.GetOID(), attachment.bytes);
    Attach(entry, attachment.bytes);
  }

  void Attach(HObject& entry, std::string bytes) {
    DescribeFile(entry, keeps_files_ ? std::string_view(bytes) : std::string_view());
    const HString name = GetText(entry, kFileName);
    message_.AddAttachment(std::move(bytes), GetTypeByName(name), name);
  }

  void Count(int64_t bytes) { CheckSendLimit(size_ += bytes, sender_.send_limit); }
  HCollection& GetFiles() { return GetOrCreateList(copy_, kFiles); }

  const Sender& sender_;
  HTarget& settings_ = HMailLogic::GetPersonalMail();
  const bool keeps_files_ = HasFlag(settings_, mailer::kSaveFiles);
  HTarget& copy_ = HMailLogic::NewElement(kSentMail, notify::GetNow().GetLong());
  COutgoingMessage message_;
  int64_t size_ = 0;
};

}  // namespace

MessageAndCopy BuildMessageAndCopy(const Sender& sender, const Letter& letter) {
  return Builder(sender).Build(letter);
}

}  // namespace mail

// The settings by which a library turns the mails of a POP3 mailbox into records. Nothing in this
// system fetches them.
#pragma once

#include <cstdint>
#include <vector>

#include "dbapp/core/design_part.h"
#include "dbapp/schema/exchange/admitted_senders.h"

// A further header whose value goes into a field.
class HDBMailRecordFieldConf : public HTarget {
 public:
  static constexpr char kClassName[] = "DBMailRecordFieldConf";
  static constexpr char kField[] = "FID";
  static constexpr char kHeader[] = "Header";

  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }

  uint32_t GetFieldID() { return GetProperty(kField).GetDWord(); }
  HString GetHeader() { return GetProperty(kHeader).GetString(); }
};

class HDBMailRecordFieldConfList : public dbapp::PartList<HDBMailRecordFieldConf> {
 public:
  static constexpr char kClassName[] = "DBMailRecordFieldConfList";

  using PartList::PartList;
  const char* GetClassName() const override { return kClassName; }
};

// "MailRecord" of the root.
class HDBMailRecordConf : public dbapp::DesignPart {
 public:
  static constexpr char kClassName[] = "DBMailRecordConf";

  // The parts of a mail that can each go into a field.
  enum MailPart { kFrom, kSubject, kDate, kContent, kFiles, kSource, kEnd };

  using DesignPart::DesignPart;
  const char* GetClassName() const override { return kClassName; }
  // Pages also read "NoField" and "IsValidAdmittedUser".
  HValue GetProperty(const char* name) override;

  // As new settings are, but for the encryption and the SMTP password.
  void Reset();
  // With the checks of the setters. The SMTP password and the ids of mails are left out, and so are
  // admitted users when the other is not current.
  virtual void CopyFrom(HDBMailRecordConf& other);

  bool GetIsValid() { return ReadFlag(kIsValid); }
  void SetIsValid(bool on) { WriteFlag(kIsValid, on); }

  HString GetPOP3Server() { return ReadText(kServer); }
  void SetPOP3Server(const HString& host) { SetPropertyString(kServer, host); }
  // Empty or 0 for the standard one.
  HString GetPOP3Port() { return ReadText(kPort); }
  void SetPOP3Port(const HString& port) { SetPropertyString(kPort, port); }
  // A number of MailEncryption.
  int32_t GetPOP3EncryptionType() { return ReadNumber(kEncryption); }
  void SetPOP3EncryptionType(int32_t type) { SetPropertyLong(kEncryption, type); }
  HString GetPOP3Account() { return ReadText(kAccount); }
  void SetPOP3Account(const HString& account) { SetPropertyString(kAccount, account); }
  bool GetAPOP() { return ReadFlag(kApop); }
  void SetAPOP(bool on) { WriteFlag(kApop, on); }
  // Both are stored sealed.
  HString GetPOP3Password();
  void SetPOP3Password(const HString& password);
  HString GetSMTPPassword();
  void SetSMTPPassword(const HString& password);
  // Logs in and out. kErrorPop3Blacklisted for a server on the blacklist, kErrorCheckUnknownHost
  // for an unknown one, kErrorPop3Check for one that does not answer, kErrorPop3LoginRefused for a
  // refused log-in; else kErrorMailboxUnusable.
  void TestPOP3Login();

  // 0 for none. kErrorObjectMissing for an unknown field, kErrorMailSenderField to
  // kErrorMailSourceField for one whose type does not take that part.
  uint32_t GetFieldFor(MailPart part);
  void SetFieldFor(MailPart part, uint32_t field);
  uint32_t GetFromFieldID() { return GetFieldFor(kFrom); }
  void SetFromFieldID(uint32_t field) { SetFieldFor(kFrom, field); }
  uint32_t GetSubjectFieldID() { return GetFieldFor(kSubject); }
  void SetSubjectFieldID(uint32_t field) { SetFieldFor(kSubject, field); }
  uint32_t GetDateFieldID() { return GetFieldFor(kDate); }
  void SetDateFieldID(uint32_t field) { SetFieldFor(kDate, field); }
  uint32_t GetContentFieldID() { return GetFieldFor(kContent); }
  void SetContentFieldID(uint32_t field) { SetFieldFor(kContent, field); }
  uint32_t GetFileFieldID() { return GetFieldFor(kFiles); }
  void SetFileFieldID(uint32_t field) { SetFieldFor(kFiles, field); }
  uint32_t GetMailSourceFieldID() { return GetFieldFor(kSource); }
  void SetMailSourceFieldID(uint32_t field) { SetFieldFor(kSource, field); }

  HDBMailRecordFieldConfList& GetFieldHeaders();
  // The header that goes into the field; empty for none.
  HString GetFieldHeader(uint32_t field);
  // Nothing happens without both. kErrorMailHeaderField unless it is a String or Text field.
  virtual void AddFieldHeader(uint32_t field, const HString& header);
  void ClearFieldHeaders() { GetFieldHeaders().RemoveAll(); }
  // Whether none of the fields that it names exists.
  bool HasNoField();

  // Whether only admitted senders make records, and whether the mails of others are deleted.
  bool GetReceiveAdmittedAddress() { return ReadFlag(kOnlyAdmitted); }
  void SetReceiveAdmittedAddress(bool on) { WriteFlag(kOnlyAdmitted, on); }
  bool GetDeleteServerMailNotAdmitted() { return ReadFlag(kDeletesOthers); }
  void SetDeleteServerMailNotAdmitted(bool on) { WriteFlag(kDeletesOthers, on); }
  // Whether the ids of admitted users still mean what they did. Otherwise they admit nobody, and go
  // with the next change of the list.
  bool IsCurrent();
  HDBMailRecordAdmittedList& GetAdmitted();
  bool IsAdmitted(const HString& sender);
  // These pass over a blank address, and a user without one.
  void AddAdmittedAddress(const HString& address);
  void AddAdmittedUser(uint32_t user);
  void RemoveAdmitted(uint32_t entry);
  void ClearAdmitted();

  int32_t GetLimittedMailSize() { return ReadNumber(kSizeLimit); }
  void SetLimittedMailSize(int32_t size) { SetPropertyLong(kSizeLimit, size); }
  // Whether mails stay on the server, and the unique ids of those that did: each once, in the order
  // of their bytes.
  bool GetNotDeleteServerMail() { return ReadFlag(kLeavesMails); }
  void SetNotDeleteServerMail(bool on) { WriteFlag(kLeavesMails, on); }
  HValues& GetNotDeletedMailUIDs() { return GetValueList("NotDeletedMailUIDs"); }
  std::vector<HString> GetNotDeletedMailUIDList();
  void AddNotDeletedMailUID(const HString& id);
  void RemoveNotDeletedMailUID(const HString& id);
  void ClearNotDeletedMailUIDs() { GetNotDeletedMailUIDs().RemoveAll(); }

  virtual HTarget& GetOwnLibraryRoot() { return GetOwnRoot(); }

 protected:
  enum class GoneFields { kRefuse, kLeaveOut };
  // All that CopyFrom copies but the port and the encryption.
  void CopyCommonSettings(HDBMailRecordConf& other, GoneFields gone);
  void AppendFieldHeader(uint32_t field, const HString& header);

 private:
  static constexpr char kIsValid[] = "IsValid";
  static constexpr char kServer[] = "POP3Server";
  static constexpr char kPort[] = "POP3Port";
  static constexpr char kEncryption[] = "POP3EncryptionType";
  static constexpr char kAccount[] = "POP3Account";
  static constexpr char kApop[] = "APOP";
  static constexpr char kOnlyAdmitted[] = "ReceiveAdmittedAddress";
  static constexpr char kDeletesOthers[] = "DeleteServerMailNotAdmitted";
  static constexpr char kSizeLimit[] = "LimittedMailSize";
  static constexpr char kLeavesMails[] = "NotDeleteServerMail";

  HDBMailRecordAdmittedList& GetCurrentAdmitted();
};

// The settings while they are being edited, stored outside their library, which is the one that the
// request's "DID" names. Copying leaves out the port, the encryption and fields that are gone, and
// a header may still lack its name or its field.
class HDBMailRecordConfDraft : public HDBMailRecordConf {
 public:
  static constexpr char kClassName[] = "DBMailRecordConfDraft";

  using HDBMailRecordConf::HDBMailRecordConf;
  const char* GetClassName() const override { return kClassName; }

  void CopyFrom(HDBMailRecordConf& other) override;
  void AddFieldHeader(uint32_t field, const HString& header) override;
  HTarget& GetOwnLibraryRoot() override;
};

HDBMailRecordConf* GetLibraryMailRecordConf(HTarget& root);
HDBMailRecordConf* GetLibraryMailRecordConfById(uint32_t library);
HDBMailRecordConf& GetOrCreateLibraryMailRecordConf(HTarget& root);
HDBMailRecordConf& GetOrCreateLibraryMailRecordConfById(uint32_t library);
void RemoveLibraryMailRecordConf(HTarget& root);
void RemoveLibraryMailRecordConfById(uint32_t library);
// The notes of whoever fetches the mails; kErrorObjectMissing without the settings.
HTarget& GetOrCreateMailReceivedInfo(HTarget& root);
HTarget& GetOrCreateMailReceivedInfoById(uint32_t library);

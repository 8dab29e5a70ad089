#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

#include "foundation/text/string.h"

class CMIMEEntity;
class CPOP3Client;
class HFile;
class HMail;

// From a message on a server to a stored mail, by way of a file.

namespace mail {

// Recognises the mails in which installations tell each other of events, and keeps them as
// notifications instead.
class NotificationReader {
 public:
  virtual ~NotificationReader() = default;
  // True when the mail is one, and was taken. Only the first 512 bytes of its body are given.
  virtual bool Take(std::string_view header, std::string_view body, int32_t receive_time) = 0;
};

// Whoever knows such mails says at start-up how a reader for the user of the moment is made. It
// answers null for one who takes no notifications.
using NotificationReaderMaker = std::unique_ptr<NotificationReader> (*)();
void SetNotificationReaderMaker(NotificationReaderMaker make);
std::unique_ptr<NotificationReader> MakeNotificationReader();

// Downloads a message into the temporary file, which becomes the final one once it is whole and on
// the disk. False when the server does not hand it out; kErrorReceiveFailed when the conversation
// fails, kErrorInternal when the file does.
bool RetrieveMessageToFile(CPOP3Client& client, int32_t position, const HString& final_path,
                           const HString& temporary_path);

// Reads the header of a mail from an open file, and the start of its body as the preview.
void LoadHeaderAndPreview(HFile& file, CMIMEEntity& entity);

struct ImportResult {
  enum Kind { kStored, kDuplicate, kNotification } kind;
  // The new mail, which lies in no folder yet.
  HMail* mail = nullptr;
};

// Makes a mail of the user's of a downloaded file, with the values of its header and of the further
// fields that are named. A duplicate has the time, the Message-Id and the body of a stored mail:
// its other fields tell which way it has come. Without a Message-Id they must be the same too. In
// any case the file leaves its place with the commit. kErrorInternal when it cannot be read.
ImportResult ImportReceivedMail(const HString& path, std::span<const HString> extra_fields,
                                NotificationReader* reader);

}  // namespace mail

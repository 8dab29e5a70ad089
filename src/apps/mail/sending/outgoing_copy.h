#pragma once

#include "apps/mail/sending/send_mail.h"
#include "mailnet/outgoing_message.h"

namespace mail {

struct MessageAndCopy {
  COutgoingMessage message;
  uint32_t copy_id;
};

// Makes of a letter the message for the server, and its copy in the folder "Sent".
//
// The copy lists all attachments but the address card. It keeps the bytes of a forwarded mail's,
// and of the others with the user's setting "SaveFiles". Uploads and prepared files leave their
// lists.
MessageAndCopy BuildMessageAndCopy(const Sender& sender, const Letter& letter);

}  // namespace mail

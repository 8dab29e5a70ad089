#pragma once

#include <cstdint>
#include <fstream>
#include <memory>

#include "foundation/text/string.h"
#include "objectdb/model/collection.h"
#include "objectdb/model/object.h"

// One message out of a mailbox file.
class HMboxMessage : public HObject {
 public:
  // The whole message, head and body, with its own line ends.
  const HString& GetText() const { return text_; }
  // The same as a copy that ends with a zero byte, for those who go on without the mailbox.
  std::unique_ptr<char[]> CopyText() const;

 private:
  friend class HMbox;

  HString text_;
};

// A mailbox file: messages one after the other, each behind a line that begins with "From ". Every
// walk reads the file anew; a file that cannot be read has no messages.
class HMbox : public HObject, public HCollection, public HIterator {
 public:
  explicit HMbox(const HString& path) : path_(path) {}

  HView GetInterface(HInterfaceKind kind) override;
  HIterator* GetIterator() override;
  bool HasNext() override;
  // The message that HasNext has found, good until the next call of that.
  HMboxMessage* Next() override { return &message_; }

 private:
  HString path_;
  std::ifstream file_;
  bool inside_message_ = false;
  HMboxMessage message_;
};

// Adds a stored message to the mailbox that goes straight to standard output. A file that cannot be
// read adds nothing.
void WriteMboxMessage(const HString& path, const HString& sender, int32_t time_stamp);

// The address of "Name <address>", or everything when there is none. It stays on its line.
HString MboxExtractAddress(const HString& sender);
// A line of a message as mailboxes have it: one that would be taken for the beginning of a message,
// or for one that was marked before, gets a ">" in front.
HString MboxEscapeFromLine(const HString& line);

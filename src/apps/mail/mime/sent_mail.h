#pragma once

#include <optional>

#include "apps/objects/my_folder.h"

// The copy of a mail that the user has sent: "From", "To", "CC" and "BCC" as he typed them,
// "Subject", "Data", for an HTML mail "HtmlData", and the list "Files".
class HSentMail : public HTarget {
 public:
  static constexpr char kClassName[] = "SentMail";

  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }
  HValue GetProperty(const char* name) override;
};

namespace mail {

// What lists show of received and sent mail alike: "SizeKB", "FromMail", and "FromName", which is
// the address where there is no name. Nothing for other names.
std::optional<HValue> GetListProperty(HObject& mail, const char* name);

}  // namespace mail

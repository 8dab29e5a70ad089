#include "apps/mail/mime/sent_mail.h"

#include "apps/mail/layout.h"
#include "mailnet/mail_address.h"

namespace {

struct Sender {
  explicit Sender(HObject& element) {
    ParseMailAddress(GetText(element, mail::kFrom), name, address);
    if (name.IsEmpty()) name = address;
  }
  HString name;
  HString address;
};

constexpr Named<HValue (*)(HObject&)> kListProperties[] = {
    {"SizeKB", [](HObject& mail) { return ToKilobytes(mail.GetProperty(mail::kSize)); }},
    {"FromName", [](HObject& mail) -> HValue { return Sender(mail).name; }},
    {"FromMail", [](HObject& mail) -> HValue { return Sender(mail).address; }},
};

}  // namespace

std::optional<HValue> mail::GetListProperty(HObject& mail, const char* name) {
  const auto* compute = FindNamed(kListProperties, name);
  return compute ? std::optional((*compute)(mail)) : std::nullopt;
}

HValue HSentMail::GetProperty(const char* name) {
  auto value = mail::GetListProperty(*this, name);
  return value ? *std::move(value) : HTarget::GetProperty(name);
}

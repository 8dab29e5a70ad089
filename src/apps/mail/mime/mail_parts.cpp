#include "apps/mail/mime/mail_parts.h"

#include "apps/address/vcard.h"
#include "foundation/exception.h"
#include "foundation/values/named_table.h"

HView HMailPartTmpList::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kCollection ? HView(static_cast<HCollection*>(this)) : HView();
}

HObject* HMailPartTmpList::GetByOID(uint32_t position) {
  return position < parts_.size() ? parts_[position] : nullptr;
}

HIterator* HMailPartTmpList::GetIterator() {
  next_ = 0;
  return this;
}

HObject* HMailPartTmpList::Next() {
  if (!HasNext()) throw HInvalidArgumentException();
  return parts_[next_++];
}

HMailParts::HMailParts(HMailCore& owner) {
  CMIMEEntity* entity = owner.GetEntity();
  if (!entity) return;
  for (CMIMEEntity& part : entity->GetParts()) {
    const HString path = HString::Formatted("%s.%lu", owner.GetPath(), GetCount());
    Append(owned_.emplace_back(owner, part, path));
  }
}

namespace {

void AppendLeaves(std::vector<HMailCore*>& leaves, HMailCore& part, int32_t depth) {
  if (depth > mail::kDeepestPart || !part.IsContainer()) return leaves.push_back(&part);
  for (HMailPart& each : part.GetParts()) AppendLeaves(leaves, each, depth + 1);
}

}  // namespace

std::vector<HMailCore*> mail::ListLeaves(HMailCore& mail) {
  std::vector<HMailCore*> leaves;
  AppendLeaves(leaves, mail, 0);
  return leaves;
}

HMailPart::HMailPart(HMailCore& parent, CMIMEEntity& entity, const HString& path)
    : parent_(parent), entity_(entity), path_(path) {}

HMailPart::~HMailPart() = default;

HMailParts& HMailPart::GetParts() {
  if (!parts_) parts_ = std::make_unique<HMailParts>(*this);
  return *parts_;
}

HValue HMailPart::GetProperty(const char* name) {
  using Part = HMailPart;
  static constexpr Named<HValue (*)(Part&)> kProperties[] = {
      {"Name", [](Part& part) -> HValue { return part.LoadFileName(); }},
      {"TextData", [](Part& part) { return part.GetTextData(); }},
      {"Size", [](Part& part) -> HValue { return static_cast<int32_t>(part.Decode().size()); }},
      {"ParentType",
       [](Part& part) -> HValue { return mail::GetKindName(part.parent_.GetKind()); }},
      {"ContentId", [](Part& part) -> HValue { return part.LoadContentHeaders().content_id; }},
      {"ContentDisposition",
       [](Part& part) -> HValue { return part.LoadContentHeaders().disposition; }},
      {"IsInline", [](Part& part) -> HValue { return part.IsInline(); }},
      {"MultipartPath", [](Part& part) -> HValue { return part.path_; }},
  };
  if (const auto* compute = FindNamed(kProperties, name)) return (*compute)(*this);
  return GetContentProperty(name).value_or(HValue());
}

HObject* HMailPart::GetObject(const char* name) {
  static constexpr Named<HObject* (*)(HMailPart&)> kChildren[] = {
      {"Parts", [](HMailPart& part) -> HObject* { return &part.GetParts(); }},
      {"VCard", [](HMailPart& part) { return part.ReadCard(); }},
  };
  const auto* get = FindNamed(kChildren, name);
  return get ? (*get)(*this) : nullptr;
}

HValue HMailPart::CallMethod(const char* name, const HArgs& arguments) {
  if (name && IsSameName(name, "Contents")) SendContents(arguments);
  return HValue();
}

bool HMailPart::IsText() { return IsSameName(LoadContentHeaders().main_type, "text"); }

CByteBuffer HMailPart::Decode() {
  CByteBuffer bytes;
  IsText() ? entity_.GetDecodedBody(bytes) : entity_.GetRawBody(bytes);
  return bytes;
}

HValue HMailPart::GetTextData() {
  if (!IsText()) return HValue();
  HString text = Decode();
  if (text.View().find('\0') != std::string_view::npos) return HValue();
  EnsureUtf8(text);
  return text;
}

HObject* HMailPart::ReadCard() {
  if (!card_) card_ = std::make_unique<HVCard>(&entity_);
  return card_.get();
}

#include "server/mime_types.h"

#include "foundation/text/text_functions.h"
#include "foundation/values/named_table.h"

namespace {

struct FileType {
  const char* main_type;
  const char* subtype;
};

constexpr const char* kApplication = "application";

// The first row of an extension tells its type, and the first of a type its usual extension.
constexpr Named<FileType> kFileTypes[] = {
    {"txt", {"text", "plain"}},
    {"log", {"text", "plain"}},
    {"csv", {"text", "csv"}},
    {"html", {"text", "html"}},
    {"htm", {"text", "html"}},
    {"css", {"text", "css"}},
    {"xml", {"text", "xml"}},
    {"ics", {"text", "calendar"}},
    {"vcs", {"text", "calendar"}},
    {"vcf", {"text", "x-vcard"}},
    {"vcf", {"text", "vcard"}},
    {"jpg", {"image", "jpeg"}},
    {"jpg", {"image", "jpg"}},
    {"jpeg", {"image", "jpeg"}},
    {"jpe", {"image", "jpeg"}},
    {"png", {"image", "png"}},
    {"gif", {"image", "gif"}},
    {"bmp", {"image", "bmp"}},
    {"tif", {"image", "tiff"}},
    {"tiff", {"image", "tiff"}},
    {"webp", {"image", "webp"}},
    {"ico", {"image", "x-icon"}},
    {"svg", {"image", "svg+xml"}},
    {"heic", {"image", "heic"}},
    {"heif", {"image", "heif"}},
    {"doc", {kApplication, "msword"}},
    {"xls", {kApplication, "vnd.ms-excel"}},
    {"ppt", {kApplication, "vnd.ms-powerpoint"}},
    {"docx", {kApplication, "vnd.openxmlformats-officedocument.wordprocessingml.document"}},
    {"xlsx", {kApplication, "vnd.openxmlformats-officedocument.spreadsheetml.sheet"}},
    {"pptx", {kApplication, "vnd.openxmlformats-officedocument.presentationml.presentation"}},
    {"odt", {kApplication, "vnd.oasis.opendocument.text"}},
    {"ods", {kApplication, "vnd.oasis.opendocument.spreadsheet"}},
    {"odp", {kApplication, "vnd.oasis.opendocument.presentation"}},
    {"rtf", {kApplication, "rtf"}},
    {"pdf", {kApplication, "pdf"}},
    {"zip", {kApplication, "zip"}},
    {"zip", {kApplication, "x-zip-compressed"}},
    {"lzh", {kApplication, "x-lzh"}},
    {"gz", {kApplication, "gzip"}},
    {"tgz", {kApplication, "gzip"}},
    {"tar", {kApplication, "x-tar"}},
    {"7z", {kApplication, "x-7z-compressed"}},
    {"eml", {"message", "rfc822"}},
    {"mp3", {"audio", "mpeg"}},
    {"m4a", {"audio", "mp4"}},
    {"wav", {"audio", "x-wav"}},
    {"amr", {"audio", "amr"}},
    {"mid", {"audio", "midi"}},
    {"mp4", {"video", "mp4"}},
    {"mov", {"video", "quicktime"}},
    {"mpg", {"video", "mpeg"}},
    {"mpeg", {"video", "mpeg"}},
    {"avi", {"video", "x-msvideo"}},
    {"wmv", {"video", "x-ms-wmv"}},
    {"3gp", {"video", "3gpp"}},
    {"3g2", {"video", "3gpp2"}},
};

}  // namespace

void HMIMEFile::SetFileName(const HString& name) {
  has_file_name_ = true;
  const int32_t dot = name.ReverseFindChar('.');
  const HString extension = dot < 0 ? HString() : name.MidFrom(dot + 1);
  const FileType* type = FindNamed(kFileTypes, extension.View());
  main_type_ = type ? type->main_type : kApplication;
  subtype_ = type ? type->subtype : "octet-stream";
  extension_ = type ? extension : HString();
}

HString FindExtension(std::string_view type) {
  for (const auto& [extension, known] : kFileTypes) {
    if (IsSameName(type, std::string(known.main_type) + "/" + known.subtype)) return extension;
  }
  return HString();
}

HValue HMIMEFile::GetProperty(const char* name) {
  static constexpr Named<HString HMIMEFile::*> kProperties[] = {
      {"Type", &HMIMEFile::main_type_},
      {"SubType", &HMIMEFile::subtype_},
      {"Ext", &HMIMEFile::extension_},
  };
  const auto* member = FindNamed(kProperties, name);
  return member && has_file_name_ ? HValue(this->**member) : HValue();
}

void HMIMEFile::SetProperty(const char* name, const HValue& value) {
  if (name && IsSameName(name, "FileName")) SetFileName(value.GetString());
}

bool HMIMEFile::IsSafeToShow() const {
  return (main_type_ == "image" && subtype_ != "svg+xml") ||
         (main_type_ == "text" && subtype_ == "plain");
}

HString MakeContentDisposition(const char* disposition, const HString& file_name) {
  std::string plain;
  for (char c : file_name) {
    const auto code = static_cast<unsigned char>(c);
    if ((code & 0xC0) == 0x80) continue;  // one "_" for each character beyond ASCII
    plain += code < 32 || code > 126 || c == '"' || c == '\\' ? '_' : c;
  }
  return HString::Formatted("%s; filename=\"%s\"; filename*=UTF-8''%s", disposition, plain,
                            MakeUrlFileName(file_name.View(), true));
}

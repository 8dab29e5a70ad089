/*
 * Holds the small pieces of markup that the viewers share, along with the questions they ask about
 * the request, the installation and thumbnail sizes. The tag writers build on one another:
 * WriteElement calls WriteStartTag, which calls BeginStartTag, and they write straight to the
 * output, so the order of calls is the order in the page.
 */
#include "dbapp/values/unreached/viewers/markup.h"

#include "dbapp/core/records/record.h"
#include "foundation/text/text_functions.h"
#include "script/script.h"
#include "server/arguments.h"
#include "server/html/html_writer.h"
#include "server/response.h"
#include "server/sent_arguments.h"
#include "server/stored.h"
#include "server/system.h"

namespace dbapp::markup {
namespace {

constexpr char kThumbnail[] = "Thumbnail";

ThumbnailSize ReadSize(HObject* thumbnail) {
  if (!thumbnail) return {};
  return {thumbnail->GetProperty("Width").GetLong(), thumbnail->GetProperty("Height").GetLong()};
}

}  // namespace

// The tag stays open for further attributes, and the caller must finish it with WriteHtmlTagEnd.
void BeginStartTag(std::string_view name, std::initializer_list<Attribute> attributes) {
  WriteHtmlTagStart(name);
  for (const Attribute& attribute : attributes) WriteHtmlAttribute(attribute.name, attribute.value);
}

void WriteStartTag(std::string_view name, std::initializer_list<Attribute> attributes) {
  BeginStartTag(name, attributes);
  WriteHtmlTagEnd();
}

void WriteElement(std::string_view name, std::initializer_list<Attribute> attributes,
                  std::string_view text) {
  WriteStartTag(name, attributes);
  WriteHtmlEscaped(text);
  WriteHtmlEndTag(name);
}

void WriteBlank() { WriteOutput("<br>"); }

void WriteCalcError() { WriteElement("span", {{"class", "calc-error"}}, "設定を確認してください"); }

void WriteName(std::string_view name) {
  WriteHtmlEscaped(name, /*ampersand=*/false, /*apostrophe=*/true);
}

// The text is taken by value because the escaping changes it in place. The quotes around it are
// left to the caller.
HString QuoteForScript(HString text) {
  EscapeJavaScriptText(text);
  return text;
}

HString GetIconAddress(const char* file_name) {
  return HString::Formatted("%s/%s", HScript::GetValue("IMG_PATH").GetString(), file_name);
}

uint32_t GetRecordNumber(HObject& record) {
  return record.GetProperty(HDBRecord::kNumber).GetDWord();
}

// Either argument is enough, so output for OutputAsXls also goes without the links and buttons
// that the viewers leave out of print.
bool IsForPrint() { return !GetSent("IsPrint").IsEmpty() || !GetSent("OutputAsXls").IsEmpty(); }

bool HasLightbox() { return GetSent("LoadLightbox").GetLong() != 0; }

bool IsSystemSwitchOn(const char* key) {
  HObject* config = GetCurrentSystem().GetObject("Config");
  // An installation without a "Config" object counts as having the switch off.
  return config && HasFlag(*config, key);
}

ThumbnailSize ThumbnailSize::Of(HObject& field, HObject* format) {
  HObject* of_column = format ? format->GetObject(kThumbnail) : nullptr;
  // The column's size counts when its own flag is set; otherwise the field's size is used.
  if (of_column && HasFlag(*of_column, kThumbnail)) {
    const ThumbnailSize size = ReadSize(of_column);
    // For a column one side is enough, so 150 by 0 is taken with its height open, while 0 by 0
    // falls through to the field.
    if (size.width != 0 || size.height != 0) return size;
  }
  const ThumbnailSize size = ReadSize(field.GetObject(kThumbnail));
  // The field's own size needs both sides: 150 by 100 is taken, but 150 by 0 gives the default
  // size.
  return size.width != 0 && size.height != 0 ? size : ThumbnailSize();
}

}  // namespace dbapp::markup

/*
 * Writes values that point elsewhere as links, images or labelled icons. The viewers for URLs and
 * images pass an address through MayLinkTo before any tag is opened and fall back to escaped text.
 * The viewer for applications builds its addresses itself, from the field's type and the container
 * of the item that FindLinkedItem returns. Image links share their lightbox and closing tag with
 * the links to files.
 */
#include "dbapp/values/unreached/viewers/link_viewers.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/core/records/record.h"
#include "dbapp/values/linked_item.h"
#include "dbapp/values/unreached/viewers/file_links.h"
#include "server/html/html_writer.h"
#include "server/server.h"
#include "system/system_logic.h"

using namespace dbapp;
using namespace dbapp::markup;

namespace {

// Lookups and the inputs of images store addresses unchecked.
bool MayLinkTo(const HString& address) {
  return HSystemLogic::IsAllowedURLScheme(address, /*use_extra_list=*/true);
}

// Takes what follows the last slash before the query, so "/img/a.png?v=2" gives "a.png". Without a
// query the whole address is the path, and without a slash the sum wraps from npos to 0 and the
// whole path is the name.
HString GetImageName(std::string_view address) {
  const std::string_view path = address.substr(0, address.find('?'));
  return HString(path.substr(path.rfind('/') + 1));
}

// Any type other than kAppAddress is treated as a shared file.
HString GetItemAddress(HDBFieldType type, uint32_t container, uint32_t id) {
  const HString& server = GetCurrentServer().GetScriptAddress();
  if (type == HDBFieldType::kAppAddress)
    return HString::Formatted("%s?page=AddressCompanyView&BID=%ld&aCID=%ld", server, container, id);
  return HString::Formatted("%s?page=FileView&fCID=%ld&fFID=%ld", server, container, id);
}

}  // namespace

void HDBURLValueViewer::WriteFilled(const HValue& value, HRecord& record) {
  const HString address = value.GetString();
  if (!MayLinkTo(address)) return WriteHtmlEscaped(address);
  // The tag is left open here so that the target can still be added.
  BeginStartTag("a", {{"href", address}});
  if (url_.OpensNewWindow()) WriteHtmlAttribute("target", "_blank");
  WriteHtmlTagEnd();
  const HString alias = url_.GetAliasText(&record);
  WriteName(alias.IsEmpty() ? address : alias);
  WriteHtmlEndTag("a");
}

// The size comes from `settings` and `format`, while the id of `field` is kept for the element
// ids.
HDBImageValueViewer::HDBImageValueViewer(HDBValueGetter& getter, HDBField& field,
                                         HDBField& settings, HObject* format)
    : FilledValueViewer(getter),
      field_(field.GetOID()),
      size_(ThumbnailSize::Of(settings, format)) {}

void HDBImageValueViewer::WriteFilled(const HValue& value, HRecord& record) {
  const HString address = value.GetString();
  if (!MayLinkTo(address)) return WriteHtmlEscaped(address);
  // The kind is chosen once and used for both ends of the link, since WriteFileLinkEnd closes a
  // div for a lightbox and an anchor otherwise.
  const FileLinkKind kind = HasLightbox() ? FileLinkKind::kLightbox : FileLinkKind::kAnchor;
  if (kind == FileLinkKind::kLightbox) {
    // Field and record are enough for an id here, such as "12_5", because the value is one address
    // and not a list of files.
    const HString id = HString::Formatted("%lu_%lu", field_, GetRecordNumber(record));
    WriteLightboxStart(BuildLightboxScript(id, address, GetImageName(address)));
  } else {
    WriteStartTag("a", {{"href", address}});
  }
  BeginStartTag("img", {{"src", address}, {"border", "0"}});
  WriteHtmlNumberAttribute("width", size_.width);
  WriteHtmlNumberAttribute("height", size_.height);
  WriteHtmlTagEnd();
  WriteFileLinkEnd(kind);
}

HDBApplicationValueViewer::HDBApplicationValueViewer(HDBValueGetter& getter, HDBField& field)
    : FilledValueViewer(getter), type_(field.GetTypeCode()) {}

void HDBApplicationValueViewer::WriteFilled(const HValue& value, HRecord&) {
  // Older records hold the item's name in the place of its id.
  if (value.GetType() == HValue::kString) return WriteLink("#", value.GetString());
  const uint32_t id = value.GetDWord();
  // An id of 0 means that nothing was chosen and gives a blank. An id whose item is not found
  // writes nothing at all.
  if (id == 0) return WriteBlank();

  const std::optional<LinkedItem> item = FindLinkedItem(type_, id);
  if (!item) return;
  // This test stands before the one for print, so an item that may not be read gives its notice
  // there too. No address is built for it.
  if (!item->is_readable) return WriteElement("font", {{"size", "2"}}, item->label);
  if (IsForPrint()) return WriteHtmlEscaped(item->label);
  WriteLink(GetItemAddress(type_, item->container, id), item->label);
}

// The address "#" serves values that hold a name and no id, which keep the icon but lead to no
// page.
void HDBApplicationValueViewer::WriteLink(const HString& address, const HString& label) const {
  const char* icon = type_ == HDBFieldType::kAppAddress ? "company16.png" : "file16.png";
  WriteStartTag("a", {{"href", address}});
  WriteStartTag(
      "img",
      {{"align", "absmiddle"}, {"style", "border: 0px none;"}, {"src", GetIconAddress(icon)}});
  WriteHtmlEscaped(label);
  WriteHtmlEndTag("a");
}

/*
 * Writes the links around the files of a record and builds the addresses and scripts behind them.
 * WriteFileLink and WriteInlineFileLink make sure that the contents exist, then put a name or an
 * image between WriteFileLinkStart and WriteFileLinkEnd. The kind that the start returns must
 * reach the end, or the tags do not match. The form of a link depends on the file's name, the
 * visitor's setting and the page's lightbox, while the form of a download address also depends on
 * the browser.
 */
#include "dbapp/values/unreached/viewers/file_links.h"

#include "dbapp/core/library.h"
#include "dbapp/core/records/attachments.h"
#include "foundation/files/file.h"
#include "foundation/files/image_file.h"
#include "foundation/text/text_functions.h"
#include "objectdb/model/target.h"
#include "server/cookies.h"
#include "server/html/html_writer.h"
#include "server/server.h"
#include "server/user_agent.h"
#include "system/personal_logic.h"

using namespace dbapp::markup;

namespace {

// The numbers are stored.
enum class ImageView : int32_t { kLightbox = 0, kWindow = 1, kDownload = 2 };

// By the number that a photograph carries.
constexpr ImageOrientation kOrientations[] = {
    {"no-image-orientation", false},
    {"horizontal-image-orientation", false},
    {"mirrorhorizontal-image-orientation", false},
    {"rotate180-image-orientation", false},
    {"mirrorvertical-image-orientation", false},
    {"mirrorhorizontalandrotate270cw-image-orientation", true},
    {"rotate90cw-image-orientation", true},
    {"mirrorhorizontalandrotate90cw-image-orientation", true},
    {"rotate270cw-image-orientation", true},
};

// A name that is not an image's settles the matter before any setting is read. The stored number
// is cast unchecked, so one other than 0, 1 or 2 matches no case in WriteFileLinkStart and ends as
// a download.
ImageView GetImageView(const LinkedRecordFile& file) {
  if (!IsImageFileName(file.name)) return ImageView::kDownload;
  // A guest has no settings.
  if (dbapp::GetVisitorId() == 0) return ImageView::kLightbox;
  return static_cast<ImageView>(
      HPersonalLogic::GetPersonalConfig().GetProperty("LibraryImageView").GetLong());
}

bool HasContents(const LinkedRecordFile& file) {
  return IsFile(BuildRecordFilePath(file.library, file.record, file.field, file.file));
}

bool IsPhoneApplication() {
  HString unused;
  // For the cookie its presence is enough; the value is fetched because the call needs somewhere
  // to put it.
  return UserAgentIsPlexonMobile() || GetCookieValue("XN_RAVIK_INFO", unused) || UserAgentIsRavik();
}

// These browsers name a download after its address, whatever the answer's head says.
bool NeedsNameInPath() {
  return (UserAgentIsSafari() && (UserAgentIsMac() || UserAgentIsIOS())) ||
         (UserAgentIsAndroid() && IsPhoneApplication());
}

HString GetBaseAddress(const LinkedRecordFile& file) {
  return file.server.IsEmpty() ? GetCurrentServer().GetScriptAddress() : file.server;
}

HString FormatQuery(const char* page, const LinkedRecordFile& file) {
  return HString::Formatted("?page=%s&did=%ld&rid=%ld&fid=%ld&fileid=%ld", page, file.library,
                            file.record, file.field, file.file);
}

// The address and the name are escaped here, but element_id goes in as it stands. It must hold
// nothing that could end a quoted text, as is true of ids made of numbers such as "12_5_9".
HString FormatLightboxCall(const HString& element_id, const HString& address, const HString& name,
                           const ImageOrientation& orientation) {
  return HString::Formatted("zl_initLightBox('%s', '%s', '%s', '%s', %d, this);", element_id,
                            QuoteForScript(address), QuoteForScript(name), orientation.css_class,
                            orientation.swaps_sides ? 1 : 0);
}

void WriteHiddenImage(LinkedRecordFile file, ImagePlacement placement, ThumbnailSize size) {
  // The file is taken by value so that the server can be cleared in the copy. The picture itself
  // thus loads from this program, even where the link around it leads to another server.
  file.server = {};
  HString style = "margin-right: 0; width: 1px; height: 1px; visibility: hidden;";
  if (placement == ImagePlacement::kMiddle) style += " vertical-align: middle;";
  const ImageOrientation orientation = GetImageOrientationClass(file.orientation);
  // A side of 0 is open, which the script is told as -1. A size of 150 by 0 for a picture whose
  // sides are not swapped gives ResizeImage(this,150,-1,0,1).
  const auto or_open = [](int32_t side) { return side != 0 ? side : -1; };
  const HString resize = HString::Formatted(
      "if(typeof ZI7.ResizeImage !== 'undefined'){ZI7.ResizeImage(this,%d,%d,%d,1);}",
      or_open(size.width), or_open(size.height), orientation.swaps_sides ? 1 : 0);
  WriteStartTag("img", {{"src", BuildDownloadURL(file, FileDelivery::kInline)},
                        {"border", "0"},
                        {"style", style},
                        {"class", orientation.css_class},
                        {"onload", resize}});
}

}  // namespace

void WriteFileLink(const LinkedRecordFile& file) {
  if (!HasContents(file)) return WriteName(file.name);
  const FileLinkKind kind = WriteFileLinkStart(file);
  WriteName(file.name);
  WriteFileLinkEnd(kind);
}

void WriteInlineFileLink(const LinkedRecordFile& file, ImagePlacement placement,
                         ThumbnailSize size) {
  // The look at the disk comes last, after the tests of the name and the switch. If one of the
  // three fails, WriteFileLink decides anew between a link and the bare name.
  if (!IsImageFileName(file.name) || !IsSystemSwitchOn("Inline") || !HasContents(file))
    return WriteFileLink(file);
  const FileLinkKind kind = WriteFileLinkStart(file);
  WriteHiddenImage(file, placement, size);
  WriteFileLinkEnd(kind);
}

FileLinkKind WriteFileLinkStart(const LinkedRecordFile& file) {
  const ImageView view = GetImageView(file);
  // Without a lightbox on the page this view matches neither branch that shows an image, so the
  // link becomes a download.
  if (view == ImageView::kLightbox && HasLightbox()) {
    // The lightbox shows the image within the page, so its address asks for inline delivery.
    WriteLightboxStart(BuildOrientedLightboxScript(file.element_id,
                                                   BuildDownloadURL(file, FileDelivery::kInline),
                                                   file.name, file.orientation));
    return FileLinkKind::kLightbox;
  }
  if (view == ImageView::kWindow) {
    WriteStartTag("a", {{"href", "javascript:void(0);"},
                        {"onClick", BuildImagePopupScript(BuildImageDialogURL(file))}});
  } else {
    WriteStartTag("a", {{"href", BuildDownloadURL(file, FileDelivery::kDownload)}});
  }
  return FileLinkKind::kAnchor;
}

void dbapp::markup::WriteLightboxStart(const HString& script) {
  WriteStartTag("div", {{"class", "zl-lightbox-link"}, {"onClick", script}});
}

// Takes the kind from WriteFileLinkStart, because a lightbox link is a div and the others are
// anchors.
void WriteFileLinkEnd(FileLinkKind kind) {
  WriteHtmlEndTag(kind == FileLinkKind::kLightbox ? "div" : "a");
}

HString BuildDownloadURL(const LinkedRecordFile& file, FileDelivery delivery) {
  HString address = GetBaseAddress(file);
  // The name goes between the script's address and the query, so the path ends in "/photo.jpg"
  // just before "?page=DBDownload", where these browsers look for a name.
  if (NeedsNameInPath()) address += "/" + MakeUrlFileName(file.name, /*encode=*/true);
  address += FormatQuery("DBDownload", file) + "&ct=1";
  if (delivery == FileDelivery::kInline) address += "&inline=1";
  // Encoded, or a name such as "a.x&did=9" would add arguments of its own.
  if (HString extension; GetFileExtension(file.name, extension))
    address += "&ext=." + UrlEncodeForm(extension);
  return address;
}

HString BuildImageDialogURL(const LinkedRecordFile& file) {
  return GetBaseAddress(file) + FormatQuery("DBImageViewDialog", file);
}

HString BuildImagePopupScript(const HString& address) {
  return HString::Formatted(
      "window.open('%s','qximage',"
      "'width=910,height=600,resizable=yes,scrollbars=yes,status=yes,toolbar=no');",
      QuoteForScript(address));
}

HString BuildLightboxScript(const HString& element_id, const HString& address,
                            const HString& name) {
  // An address by itself brings no orientation, so the script gets an empty class and 0 for
  // unswapped sides.
  return FormatLightboxCall(element_id, address, name, {"", false});
}

HString BuildOrientedLightboxScript(const HString& element_id, const HString& address,
                                    const HString& name, const HValue& orientation) {
  return FormatLightboxCall(element_id, address, name, GetImageOrientationClass(orientation));
}

// The number is the index into the table, with entry 0 for no orientation: 6 gives
// "rotate90cw-image-orientation" with swapped sides. A number past the end, such as 9, falls back
// to entry 0, and so does any number on iOS. The value is read as unsigned, so one comparison
// covers the whole range.
ImageOrientation GetImageOrientationClass(const HValue& orientation) {
  const uint32_t number = UserAgentIsIOS() ? 0 : orientation.GetDWord();
  return kOrientations[number < std::size(kOrientations) ? number : 0];
}

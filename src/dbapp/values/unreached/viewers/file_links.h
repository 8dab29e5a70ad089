// The links to the files of a File field: downloads, and for images also a window of their own, a
// lightbox, or the image itself in the page. The scripts that they call are the page's.
#pragma once

#include <cstdint>

#include "dbapp/values/unreached/viewers/markup.h"
#include "foundation/values/value.h"

// One file of a record, as a link needs it.
struct LinkedRecordFile {
  uint32_t library = 0;
  uint32_t record = 0;
  uint32_t field = 0;
  uint32_t file = 0;
  HString name = {};
  HString element_id = {};  // by which a lightbox knows it
  HValue orientation = {};  // its "ExifOrientation"
  HString server = {};      // where links lead; empty for this program
};

// The file's name as a link. Of a file whose contents are missing both write the name alone.
void WriteFileLink(const LinkedRecordFile& file);
// An image itself in the place of its name, if the installation has "Inline". It stays hidden until
// the page's script has given it its size.
enum class ImagePlacement { kBaseline, kMiddle };
void WriteInlineFileLink(const LinkedRecordFile& file, ImagePlacement placement,
                         dbapp::markup::ThumbnailSize size);

// The tags around a link. An image opens as the visitor's "LibraryImageView" says: with 1 in a
// window, with 0 in a lightbox where the page has one. All else is downloaded.
enum class FileLinkKind { kAnchor, kLightbox };
FileLinkKind WriteFileLinkStart(const LinkedRecordFile& file);
void WriteFileLinkEnd(FileLinkKind kind);

enum class FileDelivery { kDownload, kInline };
HString BuildDownloadURL(const LinkedRecordFile& file, FileDelivery delivery);
HString BuildImageDialogURL(const LinkedRecordFile& file);

// These escape their texts for the script.
HString BuildImagePopupScript(const HString& address);
HString BuildLightboxScript(const HString& element_id, const HString& address, const HString& name);
HString BuildOrientedLightboxScript(const HString& element_id, const HString& address,
                                    const HString& name, const HValue& orientation);

// The style that turns a photograph upright. Browsers on iOS do that by themselves.
struct ImageOrientation {
  const char* css_class;
  bool swaps_sides;
};
ImageOrientation GetImageOrientationClass(const HValue& orientation);

namespace dbapp::markup {

// Opens a link of the kind kLightbox.
void WriteLightboxStart(const HString& script);

}  // namespace dbapp::markup

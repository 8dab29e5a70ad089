/*
 * Judges files by the ending of their names and by their first bytes, and finds the orientation
 * that a camera noted in a JPEG. The Require functions turn a false answer into an exception.
 * GetJpegExifOrientation loads the head of the file, and GetExifOrientation walks through it with
 * an ImageReader. Each read moves that reader forward, so the order of the calls must follow the
 * layout of the bytes.
 */
#include "foundation/files/image_file.h"

#include <algorithm>
#include <bit>
#include <string>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/files/file.h"
#include "foundation/text/text_functions.h"
#include "foundation/values/named_table.h"

namespace {

constexpr std::string_view kImageExtensions[] = {"gif", "png", "jpg", "jpeg", "jpe", "pjpeg"};
constexpr std::string_view kScriptExtensions[] = {"js"};

template <size_t Count>
bool HasExtension(const HString& name, const std::string_view (&extensions)[Count]) {
  HString extension;
  return GetFileExtension(name, extension) &&
         std::ranges::any_of(extensions,
                             [&](std::string_view e) { return IsSameName(extension, e); });
}

// Numbers of an image file; what lies beyond its end reads as 0.
class ImageReader {
 public:
  explicit ImageReader(std::string_view bytes) : bytes_(bytes) {}

  void SetByteOrder(std::endian order) { order_ = order; }
  bool IsAtEnd() const { return bytes_.empty(); }
  // Sizes come straight from the file, and remove_prefix beyond the end would be undefined, hence
  // the clamp.
  void Skip(size_t size) { bytes_.remove_prefix(std::min(size, bytes_.size())); }
  std::string_view Take(size_t size) {
    const std::string_view taken = bytes_.substr(0, size);
    Skip(size);
    return taken;
  }
  // Builds the number from its most significant byte down: 01 02 gives 258 in big-endian order and
  // 513 in little-endian. A number that is cut off still uses up the remaining bytes. The size may
  // be at most 4.
  uint32_t Read(size_t size) {
    uint32_t number = 0;
    if (bytes_.size() >= size) {
      for (size_t i = 0; i < size; ++i)
        number = number << 8 |
                 static_cast<uint8_t>(bytes_[order_ == std::endian::big ? i : size - 1 - i]);
    }
    Skip(size);
    return number;
  }

 private:
  std::string_view bytes_;
  std::endian order_ = std::endian::big;
};

// Leaves the reader behind the length of the segment that holds what the camera noted.
bool FindExifSegment(ImageReader& image) {
  if (image.Read(2) != 0xFFD8) return false;
  while (!image.IsAtEnd()) {
    const uint32_t marker = image.Read(2);
    const uint32_t length = image.Read(2);
    if (marker == 0xFFE1) return true;
    if (marker == 0xFFDA) return false;
    // The length counts its own two bytes: 16 leaves 14 to skip. Raising 0 or 1 to 2 keeps the
    // unsigned subtraction from wrapping.
    image.Skip(std::max<uint32_t>(length, 2) - 2);
  }
  return false;
}

}  // namespace

bool GetFileExtension(const HString& name, HString& extension) {
  const std::string_view text = name.View();
  const size_t dot = text.rfind('.');
  // A name like "photo." has no extension either; the output argument then stays untouched.
  if (dot == std::string_view::npos || dot + 1 == text.size()) return false;
  extension = HString(text.substr(dot + 1));
  return true;
}

bool IsImageFileName(const HString& name) { return HasExtension(name, kImageExtensions); }

void RequireImageFileName(const HString& name) {
  if (!IsImageFileName(name)) throw HQXException(kErrorNotAnImage);
}

bool IsScriptFileName(const HString& name) { return HasExtension(name, kScriptExtensions); }

void RequireScriptFileName(const HString& name) {
  if (!IsScriptFileName(name)) throw HQXException(kErrorNotAScript);
}

bool IsGifSignature(std::string_view bytes) { return bytes.starts_with("GIF8"); }

bool GetImageFileType(const HString& path) {
  HFile file;
  if (!file.Open(path, kFileRead | kFileDenyNone)) return false;
  char bytes[8];
  try {
    // The view covers just the bytes that were read, so a shorter file isn't compared with
    // uninitialised memory.
    const std::string_view head(bytes, static_cast<size_t>(file.Read(bytes, sizeof bytes)));
    return IsJpegSignature(head) || IsPngSignature(head) || IsGifSignature(head);
  } catch (const HFileException&) {
    return false;
  }
}

void RequireImageFile(const HString& path) {
  if (!GetImageFileType(path)) throw HQXException(kErrorNotAnImage);
}

int32_t GetExifOrientation(std::string_view bytes) {
  constexpr uint32_t kOrientation = 274;
  constexpr uint32_t kShort = 3;

  ImageReader image(bytes);
  // The search must run first, as it moves the reader to these six bytes. Their length is spelled
  // out because the text contains NULs.
  if (!FindExifSegment(image) || image.Take(6) != std::string_view("Exif\0\0", 6)) return 0;
  const std::string_view order = image.Take(2);
  if (order != "II" && order != "MM") return 0;
  image.SetByteOrder(order == "II" ? std::endian::little : std::endian::big);
  if (image.Read(2) != 42) return 0;
  // The mark, the 42 and this offset are 8 bytes already read: 26 skips 18 more, 8 or less skips
  // nothing.
  image.Skip(std::max<uint32_t>(image.Read(4), 8) - 8);  // counted from the byte order mark

  for (uint32_t entries = image.Read(2); entries > 0; --entries) {
    const uint32_t tag = image.Read(2);
    const uint32_t type = image.Read(2);
    const uint32_t count = image.Read(4);
    // Past the end the tag reads as 0, so a large entry count can't keep the loop running on cut
    // data.
    if (tag == 0 || type == 0) return 0;
    if (tag == kOrientation) {
      // A short fills the first two of the entry's four value bytes, in either byte order.
      const uint32_t value = image.Read(2);
      return type == kShort && count == 1 && value < 9 ? static_cast<int32_t>(value) : 0;
    }
    image.Skip(4);
  }
  return 0;
}

int32_t GetJpegExifOrientation(const HString& path) {
  // The notes stand at the start, behind at most a few segments of 64 KiB each.
  constexpr int64_t kLongestHead = 1 << 20;
  HFile file;
  if (!file.Open(path, kFileRead | kFileDenyNone)) return 0;
  try {
    std::string head(static_cast<size_t>(std::min(file.GetLength(), kLongestHead)), '\0');
    // Cut to what was really read, so that the padding zeros aren't parsed as segments.
    head.resize(static_cast<size_t>(file.Read(head.data(), static_cast<int32_t>(head.size()))));
    return GetExifOrientation(head);
  } catch (const HFileException&) {
    return 0;
  }
}

/*
 * Checks pictures and scripts by name or signature, and finds a photograph's orientation by
 * reading straight from the open file. GetJpegExifOrientation opens it, FindOrientation steps from
 * segment to segment, and ReadOrientation takes over at the camera's notes. They share the file's
 * position, so each read or seek depends on the bytes passed before it. An HFileException during
 * the reading makes the answer 0.
 */
#include "foundation/image_file.h"

#include <algorithm>

#include "foundation/exception.h"
#include "foundation/file.h"
#include "foundation/named_table.h"
#include "foundation/text_functions.h"

namespace {

constexpr int32_t kNotAnImage = 14002;
constexpr int32_t kNotAScript = 14006;

constexpr std::string_view kImageExtensions[] = {"gif", "png", "jpg", "jpeg", "jpe", "pjpeg"};
constexpr std::string_view kScriptExtensions[] = {"js"};

// Count is deduced from the array, so a list can grow without a separate length to keep in step.
template <size_t Count>
bool HasExtension(const HString& name, const std::string_view (&extensions)[Count]) {
  HString extension;
  return GetFileExtension(name, extension) &&
         std::ranges::any_of(extensions,
                             [&](std::string_view e) { return IsSameName(extension, e); });
}

// The marks that open the parts of a JPEG file.
constexpr uint16_t kStartOfImage = 0xFFD8;
constexpr uint16_t kStartOfScan = 0xFFDA;
constexpr uint16_t kApplicationData = 0xFFE1;

// Reads the camera's notes, which are a small TIFF file of their own.
int32_t ReadOrientation(HFile& file) {
  constexpr uint16_t kOrientation = 0x0112;
  constexpr uint16_t kShort = 3;
  // Zeroed first, so that a short read leaves bytes that fail the checks below.
  char head[8] = {};
  file.Read(head, sizeof head);
  // Six bytes name the kind of segment, the last two give the byte order of the numbers after
  // them.
  const std::string_view notes(head, sizeof head);
  const bool little_endian = notes.ends_with("II");
  if (!notes.starts_with(std::string_view("Exif\0\0", 6))) return 0;
  if (!little_endian && !notes.ends_with("MM")) return 0;
  if (file.ReadUInt16(little_endian) != 42) return 0;
  constexpr int32_t kReadOfNotes = 8;
  // The offset counts from the byte order mark, and 2 + 2 + 4 = 8 bytes from there are already
  // read: 26 moves on by 18. In 64 bits a difference below zero doesn't wrap.
  file.Seek(int64_t{file.ReadUInt32(little_endian)} - kReadOfNotes, SEEK_CUR);
  for (int32_t entries = file.ReadUInt16(little_endian); entries > 0; --entries) {
    const uint16_t tag = file.ReadUInt16(little_endian);
    const uint16_t type = file.ReadUInt16(little_endian);
    const uint32_t count = file.ReadUInt32(little_endian);
    if (tag == 0 || type == 0) return 0;
    if (tag == kOrientation) {
      const uint16_t orientation =
          type == kShort && count == 1 ? file.ReadUInt16(little_endian) : 0;
      return orientation <= 8 ? orientation : 0;
    }
    // An entry has 12 bytes: 2 for the tag, 2 for the type, 4 for the count and these 4.
    file.Seek(4, SEEK_CUR);
  }
  return 0;
}

int32_t FindOrientation(HFile& file) {
  if (file.ReadUInt16(false) != kStartOfImage) return 0;
  const int64_t end = file.GetLength();
  while (file.GetPosition() < end) {
    const uint16_t marker = file.ReadUInt16(false);
    const uint16_t length = file.ReadUInt16(false);
    // A length counts its own two bytes, so a valid one is at least 2; 16 means 14 more to pass.
    if (marker == kStartOfScan || length < 2) return 0;
    // The first such segment decides: when it holds other data, the answer is 0 and no later one
    // is tried.
    if (marker == kApplicationData) return ReadOrientation(file);
    file.Seek(length - 2, SEEK_CUR);
  }
  return 0;
}

}  // namespace

bool GetFileExtension(const HString& name, HString& extension) {
  const std::string_view text = name.View();
  const size_t dot = text.rfind('.');
  if (dot == std::string_view::npos || dot + 1 == text.size()) return false;
  extension = HString(text.substr(dot + 1));
  return true;
}

bool IsImageFileName(const HString& name) { return HasExtension(name, kImageExtensions); }

void RequireImageFileName(const HString& name) {
  if (!IsImageFileName(name)) throw HQXException(kNotAnImage);
}

bool IsScriptFileName(const HString& name) { return HasExtension(name, kScriptExtensions); }

void RequireScriptFileName(const HString& name) {
  if (!IsScriptFileName(name)) throw HQXException(kNotAScript);
}

bool IsGifSignature(std::string_view bytes) { return bytes.starts_with("GIF8"); }

bool GetImageFileType(const HString& path) {
  HFile file;
  if (!file.Open(path, kFileRead | kFileDenyNone)) return false;
  char bytes[8];
  try {
    const std::string_view head(bytes, static_cast<size_t>(file.Read(bytes, sizeof bytes)));
    return IsJpegSignature(head) || IsPngSignature(head) || IsGifSignature(head);
  } catch (const HFileException&) {
    return false;
  }
}

void RequireImageFile(const HString& path) {
  if (!GetImageFileType(path)) throw HQXException(kNotAnImage);
}

int32_t GetJpegExifOrientation(const HString& path) {
  HFile file;
  if (!file.Open(path, kFileRead | kFileDenyNone)) return 0;
  try {
    return FindOrientation(file);
  } catch (const HFileException&) {
    return 0;
  }
}

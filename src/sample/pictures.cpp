/*
 * Draws a PNG in memory: DrawPortrait builds the raw rows, Deflate packs them with zlib, and
 * MakeChunk frames the header, the pixels and the end mark.
 */
#include "sample/pictures.h"

#include <zlib.h>

#include <cmath>

namespace sample {

namespace {

constexpr int kSide = 128;

// Puts the highest byte first: 0x5B8DB8 with 3 bytes gives 5B, 8D, B8.
std::string ToBigEndian(uint32_t number, int bytes = 4) {
  std::string text;
  while (bytes-- > 0) text += static_cast<char>(number >> 8 * bytes);
  return text;
}

const Bytef* AsBytes(const std::string& text) {
  return reinterpret_cast<const Bytef*>(text.data());
}

std::string MakeChunk(const std::string& type, const std::string& data) {
  const std::string body = type + data;
  const uLong sum = crc32(0, AsBytes(body), static_cast<uInt>(body.size()));
  // The length counts the data alone, while the checksum also covers the type.
  return ToBigEndian(static_cast<uint32_t>(data.size())) + body +
         ToBigEndian(static_cast<uint32_t>(sum));
}

std::string Deflate(const std::string& bytes) {
  uLongf size = compressBound(bytes.size());
  std::string packed(size, '\0');
  compress(reinterpret_cast<Bytef*>(packed.data()), &size, AsBytes(bytes), bytes.size());
  // size came in as the worst case and now holds the real length.
  packed.resize(size);
  return packed;
}

}  // namespace

std::string DrawPortrait(uint32_t colour) {
  std::string lines;
  for (int y = 0; y < kSide; ++y) {
    lines += '\0';  // no filter
    for (int x = 0; x < kSide; ++x) {
      // The head fills rows 27 to 73. The shoulders' centre lies just below the last row, so only
      // their upper half shows, from row 81.
      const bool is_figure = std::hypot(x - 64, y - 50) < 24 || std::hypot(x - 64, y - 128) < 48;
      lines += ToBigEndian(is_figure ? 0xFFFFFF : colour, 3);
    }
  }
  // The explicit length keeps the zero bytes, which would otherwise end the string.
  const std::string eight_bit_rgb("\x08\x02\0\0\0", 5);
  return "\x89PNG\r\n\x1A\n" +
         MakeChunk("IHDR", ToBigEndian(kSide) + ToBigEndian(kSide) + eight_bit_rgb) +
         MakeChunk("IDAT", Deflate(lines)) + MakeChunk("IEND", "");
}

}  // namespace sample

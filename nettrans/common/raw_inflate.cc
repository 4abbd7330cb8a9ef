#include "nettrans/common/raw_inflate.h"

#define ZLIB_CONST
#include <zlib.h>

#include <climits>
#include <memory>

namespace zenmo_network::detail {
namespace {

// zlib's window bits also say which header to expect.
constexpr int kGzipOrZlibHeader = MAX_WBITS + 32;
constexpr int kNoHeader = -MAX_WBITS;

bool AtGzipMember(const z_stream& stream) {
  return stream.avail_in >= 2 && stream.next_in[0] == 0x1F && stream.next_in[1] == 0x8B;
}

std::optional<std::vector<uint8_t>> Inflate(std::span<const uint8_t> input, size_t limit,
                                            int window_bits) {
  z_stream stream{};
  if (input.size() > UINT_MAX || inflateInit2(&stream, window_bits) != Z_OK) return std::nullopt;
  const std::unique_ptr<z_stream, decltype(&inflateEnd)> end(&stream, inflateEnd);
  stream.next_in = input.data();
  stream.avail_in = static_cast<uInt>(input.size());

  std::vector<uint8_t> output;
  for (;;) {
    uint8_t block[32768];
    stream.next_out = block;
    stream.avail_out = sizeof(block);
    const int result = inflate(&stream, Z_NO_FLUSH);
    const size_t produced = sizeof(block) - stream.avail_out;
    if ((result != Z_OK && result != Z_STREAM_END) || produced > limit - output.size()) {
      return std::nullopt;
    }
    output.insert(output.end(), block, block + produced);
    if (result == Z_OK) continue;
    // A gzip stream may be several, one behind the other.
    if (!AtGzipMember(stream)) return output;
    inflateReset(&stream);
  }
}

}  // namespace

std::optional<std::vector<uint8_t>> RawInflate(std::span<const uint8_t> input, size_t limit) {
  auto output = Inflate(input, limit, kGzipOrZlibHeader);
  if (!output) output = Inflate(input, limit, kNoHeader);
  return output;
}

}  // namespace zenmo_network::detail

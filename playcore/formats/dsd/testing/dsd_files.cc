/*
 * Builds DSF and DSDIFF files in memory for the tests. Both start from a DsdSound, whose bytes
 * alternate between the channels with the earliest sample in the highest bit. DSF is written in
 * one go, with little-endian numbers and a block per channel in turn. DSDIFF is put together by
 * the caller from chunks with big-endian sizes, which MakeDsdiff() wraps in the outer one.
 */
#include "playcore/formats/dsd/testing/dsd_files.h"

namespace playcore {
namespace {

using test::LittleEndian;

std::string ToText(const std::vector<uint8_t>& bytes) {
  return std::string(bytes.begin(), bytes.end());
}

uint8_t Reverse(uint8_t byte) {
  uint8_t reversed = 0;
  // Bit 0 moves to bit 7 and so on: 0x01 becomes 0x80.
  for (int bit = 0; bit < 8; ++bit) reversed |= (byte >> bit & 1) << (7 - bit);
  return reversed;
}

}  // namespace

std::string MakeDsf(const DsdSound& sound, const DsfOptions& options) {
  const size_t channel_size = sound.bytes.size() / sound.channels;
  std::string data;
  // Each round writes one block for every channel. Zeros fill the last block when the sound ends
  // within it.
  for (size_t begin = 0; begin < channel_size; begin += options.block_size) {
    for (int c = 0; c < sound.channels; ++c) {
      for (size_t i = begin; i < begin + options.block_size; ++i) {
        uint8_t byte = i < channel_size ? sound.bytes[i * sound.channels + c] : 0;
        data += static_cast<char>(options.lowest_bit_first ? Reverse(byte) : byte);
      }
    }
  }
  // Indexed by the number of channels less one, so a sound must have 1 to 6.
  const int kChannelTypes[] = {1, 2, 3, 4, 6, 7};
  // The heads before the sound take 28 + 52 + 12 = 92 bytes, and the tag follows the sound.
  const size_t tag_position = 28 + 52 + 12 + data.size();
  // The sample count comes from channel_size, so it leaves out the zeros that fill the last block.
  return "DSD " + LittleEndian(28, 8) + LittleEndian(tag_position + options.tag.size(), 8) +
         LittleEndian(options.tag.empty() ? 0 : tag_position, 8) + "fmt " + LittleEndian(52, 8) +
         LittleEndian(1, 4) + LittleEndian(0, 4) +
         LittleEndian(kChannelTypes[sound.channels - 1], 4) + LittleEndian(sound.channels, 4) +
         LittleEndian(sound.rate, 4) + LittleEndian(options.lowest_bit_first ? 1 : 8, 4) +
         LittleEndian(8 * channel_size, 8) + LittleEndian(options.block_size, 4) +
         LittleEndian(0, 4) + "data" + LittleEndian(12 + data.size(), 8) + data + options.tag;
}

std::string MakeChunk(const char* id, const std::string& content) {
  // Content of odd length gets a zero byte that the size doesn't count: 3 bytes make a chunk of 4
  // + 8 + 3 + 1 = 16.
  return id + BigEndian(content.size(), 8) + content + std::string(content.size() % 2, '\0');
}

std::string MakeDsdiff(const std::vector<std::string>& chunks) {
  std::string content = "DSD " + MakeChunk("FVER", BigEndian(0x01050000, 4));
  for (const std::string& chunk : chunks) content += chunk;
  return MakeChunk("FRM8", content);
}

std::string DsdiffProperties(int channels, int rate, const std::string& more) {
  std::string names;
  for (int c = 0; c < channels; ++c) names += "C00" + std::to_string(c);
  return MakeChunk("PROP", "SND " + MakeChunk("FS  ", BigEndian(rate, 4)) +
                               MakeChunk("CHNL", BigEndian(channels, 2) + names) + more);
}

std::string DsdiffSound(const DsdSound& sound) { return MakeChunk("DSD ", ToText(sound.bytes)); }

std::string DsdiffDstSound(const std::vector<std::vector<uint8_t>>& frames) {
  std::string content = MakeChunk("FRTE", BigEndian(frames.size(), 4) + BigEndian(75, 2));
  for (const auto& frame : frames) {
    content += MakeChunk("DSTF", ToText(frame)) + MakeChunk("DSTC", BigEndian(0x12345678, 4));
  }
  return MakeChunk("DST ", content);
}

std::string DsdiffDstIndex(const std::string& sound, int64_t position) {
  std::string entries;
  for (size_t i = sound.find("DSTF"); i != std::string::npos; i = sound.find("DSTF", i + 4)) {
    // An entry holds where the frame's data begins, past the 12 bytes of id and size, and the low
    // four bytes of that size. In what DsdiffDstSound() returns, the first DSTF is at 30, so its
    // entry says position + 42.
    entries += BigEndian(position + i + 12, 8) + sound.substr(i + 8, 4);
  }
  return MakeChunk("DSTI", entries);
}

std::string DsdiffMark(int type, int hours, int minutes, int seconds, int samples, int offset) {
  // The type is the first argument but is written after the offset.
  return MakeChunk("MARK", BigEndian(hours, 2) + BigEndian(minutes, 1) + BigEndian(seconds, 1) +
                               BigEndian(samples, 4) + BigEndian(offset, 4) + BigEndian(type, 2) +
                               BigEndian(0, 2) + BigEndian(0, 2) + BigEndian(0, 4));
}

}  // namespace playcore

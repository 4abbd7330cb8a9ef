/*
 * Reads the part of a DST frame between its first bit and the arithmetic code. The order matters,
 * as each step tells how to read a later one: the segments, then the table that each segment uses,
 * then the half-probability flags, and last as many tables as the mapping has named. Filters and
 * probability tables go through the same functions, with a Kind for their limits and coding. A
 * broken rule throws a DstError and leaves the header partly filled.
 */
#include "playcore/formats/dsd/dst/dst_frame_header.h"

#include <bit>

namespace playcore {
namespace {

// How the two kinds of table differ.
struct Kind {
  int max_segments;
  int min_segment_bytes;
  // Tells the length less 1, so 7 bits reach 128 entries.
  int length_bits;
  int entry_bits;
  int lowest;  // entry
  int highest;
  int16_t (*from_bits)(int);
  // Coded entries are told as differences from a prediction by the 1, 2 or 3
  // entries before them.
  int8_t predictors[3][3];
  const char* bad_method;
  const char* out_of_range;
  FILE* stream;
};

// Entries are 9 bits in two's complement: 255 stays 255, 256 becomes -256 and 511 becomes -1.
const Kind kFilters = {
    .max_segments = 4,
    .min_segment_bytes = 128,
    .length_bits = 7,
    .entry_bits = 9,
    .lowest = -256,
    .highest = 255,
    .from_bits = [](int bits) { return static_cast<int16_t>(bits < 256 ? bits : bits - 512); },
    .predictors = {{-8}, {-16, 8}, {-9, -5, 6}},
    .bad_method = "ERROR: Invalid coefficient coding method!\n",
    .out_of_range = "ERROR: filter coefficient out of range!\n",
    .stream = stdout,
};
const Kind kProbabilities = {
    .max_segments = 8,
    .min_segment_bytes = 4,
    .length_bits = 6,
    .entry_bits = 7,
    .lowest = 1,
    .highest = 128,
    .from_bits = [](int bits) { return static_cast<int16_t>(bits + 1); },
    .predictors = {{-8}, {-16, 8}, {-24, 24, -8}},
    .bad_method = "ERROR: Invalid Ptable coding method!\n",
    .out_of_range = "ERROR: Ptable entry out of range!\n",
    .stream = stderr,
};

// How many bits it takes to write a number down.
int Width(int number) { return std::bit_width(static_cast<unsigned>(number)); }

// One reader serves all channels of a segmentation, since the resolution told with the first
// length holds for the later channels too.
class SegmentReader {
 public:
  SegmentReader(DstBitReader& bits, const Kind& kind, int bytes)
      : bits_(bits), kind_(kind), bytes_(bytes) {}

  void Read(DstSegments& channel) {
    // The last segment isn't told: it takes the rest, and needs its room.
    int begin = 0;
    int room = bytes_ - kind_.min_segment_bytes;
    channel.count = 1;
    while (!bits_.ReadFlag()) {
      // The count includes the last segment, which isn't told, so at the maximum no other may
      // begin.
      if (channel.count == kind_.max_segments) {
        throw DstError{"ERROR: Too many segments for this channel!\n"};
      }
      if (resolution_ == 0) {
        resolution_ = bits_.Read(Width(room));
        if (resolution_ == 0 || resolution_ > room) {
          throw DstError{"ERROR: Invalid segment resolution!\n"};
        }
      }
      // With 4704 bytes and filters, the room is 4576 and the resolution takes 13 bits. If that is
      // 128, up to 35 units fit, told in 6 bits; a 1 then means 128 bytes and leaves room for
      // 4448.
      int length = resolution_ * bits_.Read(Width(room / resolution_));
      if (length < kind_.min_segment_bytes || length > room) {
        throw DstError{"ERROR: Invalid segment length!\n"};
      }
      room -= length;
      begin += length;
      channel.segments[channel.count++ - 1].end = begin;
    }
    // DstSegments::At() looks for the first end beyond a byte and has no other bound, so the last
    // end must be the channel's size.
    channel.segments[channel.count - 1].end = bytes_;
  }

 private:
  DstBitReader& bits_;
  const Kind& kind_;
  const int bytes_;
  int resolution_ = 0;  // told once, before the frame's first length
};

void ReadSegmentation(DstBitReader& bits, const Kind& kind, int bytes,
                      std::span<DstSegments> channels) {
  SegmentReader reader(bits, kind, bytes);
  const bool same_for_all = bits.ReadFlag();
  reader.Read(channels[0]);
  for (DstSegments& channel : channels.subspan(1)) {
    if (same_for_all) {
      channel = channels[0];
    } else {
      reader.Read(channel);
    }
  }
}

// Tables are numbered in the order in which they first appear: a segment names a known one or,
// with a number equal to the count, a new one. With 2 known, 2 bits are read: 0 and 1 are known, 2
// is new and 3 is refused.
void ReadMapping(DstBitReader& bits, DstTableSet& set, int channels) {
  const bool same_for_all = bits.ReadFlag();
  set.count = 0;
  for (int c = 0; c < channels; ++c) {
    DstSegments& channel = set.channels[c];
    if (same_for_all && channel.count != set.channels[0].count) {
      throw DstError{"ERROR: Mapping can't be the same for all channels!\n"};
    }
    for (int s = 0; s < channel.count; ++s) {
      int& table = channel.segments[s].table;
      if (same_for_all && c > 0) {
        table = set.channels[0].segments[s].table;
        continue;
      }
      // The first table of all is the first segment's, without being told.
      table = set.count == 0 ? 0 : bits.Read(Width(set.count));
      if (table > set.count) throw DstError{"ERROR: Invalid table number for segment!\n"};
      if (table == set.count) ++set.count;
    }
  }
  // Must come before ReadTables() takes this many tables from an array of 12.
  if (set.count > 2 * channels) throw DstError{"ERROR: Too many tables for this frame!\n"};
}

// The counts can differ only when the two kinds were segmented separately.
void CopyMapping(const DstTableSet& from, DstTableSet& to, int channels) {
  to.count = from.count;
  for (int c = 0; c < channels; ++c) {
    if (to.channels[c].count != from.channels[c].count) {
      throw DstError{"ERROR: Not same number of segments for filters and Ptables!\n"};
    }
    for (int s = 0; s < to.channels[c].count; ++s) {
      to.channels[c].segments[s].table = from.channels[c].segments[s].table;
    }
  }
}

// A number with its sign: small ones take few bits.
int ReadRice(DstBitReader& bits, int parameter) {
  int zeros = 0;
  while (!bits.ReadFlag()) ++zeros;
  // With a parameter of 2, the bits 001 10 1 tell two zeros, so 8 + 2 = 10, and the last bit makes
  // it -10. A 0 has no sign bit.
  int value = (zeros << parameter) + bits.Read(parameter);
  return value != 0 && bits.ReadFlag() ? -value : value;
}

void ReadTable(DstBitReader& bits, const Kind& kind, DstTable& table) {
  table.entries.fill(0);
  table.length = bits.Read(kind.length_bits) + 1;
  if (&kind == &kProbabilities && table.length == 1) {
    table.entries[0] = 128;
    return;
  }

  int plain = table.length;
  int method = 0;
  const bool coded = bits.ReadFlag();
  if (coded) {
    method = bits.Read(2);
    plain = method + 1;
    // At least one entry must be left to predict, so a coded table has two entries or more.
    if (method == 3 || plain >= table.length) throw DstError{kind.bad_method, kind.stream};
  }
  for (int i = 0; i < plain; ++i) table.entries[i] = kind.from_bits(bits.Read(kind.entry_bits));
  if (!coded) return;

  const int parameter = bits.Read(3);
  for (int i = plain; i < table.length; ++i) {
    int sum = 0;
    for (int k = 0; k < plain; ++k) sum += kind.predictors[method][k] * table.entries[i - 1 - k];
    // The sum counts in eighths and is rounded here. After an entry of 255, method 0 gives (-2040
    // + 4) >> 3 = -255, so a difference of 1 makes 256, which a filter can't hold.
    int entry = ReadRice(bits, parameter) - ((sum + 4) >> 3);
    if (entry < kind.lowest || entry > kind.highest) {
      throw DstError{kind.out_of_range, kind.stream};
    }
    table.entries[i] = static_cast<int16_t>(entry);
  }
}

void ReadTables(DstBitReader& bits, const Kind& kind, DstTableSet& set) {
  for (DstTable& table : std::span(set.tables).first(set.count)) ReadTable(bits, kind, table);
}

}  // namespace

void DstFrameHeader::Read(DstBitReader& bits, int channels, int bytes_per_channel) {
  const bool same_segmentation = bits.ReadFlag();
  ReadSegmentation(bits, kFilters, bytes_per_channel, std::span(filters.channels).first(channels));
  if (same_segmentation) {
    // The tables then keep to the filters' limits of 4 segments and 128 bytes. The table numbers
    // are set later, by the mapping.
    probabilities.channels = filters.channels;
  } else {
    ReadSegmentation(bits, kProbabilities, bytes_per_channel,
                     std::span(probabilities.channels).first(channels));
  }

  const bool same_mapping = bits.ReadFlag();
  ReadMapping(bits, filters, channels);
  if (same_mapping) {
    CopyMapping(filters, probabilities, channels);
  } else {
    ReadMapping(bits, probabilities, channels);
  }

  for (int c = 0; c < channels; ++c) half_probability[c] = bits.ReadFlag();
  ReadTables(bits, kFilters, filters);
  ReadTables(bits, kProbabilities, probabilities);
}

}  // namespace playcore

/*
 * Builds RAR archives in memory, in the old format and in RAR5. Packed data is mostly literals
 * under fixed code lengths, so the sizes hardly shrink. MakeRar writes the signature, the main
 * header, the members and the end header; OldEntry and Rar5Entry each put a header before a
 * member's data. In solid archives a member may start with a repeat that reaches into the member
 * before it, so it unpacks rightly only if the dictionary was kept.
 */
#include "playcore/sources/archive/testing/rar_packer.h"

#include <zlib.h>

#include <algorithm>
#include <string_view>

namespace playcore {
namespace {

// The high bit first.
class BitWriter {
 public:
  void Put(uint32_t value, int count) {
    // The value must fit in count bits, as nothing masks it. Written bits stay in pending_ above
    // the low pending_count_ ones and are cut off by the cast. Putting 1 in 2 bits and 5 in 3
    // gives 01101, which Finish pads to 0x68.
    pending_ = pending_ << count | value;
    for (pending_count_ += count; pending_count_ >= 8; pending_count_ -= 8) {
      bytes_.push_back(static_cast<char>(pending_ >> (pending_count_ - 8)));
    }
  }
  size_t bit_count() const { return bytes_.size() * 8 + pending_count_; }
  std::string Finish() {
    Put(0, (8 - pending_count_) % 8);
    return std::move(bytes_);
  }

 private:
  std::string bytes_;
  uint64_t pending_ = 0;
  int pending_count_ = 0;
};

// A canonical prefix code.
class Code {
 public:
  explicit Code(std::vector<int> symbol_lengths)
      : lengths(std::move(symbol_lengths)), codes_(lengths.size()) {
    uint32_t next = 0;
    // Codes of one length count up in symbol order, and each longer length goes on from twice the
    // next free code: lengths 1, 2, 2 give 0, 10, 11. A symbol of length 0 has no code, and
    // putting it writes nothing.
    for (int length = 1; length <= 15; ++length, next *= 2) {
      for (size_t i = 0; i < lengths.size(); ++i) {
        if (lengths[i] == length) codes_[i] = next++;
      }
    }
  }
  void Put(BitWriter& bits, int symbol) const { bits.Put(codes_[symbol], lengths[symbol]); }

  const std::vector<int> lengths;

 private:
  std::vector<uint32_t> codes_;
};

struct Run {
  int first, last, length;
};
std::vector<int> Lengths(size_t count, std::initializer_list<Run> runs) {
  std::vector<int> lengths(count);
  for (const Run& run : runs) std::fill(&lengths[run.first], &lengths[run.last] + 1, run.length);
  return lengths;
}

void PutTables(BitWriter& bits, const Code& precode, const std::vector<int>& lengths) {
  // Each value in lengths must have a code in the precode, or it would vanish from the table
  // without an error.
  for (int length : precode.lengths) bits.Put(length, 4);
  for (int length : lengths) precode.Put(bits, length);
}

Code MainCode(const std::vector<int>& lengths, size_t symbols) {
  return Code({lengths.begin(), lengths.begin() + symbols});
}

void PutLiterals(BitWriter& bits, const Code& code, std::string_view bytes) {
  for (unsigned char byte : bytes) code.Put(bits, byte);
}

std::string PackVersion20(std::string_view bytes) {
  const std::vector<int> lengths = Lengths(374, {{0, 255, 8}});
  BitWriter bits;
  bits.Put(0, 2);
  PutTables(bits, Code(Lengths(19, {{0, 0, 1}, {8, 8, 1}})), lengths);
  PutLiterals(bits, MainCode(lengths, 298), bytes);
  return bits.Finish() + std::string(8, '\0');
}

constexpr int kRepeatedSize = 10;

std::string PackVersion29(std::string_view bytes, bool repeats) {
  // 254 codes of 8 bits and 4 of 9 fill the main code exactly: 254/256 + 4/512 = 1. Behind its 299
  // symbols begin the distances; of these 299 and 302 have one bit each, so a 1 picks 302, which
  // is 4 back.
  const std::vector<int> lengths =
      Lengths(404, {{0, 253, 8}, {254, 256, 9}, {278, 278, 9}, {299, 299, 1}, {302, 302, 1}});
  const Code code = MainCode(lengths, 299);
  BitWriter bits;
  bits.Put(0, 2);
  PutTables(bits, Code(Lengths(20, {{0, 1, 2}, {8, 9, 2}})), lengths);
  if (repeats) {
    code.Put(bits, 278);  // 10 bytes
    bits.Put(1, 1);       // from 4 back
  }
  PutLiterals(bits, code, bytes.substr(repeats ? kRepeatedSize : 0));
  code.Put(bits, 256);
  bits.Put(1, 2);  // the entry ends, and the next one brings tables
  return bits.Finish();
}

template <class T>
std::string LittleEndian(T value, size_t size = sizeof(T)) {
  return std::string(reinterpret_cast<const char*>(&value), size);
}

std::string FinishRar5Block(BitWriter bits, bool is_last) {
  // Taken before Finish pads the block: 13 bits give 12 % 8 = 4, one less than the 5 bits used in
  // the last byte.
  const char flags = static_cast<char>((is_last ? 0xD0 : 0x90) + (bits.bit_count() - 1) % 8);
  const std::string block = bits.Finish();
  const std::string size = LittleEndian(block.size(), 3);
  return std::string{flags, static_cast<char>(0x5A ^ flags ^ size[0] ^ size[1] ^ size[2])} + size +
         block;
}

std::string PackRar5Block(std::string_view bytes, bool repeats, bool is_last) {
  const std::vector<int> lengths =
      Lengths(430, {{0, 253, 8}, {254, 256, 9}, {270, 270, 9}, {306, 306, 1}, {309, 309, 1}});
  const Code code = MainCode(lengths, 306);
  BitWriter bits;
  PutTables(bits, Code(Lengths(20, {{0, 1, 2}, {8, 9, 2}})), lengths);
  if (repeats) {
    code.Put(bits, 270);  // 10 or 11 bytes
    bits.Put(0, 1);       // 10
    bits.Put(1, 1);       // from 4 back
  }
  PutLiterals(bits, code, bytes.substr(repeats ? kRepeatedSize : 0));
  return FinishRar5Block(std::move(bits), is_last);
}

// Writes count zeros as literals and repeats of 4097. For 10,000 that is 9999 % 4097 + 1 = 1806
// literals, one repeat by symbol 305 and one by 257. The count must be at least 4098, as one
// literal and one repeat are always written. Symbol 1 is never put; its length only fills up the
// code.
std::string PackRar5Zeros(uint64_t count) {
  constexpr int kLongestRepeat = 4097;
  const std::vector<int> lengths =
      Lengths(430, {{0, 0, 2}, {1, 1, 3}, {257, 257, 1}, {305, 305, 3}, {306, 307, 1}});
  const Code code = MainCode(lengths, 306);
  BitWriter bits;
  PutTables(bits, Code(Lengths(20, {{0, 3, 2}})), lengths);
  for (uint64_t i = 0; i <= (count - 1) % kLongestRepeat; ++i) code.Put(bits, 0);
  code.Put(bits, 305);  // 3586 bytes and more
  bits.Put(0x1FF, 9);   // 511 more
  bits.Put(0, 1);       // from 1 back
  for (uint64_t i = 1; i < (count - 1) / kLongestRepeat; ++i) code.Put(bits, 257);  // the same
  return FinishRar5Block(std::move(bits), true);
}

std::string PackRar5(std::string_view bytes, bool repeats) {
  // At no more than 9 bits a literal, a block's size fits the 3 bytes that FinishRar5Block gives
  // it. 300,000 bytes make blocks of 262,144 and 37,856.
  constexpr size_t kBlockSize = 1 << 18;
  std::string packed;
  for (size_t at = 0; at < bytes.size(); at += kBlockSize) {
    packed += PackRar5Block(bytes.substr(at, kBlockSize), repeats && at == 0,
                            at + kBlockSize >= bytes.size());
  }
  return packed;
}

uint32_t Crc(std::string_view bytes) {
  return crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size());
}

std::string OldHeader(uint8_t type, uint16_t flags, const std::string& fields) {
  // The 7 counts the CRC, type, flags and size itself; the CRC covers all but its own 2 bytes.
  const std::string rest =
      LittleEndian(type) + LittleEndian(flags) + LittleEndian<uint16_t>(7 + fields.size()) + fields;
  return LittleEndian<uint16_t>(Crc(rest)) + rest;
}

// Behind the plain name and a 0: a high byte that nothing uses, then for each four characters a
// byte that says "16 bits each".
std::string CodedName(const std::u16string& name) {
  std::string coded(2, '\0');
  for (size_t i = 0; i < name.size(); ++i) {
    coded += (i % 4 == 0 ? "\xAA" : "") + LittleEndian(name[i]);
  }
  return coded;
}

std::string OldEntry(RarKind kind, const RarMember& member, bool is_solid, bool repeats) {
  const bool is_stored = kind == RarKind::kStored || member.is_folder || member.is_stored;
  const std::string data = is_stored                     ? member.bytes
                           : kind == RarKind::kVersion20 ? PackVersion20(member.bytes)
                                                         : PackVersion29(member.bytes, repeats);
  const uint64_t size = member.size.value_or(member.bytes.size());
  const bool is_large = size > UINT32_MAX;
  const bool is_coded = !member.unicode_name.empty();
  const std::string name = member.name + (is_coded ? CodedName(member.unicode_name) : "");
  const uint16_t flags = 0x8000 | (member.is_split ? 2 : 0) | (member.is_encrypted ? 4 : 0) |
                         (is_solid ? 0x10 : 0) | (member.is_folder ? 0xE0 : 0x80) |
                         (is_large ? 0x100 : 0) | (is_coded ? 0x200 : 0);
  // The size field holds the low 32 bits. For a large entry 8 more bytes follow, with the low half
  // cleared for the packed size and the high half of the size behind it: 0x100000005 gives 5, then
  // 0 and 1.
  const std::string fields =
      LittleEndian<uint32_t>(data.size()) + LittleEndian<uint32_t>(size) + '\2' +
      LittleEndian(Crc(member.bytes) ^ member.crc_error) + LittleEndian(kRarDosTime) +
      LittleEndian<uint8_t>(member.version.value_or(kind == RarKind::kVersion20 ? 20 : 29)) +
      (is_stored ? '0' : '3') + LittleEndian<uint16_t>(name.size()) +
      LittleEndian<uint32_t>(member.is_folder ? 0x10 : 0x20) +
      (is_large ? LittleEndian(size >> 32 << 32) : "") + name;
  return OldHeader(0x74, flags, fields) + data;
}

std::string Numbers(std::initializer_list<uint64_t> numbers) {
  std::string bytes;
  // Seven bits a byte, the low ones first, and a high bit where more follow: 300 becomes AC 02.
  for (uint64_t number : numbers) {
    for (; number >= 0x80; number >>= 7) bytes.push_back(static_cast<char>(number | 0x80));
    bytes.push_back(static_cast<char>(number));
  }
  return bytes;
}

std::string Rar5Header(const std::string& body) {
  // The size counts only the body, while the CRC covers the size too.
  const std::string rest = Numbers({body.size()}) + body;
  return LittleEndian(Crc(rest)) + rest;
}

std::string Rar5Entry(RarKind kind, const RarMember& member, bool is_solid, bool repeats) {
  const bool is_stored = kind == RarKind::kRar5Stored || member.is_folder || member.is_stored;
  const std::string data = is_stored      ? member.bytes
                           : member.zeros ? PackRar5Zeros(member.zeros)
                                          : PackRar5(member.bytes, repeats);
  const uint64_t size = member.zeros ? member.zeros : member.bytes.size();
  // The time has two places: one kind has it in the extra area, in units of 100 ns since 1601.
  const bool has_time_extra = kind == RarKind::kRar5Stored;
  const uint64_t file_time = (kRarUnixTime + uint64_t{11'644'473'600}) * 10'000'000;
  // Each record begins with the size of what follows: four numbers of a byte and 32 bytes make 36,
  // two numbers and 8 bytes of time make 10.
  const std::string extra =
      (member.is_encrypted ? Numbers({36, 1, 0, 0, 15}) + std::string(32, 's') : "") +
      (has_time_extra ? Numbers({10, 3, 2}) + LittleEndian(file_time) : "");
  const uint64_t file_flags = (member.is_folder ? 1 : 0) | (has_time_extra ? 0 : 2) | 4;
  const uint64_t flags = 2 | (extra.empty() ? 0 : 1) | (member.is_split ? 0x10 : 0);
  const uint64_t compression =
      (is_solid ? 0x40 : 0) | (is_stored ? 0 : 3 << 7) | member.dictionary << 10;
  return Rar5Header(Numbers({2, flags}) + (extra.empty() ? "" : Numbers({extra.size()})) +
                    Numbers({data.size(), file_flags, member.size.value_or(size), 0x20}) +
                    (has_time_extra ? "" : LittleEndian(kRarUnixTime)) +
                    LittleEndian(Crc(member.bytes) ^ member.crc_error) +
                    Numbers({compression, 0, member.name.size()}) + member.name + extra) +
         data;
}

}  // namespace

std::string MakeRar(RarKind kind, const std::vector<RarMember>& members,
                    bool claims_encrypted_headers) {
  const bool is_rar5 = kind >= RarKind::kRar5Stored;
  const bool is_solid = kind == RarKind::kSolid || kind == RarKind::kRar5Solid;
  std::string archive("Rar!\x1A\x07\x01\x00", 8);
  if (is_rar5) {
    if (claims_encrypted_headers) {
      archive += Rar5Header(Numbers({4, 0, 0, 0, 15}) + std::string(16, 's'));
    }
    archive += Rar5Header(Numbers({1, 0, is_solid ? 4u : 0u}));
  } else {
    const uint16_t flags = (is_solid ? 8 : 0) | (claims_encrypted_headers ? 0x80 : 0);
    // The old signature has 7 bytes, so the last two of RAR5's are replaced by a 0 and the main
    // header.
    archive.replace(6, 2, '\0' + OldHeader(0x73, flags, std::string(6, '\0')));
  }
  // The last member that filled the dictionary; folders, empty members and stored ones are passed
  // over.
  const RarMember* before = nullptr;
  for (const RarMember& member : members) {
    const bool goes_on = is_solid && before && !member.is_folder && !member.is_stored;
    const bool repeats =
        goes_on && before->bytes.size() >= 4 && member.bytes.starts_with(SolidStart(before->bytes));
    archive += (is_rar5 ? Rar5Entry : OldEntry)(kind, member, goes_on, repeats);
    if ((!member.bytes.empty() || member.zeros) && !member.is_stored) before = &member;
  }
  return archive + (is_rar5 ? Rar5Header(Numbers({5, 0, 0})) : OldHeader(0x7B, 0x4000, ""));
}

// The last 4 bytes, repeated up to 10: "abcdef" gives "cdefcdefcd", just what a repeat of 10 from
// 4 back unpacks to. Needs at least 4 bytes, which MakeRar checks before it calls.
std::string SolidStart(const std::string& bytes_before) {
  const std::string last = bytes_before.substr(bytes_before.size() - 4);
  return (last + last + last).substr(0, kRepeatedSize);
}

}  // namespace playcore

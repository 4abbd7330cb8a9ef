// Writes RAR archives for tests: Debian has no program that does.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace playcore {

// Packed entries hold their bytes as literals, so they are no smaller.
enum class RarKind { kStored, kVersion20, kVersion29, kSolid, kRar5Stored, kRar5, kRar5Solid };

struct RarMember {
  std::string name;  // as stored: UTF-8 in RAR 5, any code page in the old form
  std::string bytes;
  std::u16string unicode_name = {};  // of the old form
  bool is_folder = false;
  bool is_stored = false;  // whatever the archive's kind
  // What the header claims, against the truth.
  std::optional<uint64_t> size = {};
  uint32_t crc_error = 0;
  std::optional<int> version = {};  // of the old form
  int dictionary = 0;               // of RAR 5: 128 KB shifted by this
  bool is_encrypted = false;
  bool is_split = false;
  // Of RAR 5: so many in place of the bytes, above 5000. They take 30 KB for each GB.
  uint64_t zeros = 0;
};

// The DOS time of every entry of the old form: 2020-06-15 12:30:10.
inline constexpr uint32_t kRarDosTime = 0x50CF63C5;
// That of RAR 5, in seconds since 1970: the same in UTC.
inline constexpr uint32_t kRarUnixTime = 1'592'224'210;

// The bytes of the archive. In a solid one, an entry that begins with SolidStart of the entry
// before has these bytes only as a reference to that one.
std::string MakeRar(RarKind kind, const std::vector<RarMember>& members,
                    bool claims_encrypted_headers = false);
// The last four bytes, repeated up to ten.
std::string SolidStart(const std::string& bytes_before);

}  // namespace playcore

// Archives for tests, made by Debian's archivers or by MakeRar, in the test program's folder.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>
#include <stdexcept>
#include <string>
#include <vector>

#include "playcore/sources/archive/testing/rar_packer.h"
#include "tests/support/media.h"

namespace test {

using Members = std::vector<playcore::RarMember>;

// Bytes of all values that deflate a little.
inline std::string Noise(size_t size, unsigned seed = 1) {
  std::minstd_rand random(seed);
  std::string bytes(size, '\0');
  for (char& byte : bytes) byte = static_cast<char>(random() % 4 ? random() % 16 : random());
  return bytes;
}

// Runs a shell command among the members' files, with their names in "$@" and the path of the
// archive that it is to write in $OUT. Returns that path.
inline std::string RunArchiver(const std::string& name, const std::string& command,
                               const Members& members) {
  const std::filesystem::path folder = PathForMedia("members");
  const std::string path = PathForMedia(name);
  std::filesystem::remove_all(folder);
  std::filesystem::remove(path);
  std::string script = "cd '" + folder.string() + "' && OUT='" + path + "' && set --";
  for (const playcore::RarMember& member : members) {
    const std::filesystem::path file = folder / member.name;
    std::filesystem::create_directories(member.is_folder ? file : file.parent_path());
    if (!member.is_folder) std::ofstream(file, std::ios::binary) << member.bytes;
    script += " '" + member.name + "'";
  }
  if (std::system((script + " && " + command).c_str()) != 0) throw std::runtime_error(command);
  return path;
}

inline std::string ZipFile(const std::string& name, const std::string& options,
                           const Members& members) {
  return RunArchiver(name, "zip -q " + options + " \"$OUT\" \"$@\"", members);
}

inline std::string RarFile(const std::string& name, playcore::RarKind kind,
                           const Members& members) {
  return WriteFile(name, playcore::MakeRar(kind, members));
}

// Overwrites 32 bits in the last central header of a zip file: 16 is the CRC, 24 the size.
inline std::string ForgeZip(const std::string& path, size_t offset, uint32_t value) {
  std::string bytes = ReadFile(path);
  bytes.replace(bytes.rfind("PK\1\2") + offset, 4, reinterpret_cast<const char*>(&value), 4);
  std::ofstream(path, std::ios::binary) << bytes;
  return path;
}

// A way to pack, for tests that hold for all of them.
struct Packer {
  const char* name;
  const char* zip_command = nullptr;  // else a RAR archive
  playcore::RarKind rar_kind = {};

  std::string extension() const { return zip_command ? ".zip" : ".rar"; }
  std::string Pack(const Members& members) const {
    static int count = 0;
    const std::string file = name + std::to_string(count++) + extension();
    return zip_command ? RunArchiver(file, zip_command, members) : RarFile(file, rar_kind, members);
  }
  friend void PrintTo(const Packer& packer, std::ostream* out) { *out << packer.name; }
};

inline constexpr Packer kPackers[] = {
    {"ZipStored", R"(zip -q -0 "$OUT" "$@")"},
    {"ZipDeflated", R"(zip -q -9 "$OUT" "$@")"},
    {"ZipWithSizesBehindTheData", R"(zip -q - "$@" | cat > "$OUT")"},
    {"RarStored", nullptr, playcore::RarKind::kStored},
    {"Rar20", nullptr, playcore::RarKind::kVersion20},
    {"Rar29", nullptr, playcore::RarKind::kVersion29},
    {"RarSolid", nullptr, playcore::RarKind::kSolid},
    {"Rar5Stored", nullptr, playcore::RarKind::kRar5Stored},
    {"Rar5", nullptr, playcore::RarKind::kRar5},
    {"Rar5Solid", nullptr, playcore::RarKind::kRar5Solid},
};

}  // namespace test

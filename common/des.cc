// Single DES exists in the library's low-level calls only.
#define OPENSSL_SUPPRESS_DEPRECATED
#include "common/des.h"

#include <openssl/des.h>

#include <algorithm>
#include <vector>

#include "platform/base/numbers.h"
#include "platform/base/settings.h"

namespace zenmo {
namespace {

constexpr size_t kBlockSize = sizeof(DES_cblock);

// `input` has whole blocks.
std::string RunCipher(const DesBlock& key, const DesBlock& vector, std::string_view input,
                      int direction) {
  // Holds the key first and the chaining vector after that, so the schedule must be made before
  // the second copy. The cipher call also writes to it, which leaves the caller's vector
  // untouched.
  DES_cblock block;
  std::ranges::copy(key, block);
  DES_key_schedule schedule;
  // This call doesn't reject a key for its parity bits.
  DES_set_key_unchecked(&block, &schedule);
  std::ranges::copy(vector, block);
  std::string output(input.size(), '\0');
  DES_ncbc_encrypt(reinterpret_cast<const unsigned char*>(input.data()),
                   reinterpret_cast<unsigned char*>(output.data()), static_cast<long>(input.size()),
                   &schedule, &block, direction);
  return output;
}

// Takes off what fills up the last block. Empty when that isn't as it should be.
std::string WithoutPadding(std::string plain) {
  // back() needs a text that isn't empty, which DesCbcDecrypt sees to.
  const size_t padding = static_cast<unsigned char>(plain.back());
  // All the last `padding` bytes must have that value. With 5 letters and 3, 3, 3, the last other
  // byte ends at 5 = 8 - 3, which passes; 6 letters and 3, 3 give 6 > 5 and fail.
  if (padding == 0 || padding > plain.size() ||
      plain.find_last_not_of(plain.back()) + 1 > plain.size() - padding) {
    return std::string();
  }
  plain.erase(plain.size() - padding);
  return plain;
}

}  // namespace

std::optional<DesBlock> GetDesSetting(std::string_view name) {
  std::vector<uint8_t> bytes;
  if (!base::HexStringToBytes(base::GetSetting(name, ""), &bytes) || bytes.size() != kBlockSize) {
    return std::nullopt;
  }
  DesBlock block;
  std::copy_n(bytes.begin(), kBlockSize, block.begin());
  return block;
}

std::string DesCbcEncrypt(const DesBlock& key, const DesBlock& vector, std::string_view plain) {
  // From 1 to 8: 5 bytes get 3 more, and 8 bytes get a whole block, so there is always padding to
  // take off.
  const size_t padding = kBlockSize - plain.size() % kBlockSize;
  return RunCipher(key, vector, std::string(plain).append(padding, static_cast<char>(padding)),
                   DES_ENCRYPT);
}

std::string DesCbcDecrypt(const DesBlock& key, const DesBlock& vector, std::string_view cipher) {
  // RunCipher needs whole blocks.
  if (cipher.empty() || cipher.size() % kBlockSize != 0) return std::string();
  return WithoutPadding(RunCipher(key, vector, cipher, DES_DECRYPT));
}

}  // namespace zenmo

#include "peerhost/identity/disk_serial.h"

#include <vector>

#include "common/storage_serial.h"
#include "platform/base/encodings.h"
#include "platform/base/numbers.h"
#include "platform/base/strings.h"

namespace {

bool IsPrintable(char c) { return c >= ' ' && c <= '~'; }

}  // namespace

std::wstring DecodeSerialKindA(std::string_view reported) {
  std::vector<uint8_t> bytes;
  if (reported.size() % 4 != 0 || !base::HexStringToBytes(reported, &bytes)) return {};
  std::wstring serial;
  for (size_t i = 0; i < bytes.size(); i += 2) {
    for (uint8_t byte : {bytes[i + 1], bytes[i]}) {
      if (byte != 0 && byte != ' ') serial += static_cast<wchar_t>(byte);
    }
  }
  return serial;
}

std::wstring DecodeSerialKindB(std::string_view reported) {
  const std::string decoded = zenmo::DecodeHexSerial(reported, &IsPrintable);
  // The two swaps don't undo each other when an odd number of blanks goes between them.
  const std::string trimmed = base::TrimString(zenmo::SwapPairs(decoded), zenmo::kSerialSpace);
  return base::UTF8ToWide(base::TrimString(zenmo::SwapPairs(trimmed), " "));
}

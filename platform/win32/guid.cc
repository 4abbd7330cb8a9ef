#include "platform/win32/guid.h"

#include "platform/base/strings.h"

std::wstring GuidToString(const GUID& id) {
  const uint8_t* d = id.Data4;
  return base::StringPrintf(L"{%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X}", id.Data1,
                            id.Data2, id.Data3, d[0], d[1], d[2], d[3], d[4], d[5], d[6], d[7]);
}

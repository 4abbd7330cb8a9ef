#include "nettrans/testing/servers_file.h"

#include <stdexcept>

#include "nettrans/ack/server_list_json.h"
#include "nettrans/common/aes.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"

namespace nettrans_testing {

using zenmo_network::detail::AesEncrypt;
using zenmo_network::detail::ServiceListsToJson;

void WriteServersFile(const base::FilePath& folder, const ServiceLists& services) {
  base::DictionaryValue cache;
  cache.SetString("area", "0");
  cache.SetString("isp", "0");
  cache.Set("data", ServiceListsToJson(services));
  cache.Set("url_host_map", base::ListValue());
  std::string text;
  base::JSONWriter::Write(cache, &text);
  WriteServersFile(folder, text);
}

void WriteServersFile(const base::FilePath& folder, const std::string& text,
                      const std::string& key) {
  std::string cipher;
  if (!AesEncrypt(key, "WavefieldIVSEEDX", base::Base64Encode(text), &cipher) ||
      !base::CreateDirectory(folder) || !base::ReplaceFile(folder.Append(L"servers.bin"), cipher)) {
    throw std::runtime_error("no servers.bin in " + folder.AsUTF8());
  }
}

ServiceLists OneService(int32_t service, std::vector<ServerGroup> groups) {
  ServiceLists lists;
  lists[service].serverId = service;
  lists[service].groups = std::move(groups);
  return lists;
}

}  // namespace nettrans_testing

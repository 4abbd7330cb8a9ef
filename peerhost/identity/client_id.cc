#include "peerhost/identity/client_id.h"

#include <algorithm>

#include "common/data_folder.h"
#include "peerhost/identity/hardware_info.h"
#include "platform/base/encodings.h"
#include "platform/base/files.h"
#include "platform/base/guid.h"
#include "platform/base/strings.h"

namespace {

base::FilePath IdFile() {
  return GetDataFolder(L"{474D1BBE-FCC2-4D17-AE8A-BB2A3A5C6F50}/zenmo.uuid");
}

std::string MakeId(const std::string& mac_list) {
  std::string id = base::GenerateGUID();
  std::erase(id, '-');
  base::CreateDirectory(IdFile().DirName());
  base::ReplaceFile(IdFile(), id + "|" + mac_list);
  return id;
}

// An empty list, or an empty item, fits every machine.
bool IsSameMachine(const std::string& stored_list, const std::string& mac_list) {
  const std::vector<std::string> stored = base::SplitString(stored_list, ',');
  return stored.empty() || std::ranges::any_of(stored, [&mac_list](const std::string& mac) {
           return mac_list.find(base::TrimWhitespace(mac)) != mac_list.npos;
         });
}

// Each byte of the file is one character.
std::string Latin1ToUTF8(const std::string& bytes) {
  std::wstring text;
  for (unsigned char byte : bytes) text += static_cast<wchar_t>(byte);
  return base::WideToUTF8(text);
}

}  // namespace

std::string ClientId::Get() {
  static const std::string id =
      LoadOrMake(base::WideToUTF8(HardwareInfo::Instance()->GetMacList()));
  return id;
}

std::string ClientId::LoadOrMake(const std::string& mac_list) {
  if (!base::PathExists(IdFile())) return MakeId(mac_list);
  std::string text;
  base::ReadFileToString(IdFile(), &text);
  const std::vector<std::string> fields = base::SplitString(text, '|');
  if (fields.size() != 2) return MakeId("");

  const std::string id = base::TrimWhitespace(fields[0]);
  const std::string stored_list = base::TrimWhitespace(fields[1]);
  if (id.empty()) return MakeId(stored_list);
  return IsSameMachine(stored_list, mac_list) ? Latin1ToUTF8(id) : MakeId(mac_list);
}

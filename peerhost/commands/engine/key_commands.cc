#include "peerhost/commands/engine/key_commands.h"

#include "platform/base/numbers.h"

namespace transfer {

void KeyCommands::QueryKey(const Request& request) {
  const int key_id = request.Integer("keyid", -1);
  if (key_id > 0) {
    SendKeyInfo(key_id, true, core().keys->GetKey(key_id), /*allocated=*/false);
  } else {
    const KeyRecord current = core().keys->GetKeys();
    SendKeyInfo(current.id, true, current.key, /*allocated=*/true);
  }
}

void KeyCommands::SendKeyInfo(int32_t key_id, bool succeeded, const std::vector<uint8_t>& key,
                              bool allocated) {
  if (succeeded && (key_id <= 0 || key.empty())) return;
  base::DictionaryValue message = NewMessage(TC::kKeyInfo);
  message.SetInteger("keyid", key_id);
  message.SetInteger("succeeded", succeeded ? 1 : 0);
  message.SetString("key", base::HexEncode(key.data(), key.size()));
  message.SetBoolean("alloc", allocated);
  session().SendTransportControl(std::move(message));
}

}  // namespace transfer

#include "peerhost/commands/downloads/local_file_check.h"

#include "peerhost/records/json_fields.h"

namespace transfer {

void LocalFileCheck::SetObserveLocalFiles(const Request& request) {
  observe_local_files_ = request.Boolean("observe");
}

bool LocalFileCheck::RequestLocalFileCheck(const base::MD5Digest& hash) {
  if (!observe_local_files_) return false;
  base::DictionaryValue message = NewMessage(TC::kLocalFileCheck);
  SetHashField(&message, "hash", hash);
  session().SendTransportControl(std::move(message));
  return true;
}

void LocalFileCheck::AnswerLocalFileCheck(const Request& request) {
  const auto hash = request.Hash();
  if (!hash) return;
  std::wstring path;
  int size = 0;
  if (request.Boolean("exists")) {
    request.json.GetString("path", &path);
    size = request.Integer("size");
  }
  p2p().OnLocalFileChecked(*hash, path, size, 0);
}

}  // namespace transfer

/*
 * Turns a host's upload commands into calls on the core's uploader, and the uploader's news into
 * messages for the host. Handlers read their fields from the request and hand them on without an
 * answer. The enabled_ flag ties the two directions together: EnableCloudUpload sets it, the
 * cancelling form of DisableCloudUpload clears it, and SendCloudUploadNotify stays silent while it
 * is false. Replies to file queries don't depend on it.
 */
#include "peerhost/commands/uploads/cloud_upload.h"

#include <algorithm>
#include <string>
#include <vector>

#include "peerhost/commands/uploads/cloud_upload_stat.h"
#include "peerhost/records/transfers/cloud_upload_json.h"
#include "platform/base/strings.h"

namespace transfer {
namespace {

constexpr int64_t kAllUploads = -1;

std::optional<int64_t> SessionId(const Request& request) { return request.Int64("sessionID"); }

// A run of separators counts as one; at either end it still gives an empty entry.
std::vector<std::string> SplitUrls(std::string text) {
  // The predicate matches only two semicolons, so other doubled letters, like the "tt" of "http",
  // stay. "a;;b;" becomes "a;b;" and splits into "a", "b" and "".
  const auto rest = std::ranges::unique(text, [](char a, char b) { return a == ';' && b == ';'; });
  text.erase(rest.begin(), rest.end());
  return base::SplitString(text, ';');
}

}  // namespace

void CloudUpload::Stop() {
  if (opened_ && core().uploader) uploader().ResetTimeStat();
}

void CloudUpload::EnableCloudUpload(const Request& request) {
  if (!enabled_) uploader().Enable();
  enabled_ = true;
  if (const auto id = SessionId(request)) uploader().ResumeSession(*id);
}

void CloudUpload::DisableCloudUpload(const Request& request) {
  // A missing id also differs from -1, so it takes this way and is dropped by the callee, as 0 is.
  // An id of 7 pauses session 7.
  if (SessionId(request) != kAllUploads) return PauseCloudUploadSession(request);
  // Cleared before the call, so that a notice raised while the uploads are being cancelled is
  // already held back.
  enabled_ = false;
  uploader().CancelAll();
}

void CloudUpload::SetCloudUploadUrls(const Request& request) {
  const std::string urls = request.String("urls");
  if (!urls.empty()) uploader().SetUploadUrls(SplitUrls(urls));
}

void CloudUpload::AddCloudUploadFile(const Request& request) {
  const auto id = SessionId(request);
  const auto hash = request.Hash();
  // The default makes a missing user fail the same test as a negative one.
  const int user_id = request.Integer("userID", -1);
  std::wstring path;
  if (!id || !hash || user_id < 0 || !request.json.GetString("path", &path)) return;
  uploader().AddTask(*id, *hash, path.c_str(), user_id, 0);
}

void CloudUpload::RemoveCloudUploadFile(const Request& request) {
  CallForFile(request, &IUploader::RemoveTask);
}

void CloudUpload::PauseCloudUploadFile(const Request& request) {
  CallForFile(request, &IUploader::PauseTask);
}

void CloudUpload::ResumeCloudUploadFile(const Request& request) {
  CallForFile(request, &IUploader::ResumeTask);
}

// Remove, pause and resume differ only in the uploader method they pass in. The id and the hash
// must both be present.
void CloudUpload::CallForFile(const Request& request,
                              void (IUploader::*call)(int64_t, const base::MD5Digest&)) {
  const auto id = SessionId(request);
  const auto hash = request.Hash();
  if (id && hash) (uploader().*call)(*id, *hash);
}

void CloudUpload::PauseCloudUploadSession(const Request& request) {
  // An empty optional compares less than any number, so this one test also covers a request
  // without an id.
  if (const auto id = SessionId(request); id > 0) uploader().PauseSession(*id);
}

void CloudUpload::ResumeCloudUploadSession(const Request& request) {
  if (const auto id = SessionId(request); id > 0) uploader().ResumeSession(*id);
}

void CloudUpload::QueryCloudUploadFileInfo(const Request& request) {
  const auto serial = request.Serial();
  const auto hash = request.Hash();
  if (serial && hash) uploader().QueryUploadFileInfo(*serial, *hash, request.Integer("userID"));
}

void CloudUpload::SendCloudUploadNotify(const zenmo_p2p::UploadNotifyInfo& info) {
  if (!enabled_) return;
  base::DictionaryValue message = NewMessage(CU::kUploadNotify);
  WriteUploadNotify(info, &message);
  session().SendCloudUploadControl(std::move(message));
  if (info.finished) SendCloudUploadStat(session());
}

void CloudUpload::SendCloudUploadFileInfo(const zenmo_p2p::UploadFileInfo& info) {
  base::DictionaryValue message = NewMessage(CU::kReply);
  WriteUploadFileInfo(info, &message);
  session().SendCloudUploadControl(std::move(message));
}

}  // namespace transfer

#include "deferred/online/lyric_downloader_by_http.h"

#include <cstdio>

#include "common/lyric_service_reply.h"
#include "deferred/lyric_file_impl.h"
#include "deferred/online/query_string.h"
#include "deferred/text/lyric_parser.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/values.h"

namespace lyric::internal {
namespace {

constexpr int kMostNames = 10'000;

// The KRC payload of a reply; empty when there is none.
std::string ParseDownloadReply(const std::string& body) {
  std::unique_ptr<base::Value> root = base::JSONReader::Read(body);
  const base::DictionaryValue* object = root ? root->AsDictionary() : nullptr;
  int status;
  std::string info, fmt, charset, content, payload;
  if (!object || !object->GetInteger("status", &status) || !object->GetString("info", &info) ||
      !object->GetString("fmt", &fmt) || !object->GetString("charset", &charset) ||
      !object->GetString("content", &content)) {
    return {};
  }
  if (status != 200 || !base::Base64Decode(content, &payload)) return {};
  return payload;
}

// Gives a finished file the first name that it can have; empty when there is
// none.
base::FilePath MoveTo(const base::FilePath& target, const base::FilePath& file) {
  const std::wstring name = target.BaseName().RemoveExtension().value();
  const std::wstring extension = target.Extension();
  for (int n = 0; n < kMostNames; ++n) {
    std::wstring number = n == 0 ? L"" : L"(" + std::to_wstring(n) + L")";
    base::FilePath path = target.DirName().Append(name + number + extension);
    if (std::rename(file.AsUTF8().c_str(), path.AsUTF8().c_str()) == 0) return path;
  }
  return {};
}

// What lies at `target` is lost only when the new lyric is complete.
base::FilePath SaveLyricFile(const std::string& payload, const LyricDownloaderByHTTP::Lyric& lyric,
                             const base::FilePath& target) {
  LyricParser parser;
  if (!parser.LoadKrcData(payload)) return {};
  parser.tags().offset = static_cast<int>(lyric.adjust.InMilliseconds());
  parser.tags().SetId(lyric.id);

  // No .krc: a scan of the folder would take it for a lyric.
  uint64_t random;
  base::RandBytes(&random, sizeof(random));
  base::FilePath unfinished = target.DirName().Append(L".lyric-" + std::to_wstring(random));
  if (!parser.SaveAs(unfinished)) return {};
  base::FilePath path = MoveTo(target, unfinished);
  if (path.empty()) base::DeleteFile(unfinished);
  return path;
}

// Only kNoReply counts as no answer: with any other type the body decides.
void StoreReply(const LyricDownloaderByHTTP::Lyric& lyric, const base::FilePath& target,
                const LyricDownloaderByHTTP::Done& done, NetworkErrorType type,
                const std::string& body) {
  if (type == NetworkErrorType::kNoReply) {
    done(true, nullptr);
    return;
  }
  base::FilePath path = SaveLyricFile(ParseDownloadReply(body), lyric, target);
  scoped_refptr<LyricFile> file;
  if (!path.empty()) {
    file = zenmo::Make<LyricFileImpl>(path, lyric.id, lyric.adjust, lyric.adjust);
  }
  done(false, file);
}

}  // namespace

bool LyricDownloaderByHTTP::RequestDownload(int request_id, const Lyric& lyric,
                                            const base::FilePath& target, Done done) {
  scoped_refptr<LyricConfigManager> config = config_.Lock();
  if (!config || lyric.accesskey.empty()) return false;
  std::string query;
  AppendQueryInt("ver", 1, &query);
  AppendQueryText("client", "pc", &query);
  AppendQueryInt("id", lyric.id, &query);
  AppendQueryText("accesskey", zenmo::EncodeAccessKey(lyric.accesskey), &query);
  AppendQueryText("fmt", "krc", &query);
  AppendQueryText("charset", "utf8", &query);
  return Request(request_id, config->GetDownloadUrl(), FinishQuery(query),
                 "lyric::internal::LyricDownloaderByHTTP::DownloadLyricSafeCallbackOnVector",
                 base::Bind(StoreReply, lyric, target, std::move(done)));
}

}  // namespace lyric::internal

/*
 * Turns a dump file into one request of the kind that its caller chose. Each way looks up its
 * server first, then reads and deletes the file, and only then checks or packs the contents and
 * posts them. A report is thus tried once at most: whatever fails after the reading, the file is
 * gone. The stack and the compressed dump give back the number in the reply, the zipped dump
 * nothing.
 */
#include "faultmail/reports.h"

#include <zlib.h>

#include <algorithm>
#include <climits>
#include <cstdio>
#include <cstdlib>

#include "common/data_folder.h"
#include "common/hash_text.h"
#include "faultmail/dump_archive.h"
#include "faultmail/http_poster.h"
#include "platform/base/encodings.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/settings.h"
#include "platform/base/strings.h"
#include "platform/win32/private_profile.h"

namespace faultmail {
namespace {

std::string RequiredSetting(const char* name) {
  std::string value = base::GetSetting(name, "");
  if (value.empty()) std::fprintf(stderr, "faultmail: %s is not set; nothing is sent\n", name);
  return value;
}

// Empty for a file that can't be read.
std::string ReadAndDelete(const base::FilePath& file) {
  std::string bytes;
  base::ReadFileToString(file, &bytes);
  base::DeleteFile(file);
  return bytes;
}

// Empty when the stream would be longer than the bytes.
std::string Compress(const std::string& bytes) {
  // The buffer is just as long as the input. When the stream doesn't fit, compress gives
  // Z_BUF_ERROR and the result becomes empty, as it does for empty input.
  std::string stream(bytes.size(), 0);
  uLongf size = stream.size();
  const int result = compress(reinterpret_cast<Bytef*>(stream.data()), &size,
                              reinterpret_cast<const Bytef*>(bytes.data()), bytes.size());
  stream.resize(result == Z_OK ? size : 0);
  return stream;
}

// Leading spaces are skipped, and a reply without a number gives 0. Clamping before the cast keeps
// a huge number huge instead of letting its low bits pass for a small one.
int LeadingNumber(const std::string& reply) {
  return static_cast<int>(
      std::clamp<long long>(std::strtoll(reply.c_str(), nullptr, 10), INT_MIN, INT_MAX));
}

void UploadZippedDump(const std::string& url, const base::FilePath& dump) {
  const std::string bytes = ReadAndDelete(dump);
  if (bytes.empty()) return;
  const std::string archive = MakeDumpArchive(dump.BaseName().value(), bytes);
  if (!archive.empty()) HttpPoster().PostZip(url, archive);
}

}  // namespace

int SendStack(const base::FilePath& file) {
  const std::string server = RequiredSetting("REPORT_SERVER");
  if (server.empty()) return 0;
  const std::string bytes = ReadAndDelete(file);
  // For an empty file `bytes.size() - 1` below would wrap to the largest size_t and lift the limit
  // on the reply.
  if (bytes.empty()) return 0;
  return LeadingNumber(HttpPoster().Post(server + "/BugReport.aspx", bytes, bytes.size() - 1));
}

int SendCompressedDump(const base::FilePath& file, std::string_view key_text) {
  const std::string server = RequiredSetting("REPORT_SERVER");
  if (server.empty()) return 0;
  const std::string bytes = ReadAndDelete(file);
  base::MD5Digest key;
  if (!zenmo::ParseHashText(key_text, &key)) return 0;
  std::string body = Compress(bytes);
  // This also stops an empty or unreadable file, whose stream is empty, before `bytes.size() - 1`
  // is reached.
  if (body.size() <= sizeof(key.a)) return 0;
  // The key follows as 16 raw bytes. A zlib stream marks its own end, so no length is needed
  // between them.
  body.append(std::begin(key.a), std::end(key.a));
  return LeadingNumber(HttpPoster().Post(server + "/DmpReport.aspx", body, bytes.size() - 1));
}

void SendZippedDump(const base::FilePath& file, std::string_view report_line) {
  const std::vector<std::string> fields = base::SplitString(report_line, '|');
  if (fields.size() < 4) return;
  // Noted before the host is looked up, so the name is kept even when nothing can be sent.
  WritePrivateProfileString(L"Crash", L"LastCrashExe", base::UTF8ToWide(fields[3]),
                            GetDataFolder(L"zenmo.ini"));
  const std::string host = RequiredSetting("CRASH_STATISTICS_HOST");
  if (host.empty()) return;
  // The fields go into a query, where a raw & or = would split them differently: "A&b=c" becomes
  // "A%26b%3Dc".
  const auto field = [&fields](size_t index) { return url::EncodeURIComponent(fields[index]); };
  UploadZippedDump("http://" + host + "/brokenFile.aspx?version=" + field(0) + "&flag=" + field(1) +
                       "&hash=" + field(2) + "&exe=" + field(3),
                   file);
}

}  // namespace faultmail

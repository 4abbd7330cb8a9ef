#include "setupaid/network/transfers.h"

#include "platform/base/encodings.h"
#include "platform/base/file_replacement.h"
#include "platform/net/blocking_http.h"

namespace setupaid {
namespace {

// Servers know it with the header's name in it.
constexpr char kAgent[] = "User-Agent: Mozilla/4.0 (compatible; MSIE 6.0; Windows NT 5.1)";

net::BlockingRequest RequestFor(std::wstring_view url) { return {base::WideToUTF8(url), kAgent}; }

// 0 for an answer that isn't the file.
int64_t FileLength(const net::ResponseHead& head) {
  return head.is_success() ? head.content_length.value_or(0) : 0;
}

}  // namespace

void RequestUrl(std::wstring_view url) { net::FetchBlocking(RequestFor(url)); }

bool DownloadToFile(std::wstring_view url, const base::FilePath& path) {
  const net::BlockingRequest request = RequestFor(url);
  const int64_t announced = FileLength(net::FetchBlocking(request).head);
  if (announced == 0) return false;

  base::FileReplacement file(path);
  int64_t received = 0;
  const net::BlockingResult result =
      net::FetchBlocking(request, [&](const net::ResponseHead& head, std::string_view piece) {
        received += std::ssize(piece);
        return received <= FileLength(head) && FileLength(head) <= announced && file.Write(piece);
      });
  return result.end == net::BlockingResult::kComplete && received > 0 &&
         received == FileLength(result.head) && file.Commit();
}

}  // namespace setupaid

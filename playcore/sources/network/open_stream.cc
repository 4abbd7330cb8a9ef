#include "playcore/sources/network/open_stream.h"

#include "common/gbk.h"
#include "platform/base/native_library.h"
#include "playcore/include/player_settings.h"
#include "playcore/include/time_stream_open.h"
#include "playcore/sources/protocols/create_protocol_stream.h"
#include "playcore/sources/protocols/playlist.h"

namespace playcore {
namespace {

constexpr int kAttempts = 4;
constexpr int kLongestPlaylist = 10'240;

enum ProxyType { kSocks5Proxy = 1, kHttpProxy = 2 };

StreamOptions OptionsFromSettings() {
  StreamOptions options;
  const ProxySettings proxy = PlayerSettings::GetInstance()->GetProxy();
  if (!proxy.enabled) return options;
  const auto url = ParseUrl("proxy://" + zenmo::ToGbk(proxy.address));
  if (proxy.type == kHttpProxy) options.http_proxy = url;
  if (proxy.type == kSocks5Proxy) options.socks5_proxy = url;
  return options;
}

// Nothing for "https" too: no client may fetch that in the clear.
std::optional<ParsedUrl> ParseKnownUrl(std::string_view text) {
  std::optional<ParsedUrl> url = ParseUrl(text);
  return url && url->protocol != Protocol::kNone ? url : std::nullopt;
}

// Up to the end, the limit or a zero byte, which no playlist has.
std::string ReadText(ProtocolStream* stream) {
  std::string text;
  char chunk[kLongestPlaylist];
  while (text.size() < kLongestPlaylist && text.find('\0') == text.npos) {
    const int count = stream->Read(chunk, kLongestPlaylist - static_cast<int>(text.size()));
    if (count < 0 || (count == 0 && stream->is_finished())) break;
    text.append(chunk, count);
  }
  return text.substr(0, text.find('\0'));
}

// The addresses in it; nothing when it can't be fetched.
std::optional<std::vector<std::string>> FetchPlaylist(std::string address, StreamOptions options,
                                                      const StopSignal* stop) {
  for (int attempt = 0; attempt < kAttempts && !stop->is_raised(); ++attempt) {
    const std::optional<ParsedUrl> url = ParseKnownUrl(address);
    if (!url) break;
    options.protocol = url->protocol;
    const auto stream = CreateProtocolStream(*url, options, stop);
    if (!stream) break;
    if (stream->Start()) return CollectPlaylistUrls(ReadText(stream.get()));
    if (stream->location().empty()) break;
    address = stream->location();
  }
  return std::nullopt;
}

// What is tried after `failed`, for an address whose scheme named `first`.
Protocol NextProtocol(Protocol first, Protocol failed, int attempt) {
  if (first == Protocol::kMms) return attempt == 0 ? Protocol::kMmsOverHttp : Protocol::kMmsOverTcp;
  return failed == Protocol::kHttp ? Protocol::kMmsOverHttp : failed;
}

std::unique_ptr<ProtocolStream> StartStream(std::string_view address, StreamOptions options,
                                            const StopSignal* stop) {
  std::optional<ParsedUrl> url = ParseKnownUrl(address);
  if (!url) return nullptr;
  const Protocol first = options.protocol = url->protocol;
  for (int attempt = 0; url && attempt < kAttempts && !stop->is_raised(); ++attempt) {
    std::unique_ptr<ProtocolStream> stream = CreateProtocolStream(*url, options, stop);
    if (!stream || stream->Start()) return stream;
    if (stream->location().empty()) {
      options.protocol = NextProtocol(first, options.protocol, attempt);
    } else {
      url = ParseKnownUrl(stream->location());
    }
  }
  return nullptr;
}

}  // namespace

std::unique_ptr<ProtocolStream> OpenStream(std::wstring_view address, const StopSignal* stop) {
  const std::string escaped = EscapeUrl(address);
  const StreamOptions options = OptionsFromSettings();
  if (!IsPlaylistUrl(escaped)) return StartStream(escaped, options, stop);

  std::optional<std::vector<std::string>> entries = FetchPlaylist(escaped, options, stop);
  // It may only have such a name.
  if (!entries || entries->empty()) return StartStream(escaped, options, stop);
  while (!entries->empty() && !stop->is_raised()) {
    const std::string entry = PickStreamUrl(&*entries);
    if (IsPlaylistUrl(entry)) continue;
    if (auto stream = StartStream(entry, options, stop)) return stream;
  }
  return nullptr;
}

}  // namespace playcore

ZENMO_EXPORT int TimeStreamOpen(const wchar_t* url) {
  if (!url) return -1;
  const playcore::StopSignal never;
  const base::TimeTicks start = base::TimeTicks::Now();
  const auto stream = playcore::OpenStream(url, &never);
  return stream ? static_cast<int>((base::TimeTicks::Now() - start).InMilliseconds()) : -1;
}
ZENMO_ORDINAL(4, TimeStreamOpen)

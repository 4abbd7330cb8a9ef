/*
 * Chooses the client class by the protocol in the options and hands it the address, the options
 * and the stop signal. The HTTP and FTP clients connect only in their Start, so a stream from here
 * says nothing yet about the server.
 */
#include "playcore/sources/protocols/create_protocol_stream.h"

#include "playcore/sources/protocols/ftp/ftp_stream.h"
#include "playcore/sources/protocols/http/http_stream.h"
#include "playcore/sources/protocols/mms/mms_http_stream.h"
#include "playcore/sources/protocols/mms/mms_tcp_stream.h"
#include "playcore/sources/protocols/rtsp/rtsp_stream.h"

namespace playcore {

std::unique_ptr<ProtocolStream> CreateProtocolStream(const ParsedUrl& url,
                                                     const StreamOptions& options,
                                                     const StopSignal* stop) {
  switch (options.protocol) {
    case Protocol::kHttp: return std::make_unique<HttpStream>(url, options, stop);
    case Protocol::kFtp: return std::make_unique<FtpStream>(url, options, stop);
    case Protocol::kMmsOverTcp: return std::make_unique<MmsTcpStream>(url, options, stop);
    case Protocol::kMmsOverHttp: return std::make_unique<MmsHttpStream>(url, options, stop);
    // These three share one client, also kMms, which names neither TCP nor HTTP.
    case Protocol::kRtsp:
    case Protocol::kRealRtsp:
    case Protocol::kMms: return std::make_unique<RtspStream>(url, options, stop);
    // A protocol that is added without a case ends here at run time, so callers have to check for
    // null.
    default: return nullptr;
  }
}

}  // namespace playcore

// Which client speaks which protocol.
#pragma once

#include <memory>

#include "playcore/sources/protocols/protocol_stream.h"

namespace playcore {

// For the protocol of the options, whatever the address names. Null when there is no such
// client.
std::unique_ptr<ProtocolStream> CreateProtocolStream(const ParsedUrl& url,
                                                     const StreamOptions& options,
                                                     const StopSignal* stop);

}  // namespace playcore

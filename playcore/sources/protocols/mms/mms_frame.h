// The frames in which MMS over HTTP sends a stream.
#pragma once

#include <optional>
#include <string>

#include "playcore/sources/protocols/transport/connection.h"

namespace playcore {

struct MmsFrame {
  enum Type {
    kHeader,        // "$H": the ASF header, or a part of it
    kData,          // "$D": an ASF packet without its padding
    kStreamChange,  // "$C": the next entry of the server's playlist follows
    kEnd,           // "$E"
    kResponse,      // no frame, but "HTTP": it is left to be read
    kOther,         // no frame: it is left to be read
  };

  // Skips metadata, "$M". Nothing for a frame that is cut short or has an impossible length.
  static std::optional<MmsFrame> Read(Connection* connection);

  Type type;
  std::string payload = {};
};

}  // namespace playcore

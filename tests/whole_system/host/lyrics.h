// deferred.so, with a network context that stands on the network core.
#pragma once

#include <string>

#include "nettrans/include/network.h"
#include "platform/base/file_path.h"

namespace whole_host {

// Has the service at `url` searched for the song ("Singer - Title"), and gives the file in
// `folder` that its lyrics were downloaded into. Throws without one.
base::FilePath DownloadLyrics(INetwork* network, const std::string& url, const std::wstring& song,
                              const base::FilePath& folder);

}  // namespace whole_host

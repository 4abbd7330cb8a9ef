// What a worker thread does. Both wait for the server, and speak HTTP and HTTPS only.
#pragma once

#include <string_view>

#include "platform/base/file_path.h"

namespace setupaid {

// Makes the request, and reads nothing of the answer.
void RequestUrl(std::wstring_view url);

// Asks twice: for the length, then for the body. Only a complete body of a told length
// above 0, with a status of 200 to 299, makes or replaces the file.
bool DownloadToFile(std::wstring_view url, const base::FilePath& path);

}  // namespace setupaid

// An outside program that shows the reports to whoever tests an installer.
#pragma once

#include <string_view>

namespace setupaid {

// Waits until the viewer has handled the URL. Does nothing when none runs, or the URL has
// more than 4000 characters.
void ShowInStatisticsViewer(std::wstring_view url);

}  // namespace setupaid

#include "setupaid/network/statistics_viewer.h"

#include <string>

#include "platform/base/encodings.h"
#include "platform/shared/include/named_window.h"
#include "setupaid/include/setupaid.h"

namespace setupaid {

void ShowInStatisticsViewer(std::wstring_view url) {
  const std::u16string units = base::WideToUTF16(url);
  ViewedUrl block = {};
  if (units.empty() || units.size() > std::size(block.units)) return;
  const ScopedRemoteWindow viewer(
      FindRemoteWindow(WindowKind::kTopLevel, kViewerWindowClass, kViewerWindowTitle));
  if (!viewer) return;
  block.length = static_cast<uint32_t>(units.copy(block.units, units.size()));
  const COPYDATASTRUCT data{kViewedUrlTag, sizeof(block), &block};
  SendCopyData(viewer.get(), &data);
}

}  // namespace setupaid

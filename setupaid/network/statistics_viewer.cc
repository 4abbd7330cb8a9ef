#include "setupaid/network/statistics_viewer.h"

#include <string>

#include "platform/base/encodings.h"
#include "platform/shared/include/named_window.h"

namespace setupaid {
namespace {

constexpr uintptr_t kUrlTag = 3;

struct UrlBlock {
  uint32_t length;
  char16_t units[4000];
};
static_assert(sizeof(UrlBlock) == 8004);

}  // namespace

void ShowInStatisticsViewer(std::wstring_view url) {
  const std::u16string units = base::WideToUTF16(url);
  UrlBlock block = {};
  if (units.empty() || units.size() > std::size(block.units)) return;
  const ScopedRemoteWindow viewer(
      FindRemoteWindow(WindowKind::kTopLevel, L"TfrmMain", L"Zenmo统计数据查看"));
  if (!viewer) return;
  block.length = static_cast<uint32_t>(units.copy(block.units, units.size()));
  const COPYDATASTRUCT data{kUrlTag, sizeof(block), &block};
  SendCopyData(viewer.get(), &data);
}

}  // namespace setupaid

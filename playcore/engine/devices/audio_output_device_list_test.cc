/*
 * Checks the order in which renderers are tried, with devices that always fail, and the choice of
 * a device by name.
 */
#include "playcore/engine/devices/audio_output_device_list.h"

#include <gtest/gtest.h>

#include "playcore/engine/devices/output_device_config.h"
#include "playcore/engine/graph/filter_candidates.h"

namespace playcore {
namespace {

TEST(AudioOutputDeviceList, TriesTheChosenDeviceAndThenTheOthersOfTheSystem) {
  std::vector<int> tried;
  std::vector<AudioOutputDeviceList::Device> devices;
  for (int i = 0; i < 5; ++i) {
    auto create = [&tried, i] {
      // Notes the attempt and gives nothing, so that CreateRenderer has to fall back.
      tried.push_back(i);
      return scoped_refptr<IBaseFilter>();
    };
    devices.push_back({L"device", create, i == 3});
  }
  const AudioOutputDeviceList list(std::move(devices));
  const struct {
    int selected;
    // Device 3 is native: it is tried when selected, as in the last case, and left out otherwise.
    std::vector<int> tried;
  } cases[] = {{0, {0, 1, 2, 4}}, {2, {2, 0, 1, 4}}, {3, {3, 0, 1, 2, 4}}};
  for (const auto& c : cases) {
    tried.clear();
    for (const FilterCandidate& make : AudioRendererCandidates(&list, c.selected)) {
      EXPECT_TRUE(make()) << "the system's default stands in";
    }
    EXPECT_EQ(tried, c.tried);
  }
}

TEST(OutputDeviceConfig, SelectsByTheExactName) {
  OutputDeviceConfig config;
  const std::wstring name = config.GetSelectedDeviceName();
  EXPECT_EQ(name, L"Default DirectSound Device");
  EXPECT_TRUE(config.SelectDeviceByName(name));
  // Differs only in case; the refusal must leave the former choice in place.
  EXPECT_FALSE(config.SelectDeviceByName(L"default directsound device"));
  EXPECT_EQ(config.GetSelectedDeviceName(), name);
}

}  // namespace
}  // namespace playcore

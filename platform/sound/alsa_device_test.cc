#include "platform/sound/alsa_device.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "tests/support/media.h"

namespace sound {
namespace {

// This machine may have no sound card: ALSA writes to a file instead.
TEST(AlsaDevice, PlaysEveryFrameAndFailsWhereThereIsNoDevice) {
  const std::string heard = test::PathForMedia("alsa.raw");
  std::filesystem::remove(heard);
  const std::string config = test::WriteFile(
      "alsa.conf", "pcm.to_file { type file file \"" + heard + "\" format raw slave.pcm nothing }\n"
                   "pcm.nothing { type null }\n");
  setenv("ALSA_CONFIG_PATH", config.c_str(), 1);

  const PcmFormat format{8000, 2, 16, false};
  HRESULT result = S_OK;
  EXPECT_EQ(nullptr, NewAlsaDevice("none", L"")->Open(format, &result));
  EXPECT_EQ(kDeviceLost, result);

  std::unique_ptr<PcmOutput> output = NewAlsaDevice("to_file", L"")->Open(format, &result);
  ASSERT_EQ(S_OK, result);
  int room = 0;
  EXPECT_EQ(S_OK, output->WaitForRoom(&room));
  EXPECT_GT(room, 0);
  const std::string sound(4000, 'x');
  EXPECT_EQ(S_OK, output->Play(sound.data(), 1000));
  EXPECT_EQ(S_OK, output->PlayGap(2000, PcmOutput::Gap::kPause));
  output = nullptr;
  unsetenv("ALSA_CONFIG_PATH");
  EXPECT_EQ(sound + std::string(8000, 0), test::ReadFile(heard));
}

}  // namespace
}  // namespace sound

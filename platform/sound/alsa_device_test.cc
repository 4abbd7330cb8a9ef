/*
 * Tests playback on devices defined in configuration files that the tests write themselves.
 * Configure points ALSA to such a file, and the next Open finds what it defines, so a device can
 * come and go within one test.
 */
#include "platform/sound/alsa_device.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "tests/support/media.h"

namespace sound {
namespace {

// This machine may have no sound card: ALSA gets devices of its own.
class AlsaDeviceTest : public testing::Test {
 protected:
  // Later tests in this process get the usual configuration again.
  ~AlsaDeviceTest() override { unsetenv("ALSA_CONFIG_PATH"); }

  void Configure(const std::string& name, const std::string& devices) {
    setenv("ALSA_CONFIG_PATH", test::WriteFile(name, devices).c_str(), 1);
  }

  const PcmFormat format{8000, 2, 16, false};
  HRESULT result = S_OK;
};

TEST_F(AlsaDeviceTest, SilenceStandsInOnlyWhereThereNeverWasADevice) {
  const std::shared_ptr<PcmDevice> device = NewAlsaOrSilentDevice();
  Configure("no_device.conf", "");
  EXPECT_NE(nullptr, device->Open(format, &result));
  Configure("device.conf", "pcm.default { type null }\n");
  EXPECT_NE(nullptr, device->Open(format, &result));
  // The device has been opened once, so its absence is now a loss and no longer a reason for
  // silence.
  Configure("no_device.conf", "");
  EXPECT_EQ(nullptr, device->Open(format, &result));
  EXPECT_EQ(kDeviceLost, result);
}

TEST_F(AlsaDeviceTest, PlaysEveryFrameAndFailsWhereThereIsNoDevice) {
  const std::string heard = test::PathForMedia("alsa.raw");
  // A file from an earlier run mustn't pass for this one's sound.
  std::filesystem::remove(heard);
  Configure("to_file.conf", "pcm.to_file { type file file \"" + heard +
                                "\" format raw slave.pcm nothing }\n"
                                "pcm.nothing { type null }\n");
  EXPECT_EQ(nullptr, NewAlsaDevice("none", L"")->Open(format, &result));
  EXPECT_EQ(kDeviceLost, result);

  std::unique_ptr<PcmOutput> output = NewAlsaDevice("to_file", L"")->Open(format, &result);
  ASSERT_EQ(S_OK, result);
  int room = 0;
  EXPECT_EQ(S_OK, output->WaitForRoom(&room));
  EXPECT_GT(room, 0);
  const std::string sound(4000, 'x');
  EXPECT_EQ(S_OK, output->Play(sound.data(), 1000));
  // More than one block of silence, so PlayGap has to write twice.
  EXPECT_EQ(S_OK, output->PlayGap(2000, PcmOutput::Gap::kPause));
  // Closes the device, so that the file is complete before it is read.
  output = nullptr;
  // A frame has 4 bytes: 1000 frames of sound are 4000, and 2000 of silence are 8000.
  EXPECT_EQ(sound + std::string(8000, 0), test::ReadFile(heard));
}

}  // namespace
}  // namespace sound

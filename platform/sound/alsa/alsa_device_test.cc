/*
 * Tests opening, playing and listing without a sound card. Opening goes through the real ALSA
 * library, which Configure points to a file that defines just the devices a test needs, so it must
 * be called before the Open that depends on it. Listing needs no such file, because the function
 * below takes the place of ALSA's own and returns fixed hints.
 */
#include "platform/sound/alsa/alsa_device.h"

#include <alsa/asoundlib.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <filesystem>

#include "tests/support/media.h"

// What ALSA tells on a machine with one card.
extern "C" int snd_device_name_hint(int, const char*, void*** hints) {
  // In the form that snd_device_name_get_hint takes apart: a key of four letters followed directly
  // by its text, with `|` between the fields.
  const char* const lines[] = {"NAMEplughw:CARD=A,DEV=0|DESCAlone",
                               "NAMEsysdefault:CARD=A|DESCShared\nDefault Audio Device",
                               "NAMEsysdefault:CARD=B|DESCMicrophone|IOIDInput"};
  *hints = static_cast<void**>(calloc(std::size(lines) + 1, sizeof(void*)));
  // The list has one element more than there are lines; calloc leaves it null, which ends the
  // list. The strings are copies because snd_device_name_free_hint frees each.
  std::ranges::transform(lines, *hints, &strdup);
  return 0;
}

namespace sound {
namespace {

// This machine may have no sound card: ALSA gets devices of its own.
class AlsaDeviceTest : public testing::Test {
 protected:
  // Otherwise the next test would start with this one's devices.
  ~AlsaDeviceTest() override { unsetenv("ALSA_CONFIG_PATH"); }

  void Configure(const std::string& name, const std::string& devices) {
    // Devices are opened by way of `plug:"..."`, and the file replaces ALSA's usual configuration,
    // so each one has to define plug itself. SLAVE receives the quoted name.
    const std::string plug =
        "pcm.plug { @args [ SLAVE ] @args.SLAVE { type string } type plug slave.pcm $SLAVE }\n";
    setenv("ALSA_CONFIG_PATH", test::WriteFile(name, devices + plug).c_str(), 1);
  }

  // 8000 frames a second, 2 channels of 16 bits: 4 bytes a frame.
  const PcmFormat format{8000, 2, 16, false};
  HRESULT result = S_OK;
};

TEST_F(AlsaDeviceTest, SilenceStandsInOnlyWhereThereNeverWasADevice) {
  const std::shared_ptr<PcmDevice> device = NewAlsaOrSilentDevice();
  Configure("no_device.conf", "");
  EXPECT_NE(nullptr, device->Open(format, &result));
  // ALSA's null type opens like any device, so from here on the same object regards its device as
  // having been there, and the last Open must fail.
  Configure("device.conf", "pcm.default { type null }\n");
  EXPECT_NE(nullptr, device->Open(format, &result));
  Configure("no_device.conf", "");
  EXPECT_EQ(nullptr, device->Open(format, &result));
  EXPECT_EQ(kDeviceLost, result);
}

TEST_F(AlsaDeviceTest, PlaysEveryFrameAndFailsWhereThereIsNoDevice) {
  const std::string heard = test::PathForMedia("alsa.raw");
  // What an earlier run left could pass for this one's sound.
  std::filesystem::remove(heard);
  // The file type writes down what it is given and passes it on to a device that discards it.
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
  // Goes out as 1024 and 976 frames, together 8000 bytes. Silence is 0 in signed 16-bit samples.
  EXPECT_EQ(S_OK, output->PlayGap(2000, PcmOutput::Gap::kPause));
  // Closes the PCM, so that the file is complete before it is read.
  output = nullptr;
  EXPECT_EQ(sound + std::string(8000, 0), test::ReadFile(heard));
}

TEST_F(AlsaDeviceTest, OpensDevicesWhoseNamesHaveQuotes) {
  Configure("card.conf", "pcm.card { type null }\n");
  // The last has escapes of its own, so backslashes need escaping as well: its `\"` becomes
  // `\\\"`.
  for (const char* id : {R"(plug:"card")", R"(plug:'card')", R"(plug:"plug:\"card\"")"}) {
    EXPECT_NE(nullptr, NewAlsaDevice(id, L"")->Open(format, &result)) << id;
  }
}

TEST_F(AlsaDeviceTest, ListsTheDevicesThatStreamsCanShare) {
  // Of the three hints the first is no sysdefault entry and the third is for input only.
  const auto devices = FurtherAlsaDevices();
  ASSERT_EQ(1u, devices.size());
  EXPECT_EQ(L"Shared", devices[0]->name());
}

void HostsHandler(const char*, int, const char*, int, const char*, ...) {}

TEST_F(AlsaDeviceTest, ReportsNothingAndLeavesTheHostsErrorHandlerAlone) {
  Configure("no_device.conf", "");
  // ALSA's default handler would print the failure to stderr.
  testing::internal::CaptureStderr();
  EXPECT_EQ(nullptr, NewAlsaDevice("none", L"")->Open(format, &result));
  EXPECT_EQ("", testing::internal::GetCapturedStderr());

  snd_lib_error_set_handler(&HostsHandler);
  NewAlsaDevice("none", L"")->Open(format, &result);
  // snd_lib_error is ALSA's pointer to the handler in force, so it shows whether Open has left the
  // host's in place.
  EXPECT_EQ(&HostsHandler, snd_lib_error);
  // Null brings back ALSA's default for the tests that follow.
  snd_lib_error_set_handler(nullptr);
}

}  // namespace
}  // namespace sound

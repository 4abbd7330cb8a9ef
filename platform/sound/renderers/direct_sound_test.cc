/*
 * Tests the looping buffer on a device that writes to a WAV file and can be told to fail. The
 * fixture installs the device as the default and creates the DirectSound object; each test then
 * makes its buffers through Create. One test compares the file with the buffer byte for byte,
 * another goes through formats and hardware flags, and the last follows a buffer through the loss
 * and return of its device.
 */
#include "platform/sound/renderers/direct_sound.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstring>
#include <filesystem>
#include <thread>

#include "platform/base/ref_counted.h"
#include "platform/sound/testing/test_device.h"
#include "platform/sound/wav_file_device.h"
#include "tests/support/media.h"

namespace {

constexpr WAVEFORMATEX kFormat{WAVE_FORMAT_PCM, 2, 8000, 32000, 4, 16, 0};

class DirectSoundTest : public testing::Test {
 protected:
  DirectSoundTest() {
    std::filesystem::remove(path);
    // Comes before DirectSoundCreate8, as the object takes the default device when it is made.
    sound::SetDefaultPcmDevice(device);
    EXPECT_EQ(S_OK, DirectSoundCreate8(nullptr, direct_sound.Receive(), nullptr));
  }
  ~DirectSoundTest() override { sound::SetDefaultPcmDevice(nullptr); }

  // The format is passed by reference, so that an extensible one keeps the fields that follow its
  // WAVEFORMATEX in memory.
  HRESULT Create(DWORD flags = 0, const WAVEFORMATEX& format = kFormat) {
    DSBUFFERDESC description;
    description.dwFlags = flags;
    description.dwBufferBytes = 1000;
    description.lpwfxFormat = &format;
    return direct_sound->CreateSoundBuffer(&description, buffer.Receive(), nullptr);
  }
  DWORD Position() {
    DWORD play = 0;
    EXPECT_EQ(S_OK, buffer->GetCurrentPosition(&play, nullptr));
    return play;
  }

  const std::string path = test::PathForMedia("buffer.wav");
  const std::shared_ptr<sound::TestDevice> device = std::make_shared<sound::TestDevice>(
      std::make_shared<sound::WavFileDevice>(base::FilePath::FromUTF8(path)));
  scoped_refptr<IDirectSound8> direct_sound;
  scoped_refptr<IDirectSoundBuffer> buffer;
};

TEST_F(DirectSoundTest, PlaysTheBufferOverAndOver) {
  ASSERT_EQ(S_OK, Create());
  void *first, *second;
  DWORD first_bytes, second_bytes;
  ASSERT_EQ(S_OK, buffer->Lock(600, 1000, &first, &first_bytes, &second, &second_bytes, 0));
  ASSERT_EQ(400u, first_bytes);
  ASSERT_EQ(600u, second_bytes);
  std::string content(1000, 0);
  // As 7 is odd, the pattern repeats only after 256 bytes, and 1000 is no multiple of that: a
  // wrong offset or seam shows.
  for (size_t i = 0; i < content.size(); ++i) content[i] = static_cast<char>(i * 7);
  std::memcpy(first, &content[600], 400);
  std::memcpy(second, &content[0], 600);
  buffer->Unlock(first, first_bytes, second, second_bytes);

  EXPECT_EQ(S_OK, buffer->SetCurrentPosition(600));
  EXPECT_EQ(S_OK, buffer->Play(0, 0, DSBPLAY_LOOPING));
  // More than one round.
  while (!std::filesystem::exists(path) || std::filesystem::file_size(path) < 3000) {
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }
  buffer->Stop();
  const DWORD stopped = Position();
  // A buffer that still played would move about 640 bytes in 20 ms, which is no whole round.
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  EXPECT_EQ(stopped, Position());
  buffer = nullptr;

  const std::string heard = test::ReadFile(path).substr(44);
  ASSERT_GT(heard.size(), 1000u);
  // Every byte the cursor passed has to be in the file: with 3200 bytes heard it stands at 800.
  EXPECT_EQ(stopped, (600 + heard.size()) % 1000);
  for (size_t i = 0; i < heard.size(); ++i) ASSERT_EQ(content[(600 + i) % 1000], heard[i]);
}

TEST_F(DirectSoundTest, CreatesWhatTheDeviceTakes) {
  WAVEFORMATEXTENSIBLE extended{};
  extended.Format = kFormat;
  extended.Format.wFormatTag = WAVE_FORMAT_EXTENSIBLE;
  extended.Format.cbSize = 22;
  EXPECT_EQ(DSERR_BADFORMAT, Create(0, extended.Format));
  extended.SubFormat = GUID::Parse("00000001-0000-0010-8000-00AA00389B71");
  device->refuses_plain_formats = true;
  EXPECT_EQ(DSERR_BADFORMAT, Create());
  EXPECT_EQ(S_OK, Create(DSBCAPS_LOCHARDWARE, extended.Format));
  device->has_hardware_buffers = false;
  EXPECT_EQ(DSERR_INVALIDCALL, Create(DSBCAPS_LOCHARDWARE, extended.Format));
  EXPECT_EQ(S_OK, Create(DSBCAPS_LOCSOFTWARE, extended.Format));
  // The format checks still pass; it is opening the device that fails.
  device->error = sound::kDeviceLost;
  EXPECT_EQ(DSERR_NODRIVER, Create(DSBCAPS_LOCSOFTWARE, extended.Format));
}

TEST_F(DirectSoundTest, ALostBufferWantsToBeRestored) {
  ASSERT_EQ(S_OK, Create());
  buffer->Play(0, 0, DSBPLAY_LOOPING);
  device->error = sound::kDeviceLost;
  while (buffer->GetCurrentPosition(nullptr, nullptr) == S_OK) std::this_thread::yield();
  EXPECT_EQ(DSERR_BUFFERLOST, buffer->Restore());
  EXPECT_EQ(DSERR_BUFFERLOST, buffer->Play(0, 0, DSBPLAY_LOOPING));

  device->error = S_OK;
  void* data;
  DWORD bytes;
  // This reopens the stream without starting it, so the position stands still until Restore.
  const DWORD position = Position();
  EXPECT_EQ(DSERR_BUFFERLOST, buffer->Lock(0, 10, &data, &bytes, nullptr, nullptr, 0));
  EXPECT_EQ(S_OK, buffer->Restore());
  EXPECT_EQ(S_OK, buffer->Lock(0, 10, &data, &bytes, nullptr, nullptr, 0));
  // It goes on playing.
  while (Position() == position) std::this_thread::yield();
}

}  // namespace

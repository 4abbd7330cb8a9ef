/*
 * Checks endpoints from enumeration to played bytes, on a test device that is plugged into the
 * process-wide list and records into memory. Each test gets a new device, finds the index of its
 * endpoint, and opens clients through the same COM calls that a host makes. Gone endpoints stay in
 * the list, so the tests count from that index and not from a fixed one.
 */
#include "platform/sound/endpoints/device_enumerator.h"

#include <gtest/gtest.h>

#include "common/unknown.h"
#include "platform/graph/pcm_type.h"
#include "platform/sound/endpoints/audio_client.h"
#include "platform/sound/testing/find_endpoint.h"
#include "platform/sound/testing/memory_device.h"
#include "platform/sound/testing/test_device.h"

namespace sound {
namespace {

constexpr REFERENCE_TIME kPeriod = kUnitsPerSecond / 100;
// One period of 10 ms at 44100 Hz: 44100 / 100 = 441 frames, of 4 bytes each in 16-bit stereo.
constexpr ULONG kFrames = 441;

class EndpointTest : public testing::Test {
 protected:
  // Enumerates anew in each call, which also brings the presence of the endpoints up to date. Null
  // when the index is beyond the list.
  scoped_refptr<IMMDevice> Item(int at) {
    scoped_refptr<IMMDeviceEnumerator> enumerator;
    CoCreateInstance(CLSID_MMDeviceEnumerator, nullptr, IMMDeviceEnumerator::kIid,
                     enumerator.ReceiveVoid());
    scoped_refptr<IMMDeviceCollection> all;
    enumerator->EnumAudioEndpoints(eRender, DEVICE_STATE_ACTIVE, all.Receive());
    scoped_refptr<IMMDevice> item;
    all->Item(at, item.Receive());
    return item;
  }

  HRESULT Open(scoped_refptr<IAudioClient>* opened) {
    HRESULT result = Item(index)->Activate(IAudioClient::kIid, opened->ReceiveVoid());
    if (FAILED(result)) return result;
    result = (*opened)->Initialize(AUDCLNT_SHAREMODE_EXCLUSIVE, AUDCLNT_STREAMFLAGS_EVENTCALLBACK,
                                   kPeriod, kPeriod, PcmType(44100, 16, 2).WaveFormat());
    return FAILED(result) ? result : (*opened)->SetEventHandle(&event);
  }

  // A whole buffer of one byte; 0 is silence.
  HRESULT Fill(char byte) {
    const auto render = zenmo::Query<IAudioRenderClient>(client);
    BYTE* buffer = nullptr;
    const HRESULT result = render->GetBuffer(kFrames, &buffer);
    if (FAILED(result)) return result;
    // 4 * 441 = 1764 bytes, the whole buffer.
    std::fill_n(buffer, 4 * kFrames, byte);
    return render->ReleaseBuffer(kFrames, byte ? 0 : AUDCLNT_BUFFERFLAGS_SILENT);
  }

  const std::shared_ptr<MemoryDevice> memory = std::make_shared<MemoryDevice>();
  const std::shared_ptr<TestDevice> device = std::make_shared<TestDevice>(memory);
  // The order of these members matters. The device has to be in the list before its index can be
  // looked up, and the client, declared last, is released first, while the event that it signals
  // still exists.
  std::shared_ptr<void> plugged = AddPcmDevice(device);
  const int index = FindEndpoint(device.get());
  base::WaitableEvent event{false, false};
  scoped_refptr<IAudioClient> client;
};

TEST_F(EndpointTest, KeepsItsIndexAndNameWhileItIsGone) {
  std::wstring first, before, after;
  Item(0)->GetFriendlyName(&first);
  EXPECT_EQ(L"Silence", first);
  Item(index)->GetFriendlyName(&before);
  // Dropping the handle takes the device off the list of added ones. The next enumeration marks
  // its endpoint as gone but leaves it in place, so the new device gets the index after it.
  plugged = nullptr;
  const auto next = std::make_shared<TestDevice>(memory);
  const auto next_plugged = AddPcmDevice(next);
  EXPECT_EQ(index + 1, FindEndpoint(next.get()));
  Item(index)->GetFriendlyName(&after);
  EXPECT_EQ(before, after);
  // Activate already fails here, before there is a client to initialize.
  EXPECT_EQ(AUDCLNT_E_DEVICE_INVALIDATED, Open(&client));
  EXPECT_FALSE(Item(index + 2));
}

TEST_F(EndpointTest, ServesOneClientAtATime) {
  ASSERT_EQ(S_OK, Open(&client));
  client->Start();
  scoped_refptr<IAudioClient> second;
  EXPECT_EQ(AUDCLNT_E_DEVICE_IN_USE, Open(&second));
  // The last release closes the output, which frees the endpoint for the second client.
  client = nullptr;
  EXPECT_EQ(S_OK, Open(&second));
}

TEST_F(EndpointTest, AStopLosesNothingAndTheNextPrefillFits) {
  device->stalled = true;
  ASSERT_EQ(S_OK, Open(&client));
  EXPECT_EQ(S_OK, Fill('a'));
  client->Start();
  // The stalled device has taken nothing, so the first 441 frames still fill the buffer.
  EXPECT_EQ(AUDCLNT_E_BUFFER_TOO_LARGE, Fill('b'));
  client->Stop();
  // A stopped client accepts a buffer of silence even now. It is left out because sound is still
  // waiting, so only the 'a' bytes may turn up below.
  EXPECT_EQ(S_OK, Fill(0));
  device->stalled = false;
  while (memory->played().size() < 4 * kFrames) std::this_thread::yield();
  EXPECT_EQ(std::string(4 * kFrames, 'a'), memory->played());
}

TEST_F(EndpointTest, ALostDeviceSignalsAndFails) {
  ASSERT_EQ(S_OK, Open(&client));
  device->error = kDeviceLost;
  client->Start();
  // The stream marks itself lost before it signals, so the calls after this wait are sure to see
  // the loss.
  event.Wait();
  ULONG padding;
  EXPECT_EQ(AUDCLNT_E_DEVICE_INVALIDATED, client->GetCurrentPadding(&padding));
  EXPECT_EQ(AUDCLNT_E_DEVICE_INVALIDATED, Fill('a'));
}

}  // namespace
}  // namespace sound

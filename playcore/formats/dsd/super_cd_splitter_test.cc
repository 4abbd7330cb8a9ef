/*
 * Connects a real source, splitter and listener, and checks what the splitter's output pin offers
 * and delivers. Connect() builds the chain up to the output pin over a file of silence; a Listener
 * that accepts a single subtype then forces the choice between one-bit samples and PCM. Packets
 * are read straight from the container, so no graph has to run. The fixture takes the connections
 * apart after each test.
 */
#include "playcore/formats/dsd/super_cd_splitter.h"

#include <gtest/gtest.h>

#include "platform/graph/base_input_pin.h"
#include "playcore/formats/dsd/testing/dsd_files.h"
#include "playcore/include/dsd_media_type.h"
#include "playcore/sources/media_source.h"
#include "playcore/sources/memory_stream.h"

namespace playcore {
namespace {

// Takes sound of one subtype.
class Listener : public base_classes_port::BaseFilter {
 public:
  explicit Listener(const GUID& subtype)
      : BaseFilter("listener", nullptr, &lock_, GUID_NULL, nullptr), pin_(this, subtype) {}
  int GetPinCount() override { return 1; }
  base_classes_port::BasePin* GetPin(int index) override { return index == 0 ? &pin_ : nullptr; }

 private:
  struct Pin : base_classes_port::BaseInputPin {
    Pin(Listener* filter, const GUID& subtype)
        : BaseInputPin("in", filter, &filter->lock_, nullptr, L""), subtype(subtype) {}
    HRESULT CheckMediaType(const MediaType* type) override {
      // S_FALSE refuses the type, so the connecting pin goes on to the next one it offers.
      return type->subtype == subtype ? S_OK : S_FALSE;
    }
    const GUID subtype;
  };
  // Stays above pin_, which is given its address and is destroyed before it.
  base::Lock lock_;
  Pin pin_;
};

class SuperCDSplitterTest : public testing::Test {
 protected:
  void TearDown() override { Disconnect(); }

  // Filters that are connected keep each other alive.
  void Disconnect() {
    if (!splitter_) return;
    // The input pin comes last, with or without an output pin before it. This also holds when
    // TearDown() disconnects a second time.
    splitter_->GetPin(splitter_->GetPinCount() - 1)->Disconnect();
    source_->GetPin(0)->Disconnect();
  }

  // The splitter's output pin, with a file of silence behind it.
  base_classes_port::BasePin* Connect(int channels) {
    // The old source was given the data of file_, so it is disconnected before the next line
    // replaces that.
    Disconnect();
    file_ = MakeDsf({channels, 2822400, std::vector<uint8_t>(4704 * 75 * channels, 0xAA)});
    auto stream = zenmo::Make<MemoryStream>(file_.data(), file_.size());
    source_ = CreateMediaSourceFromStream(stream.get());
    HRESULT result = S_OK;
    splitter_ = zenmo::Make<SuperCDSplitter>(nullptr, &result);
    // Until the source is connected, pin 0 is the input pin. Connecting creates the output pin,
    // which takes index 0 and is what this method returns.
    EXPECT_EQ(source_->GetPin(0)->Connect(splitter_->GetPin(0), nullptr), S_OK);
    EXPECT_EQ(splitter_->GetPinCount(), 2);
    return splitter_->GetPin(0);
  }

  std::string file_;
  scoped_refptr<MediaSource> source_;
  scoped_refptr<SuperCDSplitter> splitter_;
};

TEST_F(SuperCDSplitterTest, ReadsWhatItsListenerTakes) {
  auto* pin = Connect(2);
  const struct {
    GUID subtype;
    // In bytes: 546 PCM frames of two floats are 4368, as the first packet lacks 42; a one-bit
    // frame is 2 * 4704.
    int packet_size;
  } cases[] = {{MEDIASUBTYPE_IEEE_FLOAT, (588 - 42) * 8}, {MEDIASUBTYPE_DSD, 9408}};
  for (const auto& c : cases) {
    auto listener = zenmo::Make<Listener>(c.subtype);
    ASSERT_EQ(pin->Connect(listener->GetPin(0), nullptr), S_OK);
    PacketList packets;
    ASSERT_TRUE(splitter_->container()->ReadPacket(packets));
    EXPECT_EQ(packets.front()->data.length(), c.packet_size);
    int32_t bit_rate = 0;
    EXPECT_EQ(zenmo::Query<IGetAudioInfo>(pin)->GetBitRate(&bit_rate), S_OK);
    EXPECT_EQ(bit_rate, 2 * 2822400);
    // Each pin lets go of its own side only, so both are disconnected before the next listener.
    listener->GetPin(0)->Disconnect();
    pin->Disconnect();
  }
  auto info = zenmo::Query<IGetAudioInfo>(pin);
  Disconnect();  // whoever holds the pin may still ask it
  int32_t bit_rate = 0;
  EXPECT_EQ(info->GetBitRate(&bit_rate), E_POINTER);
}

TEST_F(SuperCDSplitterTest, SaysWhereMoreThanTwoChannelsSound) {
  const struct {
    int channels;
    // One bit per speaker: 0x33 is front and back pairs, 0x37 adds the centre, and 0x3F the
    // low-frequency channel too.
    DWORD mask;
  } cases[] = {{2, 0}, {3, 0x7}, {4, 0x33}, {5, 0x37}, {6, 0x3F}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.channels);
    auto* pin = Connect(c.channels);
    const GUID subtypes[] = {MEDIASUBTYPE_DSD, MEDIASUBTYPE_IEEE_FLOAT};
    const int bits[] = {1, 32};
    for (int i = 0; i < 2; ++i) {
      MediaType type;
      ASSERT_EQ(pin->GetMediaType(i, &type), S_OK);
      EXPECT_EQ(type.subtype, subtypes[i]);
      const auto* format = type.Format<WAVEFORMATEXTENSIBLE>();
      // Two channels keep the plain WAVEFORMATEX, which is too short to be read as the extensible
      // one, so null is expected.
      ASSERT_EQ(format != nullptr, c.mask != 0);
      if (!format) continue;
      EXPECT_EQ(format->Format.wFormatTag, WAVE_FORMAT_EXTENSIBLE);
      EXPECT_EQ(format->Format.cbSize, 22);
      EXPECT_EQ(format->wValidBitsPerSample, bits[i]);
      EXPECT_EQ(format->dwChannelMask, c.mask);
      EXPECT_EQ(format->SubFormat, KSDATAFORMAT_SUBTYPE_IEEE_FLOAT);
    }
  }
}

}  // namespace
}  // namespace playcore

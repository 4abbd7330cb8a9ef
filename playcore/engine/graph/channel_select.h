// Plays one channel of stereo sound on both sides. It serves recordings whose
// two channels are two mono tracks, such as the music and the voice of a
// sing-along video.
#pragma once

#include <atomic>

#include "platform/graph/trans_in_place_filter.h"

namespace playcore {

struct IChannelSelect : IUnknown {
  static constexpr IID kIid = GUID::Parse("0A580556-C4C1-49A9-A122-C765B29AB85B");

  virtual HRESULT GetChannelCount(int8_t* out) = 0;  // 2
  // 0 is the left channel, 1 the right one, -1 leaves the sound as it is. E_FAIL
  // for anything else.
  virtual HRESULT SetChannel(int8_t channel) = 0;
  virtual HRESULT GetChannel(int8_t* out) = 0;

 protected:
  ~IChannelSelect() = default;
};

// Takes integer PCM with two channels. Any thread may choose the channel.
class ChannelSelect
    : public zenmo::ImplementsOn<base_classes_port::TransInPlaceFilter, IChannelSelect> {
 public:
  ChannelSelect();

  HRESULT CheckInputType(const MediaType* type) override;
  HRESULT Transform(IMediaSample* sample) override;

  HRESULT GetChannelCount(int8_t* out) override;
  HRESULT SetChannel(int8_t channel) override;
  HRESULT GetChannel(int8_t* out) override;

 private:
  std::atomic<int8_t> channel_{-1};
};

}  // namespace playcore

// A receiver that hands single channels on, each to a receiver of its own.
#pragma once

#include <vector>

#include "common/unknown.h"
#include "playcore/include/audio_information_extracter.h"

namespace playcore {

class AudioChannelSplitter : public zenmo::Implements<IAudioSampleReceiver> {
 public:
  // A channel that the blocks lack is skipped.
  void AddReceiver(int channel, scoped_refptr<IAudioSampleReceiver> receiver) {
    outputs_.push_back({channel, std::move(receiver)});
  }

  // The least common multiple of the receivers' wishes, whatever their signs; -1 for more
  // than an int holds.
  int GetRequiredFrames(int sample_rate) override;
  // The first refusal ends it.
  bool Receive(IAudioSample* block) override;

 private:
  struct Output {
    int channel;
    scoped_refptr<IAudioSampleReceiver> receiver;
  };

  std::vector<Output> outputs_;
};

}  // namespace playcore

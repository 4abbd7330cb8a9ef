#include "playcore/formats/matroska/matroska_track.h"

#include "playcore/formats/h264/h264_video_track.h"
#include "playcore/formats/matroska/matroska_ids.h"
#include "playcore/formats/splitter/audio_track.h"

namespace playcore {
namespace {

using namespace matroska;

int32_t Number(const EbmlElement& element) { return static_cast<int32_t>(element.Unsigned()); }

scoped_refptr<Track> MakeVideoTrack(const EbmlElement& entry) {
  scoped_refptr<H264VideoTrack> track = new H264VideoTrack(Number(entry.Child(kTrackNumber)));
  const EbmlElement video = entry.Child(kVideo);
  auto or_else = [](int32_t value, int32_t other) { return value ? value : other; };
  track->pixel_width = Number(video.Child(kPixelWidth));
  track->pixel_height = Number(video.Child(kPixelHeight));
  track->display_width = or_else(Number(video.Child(kDisplayWidth)), track->pixel_width);
  track->display_height = or_else(Number(video.Child(kDisplayHeight)), track->pixel_height);
  track->frame_rate = static_cast<float>(video.Child(kFrameRate).Float());
  if (entry.Child(kCodecId).Text() == "V_MPEG4/ISO/AVC") {
    track->SetRecord(entry.Child(kCodecPrivate).data);
  }
  return track;
}

scoped_refptr<Track> MakeAudioTrack(const EbmlElement& entry) {
  scoped_refptr<AudioTrack> track = new AudioTrack(Number(entry.Child(kTrackNumber)));
  const EbmlElement audio = entry.Child(kAudio);
  const double rate = audio.Child(kSamplingFrequency).Float();
  track->sample_rate = rate > 0 && rate < INT32_MAX ? static_cast<int32_t>(rate) : 0;
  track->channels = Number(audio.Child(kChannels));
  track->bits_per_sample = Number(audio.Child(kBitDepth));
  track->SetCodecId(entry.Child(kCodecId).Text());
  const Bytes codec_private = entry.Child(kCodecPrivate).data;
  track->SetCodecPrivate(codec_private.data(), static_cast<int32_t>(codec_private.size()));
  return track;
}

}  // namespace

scoped_refptr<Track> MakeMatroskaTrack(const EbmlElement& entry) {
  constexpr int32_t kPictures = 1, kSound = 2;
  const int32_t type = Number(entry.Child(kTrackType));
  if (type != kPictures && type != kSound) return nullptr;
  scoped_refptr<Track> track = type == kPictures ? MakeVideoTrack(entry) : MakeAudioTrack(entry);
  const EbmlElement by_default = entry.Child(kFlagDefault);
  track->enabled = by_default.id == 0 || by_default.Unsigned() != 0;
  track->default_duration = static_cast<int64_t>(entry.Child(kDefaultDuration).Unsigned());
  return track;
}

}  // namespace playcore

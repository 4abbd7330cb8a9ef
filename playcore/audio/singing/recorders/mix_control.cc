/*
 * Mixes voice and music into the encoder on one thread. Both are copied where they come in and
 * posted to "Audio Mixer", which converts them to 44.1 kHz and queues them in two rings. Mix takes
 * equal amounts from both, and Encode fades and writes the result. next_frame_ ties this to the
 * song: it is the place of the oldest queued frame and moves on with what is encoded or dropped,
 * so voice and music are placed by counting from it. Adding music doesn't mix; adding voice and
 * Finish do.
 */
#include "playcore/audio/singing/recorders/mix_control.h"

#include <algorithm>
#include <utility>

#include "platform/graph/media_time.h"
#include "playcore/common/samples/sample_mixers.h"
#include "playcore/common/samples/sample_volume.h"
#include "playcore/include/encoder_wrapper.h"

namespace playcore {
namespace {

constexpr int kBitRate = 96;  // kilobits per second
// Sound is mixed and encoded in pieces of 10 ms, which are the steps of the fade.
constexpr int kPieceSamples = 441 * StereoBlock::kChannels;
constexpr int kPieceBytes = kPieceSamples * sizeof(int16_t);

scoped_refptr<Encoder> OpenEncoder(const base::FilePath& path) {
  // Cleared, so that an older value isn't taken for the reason of a failure here.
  errno = 0;
  return CreateEncoderForFormat(path, kM4aFile, kBitRate);
}

int FramesOf(const zenmo::RingBuffer& ring) { return ring.Used() / StereoBlock::kFrameBytes; }

std::vector<int16_t> Silence(int64_t frames) {
  return std::vector<int16_t>(frames * StereoBlock::kChannels);
}

// When the ring is full, `make_room(bytes)` takes so many of the oldest out.
template <class MakeRoom>
void Append(std::span<const int16_t> samples, zenmo::RingBuffer* ring, MakeRoom make_room) {
  // Small pieces let a run longer than the ring pass through it: of 17 s of voice, the first 2 s
  // leave by make_room as the rest comes in.
  while (!samples.empty()) {
    const auto piece = samples.first(std::min<size_t>(samples.size(), kPieceSamples));
    const int bytes = static_cast<int>(piece.size_bytes());
    if (bytes > ring->Free()) make_room(bytes - ring->Free());
    ring->Write(piece.data(), bytes);
    samples = samples.subspan(piece.size());
  }
}

}  // namespace

std::shared_ptr<MixControl> MixControl::Create(const std::wstring& path, GetSongTime get_song_time,
                                               base::Closure on_failure) {
  const base::FilePath file(path);
  scoped_refptr<Encoder> encoder = OpenEncoder(file);
  if (!encoder) return nullptr;
  encoder->SetTag(L"FROM", L"ZenmoK歌");
  std::shared_ptr<MixControl> mixer(
      new MixControl(file, encoder, std::move(get_song_time), std::move(on_failure)));
  return mixer->thread_.IsOpen() ? mixer : nullptr;
}

MixControl::MixControl(base::FilePath path, scoped_refptr<Encoder> encoder,
                       GetSongTime get_song_time, base::Closure on_failure)
    : IMixControl(std::move(get_song_time), std::move(on_failure)),
      path_(std::move(path)),
      encoder_(std::move(encoder)) {}

int MixControl::RecordData(const void* samples, int frames, int bytes_per_sample, int channels,
                           int sample_rate, int64_t) {
  const auto block = StereoBlock::Copy(samples, frames, bytes_per_sample, channels, sample_rate);
  if (!block || !thread_.IsOpen()) return -1;
  const std::optional<Voice> voice = Accept(block);
  if (!voice) return 0;
  return thread_.Post("MixControl::RecordData", [this, voice] { AddVoice(*voice); }) ? 0 : -1;
}

int MixControl::Receive(const void* pcm, int frames, int bytes_per_sample, int channels,
                        int sample_rate, int64_t offset) {
  const auto block = StereoBlock::Copy(pcm, frames, bytes_per_sample, channels, sample_rate);
  if (block) {
    const std::optional<SongTime> song = song_time();
    // What is heard now plus the lead of this block. It is read here, since the song may have
    // moved on by the time the task runs.
    const int64_t place = song ? song->place + offset : 0;
    thread_.Post("MixControl::Receive",
                 [this, block, place, offset] { AddMusic(*block, place, offset); });
  }
  return frames;
}

void MixControl::Flush() {
  const std::optional<SongTime> song = song_time();
  if (!song) return;
  thread_.Post("MixControl::Flush", [this, place = song->place] { DropMusicBehind(place); });
}

void MixControl::NewStream(int64_t segment_start) {
  thread_.Post("MixControl::NewStream", [this, segment_start] { StartSegment(segment_start); });
}

void MixControl::Stop() {
  thread_.Close("MixControl::Stop", [this] { Finish(); });
}

// ---- On "Audio Mixer"

void MixControl::AddVoice(const Voice& voice) {
  if (voice.song) BringToItsPlace(voice);
  if (voice.block->frames() > 0) AppendVoice(voice_resampler_.Convert(*voice.block));
}

void MixControl::AppendVoice(std::span<const int16_t> samples) {
  // Music may have come since the last voice. Without mixing first, a full voice ring would give
  // up its oldest voice alone although there is music for it.
  Mix();
  Append(samples, &voice_, [this](int bytes) { EncodeVoiceAlone(bytes); });
  Mix();
}

void MixControl::BringToItsPlace(const Voice& voice) {
  const int64_t length = voice.duration();
  if (voice.resumes || !next_frame_) SkipTo(FrameAt(voice.song->place - length));
  const int64_t end = TimeOf(*next_frame_ + FramesOf(voice_)) + length;
  const int64_t missing = placer_.Correct(end, length, *voice.song, voice.resumes);
  if (missing < 0) voice.block->DropFirst(-missing);
  // At most a second of silence at a time: a gap of 2.5 s becomes 44,100, 44,100 and 22,050
  // frames. A negative `missing` gives no round.
  for (int64_t frames = FrameAt(missing); frames > 0; frames -= kSampleRate) {
    AppendVoice(Silence(std::min<int64_t>(frames, kSampleRate)));
  }
}

void MixControl::SkipTo(int64_t frame) {
  if (next_frame_ && frame <= *next_frame_) return;
  EncodeVoiceAlone(voice_.Used());  // it waited for music in vain
  if (next_frame_) {
    // The voice just encoded may have carried next_frame_ past `frame`, hence the lower bound; the
    // upper one is the music that has come.
    const int64_t missed = std::clamp<int64_t>(frame - *next_frame_, 0, FramesOf(music_));
    if (missed <= kMostKept) {
      // Silence stands for the voice, so that the music of the pause is mixed into the file.
      AppendVoice(Silence(missed));
    } else {
      DropMusic(static_cast<int>(missed) * StereoBlock::kFrameBytes);
    }
  }
  next_frame_ = frame;
  if (music_.Used() == 0) awaits_music_ = true;
}

// Reads the oldest music away and moves next_frame_ with it. `bytes` must not be more than the
// ring holds, as the loop counts only what it gets.
void MixControl::DropMusic(int bytes) {
  int16_t dropped[kPieceSamples];
  while (bytes > 0) {
    const int piece = music_.Read(dropped, std::min(bytes, kPieceBytes));
    if (next_frame_) *next_frame_ += piece / StereoBlock::kFrameBytes;
    bytes -= piece;
  }
}

void MixControl::DropMusicBehind(int64_t place) {
  if (!next_frame_) return;
  const int64_t heard = std::clamp<int64_t>(FrameAt(place) - *next_frame_, 0, FramesOf(music_));
  music_.ShortenTo(static_cast<int>(heard) * StereoBlock::kFrameBytes);
  music_resampler_.Reset();
  awaits_music_ = true;
}

void MixControl::AddMusic(const StereoBlock& block, int64_t place, int64_t lead) {
  const auto drop_oldest = [this](int bytes) { DropMusic(bytes); };
  if (std::exchange(awaits_music_, false)) {
    // A block that leads by 1 s when the song is at 100 s has its place at frame 4,454,100.
    // next_frame_ becomes 4,410,000, and the 44,100 frames between are filled with silence.
    if (!next_frame_) next_frame_ = FrameAt(place - lead);
    const int64_t frames = FrameAt(place) - *next_frame_ - FramesOf(music_);
    if (frames > 0 && frames <= kBufferBytes / StereoBlock::kFrameBytes) {
      Append(Silence(frames), &music_, drop_oldest);
    }
  }
  Append(music_resampler_.Convert(block), &music_, drop_oldest);
}

void MixControl::StartSegment(int64_t start) {
  if (error()) return;
  // The segment's music begins at `start` itself, so its first block needs no placing.
  awaits_music_ = false;
  next_frame_ = FrameAt(start);
  voice_.Reset();
  music_.Reset();
  voice_resampler_.Reset();
  music_resampler_.Reset();
  scoped_refptr<Encoder> encoder = OpenEncoder(path_);
  // The old encoder stays in this case, since Finish calls it without looking for null.
  if (!encoder) return Fail();
  encoder_ = std::move(encoder);
}

void MixControl::Finish() {
  Mix();
  // Voice that found no music is still written; music without voice is not.
  EncodeVoiceAlone(voice_.Used());
  // Also after a failure: what has been written may still become a whole file.
  errno = 0;
  if (!encoder_->Finish()) Fail();
  encoder_ = nullptr;
}

void MixControl::Mix() {
  int16_t voice[kPieceSamples], music[kPieceSamples];
  while (const int bytes = std::min({voice_.Used(), music_.Used(), kPieceBytes})) {
    voice_.Read(voice, bytes);
    music_.Read(music, bytes);
    const int count = bytes / sizeof(int16_t);
    ApplyVolumePercent(music, count, music_volume_, StereoBlock::kBits);
    std::transform(voice, voice + count, music, voice, &MixS16Samples);
    Encode(voice, bytes);
  }
}

void MixControl::EncodeVoiceAlone(int bytes) {
  int16_t voice[kPieceSamples];
  for (; bytes > 0; bytes -= kPieceBytes) {
    Encode(voice, voice_.Read(voice, std::min(bytes, kPieceBytes)));
  }
}

void MixControl::Encode(int16_t* samples, int bytes) {
  const int frames = bytes / StereoBlock::kFrameBytes;
  // Counted after a failure, too, because the frames have left the ring either way.
  if (next_frame_) *next_frame_ += frames;
  if (error()) return;
  ApplyVolumePercent(samples, frames * StereoBlock::kChannels,
                     fade_.NextPercent(frames, kSampleRate), StereoBlock::kBits);
  errno = 0;
  const int accepted =
      encoder_->Write(samples, frames, kSampleRate, StereoBlock::kChannels, StereoBlock::kBits);
  if (accepted != frames) Fail();
}

}  // namespace playcore

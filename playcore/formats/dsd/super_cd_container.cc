/*
 * Joins a source stream to the DSD decoder. Open finds the kind and track, wraps the stream as a
 * medium and opens a decoder on it; the other methods hand their work to that decoder, and
 * GetTracks and ReadPacket answer false while there is none.
 */
#include "playcore/formats/dsd/super_cd_container.h"

#include "common/unknown.h"
#include "playcore/formats/dsd/dsd_bytes.h"
#include "playcore/formats/dsd/open_super_cd_media.h"
#include "playcore/formats/dsd/sacd_media_wrapper.h"
#include "playcore/include/super_cd_stream.h"

namespace playcore {

bool SuperCDContainer::Open() {
  if (!stream || FAILED(stream->Seek(0))) return false;
  SuperCDMediaKind kind;
  int track = 0;
  // A stream that knows its kind and track is asked; any other is judged by its first bytes and
  // plays track 0.
  if (auto source = zenmo::Query<ISuperCDStream>(stream)) {
    kind = source->GetMediaKind();
    track = source->GetTrackIndex();
  } else {
    kind = KindOfDsdFile(stream.get());
    if (FAILED(stream->Seek(0))) return false;
  }

  media_ = std::make_unique<SACDMediaWrapper>(stream, kind);
  auto decoder = std::make_unique<SuperCDDecoder>(media_.get());
  if (!decoder->Open(track)) return false;
  duration = DsdTime(decoder->Duration());
  bitRate = decoder->BitRate();
  // Kept only after its Open succeeded, so a decoder that failed is never used.
  decoder_ = std::move(decoder);
  return true;
}

bool SuperCDContainer::GetTracks(std::vector<scoped_refptr<Track>>& tracks) {
  if (!decoder_) return false;
  // One sound offered in two forms under the same stream number, DSD first.
  for (auto describe : {&SuperCDDecoder::DescribeDsd, &SuperCDDecoder::DescribePcm}) {
    auto track = zenmo::Make<AudioTrack>(SuperCDDecoder::kStreamNumber);
    (decoder_.get()->*describe)(track.get());
    track->BuildMediaType();
    tracks.push_back(track);
  }
  return true;
}

bool SuperCDContainer::Seek(int64_t target, int64_t* actual) {
  // Reports the time asked for, not where the decoder lands.
  if (actual) *actual = target;
  if (decoder_) decoder_->Seek(target);
  return true;
}

bool SuperCDContainer::ReadPacket(PacketList& packets) {
  return decoder_ && decoder_->ReadPacket(packets, dsd_output_);
}

}  // namespace playcore

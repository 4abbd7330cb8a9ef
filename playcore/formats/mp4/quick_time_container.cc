/*
 * Finds the boxes of an MP4 file, has libavformat read the sample tables, and hands out the
 * samples as packets in the order of their times. Open has to succeed before GetTracks, as it sets
 * movie_ and demuxer_; GetTracks then fills sources_, which ReadPacket and Seek work on. The
 * samples refer to streams that demuxer_ owns. Everything reads through the one stream, so its
 * position is set anew before each sample.
 */
#include "playcore/formats/mp4/quick_time_container.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <span>

#include "common/unknown.h"
#include "platform/graph/media_time.h"
#include "playcore/formats/h264/h264_video_track.h"
#include "playcore/formats/mp3/mpeg_audio_track.h"
#include "playcore/formats/mp4/mp4_tables.h"
#include "playcore/formats/splitter/audio_track.h"
#include "playcore/formats/splitter/stream_reader.h"

namespace playcore {
namespace {

// Other data would be taken for a box of any size, and a slow stream be searched for
// what follows it.
bool BeginsWithKnownBox(ISourceStream* stream) {
  constexpr std::string_view kTypes[] = {"ftyp", "moov", "mdat", "free",
                                         "skip", "wide", "pnot", "uuid"};
  const std::vector<uint8_t> head = ReadMp4Bytes(stream, 0, 8);
  // The test for an empty head comes first: begin() + 4 would lie outside it.
  return !head.empty() && std::ranges::count(kTypes, std::string(head.begin() + 4, head.end())) > 0;
}

// One more media type for the track, after those that it has.
void OfferAs(uint32_t tag, std::span<const uint8_t> codec_private, AudioTrack* track) {
  // The next offer overwrites both values, so the type has to be built from them before that.
  track->format_tag = static_cast<int32_t>(tag);
  track->SetCodecPrivate(codec_private.data(), static_cast<int32_t>(codec_private.size()));
  track->BuildMediaType();
}

scoped_refptr<Track> MakeVideoTrack(const AVStream& source, int32_t stream_number) {
  const AVCodecParameters& codec = *source.codecpar;
  scoped_refptr<H264VideoTrack> track = new H264VideoTrack(stream_number);
  track->pixel_width = codec.width;
  track->pixel_height = codec.height;
  const AVRational shape = source.sample_aspect_ratio;  // of a pixel
  const bool has_shape = shape.num > 0 && shape.den > 0;
  // The products are made in 64 bits, where they can't overflow, and then reduced: 64x48 with
  // square pixels gives 4:3.
  av_reduce(&track->display_width, &track->display_height,
            int64_t{codec.width} * (has_shape ? shape.num : 1),
            int64_t{codec.height} * (has_shape ? shape.den : 1), INT32_MAX);
  // 25 frames in 12,800 units of 1/12,800 s make 25 a second. Without a duration there is nothing
  // to divide by.
  if (source.duration > 0) {
    const double seconds = source.duration * av_q2d(source.time_base);
    track->frame_rate = static_cast<float>(source.nb_frames / seconds);
  }
  track->SetRecord({codec.extradata, static_cast<size_t>(codec.extradata_size)});
  track->BuildMediaType();
  return track;
}

}  // namespace

bool QuickTimeContainer::Open() {
  if (!BeginsWithKnownBox(stream.get())) return false;
  const Mp4Box file{.type = "", .end = SizeOf(stream.get())};
  const auto movie = FindMp4Box(stream.get(), file, {"moov"});
  const bool has_tables = movie && !FindMp4Box(stream.get(), *movie, {"mvex"});
  // The searches have moved the stream, and libavformat is to read from the beginning.
  if (!has_tables || !FindMp4Box(stream.get(), file, {"ftyp"}) || FAILED(stream->Seek(0))) {
    return false;
  }
  movie_ = *movie;

  ffmpeg::Dictionary options;
  // Mp4Tables reads the edit list itself, for the origin. Applied by libavformat as well, it would
  // shift the times twice.
  options.Set("ignore_editlist", "1");
  options.Set("ignore_chapters", "1");
  io_ = ffmpeg::ReadFrom(stream.get());
  const bool is_arriving = zenmo::Query<ISourceStreamBuffering>(stream) != nullptr;
  if (io_) demuxer_ = ffmpeg::OpenDemuxer(io_.get(), "mov", &options, is_arriving);
  if (!demuxer_) return false;
  // Microseconds become milliseconds and then units of 100 ns: 3,000,000, 3000, 30,000,000.
  // libavformat's mark for no duration is negative and so ends up as unknown.
  const int64_t milliseconds = demuxer_->duration / (AV_TIME_BASE / 1000);
  duration = milliseconds > 0 ? Scale(milliseconds, 10'000, 1) : kUnknownDuration;
  return true;
}

bool QuickTimeContainer::GetTracks(std::vector<scoped_refptr<Track>>& tracks) {
  sources_.clear();
  // Found in one pass ahead of the loop, so that the movie isn't searched again for each stream.
  const std::map<uint32_t, Mp4Box> boxes = FindMp4Tracks(stream.get(), movie_);
  int64_t bytes_per_second = 0;
  for (AVStream* source : std::span(demuxer_->streams, demuxer_->nb_streams)) {
    const uint32_t tag = source->codecpar->codec_tag;
    const bool is_video = tag == MKTAG('a', 'v', 'c', '1') || tag == MKTAG('a', 'v', 'c', '3');
    const bool is_audio = source->codecpar->codec_type == AVMEDIA_TYPE_AUDIO;
    const int sample_count = avformat_index_get_entries_count(source);
    const auto box = boxes.find(source->id);
    // Mp4Samples needs at least one sample, and without a box of the same id there are no tables
    // to read.
    if ((!is_video && !is_audio) || sample_count == 0 || box == boxes.end()) continue;
    const auto tables = Mp4Tables::Read(stream.get(), movie_, box->second, sample_count);
    if (!tables) continue;

    // Numbers run from 1 without gaps, since a source is only added once its track is described: a
    // picture track without media types leaves its number to the next one.
    const int32_t stream_number = static_cast<int32_t>(sources_.size()) + 1;
    const Mp4Samples samples(source, *tables);
    if (is_video) {
      scoped_refptr<Track> track = MakeVideoTrack(*source, stream_number);
      if (track->media_types.empty()) continue;
      tracks.push_back(std::move(track));
    } else {
      scoped_refptr<AudioTrack> track = new AudioTrack(stream_number);
      if (!DescribeSound(*source->codecpar, samples, tables->sample_entry, track.get())) {
        return false;
      }
      bytes_per_second += track->average_bytes_per_second;
      tracks.push_back(std::move(track));
    }
    sources_.push_back({stream_number, is_video, samples});
  }
  bitRate = static_cast<int32_t>(std::min<int64_t>(bytes_per_second * 8, INT32_MAX));
  return !sources_.empty();
}

bool QuickTimeContainer::DescribeSound(const AVCodecParameters& codec, const Mp4Samples& samples,
                                       std::span<const uint8_t> sample_entry, AudioTrack* track) {
  track->sample_rate = codec.sample_rate;
  track->channels = codec.ch_layout.nb_channels;
  track->bits_per_sample = codec.bits_per_coded_sample;
  track->block_align = static_cast<int32_t>(int64_t{track->bits_per_sample} * track->channels / 8);
  // Without a bit rate, the size of the file over its duration has to do: 48,000 bytes in
  // 30,000,000 units give 16,000 a second.
  const int64_t bytes_per_second = codec.bit_rate > 0
                                       ? codec.bit_rate / 8
                                       : Scale(SizeOf(stream.get()), kUnitsPerSecond, duration);
  track->average_bytes_per_second =
      static_cast<int32_t>(std::min<int64_t>(bytes_per_second, INT32_MAX));

  const std::span<const uint8_t> extra(codec.extradata, codec.extradata_size);
  uint32_t entry_type;
  // Bytes 4 to 7 hold the type, after the size. Copied in the file's order, they become the tag as
  // they stand.
  std::memcpy(&entry_type, &sample_entry[4], sizeof(entry_type));
  switch (codec.codec_id) {
    case AV_CODEC_ID_AAC:
      format_name_ = "AAC";
      OfferAs(0xFF, extra, track);
      OfferAs(entry_type, sample_entry, track);
      return true;
    case AV_CODEC_ID_MP3:  // any layer
      if (!DescribeMpegSound(samples, track)) return false;
      OfferAs(entry_type, sample_entry, track);
      return true;
    case AV_CODEC_ID_AC3:
      format_name_ = "AC3";
      OfferAs(0x2000, sample_entry, track);
      return true;
    case AV_CODEC_ID_ALAC:
      if (extra.size() != 36) return false;
      format_name_ = "ALAC";
      OfferAs(0x6163, extra.last(24), track);
      return true;
    default: return false;
  }
}

bool QuickTimeContainer::DescribeMpegSound(const Mp4Samples& samples, AudioTrack* track) {
  const std::vector<uint8_t> sample =
      ReadMp4Bytes(stream.get(), samples.position(), samples.position() + samples.size());
  // Other bytes may stand before the header, so each place with four bytes left is tried.
  for (size_t at = 0; at + 4 <= sample.size(); ++at) {
    if (!MpegAudioHeader::IsValid(&sample[at])) continue;
    MpegAudioHeader header;
    std::copy_n(&sample[at], sizeof(header.raw), header.raw);
    DescribeMpegAudio(header, track);
    track->BuildMediaType();
    format_name_ = header.layer() == 3 ? "MP3" : "MPEG";
    return true;
  }
  return false;
}

bool QuickTimeContainer::ReadPacket(PacketList& packets) {
  auto time_of_next = [](const Source& source) {
    return source.samples.at_end() ? INT64_MAX : source.samples.start();
  };
  while (packets.empty()) {
    // Of equal times the first track's wins. An ended source counts as INT64_MAX, so finding one
    // here means that all have ended; the list then stays empty while the result is still true.
    const auto source = std::ranges::min_element(sources_, {}, time_of_next);
    if (source == sources_.end() || source->samples.at_end()) break;
    if (scoped_refptr<MediaPacket> packet = ReadSample(*source)) {
      packets.push_back(std::move(packet));
      source->samples.Next();
    } else {
      // Each failure ends one source, so the loop can't go on for ever.
      source->samples.GoToEnd();
    }
  }
  return true;
}

scoped_refptr<MediaPacket> QuickTimeContainer::ReadSample(const Source& source) {
  const Mp4Samples& samples = source.samples;
  const int32_t size = samples.size();
  // Checked before a buffer of that size is made. Subtracting avoids a sum that might overflow: of
  // 1000 bytes, 200 from place 900 are refused, as 800 is less than 900.
  const bool is_there = size >= 0 && SizeOf(stream.get()) - size >= samples.position();
  if (!is_there || FAILED(stream->Seek(samples.position()))) return nullptr;
  const bool is_key = samples.is_key();
  scoped_refptr<MediaPacket> packet = new MediaPacket(
      source.stream_number, nullptr, size, samples.start(), samples.stop(), is_key, is_key, is_key);
  packet->is_last = source.is_video && samples.is_last();
  const bool complete = size == 0 || ReadExact(stream.get(), packet->data.TakeWritable(), size) ==
                                         ReadResult::kComplete;
  return complete ? packet : nullptr;
}

bool QuickTimeContainer::Seek(int64_t target, int64_t* actual) {
  if (target >= duration) return false;
  for (Source& source : sources_) {
    source.is_video ? source.samples.SeekPicture(target) : source.samples.SeekSound(target);
  }
  // The target itself is reported, though the pictures may start earlier, at their key picture.
  if (actual) *actual = target;
  return true;
}

}  // namespace playcore

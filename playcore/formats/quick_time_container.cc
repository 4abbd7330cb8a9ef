/*
 * Turns the sample tables of an MP4 file into tracks and packets. Open checks the boxes, keeps the
 * movie's box in movie_ and starts libavformat; GetTracks needs both and pairs each stream with
 * the tables of the same track id. ReadPacket picks the source whose next sample starts first.
 * Seek puts one leading track in place and brings the others to its time. The samples are made
 * from streams that demuxer_ owns, so a new demuxer needs new sources too.
 */
#include "playcore/formats/quick_time_container.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <numeric>
#include <span>

#include "playcore/formats/h264_video_track.h"
#include "playcore/formats/mpeg_audio_track.h"
#include "playcore/formats/stream_reader.h"

namespace playcore {
namespace {

// The greatest number serves twice: an ended source doesn't come before one that goes on, and no
// target below it lies behind an unknown duration.
constexpr int64_t kUnknown = std::numeric_limits<int64_t>::max();

using Bytes = std::span<const uint8_t>;

// One more media type for the track, after those that it has.
void OfferAs(uint32_t tag, Bytes codec_private, AudioTrack* track) {
  // Each call overwrites these values, so the type has to be built before the next offer.
  track->format_tag = static_cast<int32_t>(tag);
  track->SetCodecPrivate(codec_private.data(), static_cast<int32_t>(codec_private.size()));
  track->BuildMediaType();
}

scoped_refptr<Track> MakeVideoTrack(const AVStream& stream, int32_t stream_number, int pictures) {
  const AVCodecParameters& codec = *stream.codecpar;
  auto* track = new H264VideoTrack(stream_number);
  scoped_refptr<Track> made = track;
  const AVRational shape = stream.sample_aspect_ratio;
  const bool has_shape = shape.num > 0 && shape.den > 0;
  const int64_t width = int64_t{codec.width} * (has_shape ? shape.num : 1);
  const int64_t height = int64_t{codec.height} * (has_shape ? shape.den : 1);
  // 1440x1080 with pixels of 4:3 gives 5760 and 3240, whose divisor 360 leaves 16:9. Two zeros
  // have the divisor 0, hence at least 1.
  const int64_t divisor = std::max<int64_t>(std::gcd(width, height), 1);
  track->pixel_width = codec.width;
  track->pixel_height = codec.height;
  track->display_width = static_cast<int32_t>(width / divisor);
  track->display_height = static_cast<int32_t>(height / divisor);
  // 50 pictures in 25,600 units of 1/12,800 s, which are 2 s, make 25 a second. Without a duration
  // there is nothing to divide by.
  if (stream.duration > 0) {
    track->frame_rate = static_cast<float>(pictures / (stream.duration * av_q2d(stream.time_base)));
  }
  track->SetRecord({codec.extradata, static_cast<size_t>(codec.extradata_size)});
  track->BuildMediaType();
  return made;
}

}  // namespace

bool QuickTimeContainer::Open() {
  const Mp4Box file{.type = "", .end = SizeOf(stream.get())};
  const auto movie = FindMp4Box(stream.get(), file, {"moov"});
  // The movie has to be found before it can be searched for mvex, which announces fragments. The
  // Seek comes last, as the searches move the stream.
  if (!movie || !FindMp4Box(stream.get(), file, {"ftyp"}) ||
      FindMp4Box(stream.get(), *movie, {"mvex"}) || FAILED(stream->Seek(0))) {
    return false;
  }
  movie_ = *movie;

  ffmpeg::Dictionary options;
  options.Set("ignore_editlist", "1");
  options.Set("ignore_chapters", "1");
  io_ = ffmpeg::ReadFrom(stream.get());
  if (io_) demuxer_ = ffmpeg::OpenDemuxer(io_.get(), "mov", &options);
  if (!demuxer_) return false;
  // Microseconds are cut to milliseconds before they become units of 100 ns: 3,000,000 gives
  // 30,000,000.
  const int64_t milliseconds = demuxer_->duration / (AV_TIME_BASE / 1000);
  duration = milliseconds > 0 ? milliseconds * 10'000 : kUnknown;
  return true;
}

bool QuickTimeContainer::GetTracks(std::vector<scoped_refptr<Track>>& tracks) {
  sources_.clear();
  int64_t bytes_per_second = 0;
  // In this loop stream is the AVStream and hides the member of that name, from which the file is
  // read.
  for (AVStream* stream : std::span(demuxer_->streams, demuxer_->nb_streams)) {
    const AVCodecParameters& codec = *stream->codecpar;
    const int count = avformat_index_get_entries_count(stream);
    const auto tables = FindTables(stream->id);
    if (count == 0 || !tables) continue;
    const bool is_video = codec.codec_tag == MKTAG('a', 'v', 'c', '1');
    if (!is_video && codec.codec_type != AVMEDIA_TYPE_AUDIO) continue;

    const int32_t stream_number = static_cast<int32_t>(sources_.size()) + 1;
    // Added before the sound is described, because MakeSoundTrack takes the number and the samples
    // from it. A null track then gives up the whole file, not just this stream.
    sources_.push_back(
        {stream_number, is_video, Mp4Samples(stream, ReadDelays(*tables, count))});
    if (is_video) {
      tracks.push_back(MakeVideoTrack(*stream, stream_number, count));
      continue;
    }
    scoped_refptr<AudioTrack> track = MakeSoundTrack(codec, sources_.back(), *tables);
    if (!track) return false;
    bytes_per_second += track->average_bytes_per_second;
    tracks.push_back(std::move(track));
  }
  bitRate = static_cast<int32_t>(std::min<int64_t>(bytes_per_second * 8, INT32_MAX));
  return !sources_.empty();
}

std::optional<Mp4Box> QuickTimeContainer::FindTables(int track_id) {
  auto box = ReadMp4Box(stream.get(), movie_, movie_.data);
  for (; box; box = ReadMp4Box(stream.get(), movie_, box->end)) {
    if (box->type != "trak") continue;
    const auto head = FindMp4Box(stream.get(), *box, {"tkhd"});
    if (!head) continue;
    const std::vector<uint8_t> data = ReadMp4Bytes(stream.get(), head->data, head->end);
    // Two times of four or, in version 1, of eight bytes stand before the id.
    const size_t place = !data.empty() && data[0] == 1 ? 20 : 12;
    // The id stands at 4 + 2 * 4 = 12, or in version 1 at 4 + 2 * 8 = 20. A head too short to hold
    // it is passed over like one with another id.
    if (data.size() < place + 4 || BigEndian32(&data[place]) != static_cast<uint32_t>(track_id)) {
      continue;
    }
    // The first track of that id decides, even if it turns out to have no tables.
    return FindMp4Box(stream.get(), *box, {"mdia", "minf", "stbl"});
  }
  return std::nullopt;
}

std::vector<int32_t> QuickTimeContainer::ReadDelays(const Mp4Box& tables, size_t samples) {
  std::vector<int32_t> delays;
  const auto box = FindMp4Box(stream.get(), tables, {"ctts"});
  if (!box) return delays;
  const std::vector<uint8_t> data = ReadMp4Bytes(stream.get(), box->data, box->end);
  // Pairs of a count and the delay of so many samples.
  for (size_t at = 8; at + 8 <= data.size() && delays.size() < samples; at += 8) {
    // No more is added than is still missing, however large the count: for 5 samples, (2, 1024)
    // and (9, 512) give 1024 twice and 512 three times. When the pairs run out early, the list
    // stays shorter than samples.
    const size_t count = std::min<size_t>(BigEndian32(&data[at]), samples - delays.size());
    delays.insert(delays.end(), count, static_cast<int32_t>(BigEndian32(&data[at + 4])));
  }
  return delays;
}

std::vector<uint8_t> QuickTimeContainer::ReadSampleEntry(const Mp4Box& tables) {
  const auto box = FindMp4Box(stream.get(), tables, {"stsd"});
  // Eight bytes of version, flags and count stand before the first entry. It is read from its
  // start, so that its size and type are included.
  const auto entry = box ? ReadMp4Box(stream.get(), *box, box->data + 8) : std::nullopt;
  return entry ? ReadMp4Bytes(stream.get(), entry->start, entry->end) : std::vector<uint8_t>();
}

scoped_refptr<AudioTrack> QuickTimeContainer::MakeSoundTrack(const AVCodecParameters& codec,
                                                             const Source& source,
                                                             const Mp4Box& tables) {
  scoped_refptr<AudioTrack> track = new AudioTrack(source.stream_number);
  track->sample_rate = codec.sample_rate;
  track->channels = codec.ch_layout.nb_channels;
  track->bits_per_sample = codec.bits_per_coded_sample;
  track->block_align = track->bits_per_sample * track->channels / 8;
  // 80'000'000 is 8 bits times the 10,000,000 units of a second: 48,000 bytes over 30,000,000
  // units make 128,000 bits, or 16,000 bytes, a second.
  const int64_t bits_per_second =
      codec.bit_rate > 0 ? codec.bit_rate : Scale(SizeOf(stream.get()), 80'000'000, duration);
  track->average_bytes_per_second =
      static_cast<int32_t>(std::min<int64_t>(bits_per_second, INT32_MAX) / 8);

  const Bytes extra(codec.extradata, codec.extradata_size);
  const std::vector<uint8_t> entry = ReadSampleEntry(tables);
  // The type takes bytes 4 to 7, so a shorter entry can't be copied from. A missing one arrives
  // here empty and is refused as well.
  if (entry.size() < 8) return nullptr;
  uint32_t entry_type;
  std::memcpy(&entry_type, &entry[4], sizeof(entry_type));
  switch (codec.codec_id) {
    case AV_CODEC_ID_AAC:
      format_name_ = "AAC";
      OfferAs(0xFF, extra, track.get());
      OfferAs(entry_type, entry, track.get());
      return track;
    case AV_CODEC_ID_MP3:  // any layer
      // This adds a type of its own, made from a frame's header; the one with the whole entry
      // follows it.
      if (!DescribeMpegSound(source.samples, track.get())) return nullptr;
      OfferAs(entry_type, entry, track.get());
      return track;
    case AV_CODEC_ID_AC3:
      format_name_ = "AC3";
      OfferAs(0x2000, entry, track.get());
      return track;
    case AV_CODEC_ID_ALAC:
      if (extra.size() != 36) return nullptr;
      format_name_ = "ALAC";
      OfferAs(0x6163, extra.last(24), track.get());
      return track;
    default:
      return nullptr;
  }
}

bool QuickTimeContainer::DescribeMpegSound(const Mp4Samples& samples, AudioTrack* track) {
  const std::vector<uint8_t> sample =
      ReadMp4Bytes(stream.get(), samples.position(), samples.position() + samples.size());
  // Tries each place that has four bytes left, as the header needn't stand at the very beginning.
  // The first valid one describes the track.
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
    return source.samples.at_end() ? kUnknown : source.samples.start();
  };
  while (packets.empty()) {
    // Of equal times the first source wins. If even the earliest has ended, all have, and the
    // empty list with a true result tells the end.
    const auto source = std::ranges::min_element(sources_, {}, time_of_next);
    if (source == sources_.end() || source->samples.at_end()) break;
    if (scoped_refptr<MediaPacket> packet = ReadSample(*source)) {
      packets.push_back(std::move(packet));
      source->samples.Next();
    } else {
      // A sample that can't be read ends its track. The loop then turns to the others, and it
      // stops at the latest when none is left.
      source->samples.GoToEnd();
    }
  }
  return true;
}

scoped_refptr<MediaPacket> QuickTimeContainer::ReadSample(const Source& source) {
  const Mp4Samples& samples = source.samples;
  const int32_t size = samples.size();
  // Comes before the packet is made, so that no buffer is asked for that the file couldn't fill.
  // The size is subtracted because position and size might overflow when added.
  const bool is_there = size >= 0 && SizeOf(stream.get()) - size >= samples.position();
  if (!is_there || FAILED(stream->Seek(samples.position()))) return nullptr;
  const bool is_key = samples.is_key();
  scoped_refptr<MediaPacket> packet =
      new MediaPacket(source.stream_number, nullptr, size, samples.start(), samples.stop(), is_key,
                      is_key, is_key);
  const bool complete = size == 0 || ReadExact(stream.get(), packet->data.TakeWritable(), size) ==
                                         ReadResult::kComplete;
  return complete ? packet : nullptr;
}

bool QuickTimeContainer::Seek(int64_t target, int64_t* actual) {
  if (target >= duration) return false;
  // The first track that goes on leads, pictures before sound.
  Source* leader = nullptr;
  for (Source& source : sources_) {
    // All go to the target first, since only then is it known which tracks have ended there and
    // can't lead.
    source.samples.Seek(target, true);
    // A picture track takes over from sound, but not from an earlier picture track.
    const bool is_better = !leader || (source.is_video && !leader->is_video);
    if (is_better && !source.samples.at_end()) leader = &source;
  }
  // With a target of 0.7 s and a leader whose next sample starts at 0.4, the others are sent to
  // 0.4 too, and that is the time reported. Without a leader the target stands.
  const int64_t time = leader ? std::min(target, leader->samples.start()) : target;
  for (Source& source : sources_) {
    if (&source != leader) source.samples.Seek(time, false);
  }
  if (actual) *actual = time;
  return true;
}

}  // namespace playcore

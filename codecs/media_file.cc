#include "codecs/media_file.h"

#include <algorithm>
#include <span>
#include <string_view>
#include <utility>

#include "codecs/track_type.h"
#include "platform/graph/media_time.h"

namespace codecs {
namespace {

// What the player core's own splitters know better is left to them: MP3, and DSD
// in its two formats. Playlists aren't here either.
constexpr char kFormats[] =
    "aac,ac3,aiff,amr,ape,asf,au,avi,caf,dts,dtshd,eac3,flac,flv,loas,matroska,mlp,mov,mpc,mpc8,"
    "mpeg,mpegts,ogg,oma,rm,shn,tak,truehd,tta,voc,vqf,w64,wav,wv,xwma";

constexpr AVRational kUnits = {1, kUnitsPerSecond};

// Damaged files have times of any size: held here, they can be added up.
int64_t ToUnits(int64_t time, AVRational base) {
  return std::clamp(av_rescale_q(time, base, kUnits), -kLargestTime, kLargestTime);
}

// Takes some tenths of a second at most.
constexpr int64_t kQuicklyRead = 64 << 20;

// How far before its target a seek begins. A lossy decoder needs some packets until it
// sounds as it should, and after a seek Ogg's times are right from the second page on.
constexpr int64_t kPreroll = 1'000'000;
constexpr int64_t kOggPreroll = 10'000'000;
constexpr int64_t kLargestOggPage = 65'307;
constexpr int64_t kLongestFlacPage = 50'000'000;  // at 100 kb/s

// In a row, before a file counts as unreadable.
constexpr int kMostDamagedPackets = 20;

std::span<AVStream*> StreamsOf(AVFormatContext* demuxer) {
  return {demuxer->streams, demuxer->nb_streams};
}

// Else the search for the streams' properties decodes them: a large cover takes
// longer than all the rest.
void ForgetPictures(AVFormatContext* demuxer) {
  for (AVStream* stream : StreamsOf(demuxer)) {
    if (stream->codecpar->codec_type != AVMEDIA_TYPE_VIDEO) continue;
    stream->codecpar->codec_type = AVMEDIA_TYPE_DATA;
    stream->codecpar->codec_id = AV_CODEC_ID_NONE;
    stream->discard = AVDISCARD_ALL;
  }
}

// Whether one decoder serves both.
bool IsSameFormat(const AVCodecParameters& a, const AVCodecParameters& b) {
  return a.codec_id == b.codec_id && a.sample_rate == b.sample_rate &&
         a.ch_layout.nb_channels == b.ch_layout.nb_channels && a.bit_rate == b.bit_rate &&
         a.block_align == b.block_align &&
         std::ranges::equal(std::span(a.extradata, a.extradata_size),
                            std::span(b.extradata, b.extradata_size));
}

}  // namespace

std::unique_ptr<MediaFile> MediaFile::Open(scoped_refptr<ISourceStream> stream, Pictures pictures) {
  if (!stream) return nullptr;
  auto arriving = ArrivingInput::For(stream);
  std::unique_ptr<MediaFile> file(new MediaFile(std::move(stream), std::move(arriving), pictures));
  if (!file->Load()) return nullptr;
  file->duration_ = file->FindDuration();
  return file->tracks_.empty() ? nullptr : std::move(file);
}

ffmpeg::IoContext MediaFile::OpenInput() {
  asf_ = AsfInput::At(entries_[entry_].offset, stream_.get(), arriving_.get());
  if (asf_) return ffmpeg::ReadFrom(asf_.get());
  if (entry_ > 0 || FAILED(arriving_ ? arriving_->Seek(0) : stream_->Seek(0))) return nullptr;
  return arriving_ ? ffmpeg::ReadFrom(arriving_.get()) : ffmpeg::ReadFrom(stream_.get());
}

bool MediaFile::OpenDemuxer() {
  const bool is_arriving = arriving_ && !arriving_->HasAllArrived();
  // Where it may not seek, libavformat doesn't look for tags and lengths at the end.
  for (const bool may_seek : {!is_arriving, true}) {
    demuxer_ = nullptr;
    io_ = OpenInput();
    if (!io_) return false;
    if (!may_seek) io_->seekable = 0;
    // Else it moves pictures to where an MP4's edit begins, and adds all samples for each edit.
    ffmpeg::Dictionary options;
    options.Set("advanced_editlist", "0");
    demuxer_ = ffmpeg::OpenDemuxer(io_.get(), kFormats, &options, is_arriving);
    if (demuxer_ || may_seek) break;
  }
  return demuxer_ != nullptr;
}

bool MediaFile::Load(size_t entry) {
  entry_ = entry;
  tracks_.clear();
  skip_to_.reset();
  sought_ = 0;
  if (!OpenDemuxer()) return false;
  AVFormatContext* demuxer = demuxer_.get();
  seek_stream_ = av_find_default_stream_index(demuxer);
  cover_bytes_ = demuxer->skip_initial_bytes;
  for (const AVStream* stream : StreamsOf(demuxer)) cover_bytes_ += stream->attached_pic.size;
  const std::optional<Track> video = FindVideoTrack();
  ForgetPictures(demuxer);
  if (video) video->stream->discard = AVDISCARD_DEFAULT;
  {
    const ffmpeg::TagLimit limit(demuxer);  // some tags stand among the packets
    if (avformat_find_stream_info(demuxer, nullptr) < 0) return false;
  }
  io_->seekable = AVIO_SEEKABLE_NORMAL;

  for (AVStream* stream : StreamsOf(demuxer)) {
    const AVCodecParameters& codec = *stream->codecpar;
    if (codec.codec_type == AVMEDIA_TYPE_AUDIO && avcodec_find_decoder(codec.codec_id) &&
        codec.sample_rate > 0 && codec.ch_layout.nb_channels > 0) {
      tracks_.push_back({stream, entries_[entry].start});
    } else if (!video || stream != video->stream) {
      stream->discard = AVDISCARD_ALL;
    }
  }
  origin_ = 0;
  if (demuxer->start_time != AV_NOPTS_VALUE) {
    origin_ = ToUnits(std::max<int64_t>(demuxer->start_time, 0), AV_TIME_BASE_Q);
  }
  if (video) {
    tracks_.push_back(*video);
    seek_stream_ = video->stream->index;
    // The pictures may begin long before the sound.
    if (const int64_t start = video->stream->start_time; start != AV_NOPTS_VALUE) {
      origin_ = std::min(origin_, ToUnits(std::max<int64_t>(start, 0), video->stream->time_base));
    }
  }
  origin_ -= entries_[entry].start;
  if (drops_pictures_) DropPictures();  // the song still begins with them
  return !tracks_.empty();
}

std::optional<MediaFile::Track> MediaFile::FindVideoTrack() const {
  if (pictures_ == Pictures::kWithout) return std::nullopt;
  for (AVStream* stream : StreamsOf(demuxer_.get())) {
    if (stream->disposition & AV_DISPOSITION_ATTACHED_PIC) continue;
    if (auto type = TypeOfVideo(*stream)) return Track{stream, 0, std::move(type)};
  }
  return std::nullopt;
}

void MediaFile::DropPictures() {
  drops_pictures_ = true;
  if (tracks_.empty() || !tracks_.back().video_type) return;
  tracks_.back().stream->discard = AVDISCARD_ALL;
  tracks_.pop_back();
}

// Some formats tell none, and libavformat then guesses from the bit rate of the first
// seconds. A quiet beginning makes that many times too long: better look at all packets.
int64_t MediaFile::FindDuration() {
  int64_t size = 0;
  const bool is_guess = demuxer_->duration_estimation_method == AVFMT_DURATION_FROM_BITRATE;
  const bool is_known = demuxer_->duration > 0 && !is_guess;
  is_to_be_measured_ = arriving_ && !is_known;
  const bool is_at_hand = SUCCEEDED(stream_->GetSize(&size)) && size <= kQuicklyRead && !arriving_;
  if (is_known || !is_at_hand) {
    return demuxer_->duration > 0 ? ToUnits(demuxer_->duration, AV_TIME_BASE_Q) : kUnknownDuration;
  }
  int64_t end = 0;
  while (const auto packet = Read()) end = std::max(end, tracks_[packet->track].end);
  if (is_guess && end > 0) measured_bit_rate_ = av_rescale(size, 8 * kUnits.den, end);
  at_beginning_ = Load();
  return end;
}

std::optional<int64_t> MediaFile::MeasureArrivedSong() {
  if (!is_to_be_measured_ || !arriving_->HasAllArrived()) return std::nullopt;
  std::optional<int64_t> duration;
  arriving_->SearchArrivedPart([&] {
    MediaFile whole(stream_, nullptr, Pictures::kWithout);
    if (whole.Load()) duration = whole.FindDuration();
    times_stand_still_ |= whole.times_stand_still_;
  });
  is_to_be_measured_ = !duration;  // a seek may have cut it short
  return duration;
}

int MediaFile::BitRate(int track) const {
  const int64_t told = this->track(track).bit_rate;
  // The file's own rate counts all its bytes.
  int64_t of_file = measured_bit_rate_ > 0 ? measured_bit_rate_ : demuxer_->bit_rate;
  if (duration_ > 0) of_file -= av_rescale(cover_bytes_, 8 * kUnits.den, duration_);
  const int64_t rate = measured_bit_rate_ == 0 && told > 0 ? told : of_file;
  return static_cast<int>(std::clamp<int64_t>(rate, 0, INT32_MAX));
}

bool MediaFile::LoadNextEntry() {
  const std::optional<int64_t> offset = asf_ ? asf_->FindNextEntry() : std::nullopt;
  if (!offset) return false;
  std::vector<ffmpeg::Parameters> formats;
  for (const Track& track : tracks_) {
    AVCodecParameters* copy = formats.emplace_back(avcodec_parameters_alloc()).get();
    if (!copy || avcodec_parameters_copy(copy, track.stream->codecpar) < 0) return false;
  }
  if (entry_ + 1 == entries_.size()) {
    const int64_t end = std::ranges::max_element(tracks_, {}, &Track::end)->end;
    entries_.push_back({*offset, std::max(end, entries_.back().start + 1)});
  }
  const std::optional<int64_t> skip_to = skip_to_;
  const auto goes_on = [](const ffmpeg::Parameters& before, const Track& track) {
    return IsSameFormat(*before, *track.stream->codecpar);
  };
  if (Load(entry_ + 1) && std::ranges::equal(formats, tracks_, goes_on)) {
    skip_to_ = skip_to;
    return true;
  }
  entries_.resize(entry_--);
  tracks_.clear();  // the song is over, until a seek loads it again
  return false;
}

bool MediaFile::ReadFrame(AVPacket* data) {
  int result, damaged = 0;
  do {
    result = av_read_frame(demuxer_.get(), data);
  } while ((result == AVERROR_INVALIDDATA && ++damaged < kMostDamagedPackets) ||
           (result == AVERROR_EOF && LoadNextEntry()));
  return result >= 0;
}

bool MediaFile::IsJump(const Track& track, int64_t told) const {
  if (!arriving_ || !IsOgg() || !track.told) return false;
  // Behind a seek the first pages may tell wrong times.
  if (told < track.end - kUnitsPerSecond) return *track.told >= sought_;
  // Behind the first page a gap is a hole in the data, and the times are right.
  const bool is_first_page = sought_ == 0 && track.end < kLongestFlacPage &&
                             track.stream->codecpar->codec_id == AV_CODEC_ID_FLAC;
  return is_first_page && told > track.end + kUnitsPerSecond;
}

std::optional<MediaFile::Packet> MediaFile::Read() {
  if (tracks_.empty()) return std::nullopt;
  if (held_back_) return std::exchange(held_back_, std::nullopt);
  at_beginning_ = false;
  Packet packet{0, 0, 0, ffmpeg::Packet(av_packet_alloc())};
  AVPacket* data = packet.data.get();
  while (data && ReadFrame(data)) {
    auto track = std::ranges::find(tracks_, data->stream_index,
                                   [](const Track& track) { return track.stream->index; });
    if (track == tracks_.end()) {
      av_packet_unref(data);
      continue;
    }
    const AVRational base = track->stream->time_base;
    const int64_t time = data->pts != AV_NOPTS_VALUE ? data->pts : data->dts;
    packet.track = static_cast<int>(track - tracks_.begin());
    int64_t told = time == AV_NOPTS_VALUE ? track->end : ToUnits(time, base) - origin_;
    if (IsJump(*track, told)) {
      origin_ += told - track->end;
      told = track->end;
      times_jump_ = true;
    }
    // Some files of sound have one time in all their packets.
    const bool goes_on = track->video_type || told != std::exchange(track->told, told);
    packet.start = goes_on ? told : track->end;
    if (packet.start - told > kUnitsPerSecond) times_stand_still_ = true;
    track->end = packet.end = std::min(packet.start + ToUnits(data->duration, base), kLargestTime);
    if (skip_to_ && packet.end < *skip_to_ && data->duration > 0) {
      av_packet_unref(data);
      continue;
    }
    skip_to_.reset();
    return packet;
  }
  return std::nullopt;
}

int64_t MediaFile::OggPreroll() const {
  // Only FLAC's frames tell no duration: those of the first page have no times at all.
  if (tracks_.empty() || track(0).codec_id != AV_CODEC_ID_FLAC) return kOggPreroll;
  const int64_t page = av_rescale(kLargestOggPage * 8, kUnits.den, std::max(BitRate(0), 64'000));
  return kOggPreroll + 2 * page;
}

void MediaFile::Seek(int64_t position) {
  held_back_.reset();
  // Reads that a seek has aborted are no fault of the file.
  if (io_) io_->error = io_->eof_reached = 0;
  if (times_jump_ && !tracks_.empty() && !HasBeginning()) return GoOnAt(position);
  const bool is_ogg = IsOgg();
  const int64_t early =
      std::clamp<int64_t>(position - (is_ogg ? OggPreroll() : kPreroll), 0, kLargestTime);
  const auto later = std::ranges::upper_bound(entries_, early, {}, &Entry::start);
  const size_t entry = later - entries_.begin() - 1;
  // Only a fresh demuxer tells again what isn't to be heard of the first packets. And
  // a load that was aborted has left none.
  if (tracks_.empty() || entry != entry_ || (early == 0 && !at_beginning_)) {
    at_beginning_ = Load(entry);
  }
  if (tracks_.empty() || early == 0) return;
  at_beginning_ = false;
  sought_ = position;
  for (Track& track : tracks_) {
    track.end = early;
    track.told.reset();
  }
  const unsigned streams = demuxer_->nb_streams;
  bool found = false;
  if (arriving_) {
    arriving_->SearchArrivedPart([&] { found = Search(early); });
    // It may not have arrived yet. Pictures need all packets from their key frame on.
    if (!tracks_.back().video_type) skip_to_ = early;
  } else {
    found = Search(early);
  }
  // In an Ogg file one song can follow another. A search that has met the next one takes
  // it for a track of its own, and it would never be heard.
  if (!found || (is_ogg && demuxer_->nb_streams > streams)) ReadTo(early);
}

bool MediaFile::HasBeginning() {
  bool is_there = false;
  arriving_->SearchArrivedPart([&] { is_there = SUCCEEDED(stream_->Seek(0)); });
  return is_there;
}

void MediaFile::GoOnAt(int64_t position) {
  sought_ = 0;
  const int64_t later = position - tracks_[0].end;
  origin_ -= later;
  for (Track& track : tracks_) {
    track.end += later;
    track.told.reset();
  }
}

bool MediaFile::Search(int64_t position) {
  if (times_stand_still_ || times_jump_) return false;
  // Formats with pictures have their index there; without one a file is searched.
  for (int index : {seek_stream_, tracks_[0].stream->index}) {
    if (index < 0) continue;
    const AVRational base = demuxer_->streams[index]->time_base;
    const int64_t target = av_rescale_q(origin_ + position, kUnits, base);
    if (av_seek_frame(demuxer_.get(), index, target, AVSEEK_FLAG_BACKWARD) >= 0) return true;
  }
  return false;
}

void MediaFile::ReadTo(int64_t position) {
  at_beginning_ = Load(entry_);
  if (!tracks_.empty() && tracks_.back().video_type) return;  // their key frame may be the first
  std::optional<Packet> packet = Read();
  while (packet && packet->end < position) packet = Read();
  held_back_ = std::move(packet);
}

}  // namespace codecs

/*
 * Reads a Matroska file through a stream, element by element. Open keeps the raw tracks and cues
 * and stops at the first cluster, GetTracks chooses what is played, and Prepare turns the cues
 * into positions; they have to run in this order before a seek. Reading and seeking share next_:
 * ReadBlock moves it on, and a seek sets it to a place found earlier. Blocks of tracks that
 * GetTracks didn't choose are passed over.
 */
#include "playcore/formats/matroska/matroska_container.h"

#include <algorithm>

#include "platform/graph/media_time.h"
#include "playcore/formats/matroska/matroska_ids.h"
#include "playcore/formats/matroska/matroska_track.h"
#include "playcore/formats/splitter/stream_reader.h"

namespace playcore {
namespace {

using namespace matroska;

constexpr uint32_t kLongestPreface = 40;       // bytes before the file's own head
constexpr int64_t kLargestElement = 64 << 20;  // that is read at once
constexpr size_t kMostTracks = 64;

}  // namespace

bool MatroskaContainer::Open() {
  if (!FindSegment()) return false;
  for (int64_t position = segment_; const auto element = ReadElement(position);) {
    switch (element->id) {
      case kTracks: tracks_ = Load(*element); break;
      case kCues: cue_points_ = Load(*element); break;
      case kInfo:
        if (!ReadInfo({kInfo, Load(*element)})) return false;
        break;
      case kCluster:
        // Prepare keeps this entry in front of the cues, so that a seek can fall back on the first
        // cluster.
        cues_ = {{0, position}};
        next_ = {.position = position};
        return duration > 0 && !tracks_.empty() && !cue_points_.empty();
    }
    position = element->end;
  }
  return false;
}

bool MatroskaContainer::FindSegment() {
  // Until the segment is found, the whole file is the limit that ReadElement checks against.
  segment_end_ = SizeOf(stream.get());
  // Four bytes more than the longest preface, so that the mark still fits in whole behind 40
  // bytes.
  uint8_t start[kLongestPreface + 4];
  uint32_t count = 0;
  if (FAILED(stream->Seek(0))) return false;
  ReadExact(stream.get(), start, sizeof(start), &count);
  constexpr uint8_t kMark[] = {0x1A, 0x45, 0xDF, 0xA3};
  auto element = ReadElement(std::search(start, start + count, kMark, std::end(kMark)) - start);
  if (!element || element->id != kEbml) return false;
  const std::vector<uint8_t> head = Load(*element);
  if (EbmlElement{kEbml, head}.Child(kDocType).Text() != "matroska") return false;
  do {
    element = ReadElement(element->end);
  } while (element && element->id != kSegment);
  if (!element) return false;
  segment_ = element->data;
  segment_end_ = element->end;
  return true;
}

bool MatroskaContainer::ReadInfo(const EbmlElement& info) {
  const uint64_t scale = info.Child(kTimecodeScale).Unsigned();
  const double count = info.Child(kDuration).Float();
  const float length = static_cast<float>(scale) * static_cast<float>(count);
  // Written so that a length that is not a number fails as well. A scale of 0 gives a length of 0,
  // so time_scale_ is above 0 afterwards.
  if (scale > INT32_MAX || !(length > 0 && length < static_cast<float>(kLargestTime))) return false;
  time_scale_ = static_cast<int64_t>(scale);
  // From nanoseconds to units of 100: a scale of 1'000'000 and a count of 1000 give 10'000'000,
  // one second. Less than 100 ns becomes 0 and is refused below.
  duration = static_cast<int64_t>(length) / 100;
  return duration > 0;
}

bool MatroskaContainer::GetTracks(std::vector<scoped_refptr<Track>>& tracks) {
  played_.clear();
  videos_.clear();
  for (Bytes rest = tracks_; const auto element = TakeEbmlElement(&rest);) {
    if (tracks.size() >= kMostTracks) break;
    const EbmlElement& entry = *element;
    scoped_refptr<Track> track = entry.id == kTrackEntry ? MakeMatroskaTrack(entry) : nullptr;
    // This comes before the checks of the codec, so a track that isn't played can't make the file
    // refused.
    if (!track || !track->enabled) continue;
    const std::string codec = entry.Child(kCodecId).Text();
    const bool is_sound = track->GetKind() == Track::kAudio;
    if (is_sound && codec != "A_VORBIS" && codec != "A_FLAC") return false;
    if (entry.Child(kContentEncodings).id != 0) return false;  // packed once more
    track->BuildMediaType();
    if (track->media_types.empty()) return false;
    played_.insert(track->stream_number);
    if (!is_sound) videos_.insert(track->stream_number);
    tracks.push_back(std::move(track));
  }
  return true;
}

bool MatroskaContainer::Prepare() {
  // Drops what an earlier call added, but not the first cluster from Open.
  cues_.resize(1);
  for (Bytes rest = cue_points_; const auto element = TakeEbmlElement(&rest);) {
    const EbmlElement& point = *element;
    const EbmlElement time = point.Child(kCueTime);
    const EbmlElement positions = point.Child(kCueTrackPositions);
    const uint64_t cluster = positions.Child(kCueClusterPosition).Unsigned();
    // A missing time or position would read as 0 and make a cue that the file doesn't have.
    if (point.id != kCuePoint || time.id == 0 || positions.id == 0) continue;
    // Positions count from the data of the segment. Comparing them unsigned, before the cast,
    // keeps out the ones that would turn negative.
    if (cluster >= static_cast<uint64_t>(segment_end_ - segment_)) continue;
    cues_.push_back({ToTime(time.Unsigned()), segment_ + static_cast<int64_t>(cluster)});
  }
  // Stable, so that the first cluster stays in front of other cues with time 0; FindKeyBlock and
  // Seek rely on that.
  std::ranges::stable_sort(cues_, {}, &Cue::time);
  clusters_.clear();
  for (const Cue& cue : cues_) clusters_.push_back(cue.position);
  std::ranges::sort(clusters_);
  return true;
}

// Starts at the last cue before the target and goes back cue by cue until a key block turns up.
// With cues at 1000 and 2000 and a target of 2100, a cluster at 2000 without a key block leads to
// a search from 1000 up to that cluster.
bool MatroskaContainer::Seek(int64_t target, int64_t* actual) {
  auto cue = std::ranges::lower_bound(cues_, target, {}, &Cue::time);
  int64_t searched_from = segment_end_;
  do {
    if (cue != cues_.begin()) --cue;
    if (const auto place = FindKeyBlock(*cue, searched_from, target)) {
      next_ = *place;
      if (actual) *actual = place->start;
      return true;
    }
    // The next search ends where this one began, so no stretch is read twice. The minimum is
    // needed because cues in order of time need not be in order of position.
    searched_from = std::min(searched_from, cue->position);
  } while (cue != cues_.begin());
  return false;
}

std::optional<MatroskaContainer::Place> MatroskaContainer::FindKeyBlock(const Cue& cue, int64_t end,
                                                                        int64_t target) {
  // Told by the address, so the cue has to be the element of cues_ itself and not a copy.
  const bool is_beginning = &cue == &cues_.front();
  std::optional<Place> found;
  next_ = {.position = cue.position};
  // There is nothing before the first block: it must do, wherever it is.
  while (const auto block = ReadBlock(is_beginning && !found ? segment_end_ : end)) {
    if (is_beginning && !found) found = block->place;
    if (block->place.position >= end || block->place.start > target) break;
    // The set is sorted, so this is the lowest stream number. played_ can't be empty here, as
    // ReadBlock returns no block then.
    const int32_t leader = *(videos_.empty() ? played_ : videos_).begin();
    const bool leads = static_cast<int32_t>(block->content.track) == leader;
    // The loop goes on after a hit, so that a later key block up to the target replaces it.
    if (leads && block->content.is_key) found = block->place;
  }
  return found;
}

bool MatroskaContainer::ReadPacket(PacketList& packets) {
  // A block with nothing but empty frames doesn't end the loop. At the end of the file the list
  // stays empty, and the result is still true.
  while (packets.empty()) {
    const auto block = ReadBlock(segment_end_);
    if (!block) break;
    const int64_t start = block->place.start;
    for (Bytes frame : block->content.frames) {
      if (frame.empty()) continue;
      packets.push_back(new MediaPacket(static_cast<int32_t>(block->content.track), frame.data(),
                                        static_cast<int32_t>(frame.size()), start, start + 1,
                                        block->content.is_key, false, packets.empty()));
    }
  }
  return true;
}

// A cluster is entered, everything else is stepped over: so the end of one
// cluster leads to the next.
std::optional<MatroskaContainer::Block> MatroskaContainer::ReadBlock(int64_t end) {
  while (next_.position < end) {
    const auto element = ReadElement(next_.position);
    if (!element) {
      if (!GoBehindDamage()) return std::nullopt;
      continue;
    }
    // A block that reaches past the end of the search is left out. A cluster may reach past it,
    // since it is entered and not stepped over.
    if (element->id != kCluster && element->end > end) break;
    // Copied before next_ moves on: put back by a seek, it leads to this same block with the time
    // of its cluster.
    Place place = next_;
    next_.position = element->id == kCluster ? element->data : element->end;
    if (element->id == kTimecode) {
      next_.cluster_time = static_cast<int64_t>(
          std::min<uint64_t>(EbmlElement{kTimecode, Load(*element)}.Unsigned(), kLargestTime));
    } else if (element->id == kSimpleBlock || element->id == kBlockGroup) {
      auto block = ParseBlock(*element);
      if (!block || !played_.contains(static_cast<int32_t>(block->track))) continue;
      // The time of a block is signed and may point before its cluster; nothing starts below 0.
      place.start = ToTime(std::max<int64_t>(place.cluster_time + block->time, 0));
      return Block{place, std::move(*block)};
    }
  }
  return std::nullopt;
}

std::optional<MatroskaBlock> MatroskaContainer::ParseBlock(const Element& element) {
  // Kept in a member because the frames of the result point into it. The next call replaces them.
  block_data_ = Load(element);
  if (element.id == kSimpleBlock) return MatroskaBlock::Parse(block_data_);
  const EbmlElement group{kBlockGroup, block_data_};
  auto block = MatroskaBlock::Parse(group.Child(kBlock).data);
  // In a group the flag of the block doesn't count: it is a key block if it refers to no other.
  if (block) block->is_key = group.Child(kReferenceBlock).id == 0;
  return block;
}

bool MatroskaContainer::GoBehindDamage() {
  uint8_t byte;
  const bool is_readable = next_.position < segment_end_ &&
                           SUCCEEDED(stream->Seek(next_.position)) &&
                           ReadExact(stream.get(), &byte, 1) == ReadResult::kComplete;
  if (!is_readable) return false;
  // Strictly behind the present position, so each jump makes progress and damage can't hold the
  // reading in a loop.
  const auto cluster = std::ranges::upper_bound(clusters_, next_.position);
  if (cluster == clusters_.end()) return false;
  next_ = {.position = *cluster};
  return true;
}

std::optional<MatroskaContainer::Element> MatroskaContainer::ReadElement(int64_t position) {
  // Enough for the longest head, an id of four bytes and a size of eight. Near the end of the file
  // fewer may arrive.
  uint8_t bytes[12];
  uint32_t count = 0;
  if (position >= segment_end_ || FAILED(stream->Seek(position))) return std::nullopt;
  ReadExact(stream.get(), bytes, sizeof(bytes), &count);
  Bytes rest(bytes, count);
  const auto head = TakeEbmlHead(&rest);
  if (!head) return std::nullopt;
  const int64_t data = position + count - static_cast<int64_t>(rest.size());
  const uint64_t left = std::max<int64_t>(segment_end_ - data, 0);
  // The large ones may be without a size, and are worth something when cut off.
  const bool is_large = head->id == kSegment || head->id == kCluster;
  if (head->size > left && !is_large) return std::nullopt;
  // An unknown size is larger than what is left, so such a segment or cluster ends with the limit.
  return Element{head->id, data, data + static_cast<int64_t>(std::min(head->size, left))};
}

std::vector<uint8_t> MatroskaContainer::Load(const Element& element) {
  const int64_t size = element.end - element.data;
  // Too large or out of reach gives no data, which the callers treat like an empty element. A
  // short read keeps the bytes that came.
  if (size > kLargestElement || FAILED(stream->Seek(element.data))) return {};
  std::vector<uint8_t> data(size);
  uint32_t count = 0;
  ReadExact(stream.get(), data.data(), static_cast<uint32_t>(size), &count);
  data.resize(count);
  return data;
}

int64_t MatroskaContainer::ToTime(uint64_t file_time) const {
  // Limited before the cast, so that a huge number can't turn negative.
  const int64_t time = static_cast<int64_t>(std::min<uint64_t>(file_time, kLargestTime));
  return std::min(Scale(time, time_scale_, 100), kLargestTime);
}

}  // namespace playcore

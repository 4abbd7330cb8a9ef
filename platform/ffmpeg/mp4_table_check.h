// libavformat builds an index for every sample that an MP4 file claims: gigabytes, for
// a file of some hundred bytes. So the claims are checked first.
#pragma once

extern "C" {
#include <libavformat/avio.h>
}

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>

#include "platform/ffmpeg/id3_tags.h"

namespace ffmpeg {

// Walks the boxes as leniently as libavformat does.
class Mp4TableCheck {
 public:
  // False when a table has more entries than its box holds, when the file has more
  // samples than bytes, and for compressed tables. Of a file that `is_arriving`, fragments
  // behind an index or behind the first samples aren't fetched for this. It moves the context's
  // position.
  static bool IsPlausible(AVIOContext* io, bool is_arriving) {
    Mp4TableCheck check(io, is_arriving);
    const int64_t size = avio_size(io);
    check.is_size_known_ = size > 0;
    return check.Walk(SkipId3Tags(io), size > 0 ? size : INT64_MAX / 2, 0) &&
           check.samples_ <= (size > 0 ? size : kAssumedSize) + kSpareSamples;
  }

 private:
  static constexpr int kDeepest = 12;                // libavformat gives up before
  static constexpr int64_t kSpareSamples = 100'000;  // for a file that is cut off
  static constexpr int64_t kAssumedSize = 16 << 20;
  static constexpr int64_t kCountless = int64_t{1} << 48;
  // Old sound tracks count PCM frames, also where these are compressed. They are indexed
  // in runs that are longer than this.
  static constexpr int64_t kFramesInRun = 64;

  struct Track {
    int64_t sizes = 0;  // samples, by the table of sizes
    int64_t chunks = 0;
    int64_t chunk_runs = -1;  // where that table begins
    bool is_sound = false;
    bool is_other = false;
    bool counts_frames = false;
  };

  Mp4TableCheck(AVIOContext* io, bool is_arriving) : io_(io), is_arriving_(is_arriving) {}

  static bool IsOneOf(std::string_view type, std::initializer_list<std::string_view> types) {
    return std::ranges::count(types, type) > 0;
  }
  // Zeros beyond the end.
  std::string TextAt(int64_t position) {
    std::string text(4, '\0');
    if (avio_seek(io_, position, SEEK_SET) == position) {
      avio_read(io_, reinterpret_cast<unsigned char*>(text.data()), 4);
    }
    return text;
  }
  int64_t NumberAt(int64_t position) {
    return avio_seek(io_, position, SEEK_SET) == position ? avio_rb32(io_) : 0;
  }

  bool Walk(int64_t at, int64_t end, int depth) {
    bool has_movie = false, has_samples = false;
    while (depth < kDeepest && end - at >= 8) {
      int64_t size = NumberAt(at);
      const std::string type = TextAt(at + 4);
      const int64_t data = at + (size == 1 ? 16 : 8);
      if (size == 1) size = std::min<int64_t>(NumberAt(at + 8), 1 << 29) << 32 | NumberAt(at + 12);
      if (size == 0 || size > end - at) size = end - at;
      if (size < data - at || avio_feof(io_)) break;
      if (!CheckBox(type, data, at + size, depth)) return false;
      at += size;
      has_movie |= type == "moov";
      has_samples |= type == "mdat";
      if (has_movie && !is_size_known_) break;
      if (is_arriving_ && (type == "sidx" || (depth == 0 && has_movie && has_samples))) break;
    }
    return true;
  }

  bool CheckBox(const std::string& type, int64_t data, int64_t end, int depth) {
    if (type == "trak") {
      const Track outer = std::exchange(track_, Track());
      if (!Walk(data, end, depth + 1)) return false;
      CountSamplesOfTrack();
      track_ = outer;
      return true;
    }
    // Some writers leave the movie under these names.
    const bool hides_movie = IsOneOf(type, {"free", "hoov"}) && end - data >= 8 &&
                             IsOneOf(TextAt(data + 4), {"mvhd", "cmov"});
    if (hides_movie ||
        IsOneOf(type, {"moov", "mdia", "minf", "stbl", "edts", "dinf", "udta", "mvex", "moof",
                       "traf", "tref", "wave", "sinf", "schi", "ilst"})) {
      return Walk(data, end, depth + 1);
    }
    if (type == "meta") {
      return Walk(TextAt(data + 4) == "hdlr" ? data : data + 4, end, depth + 1);
    }
    return type != "cmov" && CheckTable(type, data, end);
  }

  bool CheckTable(const std::string& type, int64_t data, int64_t end) {
    const auto fits = [&](int64_t count, int64_t head, int64_t entry) {
      return count * entry <= end - data - head;
    };
    if (type == "hdlr") {
      const std::string kind = TextAt(data + 8);
      track_.is_sound |= kind == "soun";
      track_.is_other |= IsOneOf(kind, {"vide", "subp", "clcp"});
    } else if (type == "stsz" || type == "stz2") {
      const int64_t count = NumberAt(data + 8);
      track_.sizes = std::max(track_.sizes, count);
      return type == "stz2" || NumberAt(data + 4) != 0 || fits(count, 12, 4);
    } else if (type == "stco" || type == "co64") {
      track_.chunks = std::max(track_.chunks, NumberAt(data + 4));
      return fits(NumberAt(data + 4), 8, type == "stco" ? 4 : 8);
    } else if (type == "stsc") {
      track_.chunk_runs = data;
      return fits(NumberAt(data + 4), 8, 12);
    } else if (type == "stts") {
      track_.counts_frames = NumberAt(data + 4) == 1 && NumberAt(data + 12) == 1;
      return fits(NumberAt(data + 4), 8, 8);
    } else if (type == "ctts" || type == "stss") {
      return fits(NumberAt(data + 4), 8, type == "ctts" ? 8 : 4);
    } else if (type == "trun") {
      samples_ = std::min(samples_ + NumberAt(data + 4), kCountless);
    }
    return true;
  }

  // Each run is the number of its first chunk, and how many samples each chunk has.
  int64_t CountSamplesInChunks() {
    const int64_t runs = track_.chunk_runs < 0 ? 0 : NumberAt(track_.chunk_runs + 4);
    int64_t samples = 0, first = 1, in_each = 0;
    for (int64_t run = 0; run <= runs; ++run) {
      const int64_t at = track_.chunk_runs + 8 + 12 * run;
      const int64_t next =
          std::clamp(run < runs ? NumberAt(at) : INT64_MAX, first, track_.chunks + 1);
      samples = std::min(samples + std::min<int64_t>(next - first, 1 << 30) * in_each, kCountless);
      first = next;
      if (run < runs) in_each = NumberAt(at + 4);
    }
    return samples;
  }

  void CountSamplesOfTrack() {
    const bool in_runs = track_.is_sound && !track_.is_other && track_.counts_frames;
    const int64_t samples =
        in_runs ? std::max(track_.sizes, CountSamplesInChunks()) / kFramesInRun : track_.sizes;
    samples_ = std::min(samples_ + samples, kCountless);
  }

  AVIOContext* const io_;
  const bool is_arriving_;
  bool is_size_known_ = false;
  Track track_;
  int64_t samples_ = 0;  // of all tracks
};

}  // namespace ffmpeg

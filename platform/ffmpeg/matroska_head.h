// What libavformat would take minutes for in the head of a Matroska file: it moves its whole index
// for each cue that comes too early, and compares each tag with all before it.
#pragma once

extern "C" {
#include <libavformat/avio.h>
}

#include <algorithm>
#include <bit>
#include <cstdint>

#include "platform/ffmpeg/id3_tags.h"

namespace ffmpeg {

struct MatroskaHead {
  int64_t early_cues = 0;  // each behind a later one
  int64_t tags = 0;

  // Of a file that `is_arriving`, only what stands before the first cluster counts. It moves the
  // context's position.
  static MatroskaHead Read(AVIOContext* io, bool is_arriving) {
    MatroskaHead head;
    const int64_t size = avio_size(io);
    const int64_t file_end = size > 0 ? size : INT64_MAX / 2;
    const Element ebml = ReadElement(io, SkipId3Tags(io), file_end);
    const Element segment = ReadElement(io, ebml.end, file_end);
    if (segment.id != kSegment) return head;
    Element seek_head, child{.end = segment.data};
    while (child.id != kCluster && child.end < segment.end && !avio_feof(io)) {
      child = ReadElement(io, child.end, segment.end);
      head.Count(io, child);
      if (child.id == kSeekHead) seek_head = child;
    }
    if (!is_arriving) head.CountBehind(io, child.data, seek_head, segment);
    return head;
  }

 private:
  enum Id : uint32_t {
    kSegment = 0x18538067,
    kSeekHead = 0x114D9B74,
    kSeek = 0x4DBB,
    kSeekId = 0x53AB,
    kSeekPosition = 0x53AC,
    kCluster = 0x1F43B675,
    kCues = 0x1C53BB6B,
    kCuePoint = 0xBB,
    kCueTime = 0xB3,
    kTags = 0x1254C367,
    kTag = 0x7373,
    kSimpleTag = 0x67C8,
  };
  struct Element {
    uint32_t id = 0;
    int64_t data = 0;
    int64_t end = 0;
  };

  // The first byte's leading zeros tell how many more follow.
  static uint64_t ReadNumber(AVIOContext* io, bool keep_mark) {
    uint64_t value = avio_r8(io);
    const int more = std::countl_zero(static_cast<uint8_t>(value));
    if (!keep_mark) value &= 0x7F >> more;
    for (int i = 0; i < more; ++i) value = value << 8 | avio_r8(io);
    return value;
  }
  static Element ReadElement(AVIOContext* io, int64_t at, int64_t limit) {
    avio_seek(io, at, SEEK_SET);
    Element element{.id = static_cast<uint32_t>(ReadNumber(io, true))};
    const uint64_t size = ReadNumber(io, false);
    element.data = avio_tell(io);
    const uint64_t left = std::max<int64_t>(limit - element.data, 0);
    element.end = element.data + static_cast<int64_t>(std::min(size, left));
    return element;
  }
  template <class Visitor>
  static void ForEachChild(AVIOContext* io, const Element& parent, uint32_t id, Visitor visit) {
    for (int64_t at = parent.data; at < parent.end && !avio_feof(io);) {
      const Element child = ReadElement(io, at, parent.end);
      if (child.id == id) visit(child);
      at = child.end;
    }
  }

  // Of the element whose head was just read.
  static uint64_t ReadInteger(AVIOContext* io, const Element& element) {
    uint64_t value = 0;
    const int64_t end = std::min(element.end, element.data + 8);
    for (int64_t at = element.data; at < end; ++at) value = value << 8 | avio_r8(io);
    return value;
  }

  void Count(AVIOContext* io, const Element& element) {
    if (element.id == kCues) CountCues(io, element);
    if (element.id != kTags) return;
    ForEachChild(io, element, kTag, [&](const Element& tag) {
      ForEachChild(io, tag, kSimpleTag, [&](const Element&) { ++tags; });
    });
  }
  void CountCues(AVIOContext* io, const Element& cues) {
    uint64_t latest = 0;
    ForEachChild(io, cues, kCuePoint, [&](const Element& cue) {
      ForEachChild(io, cue, kCueTime, [&](const Element& element) {
        const uint64_t time = ReadInteger(io, element);
        early_cues += time < latest;
        latest = std::max(latest, time);
      });
    });
  }
  // What stands behind the first cluster, by the file's list of its parts. libavformat reads no
  // more of them either, and the cues only for a seek: few bytes of them aren't worth waiting for.
  void CountBehind(AVIOContext* io, int64_t cluster, const Element& seek_head,
                   const Element& segment) {
    constexpr int64_t kFewCueBytes = 1 << 20;
    int parts_left = 64;
    ForEachChild(io, seek_head, kSeek, [&](const Element& seek) {
      uint64_t id = 0, place = 0;
      ForEachChild(io, seek, kSeekId, [&](const Element& part) { id = ReadInteger(io, part); });
      ForEachChild(io, seek, kSeekPosition,
                   [&](const Element& part) { place = ReadInteger(io, part); });
      const uint64_t size = segment.end - segment.data;
      const int64_t at = segment.data + static_cast<int64_t>(std::min(place, size));
      if (at <= cluster || (id == kCues && segment.end - at <= kFewCueBytes)) return;
      if (parts_left-- > 0) Count(io, ReadElement(io, at, segment.end));
    });
  }
};

}  // namespace ffmpeg

// Matroska files for tests, put together element by element.
#pragma once

#include <string>
#include <vector>

#include "playcore/formats/matroska/matroska_ids.h"
#include "tests/support/bytes.h"

namespace test {

using namespace playcore::matroska;

// Its size takes eight bytes.
inline std::string Element(Id id, const std::string& data) {
  // A Matroska id carries the mark of its own length in its leading bits, so it is written as it
  // stands, in as many bytes as its value needs.
  const int id_bytes = id > 0xFFFFFF ? 4 : id > 0xFFFF ? 3 : id > 0xFF ? 2 : 1;
  // The byte 1 announces a size field of eight bytes, of which the other seven hold the size. The
  // header of an element therefore has the same length whatever its data.
  return BigEndian(id, id_bytes) + '\1' + BigEndian(data.size(), 7) + data;
}
// Numbers take eight bytes even when they are small, which Cues() relies on to keep its length.
inline std::string Element(Id id, uint64_t value) { return Element(id, BigEndian(value, 8)); }

// Types: 1 is a picture, 2 sound, 17 a subtitle.
inline std::string TrackEntry(int number, int type, const std::string& codec,
                              const std::string& more = "") {
  return Element(kTrackEntry, Element(kTrackNumber, number) + Element(kTrackType, type) +
                                  Element(kCodecId, codec) + more);
}
inline std::string H264TrackEntry(int number) {
  // The length is given because the record contains zero bytes, which would end the string early.
  const std::string record("\1\x64\0\x1E\xFF\xE0\0", 7);  // without parameter sets
  return TrackEntry(number, 1, "V_MPEG4/ISO/AVC",
                    Element(kCodecPrivate, record) +
                        Element(kVideo, Element(kPixelWidth, 4) + Element(kPixelHeight, 3)));
}

// `laces` is what the flags announce: the sizes, then the frames.
inline std::string BlockData(int track, int time, const std::string& laces, int flags = 0x80) {
  // The high bit marks a track number of a single byte, so `track` has to stay below 127. The time
  // is relative to that of the cluster and has 16 bits.
  return std::string(1, static_cast<char>(0x80 | track)) + BigEndian(time, 2) +
         static_cast<char>(flags) + laces;
}
inline std::string Block(int track, int time, const std::string& laces, int flags = 0x80) {
  return Element(kSimpleBlock, BlockData(track, time, laces, flags));
}

struct Cluster {
  int time;  // in ms
  std::string blocks;
};

// With a cue for each cluster.
struct MatroskaFile {
  std::string tracks;
  std::vector<Cluster> clusters;
  std::string type = "matroska";
  // A scale of 1,000,000 ns makes every time in the file a number of milliseconds. The duration is
  // a floating point number, handed over as its bits.
  std::string info = Element(kTimecodeScale, 1'000'000) +
                     Element(kDuration, BigEndian(0x40E3880000000000, 8));  // 40,000 ms
  std::string before_clusters = "";
  bool has_cues = true;

  std::string Bytes() const {
    const std::string start = Element(kInfo, info) + Element(kTracks, tracks) + before_clusters;
    // The cues stand before the clusters and yet hold their positions, which depend on the length
    // of the cues. Cues(0) is made only to measure that length; it is the same for any position,
    // as every number takes eight bytes.
    const std::string cues = has_cues ? Cues(start.size() + Cues(0).size()) : "";
    std::string data = start + cues;
    for (const Cluster& cluster : clusters) data += ClusterElement(cluster);
    return Element(kEbml, Element(kDocType, type)) + Element(kSegment, data);
  }

  // Writes the clusters and also measures them for the cues, so that both agree.
  static std::string ClusterElement(const Cluster& cluster) {
    return Element(kCluster, Element(kTimecode, cluster.time) + cluster.blocks);
  }

 private:
  // Positions count from the start of the segment's data. If 500 bytes come first and the first
  // cluster has 100, the cues say 500 and 600.
  std::string Cues(size_t first_cluster) const {
    std::string points;
    for (const Cluster& cluster : clusters) {
      points += Element(
          kCuePoint, Element(kCueTime, cluster.time) +
                         Element(kCueTrackPositions, Element(kCueClusterPosition, first_cluster)));
      first_cluster += ClusterElement(cluster).size();
    }
    return Element(kCues, points);
  }
};

}  // namespace test

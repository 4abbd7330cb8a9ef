// Matroska files: Vorbis and FLAC sound, and H.264 pictures.
#pragma once

#include <set>

#include "playcore/formats/matroska/matroska_block.h"
#include "playcore/formats/splitter/media_container.h"

namespace playcore {

// Plays only what can be sought in: the cues have to stand before the first
// cluster. Behind damage the reading goes on with the next cluster that the cues
// know.
class MatroskaContainer : public MediaContainer {
 public:
  explicit MatroskaContainer(ISourceStream* stream) : MediaContainer(stream) {}

  bool Open() override;
  // Those that are to be played by default, 64 at most. False when no decoder takes one of them
  // from here: another splitter may know better.
  bool GetTracks(std::vector<scoped_refptr<Track>>& tracks) override;
  // Reads the cues.
  bool Prepare() override;
  // To the last key frame, up to the target, of the first video track, or without one of
  // the first track that is played.
  bool Seek(int64_t target, int64_t* actual) override;
  // The frames of a block. Only the first one has a time.
  bool ReadPacket(PacketList& packets) override;

 private:
  struct Element {
    uint32_t id;
    int64_t data;  // where it begins in the file
    int64_t end;
  };
  // Where a block stands, and what is needed to read on from there.
  struct Place {
    int64_t position = 0;
    int64_t cluster_time = 0;  // in the file's unit
    int64_t start = 0;         // of the block
  };
  struct Block {
    Place place;
    MatroskaBlock content;  // lies in block_data_
  };
  struct Cue {
    int64_t time;
    int64_t position;
  };

  bool FindSegment();
  bool ReadInfo(const EbmlElement& info);

  std::optional<Element> ReadElement(int64_t position);
  std::vector<uint8_t> Load(const Element& element);
  int64_t ToTime(uint64_t file_time) const;

  // The next one of a track that is played, if it lies before the position `end`.
  std::optional<Block> ReadBlock(int64_t end);
  std::optional<MatroskaBlock> ParseBlock(const Element& element);
  // False when it isn't damage, but the end.
  bool GoBehindDamage();
  // The last one up to the target, between a cue and the position `end`.
  std::optional<Place> FindKeyBlock(const Cue& cue, int64_t end, int64_t target);

  int64_t segment_ = 0;  // where its data begins
  int64_t segment_end_ = 0;
  int64_t time_scale_ = 0;  // the file's unit, in nanoseconds
  std::vector<uint8_t> tracks_;
  std::vector<uint8_t> cue_points_;

  std::set<int32_t> played_;  // stream numbers
  std::set<int32_t> videos_;  // of these
  // By time. The first one is the first cluster.
  std::vector<Cue> cues_;
  std::vector<int64_t> clusters_;  // the positions of the cues, in their own order
  Place next_;
  std::vector<uint8_t> block_data_;
};

}  // namespace playcore

// The parser of one file format: reads a byte stream, describes what is in it
// and hands out its packets.
//
// A new format is a class of this kind, a splitter that makes it, and its row
// among the splitter candidates.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

#include "playcore/formats/splitter/media_packet.h"
#include "playcore/formats/splitter/track.h"
#include "playcore/include/source_stream.h"

namespace playcore {

// Owned by one splitter, or by the probe of media information. One thread uses
// it at a time: the one that connects, then the demultiplexing thread. Only
// `duration` may be read by any.
//
// Everything in the file is wrong until checked. A container reports a failure
// as false and nothing else; its owner decides what follows.
class MediaContainer {
 public:
  explicit MediaContainer(ISourceStream* stream) : stream(stream) {}
  MediaContainer(const MediaContainer&) = delete;
  MediaContainer& operator=(const MediaContainer&) = delete;
  virtual ~MediaContainer() = default;

  // Reads the headers and builds the tracks, once. False when the data is of
  // another format, or damaged.
  virtual bool Open() = 0;
  // Appends the tracks that are to be played.
  virtual bool GetTracks(std::vector<scoped_refptr<Track>>& tracks) = 0;
  // Before the first seek, and once more if that was cut short. Nobody looks at
  // the answer.
  virtual bool Prepare() = 0;
  virtual bool ReadNext(PacketList& packets) { return ReadPacket(packets); }
  // Times in units of 100 ns. `actual`, which may be null, is the time that the
  // next packets are to be counted from.
  virtual bool Seek(int64_t target, int64_t* actual) = 0;
  // Called now and then while there is nothing to read for.
  virtual void OnBufferingProgress() {}
  // Where in the stream the media data lies.
  virtual int32_t GetDataOffset() { return 0; }
  virtual int64_t GetDataSize() { return 0; }
  // The short name that the host shows: "MP3".
  virtual std::string GetFormatName() { return std::string(); }
  // Appends the packets of the next unit. True with nothing appended is the end
  // of the data, false a failure.
  virtual bool ReadPacket(PacketList& packets) = 0;

  const scoped_refptr<ISourceStream> stream;
  std::atomic<int64_t> duration{0};  // in units of 100 ns
  // Set before Open: the data must begin in this format.
  bool strictStart = true;
  // False while the duration is a guess.
  bool durationKnown = true;
  int32_t bitRate = 1;  // bits per second
};

}  // namespace playcore

// One track of a DSD source as a container: DSF and DSDIFF files, and whatever
// a SuperCDStream offers.
#pragma once

#include <memory>

#include "playcore/formats/dsd/super_cd_decoder.h"
#include "playcore/formats/splitter/media_container.h"

namespace playcore {

// Offers the sound twice, as one-bit samples and as float PCM; the media type
// that the output pin connects with decides which of them the packets hold.
class SuperCDContainer : public MediaContainer {
 public:
  using MediaContainer::MediaContainer;

  // Before the packets are read. False at first.
  void set_dsd_output(bool dsd_output) { dsd_output_ = dsd_output; }

  bool Open() override;
  bool GetTracks(std::vector<scoped_refptr<Track>>& tracks) override;
  bool Prepare() override { return false; }
  bool Seek(int64_t target, int64_t* actual) override;
  std::string GetFormatName() override { return "DSD"; }
  bool ReadPacket(PacketList& packets) override;

 private:
  std::unique_ptr<sacd_media_t> media_;
  std::unique_ptr<SuperCDDecoder> decoder_;  // once open
  bool dsd_output_ = false;
};

}  // namespace playcore

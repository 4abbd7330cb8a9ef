// The work for one Open of the ripper: one disc, and the sink that hears of it.
//
// All of it runs on the ripper's thread, and blocks while the drive reads.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/base/cancellation_flag.h"
#include "platform/cdrom/drive.h"
#include "playcore/include/cd_catcher.h"

namespace playcore {

class RippingSession {
 public:
  explicit RippingSession(ICDCatchSink* sink) : sink_(sink) {}

  // False unless the drive holds a disc of nothing but audio tracks.
  bool ReadDisc(const std::wstring& drive_root);
  // Calls OnDiscInfo with what ReadDisc has found.
  void TellDiscInfo();
  // Ends in OnFinished or OnError.
  void Rip(const base::CancellationFlag& cancel);
  // Lets go of the drive and the sink. Nothing may follow.
  void Close();

 private:
  struct Totals {
    int64_t attempted = 0;  // bytes
    int64_t read = 0;
  };

  bool RipTracks(const base::CancellationFlag& cancel, Totals* totals);
  bool RipSectors(const cdrom::Track& track, const base::CancellationFlag& cancel, Totals* totals);
  cdrom::ReadResult ReadBlock(int32_t first, int count);

  scoped_refptr<ICDCatchSink> sink_;
  std::unique_ptr<cdrom::Drive> drive_;  // null without a disc that can be ripped
  cdrom::TableOfContents table_;
  std::vector<uint8_t> block_;
};

}  // namespace playcore

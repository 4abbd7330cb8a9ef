// Discs for tests: images that stand in drives, and the faults that only real ones have.
#pragma once

#include <stdlib.h>

#include <atomic>
#include <random>
#include <string>

#include "platform/cdrom/drive_paths.h"
#include "tests/support/media.h"

namespace test {

inline constexpr char kThreeAudioTracks[] =
    "TRACK 01 AUDIO\n INDEX 01 00:00:00\n"
    "TRACK 02 AUDIO\n INDEX 01 00:05:00\n"
    "TRACK 03 AUDIO\n INDEX 01 00:12:37\n";
inline constexpr char kDataAndAudioTrack[] =
    "TRACK 01 MODE1/2352\n INDEX 01 00:00:00\n"
    "TRACK 02 AUDIO\n INDEX 01 00:05:00\n";

// A CD of 1,500 sectors of noise, as a cue sheet and its BIN file.
struct AudioCd {
  explicit AudioCd(const std::string& tracks = kThreeAudioTracks, const std::string& name = "cd")
      : cue_sheet(WriteFile(name + ".cue", "FILE \"" + name + ".bin\" BINARY\n" + tracks)) {
    std::minstd_rand random;
    for (char& byte : samples) byte = static_cast<char>(random() >> 8);
    WriteFile(name + ".bin", samples);
  }

  std::string Sectors(int first, int end) const {
    return samples.substr(first * cdrom::kAudioSectorSize, (end - first) * cdrom::kAudioSectorSize);
  }

  const std::string cue_sheet;  // its path
  std::string samples = std::string(1500 * cdrom::kAudioSectorSize, '\0');
};

// Also for the libraries that the test has loaded.
inline void SetDrives(const std::string& setting) { setenv("ZENMO_CD_DRIVES", setting.c_str(), 1); }

// While it lives, the drives that the test program's own code opens fail as it says.
class DriveFaults {
 public:
  DriveFaults() {
    current_ = this;
    cdrom::SetDriveWrapperForTesting(
        [](std::unique_ptr<cdrom::Drive> drive) -> std::unique_ptr<cdrom::Drive> {
          ++current_->opened;
          return std::make_unique<FaultyDrive>(std::move(drive), current_);
        });
  }
  ~DriveFaults() { cdrom::SetDriveWrapperForTesting(nullptr); }

  // Reads that touch this sector fail: so often, and with that result.
  std::atomic<int64_t> bad_sector{-1};
  std::atomic<int> failures_left{1'000'000};
  std::atomic<cdrom::ReadResult> failure{cdrom::ReadResult::kUnreadable};
  std::atomic<bool> ready{true};
  std::atomic<int> first_track{1};

  std::atomic<int> opened{0};
  std::atomic<int> failed_reads{0};

 private:
  class FaultyDrive : public cdrom::Drive {
   public:
    FaultyDrive(std::unique_ptr<Drive> drive, DriveFaults* faults)
        : drive_(std::move(drive)), faults_(faults) {}

    std::optional<cdrom::TableOfContents> ReadTable() override {
      auto table = drive_->ReadTable();
      if (!table) return table;
      for (cdrom::Track& track : *table) track.number += faults_->first_track - 1;
      return table;
    }
    bool IsReady() override { return faults_->ready && drive_->IsReady(); }
    cdrom::ReadResult ReadAudio(int32_t first, int count, void* buffer) override {
      const cdrom::ReadResult result = drive_->ReadAudio(first, count, buffer);
      return Fails(first, count) ? faults_->failure.load() : result;
    }
    bool ReadData(int64_t first, int64_t count, void* buffer) override {
      return !Fails(first, count) && drive_->ReadData(first, count, buffer);
    }
    int64_t Size() override { return drive_->Size(); }

   private:
    bool Fails(int64_t first, int64_t count) {
      const int64_t bad = faults_->bad_sector;
      if (bad < first || bad >= first + count || faults_->failures_left-- <= 0) return false;
      ++faults_->failed_reads;
      return true;
    }

    const std::unique_ptr<Drive> drive_;
    DriveFaults* const faults_;
  };

  static inline DriveFaults* current_ = nullptr;
};

}  // namespace test

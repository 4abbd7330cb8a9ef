// The base of the file extractors: an iterator over the entries of one archive.
//
//   for (zip.SetPath(path); !zip.done(); zip.Next()) {
//     zip.Stat();
//     Use(zip.name(), zip.size());
//     zip.ReadAvail(buffer, &count);
//   }
#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "playcore/sources/archive/extractors/data_reader.h"

namespace playcore {

// An entry never gives more than its size, and one that ends before it is corrupt. Where the
// format has a CRC and all bytes were read without a gap, a wrong one fails every read of the
// last byte. Names are only text: nothing is written to disk.
//
// One thread at a time, but for SetAborted.
class fex_t : private Data_Reader {
 public:
  // Each closes what was open, and stands at the first entry; a failure leaves it closed.
  ExtractError SetPath(const std::string& utf8_path);
  ExtractError OpenReader(std::unique_ptr<File_Reader> reader);
  void Close();

  // True without a current entry: behind the last one, and after a failure to reach one.
  bool done() const { return !entry_; }
  ExtractError Next();
  ExtractError Rewind();
  // Where the current entry lies in the archive. SeekEntry takes that number plus 1.
  virtual int64_t FormatTell() const { return counter_; }
  ExtractError SeekEntry(int64_t position);

  // Of the current entry. Either name may be empty; the numbers are known after Stat.
  ExtractError Stat();
  const std::string& name() const { return entry_->name; }
  const std::wstring& wide_name() const { return entry_->wide_name; }
  int64_t size() const { return entry_ ? entry_->size : 0; }
  uint32_t crc() const { return entry_->crc.value_or(0); }
  uint32_t dos_time() const { return entry_->dos_time; }
  // Whether any place in it is at hand. Else a way back unpacks it anew.
  bool is_seekable() const { return entry_->is_seekable; }
  int64_t solid_bytes_before() const { return entry_->solid_bytes_before; }

  // After a failure, reads fail until SeekInEntry has succeeded.
  ExtractError ReadAvail(void* buffer, int32_t* count) override;
  // " truncated file" beyond the size. Packed bytes are unpacked up to there, from the entry's
  // start for a way back.
  ExtractError SeekInEntry(int64_t position);
  // The whole entry, valid while it is the current one. Reads then come from this copy.
  ExtractError Data(const void** data);

  // From any thread. While it is set, skips and waits end with "user aborted.".
  virtual void SetAborted(bool aborted) { aborted_ = aborted; }
  bool is_aborted() const { return aborted_; }

 protected:
  struct Entry {
    std::string name = {};
    std::wstring wide_name = {};
    int64_t size = 0;
    uint32_t dos_time = 0;
    std::optional<uint32_t> crc = {};
    bool is_seekable = false;  // FormatRead works at any position
    // How much of a solid archive must have been unpacked to get there, as far as the format tells.
    int64_t solid_bytes_before = 0;
  };

  // Opening, stepping and seeking call SetEntry, unless there is no such entry.
  virtual ExtractError FormatOpen() = 0;
  virtual ExtractError FormatNext() { return nullptr; }
  virtual ExtractError FormatRewind() = 0;
  virtual ExtractError FormatSeek(int64_t position);
  virtual void FormatClose() {}
  // Fills in what the entry doesn't tell yet.
  virtual ExtractError FormatStat() { return nullptr; }
  // Exactly `count` bytes, above 0, at entry_position(). In an entry that isn't seekable, that
  // is 0 or the end of the read before, which has succeeded.
  virtual ExtractError FormatRead(void* buffer, int32_t count) = 0;
  // A seekable entry may refuse a position within its size, or wait for it.
  virtual ExtractError FormatSeekInEntry(int64_t position) { return nullptr; }

  void SetEntry(Entry entry) { entry_ = std::move(entry); }
  Entry& entry() { return *entry_; }
  int64_t entry_position() const { return size() - remaining(); }
  File_Reader& reader() { return *reader_; }

 private:
  ExtractError RawRead(void* buffer, int32_t count) override;
  ExtractError RawSkip(int64_t count) override;
  ExtractError CheckCrc(const void* bytes, int32_t count);
  ExtractError FormatData(std::vector<uint8_t>* data);
  void ClearEntry();
  // The result of a step. A failure leaves no entry.
  ExtractError Arrive(ExtractError error);

  std::unique_ptr<File_Reader> reader_;
  int64_t counter_ = 0;
  std::atomic<bool> aborted_{false};

  std::optional<Entry> entry_;
  bool is_stated_ = false;
  ExtractError read_error_ = nullptr;
  int64_t checked_size_ = 0;  // how many bytes from the entry's start the running CRC covers
  uint32_t running_crc_ = 0;
  std::optional<std::vector<uint8_t>> data_;
};

}  // namespace playcore

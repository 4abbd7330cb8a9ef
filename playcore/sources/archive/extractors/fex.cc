/*
 * Steps through the entries of an archive and reads the current one, leaving the format's own work
 * to the virtual Format calls. A step clears the old entry and its read state, then lets the
 * format set a new one; if it sets none, done() turns true. Reads and seeks run Stat first, since
 * the size may change there. RawRead takes bytes from the cached copy if there is one, else from
 * FormatRead with a CRC check.
 */
#include "playcore/sources/archive/extractors/fex.h"

#include <zlib.h>

#include <algorithm>
#include <cstring>
#include <new>

#include "playcore/sources/archive/extractors/std_file_reader.h"

namespace playcore {
namespace {

constexpr int64_t kPieceSize = 65536;

}  // namespace

ExtractError fex_t::SetPath(const std::string& utf8_path) {
  Close();
  auto reader = std::make_unique<Std_File_Reader>();
  if (ExtractError error = reader->Open(utf8_path)) return error;
  return OpenReader(std::move(reader));
}

ExtractError fex_t::OpenReader(std::unique_ptr<File_Reader> reader) {
  Close();
  reader_ = std::move(reader);
  ExtractError error = reader_->Seek(0);
  if (!error) error = FormatOpen();
  if (error) Close();
  return error;
}

void fex_t::Close() {
  // The format goes first, because its objects may still point to the reader.
  FormatClose();
  reader_.reset();
  counter_ = 0;
  ClearEntry();
}

ExtractError fex_t::Next() {
  if (done()) return kUsageBug;
  ++counter_;
  ClearEntry();
  return Arrive(FormatNext());
}

ExtractError fex_t::Rewind() {
  if (!reader_) return kUsageBug;
  counter_ = 0;
  ClearEntry();
  return Arrive(FormatRewind());
}

ExtractError fex_t::SeekEntry(int64_t position) {
  if (!reader_ || position < 1) return kUsageBug;
  ClearEntry();
  if (ExtractError error = Arrive(FormatSeek(position - 1))) return error;
  // With 3 entries and the FormatSeek below, SeekEntry(4) steps to counter 3 without an error but
  // finds no entry there.
  return done() ? kUsageBug : nullptr;
}

ExtractError fex_t::FormatSeek(int64_t position) {
  ExtractError error = Rewind();
  while (!error && counter_ < position) error = Next();
  return error;
}

ExtractError fex_t::Stat() {
  if (done()) return kUsageBug;
  if (is_stated_) return nullptr;
  if (ExtractError error = FormatStat()) return error;
  is_stated_ = true;
  // FormatStat may have changed the size, so this puts the reader at position 0 of the size known
  // now.
  set_remaining(size());
  return nullptr;
}

ExtractError fex_t::ReadAvail(void* buffer, int32_t* count) {
  const ExtractError error = Stat();
  if (error) *count = 0;
  return error ? error : Data_Reader::ReadAvail(buffer, count);
}

ExtractError fex_t::SeekInEntry(int64_t position) {
  if (ExtractError error = Stat()) return error;
  if (position < 0) return kUsageBug;
  if (position > size()) return kTruncatedFile;
  if (data_ || entry_->is_seekable) {
    if (ExtractError error = data_ ? nullptr : FormatSeekInEntry(position)) return error;
    set_remaining(size() - position);
  } else if (position < entry_position() || read_error_) {
    // Starts over from 0. At 60, a seek to 80 just skips 20 bytes, while one to 10 comes here and
    // skips 10. After a failed read the format's place is unsure, so a way forward starts over
    // too.
    set_remaining(size());
  }
  // Must be cleared before Skip, which reads through RawRead and would get the old error again.
  read_error_ = nullptr;
  return Skip(position - entry_position());
}

ExtractError fex_t::Data(const void** data) {
  if (ExtractError error = Stat()) return error;
  if (!data_) {
    const int64_t position = entry_position();
    std::vector<uint8_t> bytes;
    if (ExtractError error = FormatData(&bytes)) return error;
    data_ = std::move(bytes);
    // FormatData has read to the end, so the reader goes back to where the caller stood.
    set_remaining(size() - position);
  }
  *data = data_->data();
  return nullptr;
}

// The size is only a claim: the buffer grows with the bytes that come.
ExtractError fex_t::FormatData(std::vector<uint8_t>* data) {
  ExtractError error = SeekInEntry(0);
  while (!error && remaining() > 0) {
    const auto count = static_cast<int32_t>(std::min(remaining(), kPieceSize));
    try {
      data->resize(data->size() + count);
    } catch (const std::bad_alloc&) {
      return kOutOfMemory;
    }
    error = Read(data->data() + data->size() - count, count);
  }
  return error;
}

ExtractError fex_t::RawRead(void* buffer, int32_t count) {
  if (data_) {
    std::memcpy(buffer, data_->data() + entry_position(), count);
    return nullptr;
  }
  // The first error is kept and given again without asking the format, until SeekInEntry or a new
  // entry clears it.
  if (!read_error_) read_error_ = FormatRead(buffer, count);
  if (!read_error_) read_error_ = CheckCrc(buffer, count);
  return read_error_;
}

ExtractError fex_t::RawSkip(int64_t count) {
  std::vector<uint8_t> piece(std::min(count, kPieceSize));
  for (; count > 0; count -= kPieceSize) {
    if (aborted_) return kUserAborted;
    const auto size = static_cast<int32_t>(std::min(count, kPieceSize));
    if (ExtractError error = Read(piece.data(), size)) return error;
  }
  return nullptr;
}

// Each byte counts once, however often it is read, so a second try doesn't get past a wrong CRC.
ExtractError fex_t::CheckCrc(const void* bytes, int32_t count) {
  const int64_t begin = entry_position();
  const int64_t end = begin + count;
  if (!entry_->crc || begin > checked_size_) return nullptr;
  if (end > checked_size_) {
    // With 100 bytes covered, a read of 80 from 50 ends at 130: its first 50 are passed over and
    // the last 30 are added.
    const auto* unchecked = static_cast<const Bytef*>(bytes) + (checked_size_ - begin);
    running_crc_ = crc32_z(running_crc_, unchecked, end - checked_size_);
    checked_size_ = end;
  }
  return end == size() && running_crc_ != *entry_->crc ? kCorruptFile : nullptr;
}

void fex_t::ClearEntry() {
  entry_.reset();
  is_stated_ = false;
  read_error_ = nullptr;
  checked_size_ = 0;
  running_crc_ = 0;
  data_.reset();
  set_remaining(0);
}

ExtractError fex_t::Arrive(ExtractError error) {
  if (error) ClearEntry();
  return error;
}

}  // namespace playcore

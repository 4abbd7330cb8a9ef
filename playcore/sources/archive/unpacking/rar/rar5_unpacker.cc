/*
 * Lets libarchive decode a run of solid RAR 5 entries by showing it a shorter archive, put
 * together from ranges of the input. OpenAt builds that excerpt and opens a reader on it. StepTo
 * and SizeOf then keep the archive's entry numbers in line with the reader, which isn't shown the
 * stored entries and folders in between.
 */
#include "playcore/sources/archive/unpacking/rar/rar5_unpacker.h"

#include <algorithm>
#include <map>

namespace unpack {
namespace {

// Ranges of another input, one behind the other.
class Excerpt : public Input {
 public:
  explicit Excerpt(Input* whole) : whole_(*whole) {}

  void Append(int64_t begin, int64_t end) {
    end = std::min(end, whole_.size());
    // An empty range would get the same key as the range before it and overwrite that one's end.
    if (end <= begin) return;
    size_ += end - begin;
    ends_[size_] = end;
  }

  int64_t size() const override { return size_; }
  bool IsAborted() override { return whole_.IsAborted(); }
  std::string path() const override { return {}; }
  bool ReadAt(int64_t position, void* buffer, int count) override {
    // Finds the first range that ends behind the position. With ranges 0 to 100 and 500 to 700 the
    // map holds 100:100 and 300:700. Twenty bytes from 90 are then 10 read at 100 - 10 = 90, and
    // 10 read at 700 - 200 = 500.
    auto range = ends_.upper_bound(position);
    for (int done = 0; done < count; ++range) {
      const int64_t left = range->first - (position + done);
      const int piece = static_cast<int>(std::min<int64_t>(left, count - done));
      if (!whole_.ReadAt(range->second - left, static_cast<char*>(buffer) + done, piece)) {
        return false;
      }
      done += piece;
    }
    return true;
  }

 private:
  Input& whole_;
  std::map<int64_t, int64_t> ends_;  // of each range: here, and in the whole
  int64_t size_ = 0;
};

}  // namespace

Status Rar5Unpacker::OpenAt(size_t entry) {
  auto excerpt = std::make_unique<Excerpt>(&input_);
  excerpt->Append(0, headers_.main_header_end);
  int64_t end = 0;
  for (size_t i = entry; i < headers_.entries.size(); ++i) {
    const RarEntry& next = headers_.entries[i];
    if (!next.is_packed()) continue;
    // A packed entry with another start begins a new run, which gets an excerpt of its own when it
    // is needed.
    if (next.solid_start != entry) break;
    end = next.data_position + next.packed_size;
    excerpt->Append(next.position, end);
  }
  // The library looks a few bytes beyond an entry's data.
  excerpt->Append(end, input_.size());

  // The old reader must go first, because it reads from the excerpt that the next assignment
  // frees.
  reader_.reset();
  excerpt_ = std::move(excerpt);
  const Status status = reader_.emplace(excerpt_.get()).Open(LibarchiveReader::Format::kRar5);
  return status == Status::kOk ? StepTo(entry) : status;
}

Status Rar5Unpacker::StepTo(size_t entry) {
  // An entry that isn't packed has no place in the excerpt, so the reader stays where it is.
  // SizeOf gives 0 for it, so nothing is discarded on the way past.
  return headers_.entries[entry].is_packed() ? reader_->Step() : Status::kOk;
}

int64_t Rar5Unpacker::SizeOf(size_t entry) const {
  return headers_.entries[entry].is_packed() ? headers_.entries[entry].size : 0;
}

}  // namespace unpack

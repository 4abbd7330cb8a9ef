#include "playcore/sources/archive/unpacking/seven_zip_archive.h"

namespace unpack {

Status SevenZipArchive::Open() {
  LibarchiveReader reader(&input_);
  Status status = reader.Open(LibarchiveReader::Format::kSevenZip);
  for (Entry entry; status == Status::kOk && reader.Next(&entry, &status);) {
    entries_.push_back(entry);
  }
  return status;
}

// The library doesn't tell which entries share a block, but finds its way into one by itself.
// Going on from the entry before saves that way when entries are read in their order.
Status SevenZipArchive::Start(size_t entry) {
  const size_t first = reader_ && started_ + 1 == entry ? started_ : entry;
  started_ = entry;
  const Status status = Unpacker::Start(first, entry);
  const bool may_be_the_one_before = status != Status::kOk && first != entry;
  return may_be_the_one_before ? Unpacker::Start(entry, entry) : status;
}

Status SevenZipArchive::OpenAt(size_t entry) {
  Status status = reader_.emplace(&input_).Open(LibarchiveReader::Format::kSevenZip);
  for (size_t i = 0; i <= entry && status == Status::kOk; ++i) status = reader_->Step();
  return status;
}

}  // namespace unpack

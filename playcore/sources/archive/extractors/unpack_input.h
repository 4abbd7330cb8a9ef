// An extractor's file as the readers in unpacking/ take it.
#pragma once

#include "playcore/sources/archive/extractors/fex.h"
#include "playcore/sources/archive/unpacking/input.h"

namespace playcore {

class UnpackInput : public unpack::Input {
 public:
  // Both outlive it.
  UnpackInput(const fex_t* extractor, File_Reader* file) : extractor_(*extractor), file_(*file) {}

  // The file's own text where the file has failed.
  ExtractError TextOf(unpack::Status status) const;

  int64_t size() const override { return file_.size(); }
  std::string path() const override { return file_.path(); }
  bool ReadAt(int64_t position, void* buffer, int count) override {
    error_ = file_.ReadAt(position, buffer, count);
    return !error_;
  }
  bool IsAborted() override {
    const bool aborted = extractor_.is_aborted() || file_.IsAborted();
    if (aborted) error_ = kUserAborted;
    return aborted;
  }

 private:
  const fex_t& extractor_;
  File_Reader& file_;
  ExtractError error_ = nullptr;
};

}  // namespace playcore

// One track of an audio CD as the bytes of a WAVE file.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "common/unknown.h"
#include "platform/base/file_path.h"
#include "platform/cdrom/drive.h"
#include "platform/sound/wav_header.h"
#include "playcore/include/source_stream.h"

namespace playcore {

// One thread reads at a time. Abort does nothing: a read of the drive runs to its end.
class CDStream : public zenmo::Implements<ISourceStream> {
 public:
  // A track's file is no longer than this.
  static constexpr int64_t kLargestTrackFile = 44;

  // `path` is that of a track's file, as "D:\Track02.cda". `*result` becomes E_FAIL when
  // it is none, or the disc can't be read; such a stream has no bytes. A result that is a
  // failure already stays, and nothing is opened.
  CDStream(const base::FilePath& path, IUnknown* outer, HRESULT* result);

  HRESULT Abort() override { return S_OK; }
  HRESULT ClearAbort() override { return S_OK; }
  HRESULT GetSize(int64_t* size) override;
  HRESULT GetPosition(int64_t* position) override;
  HRESULT IsEOF(bool* eof) override;
  // E_FAIL unless all bytes come. Those before the end, or before a block that the drive
  // can't read, are delivered and counted.
  HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override;
  // Takes any position; outside the stream Read fails.
  HRESULT Seek(int64_t position) override;

 private:
  bool Open(const base::FilePath& path);
  // What is at hand from the position on; empty when nothing can be had.
  std::span<const uint8_t> BytesAtPosition();
  bool ReadBlock();

  std::unique_ptr<cdrom::Drive> drive_;
  cdrom::Track track_;
  sound::WavHeader header_;
  int64_t size_ = 0;
  int64_t position_ = 0;

  std::vector<uint8_t> block_;  // the sectors read last
  int64_t block_position_ = 0;  // in the stream
};

}  // namespace playcore

// Writes an audio file of one format. A new format is a class of this kind and its
// row in encoder.cc.
#pragma once

#include <fstream>
#include <string>

#include "platform/base/file_path.h"
#include "platform/base/ref_counted.h"

namespace playcore {

// One thread uses it at a time, but any may let go of it. A file that isn't finished
// by then stays as it is.
class Encoder : public base::RefCountedThreadSafe<Encoder> {
 public:
  // `setting` is the bit rate of some formats, in kilobits per second.
  virtual bool Open(const base::FilePath& path, int setting) = 0;
  // Interleaved integer samples. Answers how many frames were accepted: 0 for a
  // failure.
  virtual int Write(const void* pcm, int frames, int sample_rate, int channels,
                    int bits_per_sample) = 0;
  // True when the file is complete, with all that was accepted.
  virtual bool Finish() = 0;
  // Positive when the file will have the tag.
  virtual int SetTag(const std::wstring& key, const std::wstring& value) = 0;

 protected:
  friend class base::RefCountedThreadSafe<Encoder>;
  Encoder() = default;
  virtual ~Encoder() = default;

  // Empties the file, or makes it.
  bool OpenFile(const base::FilePath& path);

  // Without a buffer: a failure shows at once, and what goes unfinished writes
  // nothing into a file that may be another one's by then.
  std::fstream file_;
};

// Open and empty. Null when the format is unknown or can't be written, and when the
// path can't.
scoped_refptr<Encoder> CreateEncoderForFormat(const base::FilePath& path, int format, int setting);

}  // namespace playcore

/*
 * Hands the passing blocks to an encoder without altering them, and reports the recorded time to a
 * sink. The first valid block sets the file's format. Process checks for the end before it writes,
 * so the block that reaches the limit is still written whole and the next call finishes the file.
 */
#include "playcore/audio/record_asp.h"

#include "common/unknown.h"
#include "platform/graph/media_time.h"

namespace playcore {
namespace {

class Event : public zenmo::Implements<IAsyncEvent> {
 public:
  Event(int id, int64_t time, bool is_final) : id_(id), time_(time), is_final_(is_final) {}

  HRESULT GetCookie(int* id) override { return Give(id, id_); }
  HRESULT GetTime(int64_t* time) override { return Give(time, time_); }
  HRESULT IsFinal() override { return is_final_ ? S_OK : S_FALSE; }

 private:
  template <class T>
  static HRESULT Give(T* out, T value) {
    if (!out) return E_POINTER;
    *out = value;
    return S_OK;
  }

  const int id_;
  const int64_t time_;
  const bool is_final_;
};

}  // namespace

RecordASP::RecordASP(scoped_refptr<Encoder> encoder, int64_t max_duration,
                     scoped_refptr<IAsyncEventSink> sink, int id)
    : encoder_(std::move(encoder)), max_duration_(max_duration), sink_(std::move(sink)), id_(id) {}

RecordASP::~RecordASP() {
  // An encoder that took no sound has nothing to finish.
  if (frames_ > 0 && !finished_) encoder_->Finish();
}

int RecordASP::Process(void* data, int* bytes, int sample_rate, int channels, int bits_per_sample) {
  const Format format{sample_rate, channels, bits_per_sample};
  // Also keeps the divisions below from dividing by zero: 4 bits a sample would make a frame of 0
  // bytes.
  if (sample_rate <= 0 || format.frame_bytes() <= 0) return 0;
  if (format_ == Format()) format_ = format;

  // With another format the limit would never be reached.
  const bool is_over = max_duration_ > 0 && (Recorded() >= max_duration_ || format != format_);
  // If Finish fails, the next block tries again.
  if (!finished_ && is_over && encoder_->Finish()) {
    finished_ = true;
    Tell(true);
  }
  // A file has one format: what comes in another one would be noise in it.
  if (!finished_ && format == format_) {
    // Counts what the encoder took, so the reported time stands still when it takes nothing.
    frames_ += encoder_->Write(data, *bytes / format.frame_bytes(), sample_rate, channels,
                               bits_per_sample);
  }
  Tell(false);
  return 0;
}

int64_t RecordASP::Recorded() const { return frames_ * kUnitsPerSecond / format_.sample_rate; }

void RecordASP::Tell(bool is_final) {
  if (!sink_) return;
  // Lives on the stack until OnEvent returns; a sink must not keep it longer.
  Event event(id_, Recorded(), is_final);
  event.AddRef();  // the sink can't free it
  sink_->OnEvent(&event);
}

}  // namespace playcore

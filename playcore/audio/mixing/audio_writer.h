// A renderer that encodes its sound into an M4A file, as fast as it comes.
#pragma once

#include "platform/graph/base_renderer.h"
#include "playcore/tools/encoders/encoder.h"

namespace playcore {

// OnStart comes from the thread that runs the graph, the others from the streaming
// thread. A file ends in one OnFinish or one OnError.
struct IAudioWriterEventSink : IUnknown {
  virtual void OnStart() = 0;
  virtual void OnFinish() = 0;
  virtual void OnError() = 0;
  // 0 to 1, of the way to the graph's stop position.
  virtual void OnProgress(float progress) = 0;

 protected:
  ~IAudioWriterEventSink() = default;
};

// Takes integer PCM. Each connection begins the file anew; without a path, or when
// the file can't be made, the input doesn't connect.
class AudioWriter : public base_classes_port::BaseRenderer {
 public:
  static constexpr CLSID kClsid = GUID::Parse("735D2A19-6D56-492B-A5CF-A4F2729E3005");

  // The sink may be null.
  explicit AudioWriter(scoped_refptr<IAudioWriterEventSink> sink)
      : BaseRenderer(kClsid, "audio_writer", nullptr, nullptr), sink_(std::move(sink)) {}

  // Before the input connects.
  HRESULT SetOutputPath(const wchar_t* path);

  HRESULT CheckMediaType(const MediaType* type) override;
  HRESULT CompleteConnect(IPin* partner) override;
  HRESULT Run(REFERENCE_TIME start) override;

  // No sample waits for the clock. The base still holds it until Run has told the total.
  bool ScheduleSample(IMediaSample* sample) override { return true; }
  HRESULT DoRenderSample(IMediaSample* sample) override;
  HRESULT EndOfStream() override;

 private:
  // Gives the file up.
  void Fail();

  const scoped_refptr<IAudioWriterEventSink> sink_;
  std::wstring path_;
  std::atomic<REFERENCE_TIME> total_{0};

  // From the connection on, the streaming thread's own.
  scoped_refptr<Encoder> encoder_;  // null once the file is finished or given up
  int64_t written_frames_ = 0;
};

}  // namespace playcore

// Agrees with the mixer on the format of its output, and has the engine make samples of it.
#pragma once

#include <atomic>
#include <functional>

#include "playcore/video/evr/presenter_engine.h"

namespace playcore {

// Any thread may call it. The engine and the mixer are called inside its lock.
class MediaTypeNegotiator {
 public:
  // Hears of each attempt to set a type, under the lock.
  using OnMediaType = std::function<void(IMFMediaType* type, bool accepted)>;

  MediaTypeNegotiator(PresenterEngine* engine, OnMediaType on_media_type)
      : engine_(engine), on_media_type_(std::move(on_media_type)) {}

  // Null for none.
  void SetMixer(scoped_refptr<IMFTransform> mixer);

  // Forgets the type, and empties the pool.
  void Clear();
  // Clears, then takes the first of the mixer's types that is uncompressed, fits a back
  // buffer, is progressive, and has its apertures within the frame. Without one it answers
  // the failure to make samples, or else the mixer's when its types ran out.
  HRESULT Renegotiate();

  // Null without one.
  scoped_refptr<IMFMediaType> media_type();
  // Never waits for a negotiation.
  bool has_media_type() const { return media_type_set_; }

 private:
  HRESULT IsMediaTypeSupported(IMFMediaType* type);
  HRESULT SetMediaType(IMFMediaType* type);

  PresenterEngine* const engine_;
  const OnMediaType on_media_type_;

  base::Lock lock_;
  scoped_refptr<IMFTransform> mixer_;
  scoped_refptr<IMFMediaType> media_type_;
  std::atomic<bool> media_type_set_{false};
};

}  // namespace playcore

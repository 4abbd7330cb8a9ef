#include "soundgrade/zmplayer/include/zmplayer.h"

#include "common/unknown.h"
#include "platform/base/native_library.h"
#include "playcore/include/older_player.h"

namespace {

const base::ScopedNativeLibrary* player_core = nullptr;

// The first call loads it. It may be missing, and has no exports then.
const base::ScopedNativeLibrary& PlayerCore() {
  static const base::ScopedNativeLibrary* const library = player_core =
      new base::ScopedNativeLibrary(base::OwnModuleFolder().Append(L"playcore.dll"));
  return *library;
}

// A static object's destructor would also unload it at the end of the process, under the
// threads of objects that were never released. By the time this runs, the loader no longer
// does that.
[[gnu::destructor]] void UnloadPlayerCore() { delete player_core; }

class CodecNameSink : public zenmo::Implements<ICodecNameSink> {
 public:
  explicit CodecNameSink(IPassString* target) : target_(target) {}

  void Reserved3(const wchar_t*) override {}
  void OnCodecName(const wchar_t* name) override {
    if (target_) target_->Set(name);
  }

 private:
  IPassString* const target_;
};

class MediaInfoProbe : public zenmo::Implements<IMediaInfoProbe> {
 public:
  explicit MediaInfoProbe(scoped_refptr<ICorePlayer> player) : player_(std::move(player)) {}

  bool GetMemoryMediaInfo(const void* data, int64_t size, int64_t* duration, int* bit_rate,
                          IPassString* format_name, int* track_count, int* sample_rate,
                          int* channels, int* bits_per_sample) override {
    return player_->GetMediaInfoFromMemory(data, size, duration, bit_rate,
                                           zenmo::Make<CodecNameSink>(format_name).get(),
                                           track_count, sample_rate, channels, bits_per_sample);
  }

 private:
  const scoped_refptr<ICorePlayer> player_;
};

}  // namespace

ZENMO_EXPORT HRESULT CreateMediaInfoProbe(IMediaInfoProbe** out, void*) {
  if (!out) return E_POINTER;
  *out = nullptr;
  auto* create = PlayerCore().Get<decltype(CreateCorePlayer)>(3);
  scoped_refptr<ICorePlayer> player;
  const HRESULT result = create ? create(player.Receive(), nullptr) : E_FAIL;
  if (SUCCEEDED(result)) *out = zenmo::Make<MediaInfoProbe>(std::move(player)).Detach();
  return result;
}
ZENMO_ORDINAL(3, CreateMediaInfoProbe)

ZENMO_EXPORT HRESULT CreateInformationExtracter(IAudioInformationExtracter** out) {
  if (!out) return E_POINTER;
  *out = nullptr;
  auto* create = PlayerCore().Get<decltype(CreateAudioInformationExtracter)>(7);
  return create ? create(out) : E_FAIL;
}
ZENMO_ORDINAL(7, CreateInformationExtracter)

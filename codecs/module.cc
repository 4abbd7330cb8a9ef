// What the library exports.
#include <atomic>

#include "codecs/decoder_filter.h"
#include "codecs/encoders.h"
#include "codecs/format_names.h"
#include "codecs/player_settings.h"
#include "codecs/splitter.h"
#include "codecs/track_type.h"
#include "common/unknown.h"
#include "platform/base/native_library.h"
#include "platform/win32/com.h"
#include "playcore/include/codec_library.h"

namespace codecs {
namespace {

// Objects made by Create and locks taken by LockServer, in one sum. Atomic, as they may come and
// go on different threads.
std::atomic<int> objects_alive{0};

// Counts from outside, so that T needs to know nothing of it. The destructor is virtual, so a
// release through a base class is counted too.
template <class T>
class Counted : public T {
 public:
  explicit Counted(IUnknown* outer) : T(outer) { ++objects_alive; }
  ~Counted() override { --objects_alive; }
};

// Gives the constructor of each class the same signature, which lets kClasses hold them as plain
// function pointers.
template <class T>
zenmo::Unknown* Create(IUnknown* outer) {
  return new Counted<T>(outer);
}

constexpr struct {
  CLSID clsid;
  zenmo::Unknown* (*create)(IUnknown* outer);
} kClasses[] = {
    {Splitter::kClsid, &Create<Splitter>},     {DecoderFilter::kClsid, &Create<DecoderFilter>},
    {CLSID_FlacEncoder, &Create<FlacEncoder>}, {CLSID_M4aEncoder, &Create<M4aEncoder>},
    {CLSID_Mp3Encoder, &Create<Mp3Encoder>},
};

// One factory class serves all rows of kClasses: the function it is given decides what it makes.
class ClassFactory : public zenmo::Implements<IClassFactory> {
 public:
  explicit ClassFactory(zenmo::Unknown* (*create)(IUnknown*)) : create_(create) {}

  HRESULT CreateInstance(IUnknown* outer, REFIID iid, void** out) override {
    if (!out) return E_POINTER;
    *out = nullptr;
    // A part of another object is known to that one alone, by this face.
    if (outer && iid != IID_IUnknown) return CLASS_E_NOAGGREGATION;
    // This reference ends on return. After a successful query the caller's own keeps the object
    // alive; after a failed one nothing here does.
    scoped_refptr<IUnknown> object(create_(outer)->own_unknown());
    return object->QueryInterface(iid, out);
  }
  HRESULT LockServer(BOOL lock) override {
    // A lock counts like a living object, so it keeps the library loaded even when there is none.
    objects_alive += lock ? 1 : -1;
    return S_OK;
  }

 private:
  zenmo::Unknown* (*const create_)(IUnknown*);
};

// A null target means that the host doesn't ask for this value. The cast fits it to the host's
// type, as from the unsigned nSamplesPerSec to int.
template <class T, class Value>
void Give(T* target, Value value) {
  if (target) *target = static_cast<T>(value);
}

}  // namespace
}  // namespace codecs

ZENMO_EXPORT HRESULT DllGetClassObject(REFCLSID clsid, REFIID iid, void** out) {
  if (!out) return E_POINTER;
  *out = nullptr;
  for (const auto& row : codecs::kClasses) {
    if (row.clsid == clsid) {
      // The new factory lives until the end of the statement, long enough for the query to take a
      // reference for the caller.
      return zenmo::Make<codecs::ClassFactory>(row.create)->QueryInterface(iid, out);
    }
  }
  return CLASS_E_CLASSNOTAVAILABLE;
}

// S_FALSE asks the host to keep the library loaded.
ZENMO_EXPORT HRESULT DllCanUnloadNow() { return codecs::objects_alive == 0 ? S_OK : S_FALSE; }

ZENMO_EXPORT void zenmo_SetPlayerConfigDelegate(PlayerSettings* settings) {
  // Only the pointer is kept, and nothing here frees it.
  codecs::g_player_settings = settings;
}
// If the signature strays from the one in the host's header, the build stops.
static_assert(std::is_same_v<decltype(zenmo_SetPlayerConfigDelegate), SetPlayerConfigFunction>);

// Strict or not, libavformat knows one way to look at data.
ZENMO_EXPORT bool QueryMediaInfo(ISourceStream* stream, bool, int64_t* duration, int* bit_rate,
                                 GUID* subtype, int* track_count, int* sample_rate, int* channels,
                                 int* bits_per_sample, int* data_offset, int* data_size) {
  using codecs::Give;
  // Opened without pictures, so track 0 is a sound track and the count is of sound tracks alone. A
  // file that opens has at least one.
  const auto file = codecs::MediaFile::Open(stream);
  // The host's variables stay untouched on failure.
  if (!file) return false;
  const MediaType type = codecs::TypeOfTrack(file->track(0), file->BitRate(0));
  const auto* wave = type.Format<WAVEFORMATEX>();
  Give(duration, file->duration());
  Give(bit_rate, file->BitRate(0));
  Give(subtype, codecs::SubtypeOf(*file, 0));
  Give(track_count, file->track_count());
  Give(sample_rate, wave->nSamplesPerSec);
  Give(channels, wave->nChannels);
  Give(bits_per_sample, wave->wBitsPerSample);
  Give(data_offset, 0);
  Give(data_size, 0);
  return true;
}
static_assert(std::is_same_v<decltype(QueryMediaInfo), QueryMediaInfoFunction>);

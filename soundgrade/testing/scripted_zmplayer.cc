// Stands in for zmplayer.so. Its songs are text files: a sample rate, and then for each run of
// equal spectra their count, their bins, and the bin in which the magnitude falls from 1000 to 1.
#include <fstream>
#include <sstream>
#include <vector>

#include "common/unknown.h"
#include "platform/base/native_library.h"
#include "soundgrade/zmplayer/include/zmplayer.h"

namespace {

struct Probe : zenmo::Implements<IMediaInfoProbe> {
  bool GetMemoryMediaInfo(const void* data, int64_t size, int64_t*, int*, IPassString*, int*,
                          int* sample_rate, int*, int*) override {
    std::istringstream script(std::string(static_cast<const char*>(data), size));
    return static_cast<bool>(script >> *sample_rate);
  }
};

struct Spectrum : zenmo::Implements<IAudioSpectrum> {
  void SetSize(int bins) override { magnitudes.resize(bins, 1); }
  int GetSize() override { return static_cast<int>(magnitudes.size()); }
  int* GetData() override { return magnitudes.data(); }
  std::vector<int> magnitudes;
};

struct Extracter : zenmo::Implements<IAudioInformationExtracter> {
  bool Open(const wchar_t* path) override {
    script.open(base::FilePath(path).AsUTF8());
    int sample_rate;
    return static_cast<bool>(script >> sample_rate);
  }
  bool Seek(double seconds) override { return seconds == 10; }
  void GetInfo(int*, int*, int*, int64_t*, int*) override {}
  bool ExtractSamples(int, int, int, bool, IAudioSampleReceiver*) override { return false; }
  bool ExtractChannels(const int*, int, int, IAudioSampleReceiver**) override { return false; }

  bool ExtractSpectrum(const int*, int, int, IAudioSpectrumReceiver** receivers) override {
    const auto spectrum = zenmo::Make<Spectrum>();
    for (int count, bins, fall; script >> count >> bins >> fall;) {
      spectrum->magnitudes.assign(fall, 1000);
      spectrum->SetSize(bins);
      for (int i = 0; i < count; ++i) {
        if (!receivers[0]->OnSpectrum(spectrum.get())) return true;
      }
    }
    return true;
  }

  std::ifstream script;
};

}  // namespace

ZENMO_EXPORT HRESULT CreateMediaInfoProbe(IMediaInfoProbe** out, void*) {
  *out = zenmo::Make<Probe>().Detach();
  return S_OK;
}
ZENMO_ORDINAL(3, CreateMediaInfoProbe)

ZENMO_EXPORT HRESULT CreateInformationExtracter(IAudioInformationExtracter** out) {
  *out = zenmo::Make<Extracter>().Detach();
  return S_OK;
}
ZENMO_ORDINAL(7, CreateInformationExtracter)

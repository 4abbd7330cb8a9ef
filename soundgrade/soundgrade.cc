#include "soundgrade/soundgrade.h"

#include <cinttypes>
#include <optional>
#include <utility>
#include <vector>

#include "common/unknown.h"
#include "platform/base/numbers.h"
#include "platform/base/strings.h"
#include "soundgrade/mapped_file.h"
#include "soundgrade/my_spectrum_receiver.h"

namespace soundgrade {
namespace {

// A song's beginning is often too quiet to tell.
constexpr double kStartSeconds = 10;
constexpr int kFftSize = 1024;
constexpr size_t kCutoffField = 3;

struct Analysis {
  int sample_rate = 0;
  int bit_rate = 0;
  int channels = 0;
  int cutoff = 0;
  int64_t duration = 0;
  std::wstring format_name = L"[Unknown]";
};

class PassString : public zenmo::Implements<IPassString> {
 public:
  explicit PassString(std::wstring* text) : text_(text) {}

  const wchar_t* Get() override { return text_->c_str(); }
  void Set(const wchar_t* text) override { *text_ = text ? text : L""; }

 private:
  std::wstring* const text_;
};

int MeasureCutoff(IAudioInformationExtracter* extracter, const base::FilePath& path,
                  int sample_rate) {
  if (!extracter->Open(path.value().c_str()) || !extracter->Seek(kStartSeconds)) return 0;
  const auto receiver = zenmo::Make<MySpectrumReceiver>(sample_rate);
  IAudioSpectrumReceiver* receivers[] = {receiver.get()};
  const int channels[] = {0};
  extracter->ExtractSpectrum(channels, 1, kFftSize, receivers);
  return receiver->AverageCutoff();
}

std::optional<Analysis> AnalyzeFile(const AnalyzerContext& context, const base::FilePath& path) {
  const MappedFile file(path);
  if (!context.probe || !context.extracter || !file.data()) return std::nullopt;
  Analysis analysis;
  if (!context.probe->GetMemoryMediaInfo(
          file.data(), file.size(), &analysis.duration, &analysis.bit_rate,
          zenmo::Make<PassString>(&analysis.format_name).get(), nullptr, &analysis.sample_rate,
          &analysis.channels, nullptr)) {
    return Analysis();
  }
  if (analysis.format_name.empty()) analysis.format_name = Analysis().format_name;
  analysis.cutoff = MeasureCutoff(context.extracter.get(), path, analysis.sample_rate);
  return analysis;
}

}  // namespace

bool LoadPlayerCore(AnalyzerContext* context) {
  AnalyzerContext loaded;
  loaded.library = base::ScopedNativeLibrary(base::OwnModuleFolder().Append(L"zmplayer.dll"));
  auto* create_probe = loaded.library.Get<decltype(CreateMediaInfoProbe)>(3);
  auto* create_extracter = loaded.library.Get<decltype(CreateInformationExtracter)>(7);
  if (!create_probe || !create_extracter || FAILED(create_probe(loaded.probe.Receive(), nullptr)) ||
      FAILED(create_extracter(loaded.extracter.Receive()))) {
    return false;
  }
  std::swap(*context, loaded);
  return true;
}

std::wstring BuildResultLine(const base::FilePath& path, const AnalyzerContext& context) {
  const std::optional<Analysis> analysis = AnalyzeFile(context, path);
  if (!analysis) return L"";
  return base::StringPrintf(L"%d|%d|%d|%d|%" PRId64 "|%ls", analysis->sample_rate,
                            analysis->bit_rate, analysis->channels, analysis->cutoff,
                            analysis->duration, analysis->format_name.c_str());
}

int SoundgradeMain(int argc, const char* const* argv) {
  AnalyzerContext context;
  if (argc < 2 || !LoadPlayerCore(&context)) return 0;
  const std::vector<std::wstring> fields =
      base::SplitString(BuildResultLine(base::FilePath::FromUTF8(argv[1]), context), L'|');
  int cutoff = 0;
  if (fields.size() > kCutoffField) base::StringToInt(fields[kCutoffField], &cutoff);
  return cutoff;
}

}  // namespace soundgrade

// The steps of the program: load `zmplayer`, probe the file, judge its spectra.
#pragma once

#include <string>

#include "platform/base/native_library.h"
#include "platform/base/ref_counted.h"
#include "soundgrade/zmplayer/include/zmplayer.h"

namespace soundgrade {

// The objects go before their library.
struct AnalyzerContext {
  base::ScopedNativeLibrary library;
  scoped_refptr<IMediaInfoProbe> probe;
  scoped_refptr<IAudioInformationExtracter> extracter;
};

// From the program's own folder. A failure leaves the context as it was.
bool LoadPlayerCore(AnalyzerContext* context);

// "sample rate|bit rate|channels|cut-off|duration|format". All numbers are 0 for a file that
// isn't recognised, and the line is empty for one that is empty or can't be read.
std::wstring BuildResultLine(const base::FilePath& path, const AnalyzerContext& context);

// The cut-off in Hz of the file that argument 1 names, or 0.
int SoundgradeMain(int argc, const char* const* argv);

}  // namespace soundgrade

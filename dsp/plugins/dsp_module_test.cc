// The built library, loaded and unloaded by a program that isn't linked with it.
#include <gtest/gtest.h>
#include <stdlib.h>

#include <algorithm>
#include <fstream>

#include "dsp/include/dsp_plugin.h"
#include "platform/base/native_library.h"
#include "tests/support/threads.h"
#include "tests/support/waiting.h"

namespace {

using test::CountThreads;

TEST(DspModule, UnloadsWithItsThread) {
  // OrvexIR::LoadIRKernel turns down a path where nothing lies, so there is a file, if one without
  // sound.
  const std::string response = std::string(getenv("XDG_DATA_HOME")) + "/response.wav";
  std::ofstream(response) << "no sound";
  const base::FilePath path = base::OwnModuleFolder().Append(L"dsp.dll");
  // Counted first, so that only the thread that the library adds matters below.
  const int threads = CountThreads("OrvexIR");
  {
    base::ScopedNativeLibrary library(path);
    // The mangled name of DSPPlugin::CreateAudioEffect. It is a static member, so a plain function
    // pointer can call it.
    auto* create = library.Get<bool(uint32_t, const wchar_t*, DSPPlugin**)>(
        "_ZN9DSPPlugin17CreateAudioEffectEjPKwPPS_");
    ASSERT_NE(create, nullptr);
    DSPPlugin* plugin = nullptr;
    ASSERT_TRUE(create(0x80, base::FilePath::FromUTF8(response).value().c_str(), &plugin));
    EXPECT_EQ(CountThreads("OrvexIR"), threads + 1);
    // Within the block: the last release runs the destructor, whose code goes with the library.
    plugin->Release();
  }
  EXPECT_TRUE(test::Eventually([&] { return CountThreads("OrvexIR") == threads; }));
  EXPECT_EQ(std::ranges::count(base::LoadedModules(), base::FilePath(L"dsp.so"),
                               &base::FilePath::BaseName),
            0);
}

}  // namespace

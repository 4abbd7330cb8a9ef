/*
 * Fills a folder with effect libraries and other files, and checks which of them the chain takes.
 */
#include "dsp/plugins/dsp_wrapper.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <set>

#include "platform/base/native_library.h"

namespace {

TEST(DSPWrapper, LoadsTheEffectsBelowAFolder) {
  namespace fs = std::filesystem;
  const fs::path folder = fs::path(getenv("XDG_DATA_HOME")) / "effects";
  const fs::path built = base::OwnModuleFolder().Append(L"effects").AsUTF8();
  fs::create_directories(folder / "below");
  fs::copy(built / "gain_effect.so", folder);
  // Found in spite of its capitals and the folder in between.
  fs::copy(built / "doubling_effect.so", folder / "below" / "DOUBLING.SO");
  fs::copy(built / "doubling_effect.so", folder / "doubling.txt");
  // The name fits, but neither host can load it, so LoadFolder passes over it.
  std::ofstream(folder / "text.so") << "no library";

  auto chain = zenmo::Make<DSPWrapper>();
  std::set<std::wstring> names;
  for (const auto& plugin : chain->LoadFolder(base::FilePath::FromUTF8(folder.string()))) {
    names.insert(plugin->GetName());
    EXPECT_EQ(plugin->GetRefCount(), 2);  // the chain holds it too
    EXPECT_FALSE(plugin->IsActive());
  }
  // Compared as a set, since the order in which files are found isn't part of the promise.
  EXPECT_EQ(names, (std::set<std::wstring>{L"Maker - 增益", L"Doubling"}));
}

}  // namespace

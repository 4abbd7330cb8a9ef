#include "playcore/engine/graph/filter_library.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "common/unknown.h"
#include "platform/base/native_library.h"
#include "platform/base/thread.h"
#include "platform/base/waitable_event.h"
#include "playcore/include/player_settings.h"

namespace playcore {
namespace {

constexpr CLSID kIdle = GUID::Parse("6E1B0F5A-3C1D-4B8E-9F57-0A6D2B7C4E11");
constexpr CLSID kStaying = GUID::Parse("6E1B0F5A-3C1D-4B8E-9F57-0A6D2B7C4E12");

base::FilePath LibraryPath() {
  return base::OwnModuleFolder().Append(L"filters").Append(L"idle_filter.so");
}

bool IsLoaded() {
  return std::ranges::any_of(base::LoadedModules(), [](const base::FilePath& module) {
    return module.BaseName() == LibraryPath().BaseName();
  });
}

class FilterLibraryTest : public testing::Test {
 protected:
  FilterLibraryTest() { thread_.Start(); }

  void Run(const std::function<void()>& task) {
    base::WaitableEvent done(true, false);
    thread_.message_loop()->PostTask("FilterLibraryTest::Run", [&] {
      task();
      done.Signal();
    });
    done.Wait();
  }

  base::Thread thread_{"FilterLibraryTest"};
};

TEST_F(FilterLibraryTest, UnloadsALibraryAfterItsFilter) {
  Run([] {
    scoped_refptr<IBaseFilter> filter = CreateFilterFromDll(LibraryPath(), kIdle);
    ASSERT_TRUE(filter);
    CLSID clsid;
    EXPECT_EQ(filter->GetClassID(&clsid), S_OK);
    EXPECT_EQ(clsid, kIdle);
    // The faces of the filter and of what it is a part of are one object.
    auto identity = zenmo::Query<IUnknown>(filter);
    EXPECT_EQ(zenmo::Query<IUnknown>(zenmo::Query<IBaseFilter>(identity)), identity);
    identity = nullptr;
    filter = nullptr;
    EXPECT_TRUE(IsLoaded());  // the release has come out of its code
  });
  Run([] {});
  EXPECT_FALSE(IsLoaded());
}

TEST_F(FilterLibraryTest, HandsOutTheSettings) {
  const base::ScopedNativeLibrary library(LibraryPath());
  Run([] { CreateFilterFromDll(LibraryPath(), kIdle); });
  EXPECT_EQ(library.Get<void*()>("GetReceivedSettings")(), PlayerSettings::GetInstance());
}

TEST_F(FilterLibraryTest, RefusesWhatIsNotThere) {
  Run([] {
    EXPECT_FALSE(CreateFilterFromDll(LibraryPath(), GUID_NULL));
    EXPECT_FALSE(IsLoaded());
    EXPECT_FALSE(CreateFilterFromDll(base::FilePath(L"/no/such/library.dll"), kIdle));
    EXPECT_FALSE(CreateFilterFromDll(base::FilePath(L"libm.so.6"), kIdle));
  });
}

// The last test: it leaves the library loaded.
TEST_F(FilterLibraryTest, LeavesALibraryThatWantsToStay) {
  Run([] { EXPECT_TRUE(CreateFilterFromDll(LibraryPath(), kStaying)); });
  Run([] {});
  EXPECT_TRUE(IsLoaded());
}

}  // namespace
}  // namespace playcore

#include "platform/win32/com.h"

#include <gtest/gtest.h>

namespace {

constexpr CLSID kClass = GUID::Parse("{22222222-0000-0000-0000-0000000000AB}");

HRESULT Create(IUnknown*, REFIID iid, void** out) {
  EXPECT_EQ(iid, IID_IUnknown);
  *out = reinterpret_cast<void*>(1);
  return S_OK;
}
const RegisteredClass registered(kClass, &Create);

TEST(Com, CreatesWhatWasEntered) {
  void* out = nullptr;
  EXPECT_EQ(CoCreateInstance(kClass, nullptr, IID_IUnknown, &out), S_OK);
  EXPECT_NE(out, nullptr);
  EXPECT_EQ(CoCreateInstance(GUID_NULL, nullptr, IID_IUnknown, &out), REGDB_E_CLASSNOTREG);
  EXPECT_EQ(out, nullptr);
  EXPECT_EQ(CoCreateInstance(kClass, nullptr, IID_IUnknown, nullptr), E_POINTER);
}

TEST(Com, CountsInitialisationOnEachThread) {
  EXPECT_EQ(CoInitialize(nullptr), S_OK);
  EXPECT_EQ(CoInitialize(nullptr), S_FALSE);
  CoUninitialize();
  CoUninitialize();
  EXPECT_EQ(CoInitialize(nullptr), S_OK);
  CoUninitialize();
}

}  // namespace

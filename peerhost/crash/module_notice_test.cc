/*
 * Captures standard error around a single call and compares the text, for names that must give a
 * notice and names that must not.
 */
#include "peerhost/crash/module_notice.h"

#include <gmock/gmock.h>

namespace crash {
namespace {

std::string NoticeFor(const std::wstring& module) {
  testing::internal::CaptureStderr();
  NotifyCrashModule(module);
  return testing::internal::GetCapturedStderr();
}

TEST(NotifyCrashModule, SpeaksOfInputMethodsAndKnownModulesOnly) {
  EXPECT_EQ(NoticeFor(L"pinyin.IME"),
            "错误\n您目前使用的输入法模块为[pinyin.IME].\r\n它可能存在一些问题导致Orvex Kelo退出。"
            "\r\n您可以把该输入法更新到最新版本后再使用Orvex Kelo\n");
  // The table spells this name in mixed case; the notice shows it as it was passed.
  EXPECT_THAT(NoticeFor(L"pychookdll.dll"),
              testing::StartsWith("鹏保宝\n您目前使用的鹏保宝模块为[pychookdll.dll]."));
  // Near misses: no name, an extension's letters without the dot, and a known name with a letter
  // in front.
  for (const wchar_t* other : {L"", L"ime", L"nettrans.so", L"xmshtml.dll"}) {
    EXPECT_EQ(NoticeFor(other), "");
  }
}

}  // namespace
}  // namespace crash

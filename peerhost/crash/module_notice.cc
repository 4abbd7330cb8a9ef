/*
 * Chooses a message by the module's file name, first by its extension and then by a table of whole
 * names, and prints nothing when neither fits.
 */
#include "peerhost/crash/module_notice.h"

#include <cstdio>

#include "platform/base/encodings.h"
#include "platform/base/file_path.h"
#include "platform/base/strings.h"

namespace crash {
namespace {

// Upper and lower case may be mixed here, since the search ignores case.
constexpr struct {
  const wchar_t* module;
  const char* product;
} kKnownModules[] = {
    {L"flash.ocx", "adobe flash"},  {L"mshtml.dll", "微软浏览器"}, {L"urlmon.dll", "微软浏览器"},
    {L"pngfilt.dll", "微软浏览器"}, {L"hookaudio.dll", "YY语音"},  {L"PycHookDll.dll", "鹏保宝"},
    {L"DllInject.dll", "百度杀毒"},
};

void Show(const char* caption, const char* kind, const std::wstring& module, const char* product) {
  std::fprintf(stderr,
               "%s\n您目前使用的%s模块为[%s].\r\n它可能存在一些问题导致Orvex Kelo退出。\r\n"
               "您可以把%s更新到最新版本后再使用Orvex Kelo\n",
               caption, kind, base::WideToUTF8(module).c_str(), product);
}

}  // namespace

void NotifyCrashModule(const std::wstring& module) {
  // The extension is compared with its dot, so a file called just "ime" doesn't count as an input
  // method.
  if (base::EqualsIgnoreCase(base::FilePath(module).Extension(), L".ime")) {
    return Show("错误", "输入法", module, "该输入法");
  }
  for (const auto& known : kKnownModules) {
    // Whole names are compared: "xmshtml.dll" doesn't match "mshtml.dll".
    if (base::EqualsIgnoreCase(module, known.module)) {
      return Show(known.product, known.product, module, known.product);
    }
  }
}

}  // namespace crash

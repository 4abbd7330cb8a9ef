#include "setupaid/machine/internet_cafe.h"

#include <string>

#include "platform/base/encodings.h"
#include "platform/base/settings.h"
#include "platform/win32/registry.h"
#include "setupaid/processes/process_control.h"

namespace setupaid {
namespace {

bool HasKey(const std::wstring& key) { return RegistryKeyExists(L"HKEY_LOCAL_MACHINE\\" + key); }
bool IsRunning(const std::wstring& program) { return FindProcess(program).has_value(); }

constexpr struct {
  int code;
  bool (*test)(const std::wstring& name);
  const wchar_t* name;
} kTraces[] = {
    {0, &HasKey, L"Software\\Hintsoft\\PubwinClient"},
    {0, &HasKey, L"Software\\Hintsoft\\pubwin"},
    {1, &HasKey, L"Software\\Sicent\\wx2004Clt"},
    {2, &HasKey, L"Software\\MpSoft\\smenu"},
    {4, &HasKey, L"Software\\Microsoft\\jingzu"},
    {6, &HasKey, L"Software\\iCafe8"},
    {7, &HasKey, L"Software\\Goyoo\\i8desk"},
    {8, &HasKey, L"Software\\Hintsoft1\\XunShanPro"},
    {9, &HasKey, L"Software\\SyncExpertNetBar"},
    {11, &HasKey, L"Software\\EYOOCLIENTSTATUS"},
    {12, &HasKey, L"Software\\Richtech"},
    {14, &HasKey, L"Software\\杭州顺网信息技术有限公司\\网维大师蝌蚪娱乐平台"},
    {15, &HasKey, L"Software\\Sicent\\WxAdv"},
    {16, &HasKey, L"Software\\Grabsun\\Netsense"},
    {19, &IsRunning, L"网吧游戏外挂总管管理器.exe"},
    {20, &IsRunning, L"QQmenu.exe"},
    {20, &IsRunning, L"Txwu.exe"},
    {21, &IsRunning, L"网吧游戏管理专家2006.exe"},
    {22, &IsRunning, L"connetbar.exe"},
    {24, &HasKey, L"Software\\MpSoft\\scon"},
    {26, &IsRunning, L"wbc.exe"},
    {27, &IsRunning, L"sunflowerTools.exe"},
    {30, &HasKey, L"Software\\MpSoft\\VOD"},
    {31, &IsRunning, L"LBSserver.exe"},
    {32, &HasKey, L"Software\\QvodNetBar\\install"},
    {33, &IsRunning, L"TLnbLdr.exe"},
    {35, &IsRunning, L"DeepinStatus.exe"},
    {36, &HasKey, L"Software\\Microsoft\\Windows\\CurrentVersion\\Uninstall\\网升游戏更新客户端"},
};

// Of the vendor whose key is named after its web domain.
constexpr int kDomainCode = 37;

}  // namespace

int DetectInternetCafe() {
  for (const auto& trace : kTraces) {
    if (trace.test(trace.name)) return trace.code;
  }
  const std::wstring domain = base::UTF8ToWide(base::GetSetting("SETUP_CAFE_DOMAIN", ""));
  return !domain.empty() && HasKey(L"Software\\" + domain) ? kDomainCode : kNoInternetCafe;
}

}  // namespace setupaid

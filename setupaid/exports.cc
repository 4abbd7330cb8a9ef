// What each export pops, calls and pushes; include/setupaid.h tells what they are for.
#include <new>

#include "platform/base/encodings.h"
#include "platform/base/guid.h"
#include "platform/base/native_library.h"
#include "setupaid/files/file_checks.h"
#include "setupaid/files/gbk_conversion.h"
#include "setupaid/files/setup_log.h"
#include "setupaid/files/start_menu.h"
#include "setupaid/frame/plugin.h"
#include "setupaid/machine/identifiers.h"
#include "setupaid/network/transfers.h"

// The body that follows sees `plugin` and its `stack`.
#define SETUPAID_EXPORT(name)                                                    \
  static void Run_##name(Plugin& plugin, InstallerStack& stack);                 \
  ZENMO_EXPORT void name(void*, int, wchar_t*, StackEntry**, ExtraParameters*) { \
    Plugin& plugin = Plugin::Enter();                                            \
    Run_##name(plugin, plugin.stack);                                            \
  }                                                                              \
  static void Run_##name(Plugin& plugin, InstallerStack& stack)

namespace setupaid {
namespace {

// Sizes of buffers, with the terminating zero.
constexpr size_t kPathSize = 260;
constexpr size_t kCommandSize = 4096;
constexpr size_t kNameSize = 128;
constexpr size_t kUrlSize = 2048;
constexpr size_t kGuidSize = 64;
constexpr size_t kShortFieldSize = 8;

base::FilePath PopPath(InstallerStack& stack) { return base::FilePath(stack.PopString(kPathSize)); }

WaitLimit PopWait(InstallerStack& stack) {
  const int ms = stack.PopInt();
  if (ms == -1) return std::nullopt;
  return base::TimeDelta::FromMilliseconds(static_cast<uint32_t>(ms));
}

void PushOutcome(InstallerStack& stack, const ProgramRunner::Outcome& outcome) {
  stack.PushInt(outcome.status);
  stack.PushInt(outcome.exit_code);
}

void PushText(InstallerStack& stack, const std::wstring& text) {
  stack.PushInt(!text.empty());
  stack.PushString(text);
}

// For what has no counterpart on this system.
void Refuse(InstallerStack& stack, int arguments) {
  while (arguments-- > 0) stack.PopString(kPathSize);
  stack.PushInt(0);
}

// For work that holds a whole file in memory: false or empty when the file is too large.
template <class Work, class... Arguments>
auto WithinMemory(Work work, const Arguments&... arguments) -> decltype(work(arguments...)) {
  try {
    return work(arguments...);
  } catch (const std::bad_alloc&) {
    return {};
  }
}

}  // namespace

ZENMO_EXPORT void k00(void*, int string_size, wchar_t*, StackEntry** stack_top,
                      ExtraParameters* extra) {
  Plugin::Enter().Initialize(string_size, stack_top, extra);
}

SETUPAID_EXPORT(k01) {
  stack.PushInt(1);
  stack.PushString(GetAdapterMacList());
}

SETUPAID_EXPORT(k02) { PushText(stack, L"{" + base::UTF8ToWide(base::GenerateGUID()) + L"}"); }

SETUPAID_EXPORT(k03) {
  const WaitLimit first_wait = PopWait(stack);
  const WaitLimit second_wait = PopWait(stack);
  stack.PushInt(plugin.processes.QuitRunningPlayer(first_wait, second_wait));
}

SETUPAID_EXPORT(k04) { stack.PushInt(GetFileVersionNumber(PopPath(stack))); }
SETUPAID_EXPORT(k05) { PushText(stack, GetFileVersionText(PopPath(stack))); }

SETUPAID_EXPORT(k06) {
  const std::wstring command = stack.PopString(kCommandSize);
  PushOutcome(stack, plugin.programs.RunHidden(command, PopWait(stack)));
}

SETUPAID_EXPORT(k07) { stack.PushInt(plugin.programs.Start(stack.PopString(kCommandSize))); }

SETUPAID_EXPORT(k08) {
  const int handle = stack.PopInt();
  PushOutcome(stack, plugin.programs.WaitAndClose(handle, PopWait(stack)));
}

SETUPAID_EXPORT(k09) { stack.PushInt(FindProcess(stack.PopString(kNameSize)).has_value()); }
SETUPAID_EXPORT(k10) { stack.PushInt(plugin.processes.KillProcess(stack.PopString(kNameSize))); }

SETUPAID_EXPORT(k11) { stack.PushInt(PinToStartMenu(PopPath(stack))); }
SETUPAID_EXPORT(k12) { stack.PushInt(UnpinFromStartMenu(PopPath(stack))); }
SETUPAID_EXPORT(k13) { Refuse(stack, 1); }
SETUPAID_EXPORT(k14) { Refuse(stack, 1); }
SETUPAID_EXPORT(k15) { Refuse(stack, 2); }
SETUPAID_EXPORT(k16) { Refuse(stack, 1); }

SETUPAID_EXPORT(k17) { stack.PushInt(CanWriteExclusively(PopPath(stack))); }
SETUPAID_EXPORT(k18) { Refuse(stack, 1); }
SETUPAID_EXPORT(k19) { stack.PushInt(WithinMemory(&ConvertGbkFileToUtf16, PopPath(stack))); }
SETUPAID_EXPORT(k20) { stack.PushInt(WithinMemory(&ConvertGbkFileToUtf8, PopPath(stack))); }

SETUPAID_EXPORT(k21) {
  const base::FilePath path = PopPath(stack);
  stack.PushInt(FileCrcMatches(path, stack.PopString(kPathSize)));
}

SETUPAID_EXPORT(k22) { PushText(stack, WithinMemory(&JoinSetupLog, PopPath(stack))); }
SETUPAID_EXPORT(k23) { PushText(stack, WithinMemory(&EncodeSetupLog, PopPath(stack))); }

SETUPAID_EXPORT(k24) {
  const base::FilePath path = PopPath(stack);
  stack.PushInt(WithinMemory(&TrimIniSection, path, stack.PopString(kPathSize)));
}

SETUPAID_EXPORT(k25) {
  const std::wstring url = stack.PopString(kUrlSize);
  const base::FilePath path = PopPath(stack);
  stack.PushInt(plugin.workers.Start([url, path] { DownloadToFile(url, path); }));
}

SETUPAID_EXPORT(k26) {
  ReportContext& context = plugin.reports.context();
  context.base_folder = PopPath(stack);
  context.channel = stack.PopString(kShortFieldSize);
  context.version = stack.PopString(kShortFieldSize);
}

SETUPAID_EXPORT(k27) { plugin.reports.context().guid = stack.PopString(kGuidSize); }
SETUPAID_EXPORT(k28) { plugin.reports.context().install_type = stack.PopInt(); }

SETUPAID_EXPORT(k29) {
  const int type = stack.PopInt();
  stack.PushInt(plugin.reports.SendStatistics(type, stack.PopInt()));
}

SETUPAID_EXPORT(k30) { stack.PushInt(plugin.reports.SendInstallReport(stack.PopInt())); }

SETUPAID_EXPORT(k31) {
  const int id = stack.PopInt();
  stack.PushInt(plugin.reports.SendLogReport(id, stack.PopInt()));
}

SETUPAID_EXPORT(k32) { stack.PushInt(plugin.reports.SendLinkReport(stack.PopInt())); }
SETUPAID_EXPORT(k33) { stack.PushInt(plugin.reports.SendLifecycleReport()); }

SETUPAID_EXPORT(k34) {
  const int state = plugin.reports.context().is_net_bar() ? 2 : 1;
  stack.PushInt(plugin.reports.SendStatistics(stack.PopInt(), state));
}

}  // namespace setupaid

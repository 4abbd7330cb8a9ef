// Tells the user when another maker's module has crashed the service.
#pragma once

#include <string>

namespace crash {

// Writes a caption and a text to standard error for an input method or a module that is
// known to do so, by its file name in any case; nothing for all others.
void NotifyCrashModule(const std::wstring& module);

}  // namespace crash

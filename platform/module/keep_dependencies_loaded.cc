// A part of every shared library of ours: it can be unloaded, but the libraries that it links
// stay. Few of them are made to go. ALSA loses its configuration, FFmpeg and cairo their
// tables, and a name look-up of libcurl runs on in a thread that nobody waits for.
#include <dlfcn.h>
#include <link.h>

namespace {

// `_DYNAMIC` is this library's own dynamic section.
const char* StringTable() {
  const ElfW(Dyn)* entry = _DYNAMIC;
  while (entry->d_tag != DT_STRTAB) ++entry;
  return reinterpret_cast<const char*>(entry->d_un.d_ptr);
}

[[gnu::constructor]] void KeepDependenciesLoaded() {
  for (const ElfW(Dyn)* entry = _DYNAMIC; entry->d_tag != DT_NULL; ++entry) {
    if (entry->d_tag != DT_NEEDED) continue;
    dlopen(StringTable() + entry->d_un.d_val, RTLD_LAZY | RTLD_NOLOAD);  // and never closed
  }
}

}  // namespace

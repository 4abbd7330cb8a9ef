// Keeps ALSA's own reports off the standard error of whatever program this is.
#pragma once

// ALSA declares snd_lib_error_set_local outside its own extern "C".
extern "C" {
#include <alsa/asoundlib.h>
}

namespace sound {

// For the calling thread, while the object lives. A handler that the host has set
// for the process stays as it is.
class QuietAlsa {
 public:
  QuietAlsa() : before_(snd_lib_error_set_local(&Drop)) {}
  QuietAlsa(const QuietAlsa&) = delete;
  QuietAlsa& operator=(const QuietAlsa&) = delete;
  ~QuietAlsa() { snd_lib_error_set_local(before_); }

 private:
  static void Drop(const char*, int, const char*, int, const char*, va_list) {}

  const snd_local_error_handler_t before_;
};

}  // namespace sound

// Effect libraries of other makers may throw anything, where a host expects
// answers.
#pragma once

namespace dsp {

// False when the call threw. The library must stay loaded around this: what it
// throws may need its code to go away.
template <class Call>
bool CallOutside(Call&& call) {
  try {
    call();
    return true;
  } catch (...) {
    return false;
  }
}

}  // namespace dsp

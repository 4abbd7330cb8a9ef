// A part of every benchmark, so that none can forget it.
#include "tests/support/stay_off_the_network.h"

namespace {

[[maybe_unused]] const bool before_main = (test::StayOffTheNetwork(), true);

}  // namespace

// How long the sharing of songs waits. Tests shorten these.
#pragma once

#include "platform/base/time.h"

struct SharingWaits {
  // From the end of the last session to the reading of the database.
  base::TimeDelta before_load = base::TimeDelta::FromSeconds(5);
  // From the load to the first check for songs that are due, and between two checks.
  base::TimeDelta between_checks = base::TimeDelta::FromMinutes(30);
  // Between two looks for batches without an answer, and how old these must be.
  base::TimeDelta between_resends = base::TimeDelta::FromSeconds(15);
  base::TimeDelta for_answer = base::TimeDelta::FromMilliseconds(2500);
};

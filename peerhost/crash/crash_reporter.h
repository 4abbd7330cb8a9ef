// The service's program as the reporter of a crash: a sound process that the crash handler
// starts, and that looks at its parent from outside.
#pragma once

// The first thing that main asks, before it takes any lock of the service.
bool IsCrashReporter(int argc, char** argv);

// Writes the report. 0 when there is one, else 1.
int RunCrashReporter();

// How quickly a server answers.
#pragma once

// Export 4 of the player core. Opens the address as a player would, on the caller's thread,
// and downloads nothing. The milliseconds that it took, or -1 when it doesn't open.
extern "C" int TimeStreamOpen(const wchar_t* url);

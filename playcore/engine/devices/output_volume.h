// The volume that the system gives this process, beneath the player's own.
#pragma once

namespace playcore {

// Whether the process had loaded "Sonilatch.so" when this was first asked. That module
// keeps the session's volume itself.
bool IsSonilatchLoaded();

// Sets the session's volume to full and unmutes it, unless that module is loaded. Fails
// quietly.
void ResetOutputVolume();

}  // namespace playcore

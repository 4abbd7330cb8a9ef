// Estimates the frequency at which a lossy encoder has cut a song off.
//
//   soundgrade FILE
//
// Prints it in Hz, or 0 for every failure. The exit code is always 0: its eight bits can't
// hold the number.
#include <csignal>
#include <cstdio>

#include "soundgrade/soundgrade.h"

int main(int argc, char** argv) {
  std::signal(SIGPIPE, SIG_IGN);  // whoever reads may have gone
  std::printf("%d\n", soundgrade::SoundgradeMain(argc, argv));
  return 0;
}

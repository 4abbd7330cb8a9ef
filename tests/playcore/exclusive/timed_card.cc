/*
 * Emulates a sound card behind ALSA's interface for external I/O plug-ins. Transfer queues what a
 * playing stream writes, and Pointer works out from the clock how many frames are due and moves
 * their bytes to the card's record of played sound. A timer descriptor wakes the stream once a
 * period. When the clock catches up with the data, Pointer reports -EPIPE, and ALSA has to prepare
 * the stream before it can start again. All streams share one global card, through which a test
 * reads the sound, unplugs the card or asks for an underrun.
 */
#include "tests/playcore/exclusive/timed_card.h"

#define PIC  // ALSA's plug-ins are shared libraries
#include <alsa/asoundlib.h>
#include <alsa/pcm_external.h>
#include <sys/timerfd.h>

#include <chrono>
#include <cstring>

#include "platform/base/native_library.h"

namespace {

TimedCard card;
// Playback is 0 and capture 1, as in ALSA's stream type.
std::atomic<bool> in_use[2];  // by direction

// ALSA's structure is the base, so the pointer that ALSA hands to each callback can be cast back
// to the whole stream.
struct Stream : snd_pcm_ioplug_t {
  bool plays() const { return stream == SND_PCM_STREAM_PLAYBACK; }
  // 100 stereo frames take 400 bytes at 16 bits and 800 in words of 32.
  size_t BytesOf(size_t frames) const { return snd_pcm_format_size(format, frames * channels); }

  bool running = false;
  std::chrono::steady_clock::time_point start;
  // Both count frames since the card was prepared.
  int64_t position = 0;
  int64_t transferred = 0;
  // Holds the frames between `position` and `transferred`; it stays empty for capture.
  std::string unplayed;
};

Stream& StreamOf(snd_pcm_ioplug_t* io) { return *static_cast<Stream*>(io); }

// The timer stands for the card's interrupt.
int SetRunning(snd_pcm_ioplug_t* io, bool running) {
  StreamOf(io).running = running;
  StreamOf(io).start = std::chrono::steady_clock::now();
  // 1024 frames at 44,100 Hz give 23,219,954 ns. The longest period, 65,536 bytes, stays well
  // under the second that tv_nsec can hold. Zero disarms the timer.
  const timespec period{0, running ? static_cast<long>(io->period_size * 1e9 / io->rate) : 0};
  const itimerspec timer{period, period};
  return timerfd_settime(io->poll_fd, 0, &timer, nullptr);
}

// Both counters and the queue must go back to zero together, or Pointer would play bytes that
// belong to other frames.
int Prepare(snd_pcm_ioplug_t* io) {
  Stream& stream = StreamOf(io);
  stream.position = stream.transferred = 0;
  stream.unplayed.clear();
  return card.unplugged ? -ENODEV : SetRunning(io, false);
}

// The lock is for `heard`, which a test calls on another thread. A capturing stream has an empty
// queue, so nothing is added.
void PlayOut(Stream* stream, size_t frames) {
  std::lock_guard hold(card.mutex);
  card.played.append(stream->unplayed, 0, stream->BytesOf(frames));
  stream->unplayed.erase(0, stream->BytesOf(frames));
}

snd_pcm_sframes_t Pointer(snd_pcm_ioplug_t* io) {
  Stream& stream = StreamOf(io);
  if (card.unplugged) return -ENODEV;
  if (stream.running) {
    const std::chrono::duration<double> elapsed = std::chrono::steady_clock::now() - stream.start;
    // Playback can't pass what has been written; capture can't run more than one buffer ahead of
    // what has been read.
    const int64_t limit = stream.transferred + (stream.plays() ? 0 : io->buffer_size);
    const int64_t due = static_cast<int64_t>(elapsed.count() * io->rate);
    // After 10 ms at 44,100 Hz 441 frames are due; if only 300 were written, it stops at 300. A
    // requested xrun jumps straight to the limit, so the queued bytes still count as played and
    // none are lost. The exchange makes one request cause one xrun.
    const int64_t reached = card.xrun_due.exchange(false) ? limit : std::min(due, limit);
    PlayOut(&stream, reached - stream.position);
    stream.position = reached;
    // ALSA takes the error as an underrun or overrun. The position stays put from here until
    // Prepare.
    if (reached == limit) {
      stream.running = false;
      return -EPIPE;
    }
  }
  // ALSA wants a place in the ring: frame 5000 in a buffer of 4096 is 904.
  return stream.position % io->buffer_size;
}

snd_pcm_sframes_t Transfer(snd_pcm_ioplug_t* io, const snd_pcm_channel_area_t* areas,
                           snd_pcm_uframes_t offset, snd_pcm_uframes_t frames) {
  Stream& stream = StreamOf(io);
  // Only interleaved access is offered, so the first area holds both channels and the offset
  // counts whole frames.
  char* data = static_cast<char*>(areas->addr) + stream.BytesOf(offset);
  if (stream.plays()) {
    stream.unplayed.append(data, stream.BytesOf(frames));
  } else {
    std::memset(data, TimedCard::kCapturedByte, stream.BytesOf(frames));
  }
  // This moves the limit in Pointer on, for both directions.
  stream.transferred += frames;
  return frames;
}

int TellEvents(snd_pcm_ioplug_t* io, pollfd*, unsigned, unsigned short* events) {
  uint64_t periods = 0;
  // The read takes the expirations away; otherwise the descriptor would stay readable and poll
  // would return at once each time. It doesn't block, so without an expiration it fails and no
  // event is told.
  const bool due = read(io->poll_fd, &periods, sizeof(periods)) > 0;
  *events = !due ? 0 : StreamOf(io).plays() ? POLLOUT : POLLIN;
  return 0;
}

// The direction is freed while `io` can still be read, before the stream is deleted.
int Close(snd_pcm_ioplug_t* io) {
  close(io->poll_fd);
  in_use[io->stream] = false;
  delete &StreamOf(io);
  return 0;
}

const snd_pcm_ioplug_callback_t kCallbacks = [] {
  snd_pcm_ioplug_callback_t callbacks{};
  callbacks.start = [](snd_pcm_ioplug_t* io) { return SetRunning(io, true); };
  callbacks.stop = [](snd_pcm_ioplug_t* io) { return SetRunning(io, false); };
  callbacks.pointer = &Pointer;
  callbacks.transfer = &Transfer;
  callbacks.close = &Close;
  callbacks.prepare = &Prepare;
  callbacks.poll_revents = &TellEvents;
  return callbacks;
}();

void LimitFormats(snd_pcm_ioplug_t* io) {
  const unsigned access = SND_PCM_ACCESS_RW_INTERLEAVED;
  const unsigned formats[] = {SND_PCM_FORMAT_S16_LE, SND_PCM_FORMAT_DSD_U32_BE};
  snd_pcm_ioplug_set_param_list(io, SND_PCM_IOPLUG_HW_ACCESS, 1, &access);
  snd_pcm_ioplug_set_param_list(io, SND_PCM_IOPLUG_HW_FORMAT, std::size(formats), formats);
  snd_pcm_ioplug_set_param_minmax(io, SND_PCM_IOPLUG_HW_CHANNELS, 2, 2);
  // One-bit audio at 2,822,400 Hz in words of 32 bits needs 88,200 frames a second, hence the
  // upper end.
  snd_pcm_ioplug_set_param_minmax(io, SND_PCM_IOPLUG_HW_RATE, 44100, 88200);
  snd_pcm_ioplug_set_param_minmax(io, SND_PCM_IOPLUG_HW_PERIOD_BYTES, 128, 65536);
  snd_pcm_ioplug_set_param_minmax(io, SND_PCM_IOPLUG_HW_PERIODS, 2, 32);
}

}  // namespace

// The test and ALSA load the same library, so both see this one card.
ZENMO_EXPORT TimedCard* GetTimedCard() { return &card; }

#pragma GCC visibility push(default)
extern "C" {

// ALSA calls this for each PCM of the type. The exchange claims the direction in one step, so of
// two simultaneous opens one gets -EBUSY.
SND_PCM_PLUGIN_DEFINE_FUNC(timed) {
  if (card.unplugged) return -ENODEV;
  if (in_use[stream].exchange(true)) return -EBUSY;
  auto* io = new Stream{};
  io->version = SND_PCM_IOPLUG_VERSION;
  io->poll_fd = timerfd_create(CLOCK_MONOTONIC, TFD_NONBLOCK | TFD_CLOEXEC);
  // A timer descriptor becomes readable even for playback; TellEvents turns that into POLLOUT.
  io->poll_events = POLLIN;
  io->callback = &kCallbacks;
  const int result = snd_pcm_ioplug_create(io, name, stream, mode);
  // The limits are attached to the PCM that the create call has made, so they can't be set
  // earlier.
  if (result >= 0) LimitFormats(io);
  *pcmp = io->pcm;
  return result;
}
SND_PCM_PLUGIN_SYMBOL(timed)

}  // extern "C"
#pragma GCC visibility pop

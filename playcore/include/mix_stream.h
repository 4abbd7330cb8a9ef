// A recorded voice, and how it is to be mixed with its song.
//
// ISingingControl::GetMixStream hands one out after a recording. The host listens
// to the mix through ICorePlayer2::OpenStreamWithMixer, adjusts it, and has it
// written into a file. Times are in units of 100 ns.
#pragma once

#include "platform/win32/unknown.h"
#include "playcore/include/source_stream.h"

// What becomes of a job, told on the thread "MixStream". A job that isn't cancelled
// ends in exactly one OnFinish or one OnError. An event may call the mix stream,
// and release it.
struct IMixStreamEvents : IUnknown {
  virtual void OnError() = 0;
  virtual void OnFinish() = 0;
  virtual void OnProgress(float progress) = 0;  // 0 to 1

 protected:
  ~IMixStreamEvents() = default;
};

// Any thread may call. It has no interface id: whoever needs it is given the
// pointer. A host may implement it for OpenStreamWithMixer, which asks for the
// voice's stream, its start and the two volumes, on threads of the player.
struct IMixStream : IUnknown {
  // A WAVE file of integer samples with a plain header, heard from byte 48 on. Mixes
  // move its position. False without a voice; the three setters below answer false then, too.
  virtual bool GetVoiceStream(ISourceStream** out) = 0;
  // Moves the voice against the music; positive is later. A mix that is under way
  // follows at its next seek.
  virtual bool SetVoiceOffset(int milliseconds) = 0;
  // Where in the song the voice begins, with the offset.
  virtual int64_t GetVoiceStart() = 0;
  // Volumes are held within 0 to 100, and act at once.
  virtual int GetVoiceVolume() = 0;
  virtual bool SetVoiceVolume(int percent) = 0;
  virtual int GetMusicVolume() = 0;
  virtual bool SetMusicVolume(int percent) = 0;
  // Where in the song the voice ends, without the offset.
  virtual int64_t GetVoiceEnd() = 0;
  // Of the music in the jobs that follow: hundredths of an octave, -100 to 100.
  virtual void SetPitch(int pitch) = 0;
  virtual int GetPitch() = 0;

  // Begins a job that writes the song, from its start to the end of the voice, into
  // an M4A file. A job that still runs is cancelled. False when there is no thread
  // for it. Songs of float samples and files of several streams end in OnError.
  // `reserved` is only held; `events` may be null.
  //
  // The job borrows the players' equaliser, the host's effects and a volume above
  // 100: they are in the file, and a song that plays meanwhile goes without them.
  // So does the job of another mix stream that begins meanwhile.
  //
  // The job goes on when the mix stream is released. It has to end before the
  // library is unloaded or the process ends.
  virtual bool MixStreamToFile(ISourceStream* music, IUnknown* reserved,
                               IMixStreamEvents* events) = 0;
  // Ends the job without an event; its file stays unfinished. False before the first
  // job.
  virtual bool CancelMix() = 0;
  // For the jobs that follow. At first it is the path of the recording.
  virtual bool SetOutputPath(const wchar_t* path) = 0;

 protected:
  ~IMixStream() = default;
};

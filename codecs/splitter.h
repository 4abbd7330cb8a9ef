// Plays whatever libavformat reads: one output pin for each sound track, and an
// optional one for H.264 pictures.
#pragma once

#include <condition_variable>
#include <deque>
#include <mutex>

#include "codecs/media_file.h"
#include "codecs/player_settings.h"
#include "codecs/splitter_pins.h"
#include "platform/graph/base_filter.h"
#include "platform/graph/filter_graph.h"
#include "playcore/include/base_buffering_control.h"
#include "playcore/include/fault_translator.h"
#include "playcore/include/sync_media_data_pusher.h"

namespace codecs {

// Each connected track has a thread from Pause to Stop. It takes its packets from
// a queue, and reads on when that is empty; what it finds of the other tracks goes
// into theirs. While those are full, it waits for another track to go on.
//
// A stream that is still arriving is read by one more thread instead, ahead of the sound,
// and the listener of IBufferingControl hears when that runs short.
//
// A seek ends the threads and starts new ones; the first of them moves the file.
//
// In synchronous mode there are neither threads nor queues: PushRange reads and delivers.
class Splitter : public zenmo::ImplementsOn<base_classes_port::BaseFilter, IMediaSeeking,
                                            BufferingControl, ISyncMediaDataPusher> {
 public:
  static constexpr CLSID kClsid = GUID::Parse("D0F0AAB1-5A81-4FEC-82FA-C992AA968389");

  explicit Splitter(IUnknown* outer);
  ~Splitter() override;

  // The output pins in the order of their tracks, then the input.
  int GetPinCount() override { return static_cast<int>(outputs_.size()) + 1; }
  base_classes_port::BasePin* GetPin(int index) override;
  HRESULT Pause() override;
  HRESULT Stop() override;

  // IMediaSeeking: what a graph asks of a splitter. Absolute positions only.
  HRESULT GetDuration(LONGLONG* out) override;
  HRESULT GetStopPosition(LONGLONG* out) override;
  HRESULT SetPositions(LONGLONG* current, DWORD current_flags, LONGLONG* stop,
                       DWORD stop_flags) override;

  // ISyncMediaDataPusher
  HRESULT PushRange(int64_t start, int64_t stop) override;
  HRESULT EnableSyncMode() override;

  // For the input pin. A stream without a track that we know fails.
  HRESULT Open(scoped_refptr<IAsyncReader> reader);
  void Close();

  // For the output pins, on their threads. Nothing at the end.
  std::optional<MediaFile::Packet> NextPacket(int track);
  // The track takes no more packets: the others don't wait for it.
  void OnTrackEnded(int track);
  // False when a processor fault or a failed allocation has ended the work.
  bool RunGuarded(const std::function<void()>& work);
  bool IsCancelled() const { return cancelled_; }

  // For pins that are made while it is open.
  const MediaFile* file() const { return file_.get(); }

 private:
  struct Queue {
    struct Entry {
      MediaFile::Packet packet;
      int64_t mark;  // how much the track has to be heard in this run, with this packet
    };

    // Of the packet, what lies before `from` isn't heard.
    void Push(MediaFile::Packet packet, int64_t from);

    std::deque<Entry> packets;
    int64_t last_end = 0;
    int64_t last_mark = 0;
    int64_t bytes = 0;
    bool wanted = true;
  };

  // BufferingControl
  int64_t ContainerDuration() override { return duration_; }
  PlayerSettings* settings() override { return g_player_settings; }

  HRESULT StartStreaming();
  void StopStreaming();
  // S_FALSE when the file ends before `to`.
  HRESULT PushPackets(int64_t from, int64_t to);

  // The whole work of the thread for an arriving stream.
  void ReadAhead();
  bool IsFarEnoughAhead();  // under the lock
  bool IsBufferFull();

  bool AreQueuesFull() const;  // under the lock

  // Under the lock, of which it lets go while it reads.
  void ReadPacket(std::unique_lock<std::mutex>* hold);

  base::Lock lock_;
  SplitterInputPin input_;
  std::vector<std::unique_ptr<SplitterOutputPin>> outputs_;
  // Whoever still holds a pin holds the filter, not the pin.
  std::vector<std::unique_ptr<SplitterOutputPin>> former_outputs_;

  scoped_refptr<IAsyncReader> reader_;
  scoped_refptr<IFaultTranslator> translator_;  // may be null
  std::unique_ptr<MediaFile> file_;
  std::atomic<int64_t> duration_{0};
  std::atomic<int64_t> stop_position_{-1};  // negative for none
  int64_t start_position_ = 0;
  bool sync_mode_ = false;
  bool streaming_ = false;
  std::atomic<bool> cancelled_{false};

  std::mutex queues_mutex_;  // for what follows
  std::condition_variable changed_;
  std::vector<Queue> queues_;
  std::optional<int64_t> seek_target_;
  bool reading_ = false;  // a thread is using the file
  bool at_end_ = false;
  bool prebuffering_ = false;  // the tracks wait until there is enough to begin with
  int blocked_tracks_ = 0;     // of sound, that have no packet though much has been read

  base::Thread read_ahead_thread_{"Codec read-ahead"};
};

}  // namespace codecs

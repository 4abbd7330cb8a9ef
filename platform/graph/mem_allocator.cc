/*
 * Keeps a fixed pool of buffers and lends them out. SetProperties settles count and layout, Commit
 * builds the samples, GetBuffer takes one from the free list or waits for one, and a sample's last
 * Release puts it back and wakes a waiter. One mutex guards the properties, the committed flag and
 * both lists; the fields of a sample belong to whoever holds it.
 */
#include "platform/graph/mem_allocator.h"

#include <new>
#include <optional>

namespace base_classes_port {

// Its references are its own: the last one gives it back instead of destroying
// it. While it is out it keeps the allocator alive.
class MemAllocator::Sample final : public IMediaSample {
 public:
  // The block has align - 1 spare bytes, so that rounding the address up still leaves `size` bytes
  // behind it. The leading size_t{0} makes the whole sum unsigned and wide, where adding LONGs
  // could overflow.
  Sample(MemAllocator* allocator, const AllocatorProperties& properties)
      : allocator_(allocator),
        size_(properties.size),
        memory_(new BYTE[size_t{0} + properties.prefix + properties.align - 1 + properties.size]) {
    auto address = reinterpret_cast<uintptr_t>(memory_.get()) + properties.prefix;
    // Works only for a power of two, which SetProperties ensures. With align 64 the mask is 63,
    // and address 130 becomes (130 + 63) & ~63 = 192.
    const uintptr_t mask = properties.align - 1;
    data_ = reinterpret_cast<BYTE*>((address + mask) & ~mask);
  }

  // For the next user, who holds the only reference.
  void Reset() {
    references_ = 1;
    length_ = size_;
    has_start_ = has_end_ = has_media_time_ = false;
    sync_point_ = preroll_ = discontinuity_ = false;
    stream_id_ = AM_STREAM_MEDIA;
    type_.reset();
  }

  HRESULT QueryInterface(REFIID iid, void** out) override {
    if (!out) return E_POINTER;
    *out = nullptr;
    if (iid != IID_IUnknown && iid != IMediaSample::kIid) return E_NOINTERFACE;
    AddRef();
    *out = static_cast<IMediaSample*>(this);
    return S_OK;
  }
  ULONG AddRef() override { return ++references_; }
  ULONG Release() override {
    // The count is kept in a local because the sample may already have a new user, or be
    // destroyed, once TakeBack has run.
    const ULONG left = --references_;
    if (left == 0) {
      // Takes over the reference that GetBuffer added. If it is the last one, the allocator dies
      // at the end of this block, after TakeBack has let go of the mutex, and this sample dies
      // with it.
      scoped_refptr<MemAllocator> allocator = scoped_refptr<MemAllocator>::Adopt(allocator_);
      allocator->TakeBack(this);
    }
    return left;
  }

  HRESULT GetPointer(BYTE** out) override {
    if (!out) return E_POINTER;
    *out = data_;
    return S_OK;
  }
  LONG GetSize() override { return size_; }
  LONG GetActualDataLength() override { return length_; }
  HRESULT SetActualDataLength(LONG length) override {
    if (length < 0 || length > size_) return VFW_E_BUFFER_OVERFLOW;
    length_ = length;
    return S_OK;
  }

  HRESULT GetTime(REFERENCE_TIME* start, REFERENCE_TIME* end) override {
    if (!start || !end) return E_POINTER;
    // A start without an end still fills both values: start 5 gives end 6, and the result code
    // tells that the end is made up.
    if (!has_start_) return VFW_E_SAMPLE_TIME_NOT_SET;
    *start = start_;
    *end = has_end_ ? end_ : start_ + 1;
    return has_end_ ? S_OK : VFW_S_NO_STOP_TIME;
  }
  HRESULT SetTime(const REFERENCE_TIME* start, const REFERENCE_TIME* end) override {
    // Two nulls clear the times; a start alone is allowed, an end alone is not.
    if (end && !start) return E_INVALIDARG;
    has_start_ = start != nullptr;
    has_end_ = end != nullptr;
    if (start) start_ = *start;
    if (end) end_ = *end;
    return S_OK;
  }
  HRESULT GetMediaTime(LONGLONG* start, LONGLONG* end) override {
    if (!start || !end) return E_POINTER;
    if (!has_media_time_) return VFW_E_SAMPLE_TIME_NOT_SET;
    *start = media_start_;
    *end = media_end_;
    return S_OK;
  }
  HRESULT SetMediaTime(const LONGLONG* start, const LONGLONG* end) override {
    // Unlike SetTime, this takes both values or neither.
    if (!start != !end) return E_INVALIDARG;
    has_media_time_ = start != nullptr;
    if (start) {
      media_start_ = *start;
      media_end_ = *end;
    }
    return S_OK;
  }

  HRESULT IsSyncPoint() override { return sync_point_ ? S_OK : S_FALSE; }
  HRESULT SetSyncPoint(BOOL value) override { return Set(&sync_point_, value); }
  HRESULT IsPreroll() override { return preroll_ ? S_OK : S_FALSE; }
  HRESULT SetPreroll(BOOL value) override { return Set(&preroll_, value); }
  HRESULT IsDiscontinuity() override { return discontinuity_ ? S_OK : S_FALSE; }
  HRESULT SetDiscontinuity(BOOL value) override { return Set(&discontinuity_, value); }

  HRESULT GetMediaType(MediaType* out) override {
    if (!out) return E_POINTER;
    if (!type_) return S_FALSE;
    *out = *type_;
    return S_OK;
  }
  HRESULT SetMediaType(const MediaType* type) override {
    type_ = type ? std::optional(*type) : std::nullopt;
    return S_OK;
  }

  DWORD GetStreamId() override { return stream_id_; }
  HRESULT SetStreamId(DWORD id) override {
    stream_id_ = id;
    return S_OK;
  }

 private:
  static HRESULT Set(bool* flag, BOOL value) {
    *flag = value != FALSE;
    return S_OK;
  }

  // Not counted here: the allocator owns its samples, so a lasting reference would be a cycle.
  // GetBuffer adds one for the time the sample is out.
  MemAllocator* const allocator_;
  const LONG size_;
  const std::unique_ptr<BYTE[]> memory_;
  // Points into memory_, aligned, with at least `prefix` bytes in front of it.
  BYTE* data_;

  std::atomic<ULONG> references_{0};
  LONG length_ = 0;
  bool has_start_ = false;
  bool has_end_ = false;
  bool has_media_time_ = false;
  REFERENCE_TIME start_ = 0;
  REFERENCE_TIME end_ = 0;
  LONGLONG media_start_ = 0;
  LONGLONG media_end_ = 0;
  bool sync_point_ = false;
  bool preroll_ = false;
  bool discontinuity_ = false;
  DWORD stream_id_ = AM_STREAM_MEDIA;
  std::optional<MediaType> type_;
};

MemAllocator::MemAllocator(const char*, IUnknown* outer, HRESULT*) : ImplementsOn(outer) {}
MemAllocator::~MemAllocator() = default;

HRESULT MemAllocator::SetProperties(const AllocatorProperties* requested,
                                    AllocatorProperties* actual) {
  if (!requested || !actual) return E_POINTER;
  AllocatorProperties wanted = *requested;
  if (wanted.align == 0) wanted.align = 1;
  // n & (n - 1) clears the lowest set bit, so only a power of two gives 0: 64 & 63 is 0, but 48 &
  // 47 is 32.
  if (wanted.align < 0 || (wanted.align & (wanted.align - 1)) != 0) return VFW_E_BADALIGN;
  if (wanted.count < 0 || wanted.size < 0 || wanted.prefix < 0) return E_INVALIDARG;

  std::lock_guard hold(mutex_);
  if (committed_) return VFW_E_ALREADY_COMMITTED;
  // A sample that is out is missing from free_. Clearing samples_ then would free memory that its
  // holder still uses.
  if (free_.size() != samples_.size()) return VFW_E_BUFFERS_OUTSTANDING;
  free_.clear();
  samples_.clear();
  *actual = properties_ = wanted;
  return S_OK;
}

HRESULT MemAllocator::GetProperties(AllocatorProperties* out) {
  if (!out) return E_POINTER;
  std::lock_guard hold(mutex_);
  *out = properties_;
  return S_OK;
}

HRESULT MemAllocator::Commit() {
  std::lock_guard hold(mutex_);
  if (committed_) return S_OK;
  if (properties_.count == 0 || properties_.size == 0) return VFW_E_SIZENOTSET;
  // Samples from an earlier Commit are used again; SetProperties empties the list when the layout
  // changes.
  if (samples_.empty()) {
    try {
      // Built aside and moved in last, so that running out of memory leaves both lists empty and a
      // later Commit can try again. After the reserve, filling free_ can't throw.
      std::vector<std::unique_ptr<Sample>> samples;
      for (LONG i = 0; i < properties_.count; ++i) {
        samples.push_back(std::make_unique<Sample>(this, properties_));
      }
      free_.reserve(samples.size());
      for (const auto& sample : samples) free_.push_back(sample.get());
      samples_ = std::move(samples);
    } catch (const std::bad_alloc&) {
      return E_OUTOFMEMORY;
    }
  }
  committed_ = true;
  return S_OK;
}

HRESULT MemAllocator::Decommit() {
  std::lock_guard hold(mutex_);
  // Frees no memory, and samples that are out stay valid. All waiters must wake, since each of
  // them now has to give up.
  committed_ = false;
  changed_.notify_all();
  return S_OK;
}

HRESULT MemAllocator::GetBuffer(IMediaSample** out) {
  if (!out) return E_POINTER;
  *out = nullptr;
  std::unique_lock hold(mutex_);
  // Blocks while the pool is committed but empty. Decommit ends the wait too, hence the second
  // look at committed_, which refuses even if a buffer is free.
  changed_.wait(hold, [this] { return !committed_ || !free_.empty(); });
  if (!committed_) return VFW_E_NOT_COMMITTED;
  Sample* sample = free_.back();
  free_.pop_back();
  sample->Reset();
  AddRef();  // the sample's, until it comes back
  *out = sample;
  return S_OK;
}

void MemAllocator::TakeBack(Sample* sample) {
  std::lock_guard hold(mutex_);
  free_.push_back(sample);
  // One buffer came back, so one waiter is enough.
  changed_.notify_one();
}

}  // namespace base_classes_port

/*
 * Hands out what has arrived of a stream and goes to the stream with nothing at hand only outside
 * a search. The position is kept here: Seek just notes it, and Read moves the stream there first.
 * While SearchArrivedPart runs, search_end_ takes the place of the size for Read and GetSize.
 */
#include "codecs/arriving_input.h"

#include <algorithm>

#include "common/unknown.h"

namespace codecs {

std::unique_ptr<ArrivingInput> ArrivingInput::For(scoped_refptr<ISourceStream> stream) {
  auto buffering = zenmo::Query<ISourceStreamBuffering>(stream);
  if (!buffering) return nullptr;
  std::unique_ptr<ArrivingInput> input(new ArrivingInput);
  input->stream_ = std::move(stream);
  input->buffering_ = std::move(buffering);
  return input;
}

int64_t ArrivingInput::ArrivedFrom(int64_t position) {
  int64_t bytes = 0;
  return SUCCEEDED(buffering_->GetBufferedAhead(position, &bytes)) ? std::max<int64_t>(bytes, 0)
                                                                   : 0;
}

bool ArrivingInput::HasAllArrived() {
  int64_t size = 0;
  // An unknown or zero size counts as not all arrived.
  return SUCCEEDED(stream_->GetSize(&size)) && size > 0 && ArrivedFrom(0) >= size;
}

HRESULT ArrivingInput::Read(void* buffer, uint32_t length, uint32_t* read) {
  *read = 0;
  // With 100 bytes arrived, a read of 4,096 gets at most 100. With none, 1 is asked for, so that
  // the stream itself waits or reports its end; in a search the answer is S_FALSE instead.
  const int64_t at_hand =
      search_end_ >= 0 ? search_end_ - position_ : std::max<int64_t>(ArrivedFrom(position_), 1);
  if (at_hand <= 0) return S_FALSE;
  HRESULT result = stream_->Seek(position_);
  if (FAILED(result)) return result;
  result = stream_->Read(buffer, static_cast<uint32_t>(std::min<int64_t>(length, at_hand)), read);
  position_ += *read;
  return result;
}

HRESULT ArrivingInput::Seek(int64_t position) {
  position_ = position;
  return S_OK;
}

HRESULT ArrivingInput::GetSize(int64_t* size) {
  if (search_end_ < 0) return stream_->GetSize(size);
  *size = search_end_;
  return S_OK;
}

HRESULT ArrivingInput::IsEOF(bool* eof) { return stream_->IsEOF(eof); }

void ArrivingInput::SearchArrivedPart(const std::function<void()>& search) {
  int64_t before = 0;
  stream_->GetPosition(&before);
  // Off before the arrived part is measured, and on again only when the stream is back at its old
  // position.
  buffering_->SetFlag(FALSE);
  search_end_ = ArrivedFrom(0);
  search();
  search_end_ = -1;
  stream_->Seek(before);
  buffering_->SetFlag(TRUE);
}

}  // namespace codecs

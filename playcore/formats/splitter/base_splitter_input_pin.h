// The input pin of a splitter.
#pragma once

#include "platform/graph/base_pin.h"

namespace playcore {

class BaseSplitter;

// Takes bytes from a pin that answers IAsyncReader.
class BaseSplitterInputPin : public base_classes_port::BasePin {
 public:
  BaseSplitterInputPin(BaseSplitter* splitter, base::Lock* lock, HRESULT* result);

  // Null while unconnected.
  IAsyncReader* reader() const { return reader_.get(); }

  HRESULT CheckMediaType(const MediaType* type) override { return S_OK; }
  HRESULT CheckConnect(IPin* partner) override;
  HRESULT CompleteConnect(IPin* partner) override;
  HRESULT BreakConnect() override;
  HRESULT BeginFlush() override { return E_NOTIMPL; }
  HRESULT EndFlush() override { return E_NOTIMPL; }

 private:
  BaseSplitter* const splitter_;
  scoped_refptr<IAsyncReader> reader_;
};

}  // namespace playcore

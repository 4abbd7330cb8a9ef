// nettrans.so, loaded and started.
#pragma once

#include <string>

#include "nettrans/include/nettrans.h"
#include "platform/base/native_library.h"
#include "platform/base/ref_counted.h"

namespace whole_host {

// What it has handed out is released before it. Failures throw.
class NetworkCore {
 public:
  explicit NetworkCore(const base::FilePath& work_folder);
  ~NetworkCore() { network_->Stop(); }

  INetwork* network() const { return network_.get(); }
  scoped_refptr<ISourceStream> OpenFile(const std::string& path) const;

 private:
  const base::ScopedNativeLibrary library_{base::OwnModuleFolder().Append(L"nettrans.so")};
  scoped_refptr<INetwork> network_;
};

}  // namespace whole_host

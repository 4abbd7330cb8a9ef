/*
 * Keeps the wanted path and the kernel loaded from it. LoadIRKernel notes the path and posts a
 * task, DoLoadIRKernel reads the file on the loader's thread, and kernel() gives out what is there
 * at the moment.
 */
#include "dsp/plugins/orvex_ir.h"

#include "dsp/plugins/system_volume.h"
#include "platform/base/at_exit.h"
#include "platform/base/files.h"

namespace dsp {
namespace {

// Convolving halves the level.
constexpr double kCompensation = 1.5;

}  // namespace

OrvexIR* OrvexIR::Get() { return base::LazyInstance<OrvexIR>::Get(); }

OrvexIR::OrvexIR() { thread_.Start(); }

bool OrvexIR::LoadIRKernel(const std::wstring& path, const void* owner) {
  if (!base::PathExists(base::FilePath(path))) return false;
  {
    base::AutoLock hold(owner_lock_);
    // The former owner's raise goes first, so a second load leaves a factor of 1.5 and not 2.25.
    if (owner_) ScaleSystemVolume(1 / kCompensation);
    owner_ = owner;
    ScaleSystemVolume(kCompensation);
  }
  {
    base::AutoLock hold(lock_);
    // The same path again keeps its kernel in use while the file is read anew.
    if (path != requested_path_) kernel_ = {};
    requested_path_ = path;
  }
  thread_.task_runner()->PostTask("OrvexIR::LoadIRKernel", [this] { DoLoadIRKernel(); });
  return true;
}

void OrvexIR::ReleaseOwner(const void* owner) {
  base::AutoLock hold(owner_lock_);
  // When A and then B have loaded, A's release changes nothing: the raise is B's by now.
  if (owner != owner_) return;
  owner_ = nullptr;
  ScaleSystemVolume(1 / kCompensation);
}

void OrvexIR::DoLoadIRKernel() {
  std::wstring path;
  {
    // Only the copy is made under the lock, so kernel() never waits for a file to be read.
    base::AutoLock hold(lock_);
    path = requested_path_;
  }
  const COrvexIR::Kernel loaded = COrvexIR::LoadKernelFile(base::FilePath(path).AsUTF8());
  const COrvexIR::Kernel current = kernel();
  // Whoever plays with the same sound already isn't disturbed.
  if (loaded[0] && current[0] && *loaded[0] == *current[0] && *loaded[1] == *current[1]) return;
  base::AutoLock hold(lock_);
  // A newer request has a task of its own, which comes next.
  if (path == requested_path_) kernel_ = loaded;
}

COrvexIR::Kernel OrvexIR::kernel() const {
  base::AutoLock hold(lock_);
  return kernel_;
}

}  // namespace dsp

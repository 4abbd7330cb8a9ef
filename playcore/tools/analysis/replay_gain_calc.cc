#include "playcore/include/replay_gain_calc.h"

#include "common/unknown.h"
#include "platform/base/native_library.h"

namespace playcore {
namespace {

// There is no measurement, so nothing that it is told needs keeping.
class ReplayGainCalc : public zenmo::Implements<IReplayGainCalc> {
 public:
  void Init(const wchar_t*, int) override {}
  void Start() override {}
  void Stop() override {}
  double GetGain() override { return 0.0; }
};

}  // namespace
}  // namespace playcore

ZENMO_EXPORT HRESULT CreateReplayGainCalc(IReplayGainCalc** out) {
  if (!out) return E_POINTER;
  *out = zenmo::Make<playcore::ReplayGainCalc>().Detach();
  return S_OK;
}
ZENMO_ORDINAL(1, CreateReplayGainCalc)

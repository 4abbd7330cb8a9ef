#include "peerhost/service/bandwidth_run.h"

#include "peerhost/bandwidth_test/bandwidth_schedule.h"
#include "peerhost/service/session_list.h"
#include "platform/base/message_loop.h"

namespace transfer {

void BandwidthRun::set_waits(const zenmo_network::BandwidthWaits& waits) {
  upload_.set_waits(waits);
  download_.set_waits(waits);
}

void BandwidthRun::StartIfDue(scoped_refptr<INetwork> network) {
  if (!zenmo_network::IsBandwidthRunDue(base::Time::Now())) return;
  download_.set_network(std::move(network));
  upload_.set_callback(ToListener(&BandwidthRun::OnUploadBandwidthTest));
  download_.set_callback(ToListener(&BandwidthRun::OnDownloadBandwidthTest));
  upload_.Start();
}

void BandwidthRun::Stop() {
  stopped_ = true;
  upload_.Stop();
  download_.Stop();
}

zenmo_network::Measurement::Callback BandwidthRun::ToListener(void (BandwidthRun::*handler)(int)) {
  return [this, handler, loop = base::MessageLoop::current()->task_runner()](int figure) {
    loop->PostTask(FROM_HERE, [this, handler, figure] {
      if (!stopped_) (this->*handler)(figure);
    });
  };
}

void BandwidthRun::OnUploadBandwidthTest(int figure) {
  upload_.Stop();
  download_.Start();
  sessions_->Tell(&NetworkNotices::NotifyUploadBandwidth, figure);
}

void BandwidthRun::OnDownloadBandwidthTest(int figure) {
  download_.Stop();
  sessions_->Tell(&NetworkNotices::NotifyDownloadBandwidth, figure);
  zenmo_network::RecordBandwidthRun(base::Time::Now());
}

}  // namespace transfer

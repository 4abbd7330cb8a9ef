// A host of all four libraries, with the transfer service beside it. Its arguments:
//
//   SONG     is played through a group of effects. Meanwhile its lyrics are downloaded, and the
//            service fetches "page"
//   FILE     is played afterwards, bit for bit, from a stream of the network core
//   URL      of the server for lyrics and page, with its closing "/"
//   FOLDER   gets the lyrics and the file "page"
#include <fcntl.h>

#include <cstdio>

#include "dsp/include/dsp_manager.h"
#include "host/descriptor_stream.h"
#include "host/printing_sink.h"
#include "platform/win32/child_process.h"
#include "playcore/include/dsp_config.h"
#include "playcore/include/player_config.h"
#include "tests/peerhost/requests/started_service.h"
#include "tests/whole_system/host/check.h"
#include "tests/whole_system/host/lyrics.h"
#include "tests/whole_system/host/network_core.h"

namespace whole_host {
namespace {

struct Player {
  explicit Player(const base::ScopedNativeLibrary& playcore) {
    auto* create = playcore.Get<decltype(CreatePlayer2)>("CreatePlayer2");
    Check(create && create(core.Receive(), &sink, nullptr) == S_OK, "the player object");
    sink.set_player(core.get());
  }

  void Play(const scoped_refptr<ISourceStream>& stream) {
    core->OpenStream(stream.get(), nullptr, nullptr);
    core->Play();
  }

  PrintingSink sink;
  scoped_refptr<ICorePlayer2> core;
};

scoped_refptr<DSPPlugin> AddEffect(DSPPlugin::Effect effect, DSPManager* manager) {
  scoped_refptr<DSPPlugin> plugin;
  Check(DSPPlugin::CreateAudioEffect(effect, L"", plugin.Receive()), "an effect");
  plugin->Enable(true);
  manager->AddPlugin(plugin.get(), 0);
  return plugin;
}

// The equaliser raises 1000 Hz, and the right channel comes later than the left.
scoped_refptr<IExternalDSPSet> MakeEffects() {
  DSPManager manager;
  const float decibels[11] = {0, 0, 0, 0, 0, 0, 12};
  AddEffect(DSPPlugin::kEqualizer, &manager)->SetPersistenceData(decibels, sizeof(decibels));
  AddEffect(DSPPlugin::kSurround, &manager);
  return manager.InitDspManager();
}

std::string Fetch(transfer::TestHost* session, const std::string& url) {
  session->Send(transfer::C::kCurlGet, R"({"serialID":"1","url":")" + url + "\"}");
  const transfer::TestHost::Answer answer = session->Await(transfer::C::kHttpReply);
  Check(answer.Integer("responseCode") == 200, "the service's request: " + answer.text);
  return answer.body;
}

void Run(const std::string& song, const std::string& file, const std::string& url,
         const base::FilePath& folder) {
  const base::ScopedNativeLibrary playcore(base::OwnModuleFolder().Append(L"playcore.so"));
  const NetworkCore network_core(folder);
  const auto service = ChildProcess::Start({base::OwnModuleFolder().Append(L"peerhost").AsUTF8()});
  auto channel = service ? transfer::ConnectToService(transfer::kLimit) : nullptr;
  Check(channel != nullptr, "a session with the service");
  transfer::TestHost session(std::move(channel));
  transfer::StartCore(&session);

  {
    Player player(playcore);
    zenmo::Query<IDSPConfig2>(player.core)->SetExternalDSPSet(MakeEffects().get());
    player.Play(zenmo::Make<DescriptorStream>(base::ScopedFD(open(song.c_str(), O_RDONLY))));
    DownloadLyrics(network_core.network(), url, L"Singer - Title", folder);
    Check(base::ReplaceFile(folder.Append(L"page"), Fetch(&session, url + "page")), "the page");
    Check(player.sink.WaitForEnd(), "playing " + song);
  }
  {
    Player player(playcore);
    Check(zenmo::Query<IPlayerConfig2>(player.core)->SelectOutputDevice(L"WASAPI:File"),
          "the device that plays bit for bit");
    player.Play(network_core.OpenFile(file));
    Check(player.sink.WaitForEnd(), "playing " + file);
  }

  session.Leave();
  Check(service->Wait(transfer::kLimit) && service->exit_code() == 0, "the end of the service");
}

}  // namespace
}  // namespace whole_host

ZENMO_EXPORT bool RunHost(int argc, char** argv) {
  try {
    whole_host::Check(argc == 5, "SONG FILE URL FOLDER");
    whole_host::Run(argv[1], argv[2], argv[3], base::FilePath::FromUTF8(argv[4]));
    return true;
  } catch (const std::exception& failure) {
    puts(failure.what());
    return false;
  }
}

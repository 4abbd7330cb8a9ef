// What the factories hand out, and how long it lives.
#include <algorithm>
#include <array>

#include "tests/nettrans/file_transport/transfer_objects.h"

namespace nettrans_testing {
namespace {

TEST(Factories, RefuseNullPointers) {
  const P2POpenRequest request;
  EXPECT_EQ(NETTRANS_EXPORT(CreateKeyManagerInstance)(nullptr), E_POINTER);
  EXPECT_EQ(NETTRANS_EXPORT(CreateP2PInstance)(nullptr, nullptr, nullptr), E_POINTER);
  EXPECT_EQ(NETTRANS_EXPORT(CreateUploaderInstance)(nullptr, nullptr), E_POINTER);
  EXPECT_EQ(NETTRANS_EXPORT(CreateP2PDataStream)(&request, nullptr, nullptr), E_POINTER);
  EXPECT_EQ(NETTRANS_EXPORT(CreateP2PDataStream)(nullptr, nullptr, nullptr), E_POINTER);
  EXPECT_EQ(NETTRANS_EXPORT(CreateISourceStream)(L"song", nullptr, nullptr), E_POINTER);
  EXPECT_EQ(NETTRANS_EXPORT(CreateEncyptFileInstance)(nullptr, nullptr), E_POINTER);
  EXPECT_FALSE(NETTRANS_EXPORT(IsEncryptionedStream)(nullptr, nullptr));

  // The pointer starts as a non-null value that is never followed, so finding nullptr afterwards
  // proves that the factory cleared it although it refused the request.
  auto* peers = reinterpret_cast<IP2PDataStream*>(1);
  EXPECT_EQ(NETTRANS_EXPORT(CreateP2PDataStream)(nullptr, nullptr, &peers), E_POINTER);
  EXPECT_EQ(peers, nullptr);
  auto* file = reinterpret_cast<ISourceStream*>(1);
  EXPECT_EQ(NETTRANS_EXPORT(CreateISourceStream)(nullptr, nullptr, &file), E_POINTER);
  EXPECT_EQ(file, nullptr);
}

TEST(Factories, NeedNoOtherObjectAndGiveOneReference) {
  IP2P* p2p;
  IUploader* uploader;
  IEncryptFile* file;
  // A null network and null keys are accepted here; a null out pointer is what the test above sees
  // refused.
  ASSERT_EQ(NETTRANS_EXPORT(CreateP2PInstance)(nullptr, nullptr, &p2p), S_OK);
  ASSERT_EQ(NETTRANS_EXPORT(CreateUploaderInstance)(nullptr, &uploader), S_OK);
  ASSERT_EQ(NETTRANS_EXPORT(CreateEncyptFileInstance)(nullptr, &file), S_OK);
  for (IUnknown* object : std::array<IUnknown*, 3>{p2p, uploader, file}) {
    void* face;
    EXPECT_EQ(object->QueryInterface(ISourceStream::kIid, &face), E_NOINTERFACE);
    // Zero left after one Release() means that the factory gave out a single reference, and that
    // the failed QueryInterface() didn't add another.
    EXPECT_EQ(object->Release(), 0u);
  }
}

TEST(Factories, GiveObjectsThatAreReleasedInAnyOrder) {
  std::array order = {0, 1, 2, 3};
  // Starts sorted and runs through all 24 orders; next_permutation() reports found as false once
  // it wraps round to the first.
  do {
    // Detach() hands the reference to the test, so that the network can be released by index like
    // the other three.
    INetwork* const network = CreateNetwork().Detach();
    IKeyManager* keys;
    IP2P* p2p;
    IUploader* uploader;
    ASSERT_EQ(NETTRANS_EXPORT(CreateKeyManagerInstance)(&keys), S_OK);
    ASSERT_EQ(NETTRANS_EXPORT(CreateP2PInstance)(network, keys, &p2p), S_OK);
    ASSERT_EQ(NETTRANS_EXPORT(CreateUploaderInstance)(network, &uploader), S_OK);
    // What the callbacks hold shows when the objects have gone.
    const auto held = std::make_shared<int>();
    // Each callback keeps a copy of held, so its count stays above 1 for as long as one of them is
    // alive.
    keys->SetKeyReceivedCallback([held](auto...) {});
    p2p->SetReadyCallback([held] {});
    uploader->SetFileInfoCallback([held](const auto&) {});
    uploader->QueryUploadFileInfo(1, kHash, 1001);

    IUnknown* const objects[] = {network, keys, p2p, uploader};
    // In some orders the network or the keys go before the objects that were created with them, so
    // those must hold on to what they still use.
    for (int index : order) objects[index]->Release();
    // Only the test's own copy is left. A cycle or a leaked object would keep a callback, and with
    // it a higher count.
    EXPECT_EQ(held.use_count(), 1);
  } while (std::ranges::next_permutation(order).found);
}

}  // namespace
}  // namespace nettrans_testing

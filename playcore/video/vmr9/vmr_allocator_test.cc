#include "playcore/video/vmr9/vmr_allocator.h"

#include <gtest/gtest.h>

#include "platform/shared/testing/test_window.h"
#include "platform/video/direct3d/surfaces.h"
#include "platform/video/renderers/surface_feeder.h"

namespace playcore {
namespace {

class VMRAllocatorTest : public testing::Test {
 protected:
  VMRAllocatorTest() { allocator_->AdviseNotify(zenmo::Make<video::SurfaceFeeder>().get()); }

  HRESULT Initialize(D3DFORMAT format, DWORD flags, DWORD count = 2) {
    VMR9AllocationInfo info{flags, 32, 16, format, D3DPOOL_DEFAULT, count, {0, 0}, {32, 16}};
    return allocator_->InitializeDevice(0, &info, &count);
  }
  HRESULT GetSurface(DWORD index) {
    return allocator_->GetSurface(0, index, 0, surface_.Receive());
  }

  test::TestWindow window_{64, 64};
  HRESULT made_ = E_FAIL;
  const scoped_refptr<VMRAllocator> allocator_ =
      scoped_refptr<VMRAllocator>::Adopt(new VMRAllocator(&made_, window_.handle()));
  scoped_refptr<IDirect3DSurface9> surface_;
};

TEST_F(VMRAllocatorTest, AnswersAFailedAllocationAndKeepsNoEmptySlot) {
  ASSERT_EQ(made_, S_OK);
  EXPECT_EQ(Initialize(D3DFMT_NV12, 0, 0), E_INVALIDARG);
  // YUV can't be a texture: only without the render target's flag there is a second try.
  EXPECT_EQ(Initialize(D3DFMT_NV12, VMR9AllocFlag_TextureSurface), S_OK);
  EXPECT_EQ(GetSurface(1), S_OK);
  EXPECT_EQ(GetSurface(2), E_FAIL);
  EXPECT_EQ(Initialize(D3DFMT_NV12, VMR9AllocFlag_3DRenderTarget), D3DERR_INVALIDCALL);
  EXPECT_EQ(GetSurface(0), E_FAIL);
}

TEST_F(VMRAllocatorTest, PresentsRgbTexturesButCannotCopyThem) {
  const RECT place{0, 0, 64, 64};
  allocator_->SetVideoPosition(nullptr, &place);
  ASSERT_EQ(Initialize(D3DFMT_X8R8G8B8, VMR9AllocFlag_3DRenderTarget), S_OK);
  ASSERT_EQ(GetSurface(0), S_OK);
  video::FillPixels(video::MemorySurface::From(surface_.get())->picture(), 0xFFFFFF);
  VMR9PresentationInfo info{surface_.get()};
  ASSERT_EQ(allocator_->PresentImage(0, &info), S_OK);
  // Without an aspect ratio it is fitted by its size.
  const test::Picture shown = test::ReadPicture(window_.handle());
  EXPECT_EQ(shown.At(32, 15), 0u);
  EXPECT_EQ(shown.At(32, 16), 0xFFFFFFu);

  BYTE* image = nullptr;
  EXPECT_EQ(allocator_->GetCurrentImage(&image), E_FAIL);
  EXPECT_EQ(allocator_->RepaintVideo(window_.handle()), E_POINTER);
  LONG height = 0;
  EXPECT_EQ(allocator_->GetNativeVideoSize(nullptr, &height, nullptr, nullptr), S_OK);
  EXPECT_EQ(height, 16);
}

}  // namespace
}  // namespace playcore

// The system's video renderers, by class id. All take FORMAT_VideoInfo2 alone, and none
// deinterlaces. The thread that creates one gets the messages of its window.
#pragma once

#include "platform/win32/com.h"

// Takes NV12, YV12 and YUY2, and leaves time and drawing to a presenter, without which it
// doesn't connect: see evr/evr_interfaces.h.
inline constexpr CLSID CLSID_EnhancedVideoRenderer =
    GUID::Parse("FA10746C-9B63-4B6C-BC49-FC300EA5F256");
// VMR-7 and VMR-9 take the same formats: see renderers/vmr_interfaces.h.
inline constexpr CLSID CLSID_VideoMixingRenderer =
    GUID::Parse("B87BEB7B-8D29-423F-AE4D-6582C10175AC");
inline constexpr CLSID CLSID_VideoMixingRenderer9 =
    GUID::Parse("51B4ABF3-748F-4E3B-A276-C828330E926A");
// What draws for a renderless VMR-7.
inline constexpr CLSID CLSID_AllocPresenter = GUID::Parse("99D54F63-1A69-41AE-AA4D-C976EB3F0713");
// Takes 32-bit RGB, and shows it in a window of its own: see renderers/video_window.h.
inline constexpr CLSID CLSID_VideoRenderer = GUID::Parse("70E102B0-5556-11CE-97C0-00AA0055595A");
// A transform filter from NV12, YV12 and YUY2 to 32-bit RGB.
inline constexpr CLSID CLSID_AVIDec = GUID::Parse("CF49D4E0-1115-11CE-B03A-0020AF0BA770");

// Whoever includes this header can create the classes.
bool RegisterVideoClasses();
inline const bool kVideoClassesRegistered = RegisterVideoClasses();

// The device layers that the core can draw with.
//
// A layer registers its entry before the program starts:  static const DdiLayer s_layer(GrApi::DIRECT3D_9, Execute);
#pragma once

#include "Graphics/Core/Ddi.h"

#include <utility>

enum class GrApi : uint32_t
{
    AUTOMATIC = 0,     // the core chooses
    DIRECT3D_8 = 2,
    DIRECT3D_9 = 3,
    NONE = 4     // there is no device
};

// What ENUMERATE must answer for the core to choose an API by itself.
constexpr uint32_t DDI_CAPS_UNUSABLE = 0x8000;             // and this bit must be clear
constexpr uint32_t DDI_CAPS_VERTEX_SHADERS = 0x100000;     // for Direct3D 9

// Here rather than in a source, so that a layer needs nothing of the core but its headers.
inline constinit DdiExecuteProc g_ddiLayers[static_cast<size_t>(GrApi::NONE)] = {};

// Answers the entry that stood before. Null takes the layer away.
inline DdiExecuteProc DdiSetLayer(GrApi api, DdiExecuteProc execute)
{
    return std::exchange(g_ddiLayers[static_cast<size_t>(api)], execute);
}

struct DdiLayer
{
    DdiLayer(GrApi api, DdiExecuteProc execute) { DdiSetLayer(api, execute); }
};

// The device layers that the core can draw with.
//
// A layer registers its entry before the program starts:  static const DdiLayer s_layer(GrApi::DIRECT3D_9, Execute);
#pragma once

#include "Graphics/Core/Ddi.h"
#include "Graphics/Core/DdiCaps.h"

#include <utility>

enum class GrApi : uint32_t
{
    AUTOMATIC = 0,     // the core chooses
    DIRECT3D_8 = 2,
    DIRECT3D_9 = 3,
    NONE = 4     // there is no device
};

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

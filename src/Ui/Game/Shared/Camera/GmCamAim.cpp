#include "Base/rtl/Log.h"
#include "Graphics/Core/GrTrans.h"
#include "Ui/Game/Shared/Camera/GmCam.h"
#include "Ui/Game/Shared/Window/GmChild.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{
constexpr float FAR = 48000;     // beyond the sky

// The corners of what is seen. None lies a million units away unless eye and target nearly meet.
bool IsSound(const std::array<Vec3, 8>& corners)
{
    constexpr float MOST = 1000000;
    return std::ranges::all_of(
        corners, [](const Vec3& corner)
        { return std::abs(corner.x) <= MOST && std::abs(corner.y) <= MOST && std::abs(corner.z) <= MOST; });
}

void LogView(const GmCamView& view, const std::array<Vec3, 8>& corners)
{
    LogPrint(LOG_FAILURE, "Invalid frustum:");
    LogPrint(LOG_FAILURE, "Fov = %f", view.angle);
    LogPrint(LOG_FAILURE, "Position = %f, %f, %f", view.eye.x, view.eye.y, view.eye.z);
    LogPrint(LOG_FAILURE, "Target = %f, %f, %f", view.target.x, view.target.y, view.target.z);
    LogPrint(LOG_FAILURE, "Fov = %f", view.angle);
    for (uint32_t i = 0; i < corners.size(); ++i)
        LogPrint(LOG_FAILURE, "Point %u: %f, %f, %f", i, corners[i].x, corners[i].y, corners[i].z);
}
}

void GmCamAim()
{
    const GmCamView& view = GmCamGetView();
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransLookAt(GR_TRANS_VIEW, view.eye, view.target, {0, 0, -1});     // z grows downward
    FrSetViewProjection(GmViewGetFrame(), view.angle, FAR);
    std::array<Vec3, 8> corners;
    for (uint32_t i = 0; i < corners.size(); ++i)
        corners[i] = GrTransUnproject(i >= 4, i & 2 ? 1.0f : -1.0f, i & 1 ? 1.0f : -1.0f);
    if (IsSound(corners))
        return;
    LogView(view, corners);
    GrTransLoadIdentity(GR_TRANS_VIEW);
}

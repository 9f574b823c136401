// The frame for scenes that show a map of the archive.
#pragma once

#include "Scene.h"

#include "Engine/Map/Map.h"
#include "Engine/Map/MapRecord.h"
#include "Graphics/Core/PostProc.h"

constexpr FileId VALLEY{410000};

class MapScene : public Scene
{
protected:
    void Show(const Vec3& eye, const Vec3& target, float seconds)
    {
        constexpr float ANGLE = 1.309f, FAR = 50000;     // beyond the sky
        GrTransLoadIdentity(GR_TRANS_PROJECTION);
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransPerspective(GR_TRANS_PROJECTION, ANGLE, FAR);
        GrTransLookAt(GR_TRANS_VIEW, eye, target, {0, 0, -1});
        GrDeviceFlush(nullptr);     // the map prepares materials, and draws what the water mirrors
        const Vec3 direction = MapUpdate(eye, target, seconds);
        MapRender({}, seconds);
        ModelAdvanceTime(seconds);
        ModelViewChanged(eye, direction);
        m_models.clear();
        const MapBackground background = MapRenderLayers(m_models, nullptr, seconds);
        PostProcRender(m_models, nullptr, true, background.argb);
    }

private:
    const Owned<HArchive> m_archive = OpenArchive();     // textures are loaded when they are first seen
    std::vector<HGrModel> m_models;
};

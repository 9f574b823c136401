// The gallery: one small scene for each thing that the graphics core draws, to be looked at.
#pragma once

#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrTrans.h"

#include <memory>
#include <span>

class Scene
{
public:
    virtual ~Scene() = default;

    // Moves on by so many seconds and queues what is seen. The screen is clear.
    virtual void Draw(HGrDevice device, float seconds) = 0;
};

struct SceneEntry
{
    const char* name;
    std::unique_ptr<Scene> (*make)();
};
std::span<const SceneEntry> AllScenes();

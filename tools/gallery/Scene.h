// The gallery: one small scene for each thing that the graphics core draws, and one for frames, to be looked at.
#pragma once

#include "../Support/Studio.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrTrans.h"

#include <memory>

class Scene
{
public:
    virtual ~Scene() = default;

    // Moves on by so many seconds and queues what is seen. The screen is clear.
    virtual void Draw(HGrDevice device, float seconds) = 0;
};

// A constant of this kind adds a scene to the gallery: const SceneEntry s_meadow("meadow", MakeScene<Meadow>);
class SceneEntry
{
public:
    using Make = std::unique_ptr<Scene> (*)();

    SceneEntry(const char* sceneName, Make makeScene, ImgSize pictureSize = {640, 480});

    const char* name;
    Make make;
    ImgSize size;
};

template <typename Kind, auto... ARGUMENTS>
std::unique_ptr<Scene> MakeScene()
{
    return std::make_unique<Kind>(ARGUMENTS...);
}

// What needs the archive tells so while that is missing.
std::unique_ptr<Scene> MakeNoArchive();
template <typename Kind, auto... ARGUMENTS>
std::unique_ptr<Scene> MakeSceneOfArchive()
{
    return OpenArchive() ? MakeScene<Kind, ARGUMENTS...>() : MakeNoArchive();
}

// The gallery: one small scene for each thing that the graphics core draws, and one for frames, to be looked at.
#pragma once

#include "../Support/Studio.h"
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
    ImgSize size = {640, 480};
};
std::span<const SceneEntry> AllScenes();

// In files of their own; the others stand in Scenes.cpp.
constexpr ImgSize FRAMES_SIZE = {800, 600};
std::unique_ptr<Scene> MakeFrames();
constexpr ImgSize PEOPLE_SIZE = {1000, 640};
std::unique_ptr<Scene> MakePeople();
std::unique_ptr<Scene> MakeMoves();
std::unique_ptr<Scene> MakePlaces();
std::unique_ptr<Scene> MakeWeapons();
std::unique_ptr<Scene> MakeImpostors();
std::unique_ptr<Scene> MakeDisplays();
std::unique_ptr<Scene> MakeProfessions();
std::unique_ptr<Scene> MakeFaces();
std::unique_ptr<Scene> MakeEquipment();
constexpr ImgSize GROUND_SIZE = {1000, 640};
std::unique_ptr<Scene> MakeGround();
constexpr ImgSize VALLEY_SIZE = {1000, 640};
std::unique_ptr<Scene> MakeValleyArrival();
std::unique_ptr<Scene> MakeValley();
std::unique_ptr<Scene> MakeValleyWalk();
std::unique_ptr<Scene> MakeValleyShore();
std::unique_ptr<Scene> MakeValleyAbove();
constexpr ImgSize WORLD_SIZE = {1000, 640};
std::unique_ptr<Scene> MakeDusk();
std::unique_ptr<Scene> MakeFireworks();
std::unique_ptr<Scene> MakeSeen();
std::unique_ptr<Scene> MakePlainGround();     // with less detail, and without shaders

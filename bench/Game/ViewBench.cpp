// What the view does in each frame: places names and numbers, keeps the camera over the ground, and draws a crowd. And how
// quickly a long list of skills gets another order.

#include "../../tests/Map/Terrain/TerrainFixture.h"
#include "../../tests/Support/TestRoot.h"
#include "Base/rtl/Str.h"
#include "Engine/Map/Map.h"
#include "Engine/Map/MapRecord.h"
#include "Engine/Terrain/TrnInt.h"
#include "Game/CrowdView.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Graphics/Core/PostProc.h"
#include "Support/Allocations.h"
#include "Support/BenchDevice.h"
#include "Text/Const/ConstSkill.h"
#include "Ui/Game/Shared/Camera/GmCam.h"
#include "Ui/Game/Shared/Camera/GmCamState.h"
#include "Ui/Game/Shared/Skill/GmCtlSkListInt.h"
#include "Ui/Game/Tag/AtTag.h"

#include <glm/glm.hpp>
#include <glm/gtc/matrix_transform.hpp>

#include <algorithm>
#include <random>

namespace
{
constexpr uint32_t NAMES = 100, NUMBERS = 50;
constexpr float WIDTH = 1920, HEIGHT = 1080, NEAR = 47, FAR = 48000;
constexpr float ANGLE = 1.1f;

// People before the camera, who stands at the origin and looks along x.
std::vector<Vec3> MakePoints()
{
    std::mt19937 random(5);
    std::uniform_real_distribution<float> deep(400, 5000), across(-0.8f, 0.8f), high(-120, 0);
    std::vector<Vec3> points(NAMES + NUMBERS);
    for (Vec3& point : points)
    {
        point.x = deep(random);
        point.y = point.x * across(random);
        point.z = high(random);
    }
    return points;
}

constexpr float SIDE = 4 * MAP_BLOCK;
}

BENCH(Tags)
{
    const BenchDevice device;
    const std::vector<Vec3> people = MakePoints();
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransLookAt(GR_TRANS_VIEW, {}, {1000, 0, 0}, {0, 0, -1});
    GrTransPerspective(GR_TRANS_PROJECTION, ANGLE, FAR);

    std::vector<Vec3> points;
    std::vector<AtStanding> standing;
    const auto place = [&]
    {
        points.assign(people.begin(), people.end());
        GrTransTransformPoints(GR_TRANS_VIEW, false, points);
        GrTransTransformPoints(GR_TRANS_PROJECTION, false, points);
        standing.clear();
        for (uint32_t i = 0; i < points.size(); ++i)
        {
            const Vec3& point = points[i];
            const Vec2 anchor = {(point.x / point.z + 1) / 2 * WIDTH, (point.y / point.z + 1) / 2 * HEIGHT};
            if (i < NAMES)     // numbers cover each other
                standing.push_back({nullptr, anchor, {anchor.x - 30, anchor.y, anchor.x + 30, anchor.y + 14}});
        }
        AtLiftApart(standing);
        Keep(standing.data());
    };

    const glm::mat4 view = glm::lookAt(glm::vec3(0), glm::vec3(1000, 0, 0), glm::vec3(0, 0, -1));
    const glm::mat4 projection = glm::perspective(ANGLE, WIDTH / HEIGHT, NEAR, FAR);
    std::vector<glm::vec3> sorted;
    const auto sort = [&]
    {
        sorted.clear();
        for (const Vec3& point : people)
            sorted.push_back(
                glm::project(glm::vec3(point.x, point.y, point.z), view, projection, glm::vec4(0, 0, WIDTH, HEIGHT)));
        std::stable_sort(sorted.begin(), sorted.end(),
                         [](const glm::vec3& a, const glm::vec3& b) { return a.y < b.y; });
        Keep(sorted.data());
    };
    CompareSpeed("view, 100 names and 50 numbers placed, beside glm and std::stable_sort", 0.5, place, sort);
    PrintNone("view, names and numbers placed, allocations", CountAllocations(place, 100), 0, "blocks");
}

BENCH(Camera)
{
    const TestRoot root;
    const BenchDevice device;
    MsProgress progress;
    MapSetCurrent(MapDataCreate({SIDE, SIDE}, progress));
    Terrain& terrain = *MapGetCurrent()->terrain;
    Shape(terrain, [](uint32_t, uint32_t) { return -200.0f; });
    terrain.viewDistance = SIDE;
    const Vec3 middle = {terrain.rect.x0 + SIDE / 2, terrain.rect.y0 + SIDE / 2, -266};
    TrnUpdateFrame(terrain, middle, middle, true);
    TrnFlushTasks(terrain);

    GmCamState camera;
    float seconds = 0;
    const auto update = [&]
    {
        constexpr float STEP = 1.0f / 60;
        seconds += STEP;
        const Vec2 facing = {std::cos(seconds), std::sin(seconds)};
        camera.SetYaw(facing);
        camera.Solve(STEP, GM_CAM_RATE, middle, facing);
    };
    for (int i = 0; i < 100; ++i)
        update();
    Require(Vec3LengthSquared(camera.eye.now - middle) > 100 * 100, "a camera behind");
    std::vector<Vec3> profile;
    CompareSpeed("view, a camera update on open ground, beside one profile of the terrain", 0.33, update,
                 [&]
                 {
                     profile.clear();
                     MapQueryTerrainLine({middle.x, middle.y}, {camera.eye.now.x, camera.eye.now.y}, profile);
                     Keep(profile.data());
                 });
    PrintNone("view, a camera update, allocations", CountAllocations(update, 100), 0, "blocks");
    MapSetCurrent(nullptr);
}

// The view without its windows, beside the calls that it can't do without.
BENCH(Crowd)
{
    constexpr uint32_t PEOPLE = 200;
    const CrowdView crowd(PEOPLE);
    const auto whole = [&] { crowd.ShowFrame(); };
    std::vector<HGrModel> models, overlay;
    const auto alone = [&]
    {
        const GmCamView& from = GmCamGetView();
        TimeAdvance(static_cast<uint32_t>(FRAME * 1000));
        AvUpdate(FRAME);
        AvSetCamera(from.eye, from.target);
        ModelAdvanceTime(FRAME);
        ModelViewChanged(from.eye, MapUpdate(from.eye, from.target, FRAME));
        models.clear();
        overlay.clear();
        AvCollectModels(models, FRAME);
        ModelViewPush();
        MapRender({}, FRAME);
        ModelViewPop();
        GrModelBindCurrentViewMany(models);
        const MapBackground background = MapRenderLayers(models, &overlay, FRAME);
        GrDeviceFlush(nullptr);
        PostProcRender(models, &overlay, background.clears, background.argb);
        GrDeviceEndFrame(nullptr);
    };
    for (int i = 0; i < 100; ++i)
        whole();
    alone();
    Require(models.size() >= PEOPLE, "everybody is seen");
    CompareSpeed("view, a frame with 200 people, beside map, agents and post-processing alone", 1 / 1.1, whole, alone);
    PrintNone("view, a steady frame with 200 people, allocations", CountAllocations(whole, 100), 0, "blocks");
}

BENCH(SkillOrders)
{
    constexpr uint32_t SKILLS = 1200;
    std::mt19937 random(3);
    std::vector<std::u16string> names(SKILLS);
    for (std::u16string& name : names)
        for (int i = 0; i < 14; ++i)
            name += static_cast<char16_t>(u'a' + random() % 26);
    std::vector<GmSkSorted> skills(SKILLS);
    uint32_t order = 0;
    const auto ours = [&]
    {
        for (uint32_t i = 0; i < SKILLS; ++i)
            skills[i] = {{{SkillId{1 + i}}}, &names[i]};
        GmSkOrderSort(++order % GM_SK_ORDERS, {}, skills);
        Keep(skills.data());
    };
    std::vector<const std::u16string*> sorted(SKILLS);
    const auto rival = [&]
    {
        for (uint32_t i = 0; i < SKILLS; ++i)
            sorted[i] = &names[i];
        std::stable_sort(sorted.begin(), sorted.end(),
                         [](const std::u16string* a, const std::u16string* b)
                         { return StrCompareIW(a->c_str(), b->c_str()) < 0; });
        Keep(sorted.data());
    };
    CompareSpeed("1,200 skills put into another order, beside std::stable_sort of their names", 0.25, ours, rival);
}

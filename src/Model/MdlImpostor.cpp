// Far away a picture stands for a model, and gives way to it over a second and a half when one comes near.
//
// Instances of one model that look the same way share an entry with eight views, one for each side from which the camera may
// look. A view is drawn when it is first asked for, into a rectangle of one of a few sheets. Once those are full, the views
// that are asked for least make room for others.
#include "Graphics/Core/DdiCaps.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTexSheet.h"
#include "Graphics/Core/GrTrans.h"
#include "Model/MdlInt.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

namespace
{
constexpr uint32_t SHEETS = 14;
constexpr ImgSize SHEET_SIZE = {256, 256};
constexpr ImgSize SMALLEST_VIEW = {32, 32};
constexpr float LARGE_RADIUS = 45, LARGE_HEIGHT = 90;     // from which on a view is twice as large
constexpr float INSET = 0.006f;                           // of the texture, around a view

constexpr MdlTime FADE = 150000;
constexpr MdlTime UPDATE_INTERVAL = 50000;

constexpr Vec3 UP = {0, 0, -1};
constexpr float EYE_HEIGHT = 205.4f, TARGET_HEIGHT = 76;     // above the place of the model
constexpr float WINDOW_DISTANCE = 0.9659258f;                // of the impostor's: half of the way between two views

constexpr uint32_t CATEGORY = 3;
constexpr uint32_t ID_IMPOSTOR = 0xC0000000;
constexpr uint32_t EFFECT_ALPHA_ONLY = 2;
constexpr ModelSequenceId STAND{0x8985FC36};

constexpr uint32_t VIEWS = 8;
// From the model to the camera, for each sector of the direction in which that looks.
constexpr Vec2 VIEW_DIRECTIONS[VIEWS] = {{0.8924f, -0.3696f},  {0.3696f, -0.8924f}, {-0.3696f, -0.8924f},
                                         {-0.8924f, -0.3696f}, {-0.8924f, 0.3696f}, {-0.3696f, 0.8924f},
                                         {0.3696f, 0.8924f},   {0.8924f, 0.3696f}};

uint32_t SectorOf(float x, float y)
{
    if (std::abs(x) > std::abs(y))
        return y > 0 ? (x >= 0 ? 3 : 0) : (x >= 0 ? 4 : 7);
    return y > 0 ? (x >= 0 ? 2 : 1) : (x >= 0 ? 5 : 6);
}

struct View
{
    Owned<HGrTexture> texture;     // a rectangle of a sheet; null until it is drawn
    Rect rect;                     // of the sheet, from 0 to 1
    Owned<HGrMaterial> material;
    uint32_t requests = 0;     // at the last clock
    int64_t lastRequest = -1;
};

// The pixels in each slot: whoever is painted in other colours gets pictures of its own.
using Look = std::array<uint32_t, MDL_SLOTS>;

struct Entry
{
    MdlGeometry* geometry;     // held by those who are registered
    MdlSkeleton* skeleton;
    uint32_t sector;
    bool isScenery;
    Look look;
    auto operator<=>(const Entry&) const = default;
};
// What the pictures of an entry show: seen from its distance, the model fills the window.
struct Frame
{
    Rect window;
    float farthest;
    ImgSize size;
};
struct EntryState
{
    Frame frame;
    Vec3 position;     // of the first who registered
    Vec3 forward;
    std::array<Owned<HGrTexture>, MDL_SLOTS> textures;     // keep the pixels of the look
    std::array<View, VIEWS> views;
    uint32_t references = 0;
};
using Entries = std::map<Entry, EntryState>;

struct Registration
{
    Entries::iterator entry;
    Vec3 position;
    Vec3 forward;     // level
    Vec3 up;
    Owned<HGrModel> quad;
    HGrMaterial shown = nullptr;     // on the quad
    int64_t lastClock = -1;          // -1: not yet asked for
    MdlTime fade = 0;                // FADE: only the picture is seen
    bool isUsed = false;
};

struct Set
{
    std::vector<Owned<HGrTextureSheet>> sheets;     // impostors are drawn as long as there are any
    Owned<HGrMaterial> blank;
    Entries entries;
    std::vector<Registration> registrations = std::vector<Registration>(1);     // 0 is none
    uint32_t resetCount = 0;
    int64_t lastUpdate = 0;
    bool wasFull = false;     // somebody found no room
};
Set& State()
{
    static Set& set = *new Set;     // outlives all handles
    return set;
}

// ---- The window through which the views are seen -------------------------------------------------------------------------

// Nothing for a model that reaches the eye, or as thin as a line.
std::optional<Frame> FrameOf(const MdlSkeletonContent& skeleton)
{
    const ModelCylinder& body = skeleton.cylinders[MODEL_CYLINDER_BODY];
    const float distance = skeleton.impostorDistance * WINDOW_DISTANCE;
    if (!(distance > body.radius))
        return std::nullopt;
    std::array<Vec3, 8> corners;
    for (size_t i = 0; i < corners.size(); ++i)
        corners[i] = {i & 1 ? body.radius : -body.radius, i & 2 ? body.radius : -body.radius,
                      i & 4 ? -body.top : -body.bottom};
    GrTransPush(GR_TRANS_VIEW);
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransLookAt(GR_TRANS_VIEW, {distance, 0, -EYE_HEIGHT}, {0, 0, -TARGET_HEIGHT}, UP);
    GrTransTransformPoints(GR_TRANS_VIEW, false, corners);
    GrTransPop(GR_TRANS_VIEW);

    Frame frame = {{1e9f, 1e9f, -1e9f, -1e9f}, std::ranges::max(corners, {}, &Vec3::z).z, SMALLEST_VIEW};
    if (std::ranges::min(corners, {}, &Vec3::z).z <= 1)
        return std::nullopt;
    for (const Vec3& corner : corners)
    {
        const float x = corner.x * frame.farthest / corner.z, y = corner.y * frame.farthest / corner.z;
        frame.window = {std::min(frame.window.x0, x), std::min(frame.window.y0, y), std::max(frame.window.x1, x),
                        std::max(frame.window.y1, y)};
    }
    if (!(frame.window.x0 < frame.window.x1 && frame.window.y0 < frame.window.y1))
        return std::nullopt;
    const float height = body.top - body.bottom;
    if (body.radius > LARGE_RADIUS || height > LARGE_HEIGHT)
        frame.size = {height > 4 * body.radius ? 32u : 64u, 2 * height < body.radius ? 32u : 64u};
    return frame;
}

// The view is drawn with a rim, which keeps out its neighbours in the sheet.
Rect WithRim(const Frame& frame)
{
    constexpr float PIXELS = INSET * SHEET_SIZE.width;
    const auto& [x0, y0, x1, y1] = frame.window;
    const float x = (x1 - x0) * PIXELS / (frame.size.width - 2 * PIXELS);
    const float y = (y1 - y0) * PIXELS / (frame.size.height - 2 * PIXELS);
    return {x0 - x, y0 - y, x1 + x, y1 + y};
}

// ---- Views --------------------------------------------------------------------------------------------------------------

Vec3 EyeOf(const Entry& entry, const EntryState& state, size_t view)
{
    const float distance = entry.skeleton->content->impostorDistance;
    return state.position + Vec3{VIEW_DIRECTIONS[view].x * distance, VIEW_DIRECTIONS[view].y * distance, -EYE_HEIGHT};
}

void DrawView(const Entry& entry, EntryState& state, size_t number)
{
    View& view = state.views[number];
    const uint32_t flags = MODEL_NO_IMPOSTOR | MODEL_NO_AMBIENT_SOUNDS | MODEL_FULL_DETAIL | MODEL_READY_AT_ONCE |
                           (entry.isScenery ? uint32_t{MODEL_SCENERY} : 0);
    ModelSlotTextures textures;
    std::ranges::transform(state.textures, textures.begin(), [](const auto& texture) { return texture.get(); });
    const Owned<HModel> model(MdlCreate(*entry.geometry, *entry.skeleton, state.position, flags, textures));
    ModelSetPosition(model.get(), state.position, state.forward);
    ModelPlaySequence(model.get(), STAND, MODEL_PLAY_AT_ONCE);

    GrTransPush(GR_TRANS_PROJECTION);
    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransFrustum(GR_TRANS_PROJECTION, WithRim(state.frame), state.frame.farthest);
    GrTransPush(GR_TRANS_VIEW);
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransLookAt(GR_TRANS_VIEW, EyeOf(entry, state, number), state.position + UP * TARGET_HEIGHT, UP);

    const uint32_t debugMode = GrDeviceGetDebugMode(nullptr);
    GrDeviceFlush(nullptr);     // targets change only between batches
    constexpr uint32_t WITH_DEPTH = 1;
    GrDeviceSetRenderTarget(nullptr, view.texture.get(), WITH_DEPTH);
    GrDevicePushFog(nullptr);
    GrDeviceSetFog(nullptr, 0, 0, 0);
    GrDeviceSetHaze(nullptr, 0, 0);
    if (debugMode != 1)
        GrDeviceSetDebugMode(nullptr, 0);
    GrDeviceSetViewport(nullptr,
                        {view.rect.x0, 1 - view.rect.y1, view.rect.x1, 1 - view.rect.y0});     // counts from below
    GrDeviceClear(nullptr, DDI_CLEAR_TARGET | DDI_CLEAR_DEPTH, 0);
    std::vector<HGrModel> list;
    const auto draw = [&]
    {
        list.clear();
        ModelAnimate(model.get(), &list, 0);
        GrModelBindCurrentViewMany(list);
        GrDeviceRenderModels(nullptr, list);
        GrDeviceFlush(nullptr);
    };
    draw();
    // The colours first, and then where there are any.
    ModelEffectAdd(model.get(), EFFECT_ALPHA_ONLY);
    draw();
    GrDeviceSetRenderTarget(nullptr, nullptr, WITH_DEPTH);
    GrDeviceSetViewport(nullptr, {0, 0, 1, 1});
    GrDevicePopFog(nullptr);
    GrDeviceSetDebugMode(nullptr, debugMode);
    GrTransPop(GR_TRANS_VIEW);
    GrTransPop(GR_TRANS_PROJECTION);

    const GrMatLayer layer = {view.texture.get(), GR_OP_BLEND,
                              GR_LAYER_FADES | GR_LAYER_CLAMP_U | GR_LAYER_CLAMP_V | GR_LAYER_TRANSFORM, 0, 0};
    constexpr uint32_t BEFORE_FADED = 9;     // whose depths come before all else that shines through
    view.material.reset(GrMaterialCreate({&layer, 1}, GR_MATERIAL_TWO_SIDED, BEFORE_FADED));
}

// False when no sheet has room.
bool PlaceView(const Entry& entry, EntryState& state, size_t number)
{
    View& view = state.views[number];
    for (const Owned<HGrTextureSheet>& sheet : State().sheets)
    {
        ImgRect rect;
        view.texture.reset(GrTextureSheetGetTexture(sheet.get(), state.frame.size, rect));
        if (!view.texture)
            continue;
        const auto part = [](uint32_t pixel) { return static_cast<float>(pixel) / SHEET_SIZE.width; };
        view.rect = {part(rect.x0), part(rect.y0), part(rect.x1), part(rect.y1)};
        DrawView(entry, state, number);
        return true;
    }
    State().wasFull = true;
    return false;
}

void ReleaseView(Entries::iterator entry, View& view)
{
    if (!view.texture)
        return;
    for (Registration& registration : State().registrations)
        if (registration.isUsed && registration.entry == entry && registration.quad &&
            registration.shown == view.material.get())
        {
            GrModelSetMaterialAll(registration.quad.get(), State().blank.get());
            registration.shown = nullptr;
        }
    view = {};
}

// Views that wait for room take that of others which fewer ask for.
void MakeRoom(int64_t clock)
{
    struct Ranked
    {
        Entries::iterator entry;
        size_t number;
        uint32_t requests;     // in the last frame
        View& Get() const { return entry->second.views[number]; }
    };
    std::vector<Ranked> waiting, drawn;
    for (auto entry = State().entries.begin(); entry != State().entries.end(); ++entry)
        for (size_t number = 0; number < VIEWS; ++number)
        {
            const View& view = entry->second.views[number];
            const uint32_t requests = view.lastRequest == clock ? view.requests : 0;
            if (view.texture)
                drawn.push_back({entry, number, requests});
            else if (requests)
                waiting.push_back({entry, number, requests});
        }
    std::ranges::stable_sort(waiting, std::ranges::greater(), &Ranked::requests);
    std::ranges::sort(drawn, std::ranges::greater(),
                      [](const Ranked& view) { return std::pair(view.requests, view.Get().lastRequest); });
    for (const Ranked& view : waiting)
        while (!PlaceView(view.entry->first, view.entry->second, view.number))
        {
            if (drawn.empty() || drawn.back().requests >= view.requests)
                return;
            ReleaseView(drawn.back().entry, drawn.back().Get());
            drawn.pop_back();
        }
}

void ReleaseEntry(Entries::iterator entry)
{
    if (--entry->second.references)
        return;
    for (View& view : entry->second.views)
        ReleaseView(entry, view);
    State().entries.erase(entry);
}

Look LookOf(const MdlInstance& instance)
{
    Look look;
    std::ranges::transform(instance.slots, look.begin(),
                           [](const auto& texture) { return texture ? GrTextureGetPixels(texture.get()) : ~0u; });
    return look;
}

std::optional<Entries::iterator> AcquireEntry(const MdlInstance& instance, const Vec3& forward)
{
    const Entry key = {instance.geometry.Get(), instance.skeleton.Get(), SectorOf(forward.x, forward.y),
                       instance.Has(MODEL_SCENERY), LookOf(instance)};
    auto entry = State().entries.find(key);
    if (entry == State().entries.end())
    {
        const std::optional<Frame> frame = FrameOf(*instance.skeleton->content);
        if (!frame)
            return std::nullopt;
        entry = State().entries.emplace(key, EntryState{*frame, instance.position, forward}).first;
        for (size_t slot = 0; slot < MDL_SLOTS; ++slot)
            if (instance.slots[slot])
                entry->second.textures[slot].reset(GrTextureDuplicate(instance.slots[slot].get()));
    }
    ++entry->second.references;
    return entry;
}

void ChangeEntry(Registration& registration, const MdlInstance& instance)
{
    const auto entry = AcquireEntry(instance, registration.forward);
    if (!entry)
        return;
    const auto old = std::exchange(registration.entry, *entry);
    registration.quad.reset();
    registration.shown = nullptr;
    ReleaseEntry(old);
}

// ---- Quads --------------------------------------------------------------------------------------------------------------

// The window at the place of the model; x goes to the left, y to the eye.
void MakeQuad(Registration& registration)
{
    const Entry& entry = registration.entry->first;
    const Frame& frame = registration.entry->second.frame;
    const MdlSkeletonContent& skeleton = *entry.skeleton->content;
    const ModelCylinder& body = skeleton.cylinders[MODEL_CYLINDER_BODY];
    const float scale = skeleton.impostorDistance * WINDOW_DISTANCE / frame.farthest;
    const Rect& window = frame.window;
    const float halfHeight = (window.y1 - window.y0) * scale / 2, middle = -(body.top + body.bottom) / 2;
    struct Corner
    {
        Vec3 position;
        Vec2 texture;
    };
    const Corner corners[] = {{{-window.x0 * scale, 0, middle - halfHeight}, {0, 0}},
                              {{-window.x1 * scale, 0, middle - halfHeight}, {1, 0}},
                              {{-window.x0 * scale, 0, middle + halfHeight}, {0, 1}},
                              {{-window.x1 * scale, 0, middle + halfHeight}, {1, 1}}};
    constexpr uint16_t INDICES[] = {0, 1, 2, 1, 3, 2};
    const Owned<HGrGeoset> geoset(
        GrGeosetCreate(std::size(corners), GR_FVF_POSITION | GR_FVF_TEXCOORD0, corners, std::size(INDICES), INDICES));
    const HGrGeoset geosets[] = {geoset.get()};
    const HGrMaterial materials[] = {State().blank.get()};
    registration.quad.reset(GrModelCreate(geosets, materials));
    registration.shown = nullptr;
    GrModelSetCategory(registration.quad.get(), CATEGORY);
    GrModelSetId(registration.quad.get(), IdNumber(entry.skeleton->File().id) | ID_IMPOSTOR);
}

void ShowView(Registration& registration, const View& view)
{
    if (registration.shown != view.material.get())
        GrModelSetMaterialAll(registration.quad.get(), view.material.get());
    registration.shown = view.material.get();
    GrTransLoadIdentity(GR_TRANS_TEXTURE);
    GrTransTranslate(GR_TRANS_TEXTURE, {view.rect.x0 + INSET, view.rect.y0 + INSET, 0});
    GrTransScaleXyz(GR_TRANS_TEXTURE,
                    {view.rect.x1 - view.rect.x0 - 2 * INSET, view.rect.y1 - view.rect.y0 - 2 * INSET, 1});
    GrModelSetTextureTransform(registration.quad.get(), 0);
}

// Turned to the eye, and as much to the side as the model leans there.
void PlaceQuad(const Registration& registration, float scale)
{
    const GrMatrix& rotation = MdlGetView().rotation;
    const auto column = [&](size_t i) { return Vec3{rotation.rows[0][i], rotation.rows[1][i], rotation.rows[2][i]}; };
    const float left = Vec3Dot(registration.up, column(0)), down = Vec3Dot(registration.up, column(2));
    GrTransLoadMatrix(GR_TRANS_MODEL, GrMatrixTranslateWorld(rotation, registration.position));
    if (left != 0)
        GrTransRotate(GR_TRANS_MODEL, {0, 1, 0}, std::atan2(-left, -down));
    GrTransScale(GR_TRANS_MODEL, scale);
    GrModelSetTransform(registration.quad.get(), 0);
}

Registration* Get(uint32_t index)
{
    Set& set = State();
    return ED_CHECK(index && index < set.registrations.size() && set.registrations[index].isUsed)
               ? &set.registrations[index]
               : nullptr;
}

void ReleaseAll()
{
    Set& set = State();
    for (auto entry = set.entries.begin(); entry != set.entries.end(); ++entry)
        for (View& view : entry->second.views)
            ReleaseView(entry, view);
    for (Registration& registration : set.registrations)
        registration.quad.reset();
    set.sheets.clear();
    set.blank.reset();
}
}

// ---- Sheets ---------------------------------------------------------------------------------------------------------------

void ModelImpostorsCreate()
{
    Set& set = State();
    if (!ED_CHECK(set.sheets.empty()) || !(GrDeviceGetSetting(nullptr, GR_SET_CAPS) & DDI_CAP_ALPHA_TARGETS))
        return;
    set.resetCount = GrDeviceGetResetCount(nullptr);
    std::vector<HGrTexture> textures;
    std::vector<Owned<HGrTexture>> held;
    for (uint32_t i = 0; i < SHEETS; ++i)
    {
        set.sheets.emplace_back(GrTextureSheetCreate(SHEET_SIZE));
        held.emplace_back(GrTextureSheetGetFullTexture(set.sheets.back().get()));
        textures.push_back(held.back().get());
    }
    GrDeviceTouchTextures(nullptr, textures);
    set.blank.reset(GrBuildColorMaterial(0x00FFFFFF));
}

void ModelImpostorsRelease()
{
    ReleaseAll();
}

bool MdlImpostorsAreActive()
{
    return !State().sheets.empty();
}

bool MdlIsBeyondImpostor(const MdlInstance& instance)
{
    return Vec3LengthSquared(instance.position - MdlGetView().eye) >= instance.impostorDistance;
}

void MdlImpostorUpkeep(int64_t clock)
{
    Set& set = State();
    if (set.sheets.empty())
        return;
    if (const uint32_t count = GrDeviceGetResetCount(nullptr); count != set.resetCount)
    {
        // What the sheets held is lost: views are drawn again when they are asked for.
        ReleaseAll();
        return ModelImpostorsCreate();
    }
    if (clock - set.lastUpdate <= UPDATE_INTERVAL)
        return;
    set.lastUpdate = clock;
    if (set.wasFull)
        MakeRoom(clock);
    set.wasFull = false;
}

// ---- Instances ------------------------------------------------------------------------------------------------------------

uint32_t MdlImpostorRegister(const MdlInstance& instance)
{
    constexpr Vec3 FORWARD = {0, 1, 0};
    const auto entry = AcquireEntry(instance, FORWARD);
    if (!entry)
        return 0;
    std::vector<Registration>& all = State().registrations;
    const auto isFree = [](const Registration& registration) { return !registration.isUsed; };
    auto place = std::find_if(all.begin() + 1, all.end(), isFree);
    if (place == all.end())
        place = all.emplace(place);
    place->entry = *entry;
    place->position = instance.position;
    place->forward = FORWARD;
    place->up = UP;
    place->isUsed = true;
    return static_cast<uint32_t>(place - all.begin());
}

void MdlImpostorUnregister(uint32_t index)
{
    if (!index)
        return;
    if (Registration* registration = Get(index))
    {
        const auto entry = registration->entry;
        *registration = {};
        ReleaseEntry(entry);
    }
}

void MdlImpostorMove(const MdlInstance& instance)
{
    Registration* registration = instance.impostor ? Get(instance.impostor) : nullptr;
    if (!registration)
        return;
    // Columns of the placement are directions.
    const GrMatrix place = ModelBuildPlacementMatrix({}, instance.rowY, instance.rowZ, 1);
    registration->position = instance.position;
    registration->up = GrMatrixTransformVector(place, UP);
    const Vec3 forward = GrMatrixTransformVector(place, {0, 1, 0});
    if (SectorOf(forward.x, forward.y) == registration->entry->first.sector)
        return;
    const float length = std::hypot(forward.x, forward.y);
    registration->forward = length > 0 ? Vec3{forward.x / length, forward.y / length, 0} : Vec3{0, 1, 0};
    ChangeEntry(*registration, instance);
}

bool MdlImpostorAnimate(MdlInstance& instance, std::vector<HGrModel>* list, uint32_t animateFlags)
{
    Registration* registration = Get(instance.impostor);
    if (!registration)
        return false;
    const int64_t clock = MdlGetClock();
    const Vec3 way = registration->position - MdlGetView().eye;
    const bool isBeyond = MdlIsBeyondImpostor(instance);
    if (isBeyond && LookOf(instance) != registration->entry->first.look)
        ChangeEntry(*registration, instance);
    EntryState& entry = registration->entry->second;
    const size_t number = SectorOf(way.x, way.y);
    View& view = entry.views[number];

    const bool isFar =
        isBeyond &&
        (view.material || std::ranges::any_of(State().sheets, [&](const auto& sheet)
                                              { return GrTextureSheetCanFit(sheet.get(), entry.frame.size); }));
    if (registration->lastClock < 0)
    {
        registration->lastClock = clock;
        registration->fade = isFar ? FADE : 0;
    }
    if (!(animateFlags & MODEL_ANIMATE_SAME_DETAIL))
    {
        const int64_t since = clock - std::exchange(registration->lastClock, clock);
        registration->fade =
            static_cast<MdlTime>(std::clamp<int64_t>(registration->fade + (isFar ? since : -since), 0, FADE));
    }
    const auto showModel = [&]
    {
        if (instance.opacity != instance.targetOpacity)
            MdlApplyOpacity(instance, instance.targetOpacity);
        return false;
    };
    if ((!isBeyond && (animateFlags & MODEL_ANIMATE_OPAQUE || registration->fade == 0)) ||
        !ModelMaterialsReady(instance))
        return showModel();
    if (!(animateFlags & MODEL_ANIMATE_SAME_DETAIL))
    {
        view.requests = view.lastRequest == clock ? view.requests + 1 : 1;
        view.lastRequest = clock;
    }
    if (!view.material && !PlaceView(registration->entry->first, entry, number))
        return showModel();
    if (!list)
        return registration->fade >= FADE;

    if (!registration->quad)
        MakeQuad(*registration);
    ShowView(*registration, view);
    PlaceQuad(*registration, instance.scale);
    if (!(animateFlags & MODEL_ANIMATE_UNSEEN))
        list->push_back(registration->quad.get());
    if (animateFlags & MODEL_ANIMATE_OPAQUE)
        return false;
    const auto alpha = static_cast<uint8_t>(int64_t{instance.targetOpacity} * registration->fade / FADE);
    GrModelSetColor(registration->quad.get(), static_cast<uint32_t>(alpha) << 24 | 0xFFFFFF);
    if (const auto rest = static_cast<uint8_t>(instance.targetOpacity - alpha); rest != instance.opacity)
        MdlApplyOpacity(instance, rest);
    return registration->fade >= FADE;
}

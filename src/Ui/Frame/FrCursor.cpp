#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrModelList.h"
#include "Graphics/Core/GrTrans.h"
#include "Ui/Frame/FrInt.h"
#include "Ui/Frame/FrTexCache.h"

namespace
{
constexpr uint32_t SIDE = 32;     // of cursor images, in pixels
constexpr uint32_t TEXTURE_FLAGS = GR_TEX_CURSOR | GR_TEX_MODIFIABLE;
constexpr uint32_t SOFTWARE_SORT_ORDER = 11;
constexpr size_t CURSORS = static_cast<size_t>(FrCursor::COUNT);

struct Module
{
    Module();

    FrCursorImage standard[CURSORS];
    FrTextureCache images{TEXTURE_FLAGS};

    FrCursorImage* shown = nullptr;     // one of the standard ones, or a frame's own
    FrameId frame{};                    // that chose it; none: the default cursor is shown
    FrCursor byDefault = FrCursor::POINTER;
    int32_t showCount = 0;     // seen from 0 on
    Vec2 position;             // of the mouse, as parts of the window

    // Where the device has no cursor of its own.
    Owned<HGrModel> model;
    Owned<HGrModelList> list;     // with only that
    struct Place
    {
        FrArea screen;
        float pixel = 0;
        Vec2 corner;
        bool operator==(const Place&) const = default;
    } drawnAt;
};
constinit Module* s_module = nullptr;

Module& GetModule()
{
    if (!s_module)
        s_module = new Module;
    return *s_module;
}

FrCursorImage& GetStandard(FrCursor cursor)
{
    return GetModule().standard[static_cast<size_t>(cursor)];
}

// A white arrow with a dark edge, until the images are registered, and in place of those that are missing.
Owned<HGrTexture> MakePointer()
{
    constexpr uint32_t LENGTH = 18, FILL = 0xFFFFFFFF, EDGE = 0xFF202020;
    const auto isInside = [](uint32_t x, uint32_t y, uint32_t edge)
    { return x >= edge && y >= x + 2 * edge && 2 * y + x + 3 * edge <= 2 * LENGTH; };
    uint32_t pixels[SIDE * SIDE];
    for (uint32_t i = 0; i < SIDE * SIDE; ++i)
    {
        const uint32_t x = i % SIDE, y = i / SIDE;
        pixels[i] = isInside(x, y, 1) ? FILL : isInside(x, y, 0) ? EDGE : 0;
    }
    auto* level = reinterpret_cast<uint8_t*>(pixels);
    return Owned<HGrTexture>(GrTextureCreate(
        {.levels = &level, .format = IMG_ARGB_8888, .size = {SIDE, SIDE}, .levelCount = 1}, TEXTURE_FLAGS));
}

void Draw(FrCursorImage& cursor, HGrTexture image, uint32_t mode)
{
    GrTextureBlt(cursor.texture.get(), {0, 0}, image, mode);
    cursor.isDirty = true;
}

// Changes the frame's own cursor, which is the pointer at first.
template <typename Change>
void ChangeOwn(FrameId id, bool showsAtOnce, Change&& change)
{
    FrFrame* frame = FrFind(id);
    if (!frame)
        return;
    if (!frame->cursor)
    {
        const FrCursorImage& pointer = GetStandard(FrCursor::POINTER);
        frame->cursor = std::make_unique<FrCursorImage>();
        frame->cursor->texture.reset(GrTextureDuplicate(pointer.texture.get()));
        frame->cursor->hotSpot = pointer.hotSpot;
        showsAtOnce |= GetModule().frame == id;
    }
    change(*frame->cursor);
    if (showsAtOnce)
        FrCursorSelect(frame);
}

HGrMaterial GetMaterial(FrCursorImage& cursor)
{
    if (!cursor.material)
    {
        const GrMatLayer layer = {cursor.texture.get(), GR_OP_BLEND, 0, 0, 0};
        cursor.material.reset(GrMaterialCreate({&layer, 1}, GR_MATERIAL_OVERLAY, SOFTWARE_SORT_ORDER));
    }
    return cursor.material.get();
}

Module::Module()
{
    for (FrCursorImage& cursor : standard)
        cursor.texture = MakePointer();
    shown = standard;
    shown->isDirty = true;

    GrAdapterInfo adapter;
    if (GrDeviceExists() && GrDeviceQueryApi(GrDeviceGetApi(nullptr), 0, {}, &adapter) &&
        !(adapter.caps & DDI_CAP_HARDWARE))
        model = FrModelQuad({0, 0, SIDE, SIDE}, GetMaterial(*shown));
    if (!model)
        return;
    const HGrModel cursor = model.get();
    list.reset(GrModelListCreate());
    GrModelListSet(list.get(), {&cursor, 1});
}
}

void FrCursorRegister(FrCursor cursor, const char16_t* image, ImgPoint hotSpot)
{
    if (!ED_CHECK(cursor < FrCursor::COUNT && image))
        return;
    GetStandard(cursor).hotSpot = hotSpot;
    Draw(GetStandard(cursor), GetModule().images.Get(image), IMG_BLT_REPLACE);
}

void FrCursorSetStandard(FrameId frame, FrCursor cursor)
{
    if (!ED_CHECK(cursor < FrCursor::COUNT))
        return;
    ChangeOwn(frame, false,
              [&](FrCursorImage& own)
              {
                  own.hotSpot = GetStandard(cursor).hotSpot;
                  Draw(own, GetStandard(cursor).texture.get(), IMG_BLT_REPLACE);
              });
}

void FrCursorSetImage(FrameId frame, const char16_t* image, ImgPoint hotSpot)
{
    if (!ED_CHECK(image))
        return;
    ChangeOwn(frame, true,
              [&](FrCursorImage& own)
              {
                  own.hotSpot = hotSpot;
                  Draw(own, GetModule().images.Get(image), IMG_BLT_REPLACE);
              });
}

void FrCursorSetNamed(FrameId frame, const char16_t* image)
{
    if (ED_CHECK(image))
        FrCursorSetTexture(frame, GetModule().images.Get(image));
}

void FrCursorSetTexture(FrameId frame, HGrTexture image)
{
    if (ED_CHECK(image))
        ChangeOwn(frame, false, [&](FrCursorImage& own) { Draw(own, image, IMG_BLT_BLEND); });
}

void FrCursorReset(FrameId id)
{
    FrFrame* frame = FrFind(id);
    if (!frame || !frame->cursor)
        return;
    const std::unique_ptr<FrCursorImage> old = std::move(frame->cursor);
    if (GetModule().frame == id)
        FrCursorSelect(frame);
}

void FrCursorShow(bool isShown)
{
    Module& module = GetModule();
    const bool wasSeen = module.showCount >= 0;
    module.showCount += isShown ? 1 : -1;
    const bool isSeen = module.showCount >= 0;
    if (isSeen == wasSeen || module.model)
        return;
    if (isSeen)
        module.shown->isDirty = true;
    else if (GrDeviceExists())
        GrDeviceSetCursor(nullptr, nullptr, {0, 0});
}

void FrCursorOnGone(FrFrame& frame)
{
    if (s_module && s_module->frame == frame.id)
        FrCursorSelect(nullptr);
    frame.cursor.reset();
}

void FrCursorInit()
{
    GetModule();
}

void FrCursorRelease()
{
    delete std::exchange(s_module, nullptr);
}

void FrCursorSelect(const FrFrame* frame)
{
    FrCursorImage* wanted =
        frame && frame->cursor ? frame->cursor.get() : &GetStandard(frame ? FrCursor::POINTER : GetModule().byDefault);
    GetModule().frame = frame ? frame->id : FrameId{};
    if (wanted != GetModule().shown)
        wanted->isDirty = true;
    GetModule().shown = wanted;
}

void FrCursorSetDefault(FrCursor cursor)
{
    if (!ED_CHECK(cursor < FrCursor::COUNT))
        return;
    GetModule().byDefault = cursor;
    if (GetModule().frame == FrameId{})
        FrCursorSelect(nullptr);
}

void FrCursorApplyHardware()
{
    FrCursorImage& cursor = *GetModule().shown;
    if (GetModule().model || GetModule().showCount < 0 || !cursor.isDirty || !GrDeviceExists())
        return;
    GrDeviceSetCursor(nullptr, cursor.texture.get(),
                      {static_cast<LONG>(cursor.hotSpot.x), static_cast<LONG>(cursor.hotSpot.y)});
    cursor.isDirty = false;
}

// The centre of the hot spot's pixel lies where the mouse is.
void FrCursorDrawSoftware()
{
    const HGrModel model = GetModule().model.get();
    if (!model || GetModule().showCount < 0)
        return;
    FrCursorImage& cursor = *GetModule().shown;
    const float pixel = FrGetPixelSize();
    const Vec2 mouse = FrCursorGetPosition();
    const Vec2 hotSpot = {float(cursor.hotSpot.x) + 0.5f, SIDE - 0.5f - float(cursor.hotSpot.y)};

    GrModelSetMaterial(model, 0, GetMaterial(cursor));
    const Module::Place place = {FrGetScreenSize(), pixel, mouse - hotSpot * pixel};
    if (std::exchange(GetModule().drawnAt, place) != place)
    {
        FrBeginDrawClient(*FrGetRoot());
        GrTransLoadIdentity(GR_TRANS_MODEL);
        GrTransScaleTranslate(GR_TRANS_MODEL, {pixel, pixel, 1}, {place.corner.x, place.corner.y, 0});
        GrModelSetTransform(model, 0);
        GrModelBindCurrentView(model);
    }
    GrModelListRender(nullptr, GetModule().list.get());
}

void FrCursorFollowMouse(Vec2 position)
{
    GetModule().position = position;
}

Vec2 FrCursorGetPosition()
{
    const FrArea screen = FrGetScreenSize();
    return GetModule().position * Vec2{screen.width, screen.height};
}

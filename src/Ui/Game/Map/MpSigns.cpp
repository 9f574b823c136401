#include "Ui/Game/Map/MpSigns.h"

#include "Base/rtl/Math.h"
#include "Graphics/Core/GrDyn.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"
#include "Ui/ArtNames.h"
#include "Ui/Frame/FrContent.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr GrFvf FORMAT = GR_FVF_POSITION | GR_FVF_COLOR | GR_FVF_TEXCOORD0;
constexpr uint32_t CATEGORY = 6;
constexpr size_t MOST = 8192;     // quads, as indices have 16 bits

Rect PartOf(MpSign sign)
{
    constexpr uint32_t COLUMNS = ART_MAP_SIGNS.size.width / ART_MAP_SIGNS.cell.width;
    constexpr float SIDE = 1.0f / COLUMNS, MIDDLE = SIDE / 4;     // neighbours shine into what is small or plain
    const auto cell = static_cast<uint32_t>(sign);
    const float x = static_cast<float>(cell % COLUMNS) * SIDE, y = static_cast<float>(cell / COLUMNS) * SIDE;
    const float inset = sign == MpSign::PLAIN || sign == MpSign::COLORED ? MIDDLE : 0;
    return {x + inset, y + inset, x + SIDE - inset, y + SIDE - inset};
}
}

// --- Quads ---

void MpQuads::SetTexture(HGrTexture texture)
{
    constexpr uint32_t COLORED = GR_LAYER_INPUT_MULTIPLIED | GR_LAYER_LIGHT_COLOR | GR_LAYER_PART_ALPHA,
                       CLAMPED = GR_LAYER_CLAMP_U | GR_LAYER_CLAMP_V;
    const GrMatLayer layer{texture, GR_OP_BLEND, COLORED | CLAMPED};
    const Owned<HGrMaterial> material(GrMaterialCreate({&layer, 1}, GR_MATERIAL_OVERLAY));
    m_set.reset(GrDynasetCreate(FORMAT, 0));
    m_indexed = 0;
    const HGrGeoset geoset = m_set.get();
    const HGrMaterial look = material.get();
    m_model.reset(GrModelCreate({&geoset, 1}, {&look, 1}));
    if (m_model)
        GrModelSetCategory(m_model.get(), CATEGORY);
}

void MpQuads::Build(FrameId frame, uint32_t layer)
{
    const HGrModel model = m_model.get();
    if (!model)
        return;
    GrTransLoadIdentity(GR_TRANS_MODEL);
    GrModelSetTransform(model, 0);
    FrContentAddModels(frame, {&model, 1}, layer);
}

void MpQuads::Add(const Rect& rect, const Rect& texture)
{
    Add({(rect.x0 + rect.x1) / 2, (rect.y0 + rect.y1) / 2}, {(rect.x1 - rect.x0) / 2, 0}, {0, (rect.y1 - rect.y0) / 2},
        texture, MpSigns::WHITE);
}

void MpQuads::Add(Vec2 middle, Vec2 right, Vec2 up, const Rect& texture, uint32_t argb)
{
    const auto add = [&](Vec2 place, float x, float y) { m_corners.push_back({{place.x, place.y, 0}, argb, {x, y}}); };
    add(middle - right - up, texture.x0, texture.y1);
    add(middle + right - up, texture.x1, texture.y1);
    add(middle - right + up, texture.x0, texture.y0);
    add(middle + right + up, texture.x1, texture.y0);
}

void MpQuads::Show()
{
    constexpr uint16_t QUAD[] = {0, 1, 2, 2, 1, 3};
    const size_t quads = std::min(m_corners.size() / 4, MOST);
    if (!m_model)
        return;
    GrModelShow(m_model.get(), quads > 0);
    if (quads == 0)
        return;
    if (quads != m_indexed)
    {
        const auto count = static_cast<uint32_t>(quads * std::size(QUAD));
        uint16_t* indices = GrDynasetLockIndices(m_set.get(), count);
        if (!indices)
            return;
        for (size_t i = 0; i < count; ++i)
            indices[i] = static_cast<uint16_t>(i / std::size(QUAD) * 4 + QUAD[i % std::size(QUAD)]);
        GrDynasetUnlockIndices(m_set.get());
        m_indexed = quads;
    }
    auto* corners = static_cast<Corner*>(GrDynasetLockVertices(m_set.get(), static_cast<uint32_t>(quads * 4)));
    if (!corners)
        return;
    std::copy_n(m_corners.begin(), quads * 4, corners);
    Vec3 min = corners[0].position, max = min;
    for (size_t i = 0; i < quads * 4; ++i)
    {
        const Vec3& place = m_corners[i].position;
        min = {std::min(min.x, place.x), std::min(min.y, place.y), 0};
        max = {std::max(max.x, place.x), std::max(max.y, place.y), 0};
    }
    GrDynasetUnlockVertices(m_set.get(), min, max);
}

// --- Signs ---

MpSigns::MpSigns()
{
    const Owned<HGrTexture> sheet(GrTextureLoad(ART_MAP_SIGNS.name, GR_TEX_FULL_DETAIL));
    SetTexture(sheet.get());
}

void MpSigns::Add(MpSign sign, Vec2 middle, float size, uint32_t argb, Vec2 up)
{
    const Vec2 half = up * (size / 2);
    MpQuads::Add(middle, {half.y, -half.x}, half, PartOf(sign), argb);
}

void MpSigns::AddLine(Vec2 from, Vec2 to, float width, uint32_t argb)
{
    Vec2 along = to - from;
    const Vec2 half = along / 2;
    if (!Vec2NormalizeInPlace(along))
        return;
    MpQuads::Add(from + half, half, Vec2{-along.y, along.x} * (width / 2), PartOf(MpSign::PLAIN), argb);
}

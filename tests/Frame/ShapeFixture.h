// Frames that show a square in some of their layers, and what the device is told to draw, as text.
#pragma once

#include "Core/TestDevice.h"
#include "Frame/FrameFixture.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrModelInt.h"

#include <functional>
#include <set>
#include <vector>

struct ShapeParam
{
    char name = '?';
    uint32_t layers = 1;     // a bit for each
};

class Shape : public CtlInstance
{
public:
    static inline std::function<void(FrameId frame, char name)> s_onBuild, s_onDraw;

    void Create(const FrCreateMsg& in) { m_param = in.Get<ShapeParam>(); }
    void Paint() { Note("paint"); }
    void Build(const FrBuildMsg& in)
    {
        Note(std::to_string(static_cast<int32_t>(in.mask)));
        for (uint32_t layer = 0; layer < FR_LAYERS; ++layer)
            if ((in.mask & m_param.layers) >> layer & 1)
                GrModelSetId(FrContentAddModel(Frame(), s_material.get(), in.rect, layer),
                             uint32_t(m_param.name) << 8 | layer);
        if (s_onBuild)
            s_onBuild(Frame(), m_param.name);
    }
    void Draw()
    {
        Note("draw");
        if (s_onDraw)
            s_onDraw(Frame(), m_param.name);
    }

    static inline Owned<HGrMaterial> s_material;

private:
    void Note(const std::string& what) const { FrameFixture::Note(m_param.name + (":" + what)); }

    ShapeParam m_param;
};
inline constexpr FrRow<Shape> SHAPE_ROWS[] = {
    FrOn<FrCreateMsg, &Shape::Create>,
    FrOn<FrPaintMsg, &Shape::Paint>,
    FrOn<FrBuildMsg, &Shape::Build>,
    FrOn<FrDrawMsg, &Shape::Draw>,
};
inline constinit const FrClass SHAPE = {.rows = SHAPE_ROWS};

class ShapeFixture : public FrameFixture
{
protected:
    void SetUp() override
    {
        FrameFixture::SetUp();
        FrSetScreenSize({1024, 768});     // a unit for each pixel
        Shape::s_material.reset(GrBuildColorMaterialEx(0x80FFFFFF, GR_MATERIAL_OVERLAY, GR_TEX_ONE_LEVEL));
    }
    void TearDown() override
    {
        FrameFixture::TearDown();
        Shape::s_onBuild = Shape::s_onDraw = {};
        Shape::s_material.reset();
    }

    static FrameId Add(const ShapeParam& shape, const Rect& rect = {0, 0, 100, 100}, uint32_t style = 0,
                       FrameId parent = FR_ROOT)
    {
        const FrameId frame = FrCreate(parent, {.proc = &SHAPE, .style = style, .parameter = shape});
        FrSetPlacement(frame, rect);
        return frame;
    }

    // One picture. Calls stand apart by |, a square is its frame with its layer, and behind @ its alpha if that is below
    // 255. Those of a call are sorted: the core draws them in any order. Viewports are left out.
    std::string Draw(float seconds = 0)
    {
        FrLayoutPending();
        FrContentUpdate(seconds);
        FrCacheRender(seconds);
        GrDeviceFlush(device.device);
        std::vector<std::set<std::string>> calls;
        for (const DdiRecorder::Packet& packet : device.layer.Take())
            if (packet.Op() == DdiOp::DRAW_BATCH)
                calls.emplace_back();
            else if (packet.Op() == DdiOp::DRAW_GEOSET)
                calls.back().insert(NameOf(packet.Draw()));
        std::string drawn;
        for (const std::set<std::string>& call : calls)
        {
            drawn += drawn.empty() ? "" : " |";
            for (const std::string& square : call)
                drawn += (drawn.empty() ? "" : " ") + square;
        }
        return drawn;
    }

    TestDevice device;

private:
    static std::string NameOf(const DdiDrawPart& part)
    {
        const uint32_t id = GrModelGetId(*GrIdGetAs<GrModel>(GR_ID_MODEL, part.model)), alpha = part.color >> 24;
        const std::string name = id >> 16 ? "dim" : char(id >> 8) + std::to_string(id & 0xFF);
        return name + (alpha < 255 ? "@" + std::to_string(alpha) : "");
    }
};

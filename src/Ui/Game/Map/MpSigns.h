// Signs on maps: quads of one picture sheet, written anew whenever something moves.
//
//     m_signs.Clear();
//     m_signs.Add(MpSign::QUEST, place, 20);
//     m_signs.Show();
//
// Whoever shows them calls Build once, while the frame is built.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Messages/MpSign.h"
#include "Ui/Frame/FrMsg.h"

#include <vector>

// Quads with one texture.
class MpQuads
{
public:
    void SetTexture(HGrTexture texture);     // shared with the caller
    void Build(FrameId frame, uint32_t layer);

    void Clear() { m_corners.clear(); }
    void Add(const Rect& rect, const Rect& texture);
    void Add(Vec2 middle, Vec2 right, Vec2 up, const Rect& texture, uint32_t argb);
    void Show();

private:
    struct Corner
    {
        Vec3 position;
        uint32_t argb;
        Vec2 texture;
    };
    std::vector<Corner> m_corners;
    size_t m_indexed = 0;     // quads
    Owned<HGrDynaset> m_set;
    Owned<HGrModel> m_model;
};

class MpSigns : public MpQuads
{
public:
    MpSigns();

    static constexpr uint32_t WHITE = 0xFFFFFFFF;
    void Add(MpSign sign, Vec2 middle, float size, uint32_t argb = WHITE, Vec2 up = {0, 1});
    void AddLine(Vec2 from, Vec2 to, float width, uint32_t argb);
};

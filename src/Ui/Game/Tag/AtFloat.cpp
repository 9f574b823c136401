#include "Ui/Game/Tag/AtFloat.h"

#include "Graphics/Image/Font/FntConv.h"
#include "Ui/BareControls/CtlLabel.h"
#include "Ui/Game/Tag/AtTags.h"

#include <algorithm>
#include <vector>

namespace
{
std::vector<AtFloating*> s_floating;
bool s_goesLeft = false;     // the next one that has to
}

AtFloating::AtFloating()
{
    s_floating.push_back(this);
}

AtFloating::~AtFloating()
{
    std::erase(s_floating, this);
}

Rect AtFloating::Place(const Vec2& anchor)
{
    m_rect = Around(anchor + m_offset, m_size);
    if (m_size.width > 0 && !std::exchange(m_hasPlace, true))
        StepAside();
    return m_rect;
}

void AtFloating::StepAside()
{
    s_goesLeft = !s_goesLeft;
    const float step = s_goesLeft ? -m_step : m_step;
    const auto covers = [&](const AtFloating* other)
    {
        const Rect shared = RectClip(m_rect, other->m_rect);
        return other != this && other->m_hasPlace && shared.x0 < shared.x1 && shared.y0 < shared.y1;
    };
    const auto move = [&]
    {
        m_offset.x += step;
        m_rect.x0 += step;
        m_rect.x1 += step;
    };
    const float before = m_offset.x;
    while (std::ranges::any_of(s_floating, covers))
        move();
    if (m_offset.x != before)
        move();     // and a little room between them
}

bool AtHasRoom()
{
    constexpr size_t MOST_FLOATING = 300;
    return s_floating.size() < MOST_FLOATING;
}

// --- A text that rises and fades ---

namespace
{
struct Motion
{
    float speed;            // units a second
    float shown, fades;     // parts of the way
};
constexpr Motion QUICK = {40, 0.05f, 0.5f}, SLOW = {25, 0.25f, 0.75f};
constexpr float WAY = 50, BELOW_ANCHOR = 15;

class AtFloat : public AtFloating
{
public:
    void Create(const FrCreateMsg& in)
    {
        const FloatText& text = in.Get<FloatText>();
        m_agent = text.agent;
        m_anchor = AtAnchor::HEAD;
        m_color = text.color;
        m_motion = text.quick ? &QUICK : &SLOW;
        m_offset.y = -BELOW_ANCHOR;
        FrIgnoreMouse(Frame());
        FrSetFont(Frame(), text.font);
        FrSetAlpha(Frame(), 0);
        m_text.SetCoded(Frame(), CodedText(text.text));
    }
    void Decode(const FrTextMsg& in)
    {
        if (!m_text.OnDecoded(in))
            return;
        m_size = FrTextMeasure(Frame(), Request({0, 0, FR_TEXT_ANY_HEIGHT, FR_TEXT_ANY_HEIGHT}));
        FrSetSize(Frame(), m_size);
        FrInvalidate(Frame());
    }
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(FR_LAYER_TEXT))
            FrContentAddText(Frame(), Request(in.rect));
    }

    bool Step(float seconds) override
    {
        m_offset.y += m_motion->speed * seconds;
        const float part = (m_offset.y + BELOW_ANCHOR) / WAY;
        if (part > 1)
            return false;
        FrSetAlpha(Frame(), std::min({part / m_motion->shown, (1 - part) / (1 - m_motion->fades), 1.0f}));
        return true;
    }

private:
    FrTextLayoutRequest Request(const Rect& rect) const
    {
        return {.text = m_text.Shown(),
                .rect = rect,
                .flags = FR_TEXT_SINGLE_LINE,
                .effects = FNT_EFFECT_SHADOW,
                .color = m_color};
    }

    CtlLabel m_text;
    uint32_t m_color = 0;
    const Motion* m_motion = &SLOW;
};

constexpr FrRow<AtFloat> ROWS[] = {
    FrOn<FrCreateMsg, &AtFloat::Create>,
    FrOn<FrTextMsg, &AtFloat::Decode>,
    FrOn<FrBuildMsg, &AtFloat::Build>,
};
}

constinit const FrClass AtFloatProc = {.rows = ROWS, .style = FR_STYLE_HIDDEN};

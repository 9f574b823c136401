// The name of an agent, and for the one under the mouse a line more.
#include "Ui/Game/Tag/AtTag.h"

#include "AgentView/AvApi.h"
#include "Engine/Map/Map.h"
#include "Engine/Sight/Sight.h"
#include "Events/PrefEvents.h"
#include "Graphics/Image/Font/FntConv.h"
#include "Platform/Pref/PrApi.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlTextMl.h"
#include "Ui/Game/Shared/Camera/GmCam.h"
#include "Ui/Game/Tag/AtName.h"
#include "Ui/GameControls/UiArt.h"

namespace
{
constexpr float WIDEST = 400, GAP = 5, MARGIN = 1;

// Enemies ahead are chosen by themselves, also behind hills and houses: a name there would stand on empty ground.
bool IsOutOfSight(AgentId agent)
{
    const bool isOnlyAhead =
        agent == AvSelectGetSecondary() && agent != AvSelectGetTarget() && agent != AvSelectGetHover();
    if (!isOnlyAhead || AvCharGetAllegiance(agent) != Allegiance::ENEMY)
        return false;
    const Vec3 head = AvAgentGetPosition(agent) - Vec3{0, 0, AvAgentGetHeight(agent)};
    return MapQueryLineOfSight(GmCamGetView().eye, head, uint32_t{ST_BLOCKS_A} | MAP_SIGHT_TERRAIN).isBlocked;
}

class AtName : public AtTag
{
public:
    enum : uint32_t
    {
        NAME,
        DETAIL
    };

    void Create(const FrCreateMsg& in)
    {
        const TagNews& news = in.Get<TagNews>();
        m_agent = news.agent;
        for (const uint32_t line : {NAME, DETAIL})
            FrIgnoreMouse(FrCreate(Frame(), {.id = line, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED}));
        Write(news);
        ReadPreference();
    }
    void Change(const AtNameMsg& in) { Write(in); }

    void ChangeFlag(const FlagChanged& in)
    {
        if (in.row == PR_FLAG_NAME_TAGS_STAY)
            ReadPreference();
    }

    // --- Its place ---
    void Layout(const FrLayoutMsg& in)
    {
        const FrArea name = FrMeasure(Child(NAME), {std::min(in.width - 2 * MARGIN, WIDEST), in.height - MARGIN});
        const float bottom = in.height - MARGIN - name.height;
        FrSetPlacement(Child(NAME), {MARGIN, bottom, MARGIN + name.width, in.height - MARGIN});
        if (m_hasDetail)
            FrSetPlacement(Child(DETAIL), {MARGIN, MARGIN, in.width - MARGIN, std::max(bottom - GAP, MARGIN)});
    }
    void Measure(FrMeasureMsg& in)
    {
        const FrArea limit = {in.width > 0 ? std::min(in.width, WIDEST) : WIDEST, in.height};
        const FrArea name = FrMeasure(Child(NAME), limit);
        const FrArea detail = m_hasDetail ? FrMeasure(Child(DETAIL), limit) : FrArea();
        in.needed = {std::max(name.width, detail.width) + 2 * MARGIN,
                     name.height + MARGIN + (detail.height > 0 ? detail.height + GAP : 0)};
    }
    bool HasSize() const override { return FrGetSize(Child(NAME)).width > 0; }
    Rect Place(const Vec2& anchor) override
    {
        constexpr float ROOM = 3;
        const FrArea name = FrGetSize(Child(NAME));
        return Around(anchor, {std::max(name.width, FrGetSize(Frame()).width) + ROOM, name.height + ROOM});
    }
    float Below() const override { return FrGetSize(Frame()).height - FrGetSize(Child(NAME)).height; }

    // Only the name can be clicked, not what is said about it, nor what lies beside a name that is shorter than that.
    void Hit(FrHitMsg& in)
    {
        constexpr float BESIDE = 10;
        const FrArea name = FrGetSize(Child(NAME));
        const bool isName =
            in.y >= in.height - name.height - 2 * MARGIN && (!m_hasDetail || in.x < name.width + BESIDE);
        in.zone = m_isClickable && isName ? FrZone::CLIENT : FrZone::NONE;
    }

    // --- How it looks ---
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LIGHT = 0x40000000, DARK = 0x80000000;
        if (!in.Has(0) || !m_hasBack)
            return;
        if (m_hasDetail)
            FrContentAddTextureFramed(Frame(), ART_TIP,
                                      {in.rect.x0 - 7, in.rect.y0 - 9, in.rect.x1 + 7, in.rect.y1 + 9}, 0);
        else
            FrContentAddModel(Frame(), FrModelColorMaterial(m_isDark ? DARK : LIGHT), in.rect, 0);
    }

    bool Step(float) override
    {
        const float alpha = IsOutOfSight(m_agent) ? 0 : m_fades ? Fade() : 1;
        if (std::exchange(m_alpha, alpha) != alpha)
            FrSetAlpha(Frame(), alpha);
        return true;
    }

private:
    // Far ones are paler.
    float Fade() const
    {
        constexpr float NEAR = 1000, FAR = 3000, PALEST = 0.55f, STEPS = 64;
        const float distance = Vec3LengthSquared(GmCamGetView().eye - AvAgentGetPosition(m_agent));
        const float part = std::clamp((distance - NEAR * NEAR) / (FAR * FAR - NEAR * NEAR), 0.0f, 1.0f);
        return std::round((1 - part * (1 - PALEST)) * STEPS) / STEPS;
    }

    void ReadPreference()
    {
        m_fades = !PrGetFlag(PR_FLAG_NAME_TAGS_STAY);
        m_alpha = 1;
        FrSetAlpha(Frame(), 1);
    }

    void WriteLine(uint32_t line, const char16_t* text, uint32_t color, uint32_t font)
    {
        CtlTextMlSetText(Child(line), CodedText(text));
        if (color >> 24)
            FrSendMessage(Child(line), CtlTextMlColorMsg{color});
        FrSetFont(Child(line), font);
    }

    void Write(const TagNews& in)
    {
        constexpr int32_t LIGHT_UP_TO = -3;
        const auto order = static_cast<int32_t>(in.order);
        m_hasBack = in.hasBack;
        m_isClickable = in.isClickable;
        m_isDark = order > LIGHT_UP_TO;
        m_hasDetail = in.detail && *in.detail;
        if (in.name)
            WriteLine(NAME, in.name, in.color, in.font);
        FrSendMessage(Child(NAME), CtlTextMlEffectsMsg{in.textFlags | FNT_EFFECT_SHADOW});
        if (m_hasDetail)
            WriteLine(DETAIL, in.detail, in.detailColor, in.detailFont);
        FrShow(Child(DETAIL), m_hasDetail);
        FrSetDrawOrder(Frame(), order);
        FrUpdateRect(Frame());
        FrInvalidate(Frame());
    }

    bool m_hasBack = false, m_isDark = false, m_hasDetail = false;
    bool m_fades = false;     // with the distance
    float m_alpha = 1;
};

constexpr FrRow<AtName> ROWS[] = {
    FrOn<FrCreateMsg, &AtName::Create>,       FrOn<AtNameMsg, &AtName::Change>,
    FrOn<FrBuildMsg, &AtName::Build>,         FrOn<FrHitMsg, &AtName::Hit>,
    FrOn<FrLayoutMsg, &AtName::Layout>,       FrOn<FrMeasureMsg, &AtName::Measure>,
    FrHear<FlagChanged, &AtName::ChangeFlag>,
};
}

constinit const FrClass AtNameProc = {.rows = ROWS, .style = FR_STYLE_LAYS_OUT | FR_STYLE_HIDDEN};

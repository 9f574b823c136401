// Marks players who lead others, with their number. Those who are alone show what they are, for whoever looks for company.
#include "Ui/Game/Tag/AtTag.h"

#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlLabel.h"
#include "Ui/Game/Shared/Agent/GmAgentLabel.h"
#include "Ui/GameControls/UiArt.h"

namespace
{
class AtParty : public AtTag
{
public:
    void Create(const FrCreateMsg& in)
    {
        const AtPartyParam& mark = in.Get<AtPartyParam>();
        m_agent = mark.agent;
        m_anchor = AtAnchor::HEAD;
        m_isClickable = true;
        FrSetFont(Frame(), 0);
        if (mark.value >= 2)
            return m_number.SetCoded(Frame(), {TEXT_NUMBER, Num1(mark.value)});
        FrIgnoreMouse(FrCreate(Frame(), {.id = ALONE,
                                         .proc = &GmAgentLabelProc,
                                         .style = GM_AGENT_LABEL_PLAYER | GM_AGENT_LABEL_NO_NAME | FR_STYLE_ARRANGED}));
        FrSendMessage(Child(ALONE), GmAgentLabelPlayerMsg{mark.player});
        FrSendMessage(Child(ALONE), GmAgentLabelColorMsg{mark.value ? 0xFFFFFFFF : CYAN});
    }
    void Decode(const FrTextMsg& in)
    {
        if (!m_number.OnDecoded(in))
            return;
        FrUpdateRect(Frame());
        FrInvalidate(Frame());
    }

    void Layout(const FrLayoutMsg& in)
    {
        const FrArea size = FrMeasure(Child(ALONE));
        const float bottom = (in.height - size.height) / 2;
        FrSetPlacement(Child(ALONE), {MARGIN, bottom, MARGIN + size.width, bottom + size.height});
    }
    void Measure(FrMeasureMsg& in)
    {
        if (IsAlone())
        {
            const FrArea size = FrMeasure(Child(ALONE));
            in.needed = {size.width + 2 * MARGIN, size.height + 2 * MARGIN};
            return;
        }
        const FrArea number = NumberSize();
        in.needed = {number.width + SIGN + 2 * MARGIN + (number.width > 0 ? 1 : 0),
                     std::max(number.height, SIGN) + 2 * MARGIN};
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t BACK = 0x40000000;
        if (in.Has(0))
            FrContentAddModel(Frame(), FrModelColorMaterial(BACK), in.rect, 0);
        if (IsAlone())
            return;
        const float left = in.rect.x1 - MARGIN - SIGN, bottom = (in.rect.y1 - SIGN) / 2;
        if (in.Has(1))
            UiArtAdd(Frame(), ART_GROUP_MARK, {left, bottom, left + SIGN, bottom + SIGN}, 1);
        if (in.Has(FR_LAYER_TEXT) && !m_number.IsEmpty())
            FrContentAddText(Frame(), {.text = m_number.Shown(),
                                       .rect = {MARGIN, 0, left, in.rect.y1},
                                       .flags = FR_TEXT_MIDDLE | FR_TEXT_SINGLE_LINE,
                                       .color = CYAN});
    }

    bool HasSize() const override { return FrGetSize(Frame()).width > 2 * MARGIN; }

private:
    static constexpr uint32_t ALONE = 0;
    static constexpr uint32_t CYAN = 0xFF00FFFF;
    static constexpr float SIGN = 16, MARGIN = 2;

    bool IsAlone() const { return Child(ALONE) != FrameId{}; }

    FrArea NumberSize() const
    {
        if (m_number.Shown().empty())
            return {};
        return FrTextMeasure(Frame(), {.text = m_number.Shown(),
                                       .rect = {0, 0, FR_TEXT_ANY_HEIGHT, FR_TEXT_ANY_HEIGHT},
                                       .flags = FR_TEXT_SINGLE_LINE});
    }

    CtlLabel m_number;
};

constexpr FrRow<AtParty> ROWS[] = {
    FrOn<FrCreateMsg, &AtParty::Create>,   FrOn<FrTextMsg, &AtParty::Decode>, FrOn<FrLayoutMsg, &AtParty::Layout>,
    FrOn<FrMeasureMsg, &AtParty::Measure>, FrOn<FrBuildMsg, &AtParty::Build>,
};
}

constinit const FrClass AtPartyProc = {.rows = ROWS, .style = FR_STYLE_LAYS_OUT | FR_STYLE_HIDDEN};

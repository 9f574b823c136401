#include "Ui/Game/Skill/GmTipCharAttrib.h"

#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Text/Const/ConstAttrib.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiTip.h"

namespace
{
class TipCharAttrib : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_about = in.Get<GmTipCharAttribParam>();
        Refresh();
    }
    void HearPoints(const FreePointsChanged& in)
    {
        if (in.agent == m_about.agent)
            Refresh();
    }
    void HearAttribute(const AttributeChanged& in)
    {
        if (in.agent == m_about.agent && in.entry && in.entry->attribute == m_about.attribute)
            Refresh();
    }

private:
    void Refresh() const
    {
        if (!ED_CHECK(m_about.attribute < ATTRIB_NONE))
            return;
        const AttribEntry& entry = *CharCliAttribGet(m_about.agent, m_about.attribute);
        const CodedText name = ConstAttribGetName(m_about.attribute);
        CodedText text;
        const auto add = [&](CodedText line) { text = TextJoin(text, TEXT_LINE_BREAK_2, line); };

        if (FrTestStyle(Frame(), GM_TIP_ATTRIB_RANK))
        {
            const auto rank = static_cast<uint32_t>(std::max(entry.rank, 0));
            const auto effective = static_cast<uint32_t>(std::max(entry.effectiveRank, 0));
            if (rank == effective)
                add({TEXT_ATTRIBUTE_RANK, Str1(name), Num1(rank)});
            else
                add({TEXT_ATTRIBUTE_RANK_RAISED, Str1(name), Num1(rank), Num2(effective)});
        }
        if (FrTestStyle(Frame(), GM_TIP_ATTRIB_LOWER))
        {
            add({TEXT_LOWER_ATTRIBUTE, Num1(entry.refund), Str1(name), Num2(entry.rank), Num3(entry.rank - 1)});
            if (MsCliGetInstanceKind() != InstanceKind::TOWN && !MsCliHasNoWayBack())
                add(TEXT_ONLY_IN_TOWNS);
        }
        if (FrTestStyle(Frame(), GM_TIP_ATTRIB_RAISE))
        {
            add({TEXT_RAISE_ATTRIBUTE, Num1(entry.cost), Str1(name), Num2(entry.rank), Num3(entry.rank + 1)});
            if (const int32_t lacking = entry.cost - CharCliAttribGetFreePoints(m_about.agent); lacking > 0)
                add({TEXT_MORE_ATTRIBUTE_POINTS, Num1(lacking), Str1(name)});
        }
        if (!text)
            text = TextJoin(name, TEXT_LINE_BREAK_2, ConstAttribGetDescription(m_about.attribute));
        UiTipShowText(Frame(), text);
    }

    GmTipCharAttribParam m_about;
};

constexpr FrRow<TipCharAttrib> ROWS[] = {
    FrOn<FrCreateMsg, &TipCharAttrib::Create>,
    FrHear<FreePointsChanged, &TipCharAttrib::HearPoints>,
    FrHear<AttributeChanged, &TipCharAttrib::HearAttribute>,
};
}

constinit const FrClass GmTipCharAttribProc = {.rows = ROWS, .base = &UiTipTextProc};

#include "Ui/Game/Shared/Item/GmTipItem.h"

#include "AgentView/AvApi.h"
#include "Client/Account/AcctCli.h"
#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Events/ItemEvents.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlTextMl.h"
#include "Ui/Game/Shared/Item/GmItemHelpers.h"
#include "Ui/Game/Shared/Item/GmTipPair.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
constexpr uint32_t LINE = 4;     // the child below the pairs

// What a tip says. An item that has gone has no names.
struct Said
{
    ItCliNames first;
    ItCliNames second{};     // of another item
    CodedText line{};
};
ItCliNames GetNames(ItemId item, uint32_t options, uint32_t quantity = 0, uint32_t level = 0)
{
    return ItCliItemExists(item) ? ItCliItemGetNamesEx(item, options, quantity, level) : ItCliNames{};
}

ItCliNames GetNamesIn(FrameId tip, ItemId item, uint32_t options)
{
    return GetNames(item, options, 0, FrTestStyle(tip, GM_TIP_ITEM_FOR_OWNER) ? GmTipItemGetLevel(item) : 0);
}

Said SayItem(FrameId tip, const GmTipItemParam& about)
{
    return {GetNamesIn(tip, ItemId{about.item}, about.options)};
}
Said SayPvpItem(FrameId, const GmTipItemParam& about)
{
    return {ItCliPvpItemGetName(about.item, about.options)};
}
Said SayUnlock(FrameId, const GmTipItemParam& about)
{
    return {AcctCliUnlockGetItemText(about.item, about.options)};
}
Said SayValue(FrameId, const GmTipItemValueParam& about)
{
    return {GetNames(about.item, about.options, about.quantity)};
}
Said SayBoth(FrameId tip, const GmTipItemCompareParam& about)
{
    return {GetNamesIn(tip, about.item, about.options), GetNamesIn(tip, about.other, about.options)};
}
Said SayCraft(FrameId, const GmTipItemCraftParam& about)
{
    if (!ED_CHECK(about.batch > 0) || !ItCliItemExists(about.item))
        return {};
    const uint32_t batches = ItCliItemGetQuantity(about.item) / about.batch;
    const CodedText name = ItCliItemGetName(about.item, about.options);
    return {.first = GetNames(about.item, about.options),
            .line = batches > 0 ? CodedText{TEXT_MATERIAL_IS_ENOUGH, Str1(name), Num1(batches), Num2(about.batch)}
                                : CodedText{TEXT_MATERIAL_NEEDED, Str1(name), Num1(about.batch)}};
}

Said SayKind(FrameId, const GmTipItemKindParam& about)
{
    constexpr uint32_t RARE = 1;
    if (about.kind >= ITEM_KINDS)
        return {};
    const ConstItemKind& kind = ConstItemGetKind(about.kind);
    return {{kind.name, kind.flags & RARE ? TEXT_KIND_RARE_MATERIAL : TEXT_KIND_MATERIAL}};
}

template <typename About, Said (*SAY)(FrameId tip, const About& about)>
class TipItem : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_about = in.Get<About>();
        m_first.Create(Frame());
        if constexpr (std::same_as<About, GmTipItemCompareParam>)
            m_second.Create(Frame());
        if constexpr (std::same_as<About, GmTipItemCraftParam>)
            FrIgnoreMouse(FrCreate(Frame(), {.id = LINE, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED}));
        Refresh();
    }
    void Refresh()
    {
        const Said said = SAY(Frame(), m_about);
        m_first.SetTexts(Frame(), said.first.name, said.first.description);
        m_second.SetTexts(Frame(), said.second.name, said.second.description);
        if constexpr (std::same_as<About, GmTipItemCraftParam>)
            CtlTextMlSetText(Child(LINE), said.line ? said.line : CodedText(TEXT_EMPTY));
    }
    template <typename Event>
    void HearItem(const Event& in)
    {
        if (IsAbout(in.item))
            Refresh();
    }

    void Arrange(FrLayoutMsg& in) { Place(in); }
    void Measure(FrMeasureMsg& in)
    {
        FrRoom room = in;
        room.width = std::min(room.width, GM_TIP_WIDTH);
        Place(room);
        in.needed = {std::min(room.needed.width, room.width), room.needed.height};
    }

private:
    // Rows of tables have numbers too, which have nothing to do with those of items.
    bool IsAbout(ItemId item) const
    {
        if constexpr (std::same_as<About, GmTipItemParam>)
            return SAY == SayItem && item == ItemId{m_about.item};
        else if constexpr (std::same_as<About, GmTipItemCompareParam>)
            return item == m_about.item || item == m_about.other;
        else if constexpr (std::same_as<About, GmTipItemKindParam>)
            return false;
        else
            return item == m_about.item;
    }
    void Place(FrRoom& in) const
    {
        Margins room(in);
        m_first.Place(Frame(), room);
        if constexpr (std::same_as<About, GmTipItemCompareParam>)
        {
            room.Inset(MARGINS_TOP, FrGetFontHeight(Frame()) / 2);
            m_second.Place(Frame(), room);
        }
        if constexpr (std::same_as<About, GmTipItemCraftParam>)
        {
            room.Inset(MARGINS_TOP, FrGetFontHeight(Frame()));
            room.Place(Child(LINE), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_HEIGHT);
        }
    }

    About m_about{};
    GmTipPair m_first{0, 1}, m_second{2, 3};
};

template <typename Tip>
constexpr FrRow<Tip> ROWS[] = {
    FrOn<FrCreateMsg, &Tip::Create>,
    FrOn<FrLayoutMsg, &Tip::Arrange>,
    FrOn<FrMeasureMsg, &Tip::Measure>,
    FrHear<ItemChanged, &Tip::template HearItem<ItemChanged>>,
    FrHear<CreationItemRemoved, &Tip::template HearItem<CreationItemRemoved>>,
};
}

uint32_t GmTipItemGetLevel(ItemId item)
{
    // What a merchant offers is compared with what one has: the same weapon should do the same damage in both tips.
    const AgentId holder = ItCliItemGetOwner(item);
    const AgentId owner = holder == AgentId{} ? CharCliPlayerGetAgent() : GmItemHelpersOwnerToAgent(holder);
    const uint32_t level = AvCharIsKnown(owner) ? AvCharGetLevel(owner) : LEVEL_UNKNOWN;
    return level == LEVEL_UNKNOWN ? 0 : level;
}

constinit const FrClass GmTipItemProc = {.rows = ROWS<TipItem<GmTipItemParam, SayItem>>, .base = &UiCtlTipProc};
constinit const FrClass GmTipItemPvpProc = {.rows = ROWS<TipItem<GmTipItemParam, SayPvpItem>>, .base = &UiCtlTipProc};
constinit const FrClass GmTipItemUnlockProc = {.rows = ROWS<TipItem<GmTipItemParam, SayUnlock>>, .base = &UiCtlTipProc};
constinit const FrClass GmTipItemValueProc = {.rows = ROWS<TipItem<GmTipItemValueParam, SayValue>>,
                                              .base = &UiCtlTipProc};
constinit const FrClass GmTipItemCompareProc = {.rows = ROWS<TipItem<GmTipItemCompareParam, SayBoth>>,
                                                .base = &UiCtlTipProc};
constinit const FrClass GmTipItemCraftProc = {.rows = ROWS<TipItem<GmTipItemCraftParam, SayCraft>>,
                                              .base = &UiCtlTipProc};
constinit const FrClass GmTipItemKindProc = {.rows = ROWS<TipItem<GmTipItemKindParam, SayKind>>, .base = &UiCtlTipProc};

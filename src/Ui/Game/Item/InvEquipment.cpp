#include "Ui/Game/Item/InvEquipment.h"

#include "Client/Character/ChCli.h"
#include "Client/Guild/GuCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/CharEvents.h"
#include "Events/GuildEvents.h"
#include "Events/ItemEvents.h"
#include "Events/WindowEvents.h"
#include "Platform/Pref/PrApi.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Shared/Agent/TplMenu.h"
#include "Ui/Game/Shared/Doll/GmAgentDoll.h"
#include "Ui/Game/Shared/Item/GmGold.h"
#include "Ui/Game/Shared/Item/GmItemHelpers.h"
#include "Ui/Game/Shared/Item/InvSlot.h"
#include "Ui/Game/Shared/Window/GmCell.h"
#include "Ui/Game/Shared/Window/GmFollow.h"
#include "Ui/GameControls/UiControls.h"

#include <array>

namespace
{
// --- What is worn ---

enum : uint32_t
{
    SETS = 1,
    DOLL,
    FIRST_SLOT,     // of the positions, in their order
    GOLD = 13,
    PVP_ITEM,
    CAPE,
    TEMPLATES,
    SHOWN_CAPE,
    SHOWN_HELMET,
    SHOWN_COSTUME,
    SHOWN_COSTUME_HEAD
};
constexpr uint32_t ARMOR_FIRST = 2, COSTUME_FIRST = 7;     // positions
constexpr InvBack BACKS[] = {InvBack::MAIN_HAND, InvBack::OFF_HAND, InvBack::CHEST,
                             InvBack::LEGS,      InvBack::HELMET,   InvBack::BOOTS,
                             InvBack::GLOVES,    InvBack::COSTUME,  InvBack::COSTUME_HEAD};
static_assert(std::size(BACKS) == EQUIPMENT_SLOTS);

constexpr FrChild CHILDREN[] = {
    {SETS, u"ConfigEquipSets", &UiCtlBtnProc, CTL_BTN_ART, TEXT_EDIT_WEAPON_SETS},
    {DOLL, u"Doll", &GmAgentDollProc},
    {FIRST_SLOT, u"PrimaryHand", &InvSlotProc},
    {FIRST_SLOT + 1, u"SecondaryHand", &InvSlotProc},
    {FIRST_SLOT + 2, u"ChestArmor", &InvSlotProc},
    {FIRST_SLOT + 3, u"LegArmor", &InvSlotProc},
    {FIRST_SLOT + 4, u"Helm", &InvSlotProc},
    {FIRST_SLOT + 5, u"Boots", &InvSlotProc},
    {FIRST_SLOT + 6, u"Gloves", &InvSlotProc},
    {FIRST_SLOT + 7, u"Costume1", &InvSlotProc},
    {FIRST_SLOT + 8, u"Costume2", &InvSlotProc},
    {GOLD, u"Gold", &GmGoldProc, GM_GOLD_CARRIED | GM_GOLD_LEFT},
    {CAPE, u"Cape", &InvSlotProc},
};
struct Toggle
{
    uint32_t child;
    const char16_t* name;
    CharCliPiece piece;
};
constexpr Toggle TOGGLES[] = {
    {SHOWN_CAPE, u"VisCape", CharCliPiece::CAPE},
    {SHOWN_HELMET, u"VisHelm", CharCliPiece::HEADGEAR},
    {SHOWN_COSTUME, u"VisCostume1", CharCliPiece::COSTUME},
    {SHOWN_COSTUME_HEAD, u"VisCostume2", CharCliPiece::HEAD_COSTUME},
};

class InvEquipment : public GmFollower
{
public:
    void Create();
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 0;
        if (in.Has(LAYER))
            UiArtAdd(Frame(), IsOwn() ? ART_DOLL_BACK : ART_DOLL_BACK_SECOND, in.rect, LAYER);
    }
    void Refresh() override;
    void RefreshSlots();
    void RefreshCape();

    void HearEquipped(const ItemEquipped& in) { RefreshIfMine(in.agent); }
    void HearUnequipped(const ItemUnequipped& in) { RefreshIfMine(in.agent); }
    void HearChanged(const ItemChanged& in)
    {
        if (ItCliItemGetEquipSlot(in.item) != ITEM_SLOT_NONE)
            RefreshIfMine(ItCliItemGetOwner(in.item));
    }
    void TellAgent(EquipmentAgentAsked& in) const
    {
        if (Agent() != AgentId{})
            in.agent = Agent();
    }
    void HearSlot(const FrNotifyMsg& in)
    {
        const InvSlotWorn* item = in.child - FIRST_SLOT < EQUIPMENT_SLOTS ? in.As<InvSlotWorn>() : nullptr;
        if (item && item->item != WornAt(in.child - FIRST_SLOT).item)
            GamePost(EquipWanted{item->item, Agent()});
    }
    void AskForSets() { FrNotifyParent(Frame(), InvEquipmentSetsWanted{}); }
    void AskForPvpItems() { FrNotifyParent(Frame(), InvEquipmentPvpWanted{}); }

private:
    bool IsOwn() const { return Agent() == CharCliPlayerGetAgent(); }
    AgentId Owner() const { return Agent() == AgentId{} ? AgentId{} : GmItemHelpersAgentToOwner(Agent()); }
    ItCliEquipped WornAt(uint32_t position) const { return ItCliAgentGetEquippedItem(Owner(), position); }
    void RefreshIfMine(AgentId owner)
    {
        if (owner != AgentId{} && owner == Owner())
            RefreshSlots();
    }
};

void InvEquipment::Create()
{
    FrIgnoreMouse(Frame());
    FrCreateChildren(Frame(), CHILDREN);
    for (const Toggle& toggle : TOGGLES)
        FrCreate(
            Frame(),
            {.id = toggle.child, .proc = &InvVisibilityStatusProc, .parameter = toggle.piece, .name = toggle.name});
    if (CharCliPlayerIsForMatches() && MsCliGetInstanceKind() == InstanceKind::TOWN)
    {
        const FrameId button = FrCreate(Frame(), {.id = PVP_ITEM,
                                                  .proc = &UiCtlBtnProc,
                                                  .style = CTL_BTN_ART,
                                                  .parameter = TEXT_EQUIPMENT_2,
                                                  .name = u"PvpItem"});
        UiTipSetText(button, TEXT_TOURNAMENT_EQUIPMENT);
    }
    if (CharCliPlayerIsForMatches())
    {
        FrCreate(Frame(), {.id = TEMPLATES, .proc = &TplMenuProc, .name = u"SaveLoad"});
        FrSendMessage(Child(TEMPLATES), TplMenuKindMsg{TplMenuKind::EQUIPMENT});
    }
    FrFormApply(Frame(), u"Inventory-Equipment");
    if (CharCliPlayerIsForMatches())
        FrFormApply(Frame(), u"Inventory-Equipment-Match");     // room for its buttons above the doll
    for (uint32_t position = 0; position < EQUIPMENT_SLOTS; ++position)
        FrSendMessage(Child(FIRST_SLOT + position), InvSlotWornMsg{1u << position});
    Refresh();
}

// Heroes have neither gold nor costumes, and nothing of them is hidden.
void InvEquipment::Refresh()
{
    constexpr uint32_t OWN[] = {SETS,
                                GOLD,
                                CAPE,
                                SHOWN_HELMET,
                                SHOWN_COSTUME,
                                SHOWN_COSTUME_HEAD,
                                FIRST_SLOT + COSTUME_FIRST,
                                FIRST_SLOT + COSTUME_FIRST + 1};
    for (const uint32_t child : OWN)
        FrShow(Child(child), IsOwn());
    FrInvalidate(Frame());
    for (const uint32_t child : {DOLL, TEMPLATES})
        FrSendMessage(Child(child), GmAgentMsg{Agent()});
    RefreshSlots();
    RefreshCape();
}

void InvEquipment::RefreshSlots()
{
    const bool isHero = Agent() != AgentId{} && CharCliHeroFindByAgent(Agent());
    for (uint32_t position = 0; position < EQUIPMENT_SLOTS; ++position)
    {
        const FrameId slot = Child(FIRST_SLOT + position);
        const auto [item, isShown] = WornAt(position);
        uint32_t flags = position < ARMOR_FIRST ? +INV_SLOT_TIP_BESIDE : 0;
        if (item != ItemId{} && !isShown)
            flags |= INV_SLOT_INACTIVE;
        if (isHero && position >= ARMOR_FIRST)
            flags |= INV_SLOT_HELD;
        FrSendMessage(slot, InvSlotItemMsg{item});
        FrSendMessage(slot, InvSlotFlagsMsg{flags});
        FrSendMessage(slot, InvSlotBackMsg{item != ItemId{} ? InvBack::WORN : BACKS[position]});
    }
}

void InvEquipment::RefreshCape()
{
    const GuildId guild = GuCliGetOwnGuildId();
    const bool hasCape = GuCliGuildGetStatus(guild) >= GUILD_HAS_EMBLEM;
    FrShow(Child(SHOWN_CAPE), IsOwn() && hasCape);
    FrSendMessage(Child(CAPE), InvSlotBackMsg{hasCape ? InvBack::CAPE : InvBack::CAPE_MISSING});
    UiTipSetText(Child(CAPE), hasCape ? TEXT_CAPE : guild == GuildId{} ? TEXT_NO_GUILD : TEXT_GUILD_NEEDS_CAPE);
}

constexpr FrRow<InvEquipment> ROWS[] = {
    FrOn<FrCreateMsg, &InvEquipment::Create>,
    FrOn<FrBuildMsg, &InvEquipment::Build>,
    FrOn<FrNotifyMsg, &InvEquipment::HearSlot>,
    FrFrom<SETS, CtlClicked, &InvEquipment::AskForSets>,
    FrFrom<PVP_ITEM, CtlClicked, &InvEquipment::AskForPvpItems>,
    FrHear<EquipmentAgentAsked, &InvEquipment::TellAgent>,
    FrHear<ItemEquipped, &InvEquipment::HearEquipped>,
    FrHear<ItemUnequipped, &InvEquipment::HearUnequipped>,
    FrHear<ItemChanged, &InvEquipment::HearChanged>,
    FrHear<OwnGuildSet, &InvEquipment::RefreshCape>,
    FrHear<OwnGuildCleared, &InvEquipment::RefreshCape>,
    FrHear<GuildStatusChanged, &InvEquipment::RefreshCape>,
};

// --- Whether a piece is seen ---

constexpr uint32_t CHOICES = 4;     // what both flags of a piece can say
struct Piece
{
    TextId label;
    std::array<TextId, CHOICES> texts;     // by the bits
};
constexpr Piece PIECES[] = {
    {TEXT_SHOW_CAPE, {TEXT_SHOWN_NEVER_2, TEXT_SHOWN_OUTSIDE_TOWNS, TEXT_SHOWN_IN_TOWNS_2, TEXT_SHOWN_ALWAYS}},
    {TEXT_SHOW_HEADGEAR, {TEXT_SHOWN_NEVER, TEXT_SHOWN_OUTSIDE_TOWNS, TEXT_SHOWN_IN_TOWNS, TEXT_SHOWN_ALWAYS}},
    {TEXT_SHOW_COSTUME, {TEXT_SHOWN_NEVER, TEXT_SHOWN_OUTSIDE_TOWNS, TEXT_SHOWN_IN_TOWNS, TEXT_SHOWN_ALWAYS_2}},
    {TEXT_SHOW_FESTIVE_HAT, {TEXT_SHOWN_NEVER, TEXT_SHOWN_OUTSIDE_TOWNS, TEXT_SHOWN_IN_TOWNS, TEXT_SHOWN_ALWAYS_2}},
};
constexpr uint32_t ShiftOf(uint32_t piece)
{
    return CharCliVisibilityBit(CharCliPiece{piece}, false);
}
uint32_t GetChoice(uint32_t piece)
{
    return CharCliGetVisibilityFlags() >> ShiftOf(piece) & (CHOICES - 1);
}
CodedText GetChoiceText(const uint32_t& piece)
{
    return TextEncodeString(PIECES[piece].label, {Str1(PIECES[piece].texts[GetChoice(piece)])});
}

// The sign of a choice, on the button and in its menu.
class VisibilitySign : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in) { FrSendMessage(Frame(), UiCtlMenuToggleIconMsg{in.Number()}); }
    FrFlow Paint(FrPaintMsg& in)
    {
        constexpr uint32_t CELL_OF[] = {3, 1, 2, 0};     // by the bits
        const uint32_t sign = 2 * CELL_OF[in.value % CHOICES];
        return GmCellPaintToggle(Frame(), in, ART_SHOWN_SIGNS, sign + 1, sign);
    }
    void Measure(FrMeasureMsg& in) { in.needed = {24, 24}; }
};
constexpr FrRow<VisibilitySign> SIGN_ROWS[] = {
    FrAfter<FrCreateMsg, &VisibilitySign::Create>,
    FrOn<FrPaintMsg, &VisibilitySign::Paint>,
    FrAfter<FrMeasureMsg, &VisibilitySign::Measure>,
};
constinit const FrClass InvVisibilityStatusItemProc = {.rows = SIGN_ROWS, .base = &UiCtlMenuToggleProc};

class InvVisibilityStatus : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_piece = std::min(in.Number(), static_cast<uint32_t>(std::size(PIECES) - 1));
        FrCreate(Frame(), {.id = MENU,
                           .proc = &UiCtlDropMenuProc,
                           .style = FR_STYLE_FILL | FR_STYLE_MEASURES,
                           .parameter = UiCtlDropMenuButton{&InvVisibilityStatusItemProc, GetChoice(m_piece)}});
        UiTipSetLive<&GetChoiceText, VisibilityChanged>(UiCtlDropMenuGetButton(Child(MENU)), m_piece);
    }
    void Fill()
    {
        for (const uint32_t choice : {3u, 1u, 2u, 0u})
            FrSendMessage(Child(MENU), UiCtlDropMenuAddMsg{{.value = choice,
                                                            .label = PIECES[m_piece].texts[choice],
                                                            .icon = &InvVisibilityStatusItemProc,
                                                            .iconParameter = choice}});
    }
    void Choose(const UiCtlDropMenuChosen& in)
    {
        if (in.value != GetChoice(m_piece))
            CharCliSetVisibilityFlags(in.value << ShiftOf(m_piece), (CHOICES - 1) << ShiftOf(m_piece));
    }
    void Measure(FrMeasureMsg& in) { in.needed = FrMeasure(Child(MENU), in); }
    void Refresh() { FrSendMessage(Child(MENU), UiCtlDropMenuIconMsg{GetChoice(m_piece)}); }

private:
    static constexpr uint32_t MENU = 0;

    uint32_t m_piece = 0;     // a CharCliPiece
};
constexpr FrRow<InvVisibilityStatus> VISIBILITY_ROWS[] = {
    FrOn<FrCreateMsg, &InvVisibilityStatus::Create>,
    FrOn<FrMeasureMsg, &InvVisibilityStatus::Measure>,
    FrFrom<0, UiCtlDropMenuOpened, &InvVisibilityStatus::Fill>,
    FrFrom<0, UiCtlDropMenuChosen, &InvVisibilityStatus::Choose>,
    FrHear<VisibilityChanged, &InvVisibilityStatus::Refresh>,
};

// --- The weapon sets that have a key ---

constexpr uint32_t TEXT = 0, FIRST_SET = 1;
constexpr PrFlag SET_FLAGS[] = {PR_FLAG_WEAPON_SET_1, PR_FLAG_WEAPON_SET_2, PR_FLAG_WEAPON_SET_3, PR_FLAG_WEAPON_SET_4};
constexpr const char16_t* SET_NAMES[] = {u"CheckF1", u"CheckF2", u"CheckF3", u"CheckF4"};

class InvEquipSet : public CtlInstance
{
public:
    void Create()
    {
        FrCreate(Frame(), {.id = TEXT, .proc = &CtlTextProc, .parameter = TEXT_WHICH_WEAPON_SETS, .name = u"Text"});
        for (uint32_t set = 0; set < WEAPON_SETS; ++set)
        {
            const FrameId box = FrCreate(Frame(), {.id = FIRST_SET + set,
                                                   .proc = &UiCtlBtnProc,
                                                   .style = CTL_BTN_CHECK,
                                                   .parameter = CodedText(TEXT_WEAPON_SET, Num1(set + 1)),
                                                   .name = SET_NAMES[set]});
            CtlBtnSetChecked(box, PrGetFlag(SET_FLAGS[set]));
        }
        FrFormApply(Frame(), u"Inventory-EquipSet");
    }
    void Check(const FrNotifyMsg& in)
    {
        if (const CtlChecked* checked = in.As<CtlChecked>())
            PrSetFlag(SET_FLAGS[in.child - FIRST_SET], checked->isChecked);
    }
};
constexpr FrRow<InvEquipSet> SET_ROWS[] = {
    FrOn<FrCreateMsg, &InvEquipSet::Create>,
    FrOn<FrNotifyMsg, &InvEquipSet::Check>,
};
}

constinit const FrClass InvEquipmentProc = {.rows = ROWS};
constinit const FrClass InvVisibilityStatusProc = {.rows = VISIBILITY_ROWS};
constinit const FrClass InvEquipSetProc = {.rows = SET_ROWS, .base = &CtlDefProc};

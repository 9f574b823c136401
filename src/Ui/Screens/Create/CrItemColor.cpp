// The page on which the first clothes of a new character get their colours.

#include "Client/Item/ItCli.h"
#include "Events/MissionEvents.h"
#include "Graphics/Core/GrFont.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/Game/Item/GmCtlColorPick.h"
#include "Ui/Game/Shared/Item/GmCtlItemImage.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Screens/Create/CharCreate.h"
#include "Ui/Screens/Create/CrContext.h"

#include <algorithm>

namespace
{
constexpr uint32_t HEAD = 0, CHEST = 1;     // slots

// What covers the heads of these has no colour of its own.
constexpr bool HasPlainHead(ProfessionId profession)
{
    return profession == ProfessionId{6} || profession == ProfessionId{9};
}

// --- One slot ---

enum : uint32_t
{
    SHOW_HEAD,
    ICON,
    COLORS
};

FR_MESSAGE(64, CrSlotDyeMsg, uint32_t dye;);
FR_MESSAGE(65, CrSlotItemMsg, ItemId item;);
FR_MESSAGE(6, CrHeadShown, bool isShown;);
FR_MESSAGE(7, CrDyeChosen, uint32_t slot, dye;);

class SlotPicker : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void SetDye(const CrSlotDyeMsg& in)
    {
        const auto dyes = CrContextGetDyes();
        const auto dye = std::ranges::find(dyes, in.dye);
        FrSendMessage(
            Child(COLORS),
            GmColorPickColorsMsg{dyes, dye == dyes.end() ? UINT32_MAX : static_cast<uint32_t>(dye - dyes.begin())});
    }
    void SetItem(const CrSlotItemMsg& in)
    {
        m_item = in.item;
        FrSendMessage(Child(ICON), GmItemImageItemMsg{0, IdNumber(m_item), GmItemKind::ITEM});
        Arrange();
    }
    void Forget() { SetItem(CrSlotItemMsg{}); }
    void CheckHead(const CtlChecked& in)
    {
        UiPlaySound(UI_SOUND_CHOSEN);
        FrNotifyParent(Frame(), CrHeadShown{in.isChecked});
    }
    void Pick(const GmColorPicked& in)
    {
        const auto dyes = CrContextGetDyes();
        if (in.index >= dyes.size())
            return;
        FrNotifyParent(Frame(), CrDyeChosen{m_slot, dyes[in.index]});
        if (m_slot != HEAD)
            return;
        CtlBtnSetChecked(Child(SHOW_HEAD), true);     // else the colour couldn't be seen
        FrNotifyParent(Frame(), CrHeadShown{true});
    }

private:
    void Arrange()
    {
        const uint32_t kind = m_item == ItemId{} ? 0 : ItCliItemGetKindProfession(m_item);
        const bool isPlain =
            m_slot == HEAD && (HasPlainHead(ProfessionId{kind}) || HasPlainHead(CrContextGetProfession()));
        FrShow(Child(COLORS), !isPlain);
        FrFormApply(Frame(), isPlain          ? u"CharCreate-ItemColorNoHelmColor"
                             : m_slot == HEAD ? u"CharCreate-ItemColorPickHead"
                                              : u"CharCreate-ItemColorPick");
    }

    uint32_t m_slot = 0;
    ItemId m_item{};
};

void SlotPicker::Create(const FrCreateMsg& in)
{
    m_slot = in.Number();
    FrCreate(Frame(), {.id = ICON,
                       .proc = &GmCtlItemImageProc,
                       .parameter = GmItemImageParam{GM_ITEM_NO_TIP, 0, 0, GmItemKind::ITEM},
                       .name = u"ItemIcon"});
    FrIgnoreMouse(Child(ICON));
    FrCreate(Frame(), {.id = COLORS,
                       .proc = &GmCtlColorPickProc,
                       .parameter = GmColorPickParam{.colors = CrContextGetDyes(), .rows = 2},
                       .name = u"Colors"});
    if (m_slot == HEAD)
    {
        FrCreate(Frame(), {.id = SHOW_HEAD,
                           .proc = &UiCtlBtnProc,
                           .style = CTL_BTN_CHECK,
                           .parameter = TEXT_SHOW_HELMET,
                           .name = u"ShowHead"});
        CtlBtnSetChecked(Child(SHOW_HEAD), CrContextTestFlag(CR_SHOWS_HEAD));
    }
    Arrange();
}

constexpr FrRow<SlotPicker> SLOT_ROWS[] = {
    FrOn<FrCreateMsg, &SlotPicker::Create>,
    // the page
    FrOn<CrSlotDyeMsg, &SlotPicker::SetDye>,
    FrOn<CrSlotItemMsg, &SlotPicker::SetItem>,
    // the user
    FrFrom<SHOW_HEAD, CtlChecked, &SlotPicker::CheckHead>,
    FrFrom<COLORS, GmColorPicked, &SlotPicker::Pick>,
    // the game
    FrHear<GameConnectionClosed, &SlotPicker::Forget>,
};
constinit const FrClass CrItemColorSlotProc = {.rows = SLOT_ROWS};

// --- The page ---

struct Slot
{
    const char16_t* name;
    const char16_t* label;
    TextId text;
};
constexpr Slot SLOTS[CR_COLOR_SLOTS] = {
    {u"Head", u"HeadLabel", TEXT_HEAD},    {u"Torso", u"TorsoLabel", TEXT_CHEST}, {u"Legs", u"LegsLabel", TEXT_LEGS},
    {u"Hands", u"HandsLabel", TEXT_HANDS}, {u"Feet", u"FeetLabel", TEXT_FEET},
};
constexpr uint32_t FIRST_LABEL = CR_COLOR_SLOTS;
constexpr float DIM = 0.6f, FADE_SECONDS = 0.25f;     // what isn't under the mouse can still be seen

class ItemColorPage : public CtlInstance
{
public:
    void Create();
    void Hear(const FrNotifyMsg& in);
    void Hover(const FrHoverChangeMsg& in)
    {
        for (uint32_t slot = 0; slot < CR_COLOR_SLOTS; ++slot)
            if (in.now != FrameId{} && FrIsAncestor(Child(slot), in.now))
                return Light(slot);
    }
    void ChangeSlot(const CrSlotChanged& in)
    {
        if (in.slot < CR_COLOR_SLOTS)
            Show(in.slot);
    }
    void Refresh()
    {
        for (uint32_t slot = 0; slot < CR_COLOR_SLOTS; ++slot)
            Show(slot);
        Place();
    }

private:
    void Show(uint32_t slot)
    {
        FrSendMessage(Child(slot), CrSlotItemMsg{CrContextGetSlotItem(slot)});
        FrSendMessage(Child(slot), CrSlotDyeMsg{CrContextGetSlotColor(slot)});
        for (const uint32_t child : {HEAD, FIRST_LABEL + HEAD})
            FrShow(Child(child), HasHead());
    }
    // Not everybody begins with something on the head. Until the clothes are known, nobody has any.
    static bool HasHead() { return CrContextGetSlotItem(HEAD) != ItemId{} || CrContextGetSlotItem(CHEST) == ItemId{}; }
    void Light(uint32_t slot)
    {
        if (std::exchange(m_lit, slot) == slot)
            return;
        for (uint32_t i = 0; i < CR_COLOR_SLOTS; ++i)
            FrFade(Child(i), 0, i == slot ? DIM : 1, i == slot ? 1 : DIM, FADE_SECONDS);
    }
    void Place()
    {
        const bool isPlain = HasPlainHead(CrContextGetProfession());
        FrFormApply(Frame(), isPlain ? u"CharCreate-ItemColorGroupNoHelmColor" : u"CharCreate-ItemColorGroup");
        Light(isPlain || !HasHead() ? CHEST : HEAD);
    }

    uint32_t m_lit = CR_COLOR_SLOTS;
};

void ItemColorPage::Create()
{
    FrSetMouseMask(Frame(), 0, FR_MOUSE_ALL);
    for (uint32_t slot = 0; slot < CR_COLOR_SLOTS; ++slot)
    {
        FrCreate(Frame(), {.id = slot, .proc = &CrItemColorSlotProc, .parameter = slot, .name = SLOTS[slot].name});
        FrHandlerPush(Child(slot), &UiCtlTipProc);
        const FrameId label = FrCreate(
            Frame(),
            {.id = FIRST_LABEL + slot, .proc = &CtlTextProc, .parameter = SLOTS[slot].text, .name = SLOTS[slot].label});
        CtlTextSetLook(label, {TXT_HEADER_2, FNT_EFFECT_SHADOW, CTL_COLOR_LABEL});
        FrSetDrawOrder(label, 1);
    }
    Refresh();
}

void ItemColorPage::Hear(const FrNotifyMsg& in)
{
    if (const auto* head = in.As<CrHeadShown>())
    {
        if (head->isShown)
            CrContextSetFlag(CR_SHOWS_HEAD);
        else
            CrContextClearFlag(CR_SHOWS_HEAD);
    }
    if (const auto* dye = in.As<CrDyeChosen>())
    {
        UiPlaySound(UI_SOUND_CHOSEN);
        CrContextSetSlotColor(dye->slot, dye->dye);
    }
}

constexpr FrRow<ItemColorPage> ROWS[] = {
    FrOn<FrCreateMsg, &ItemColorPage::Create>,       FrOn<FrNotifyMsg, &ItemColorPage::Hear>,
    FrHear<FrHoverChangeMsg, &ItemColorPage::Hover>, FrHear<CrSlotChanged, &ItemColorPage::ChangeSlot>,
    FrHear<CrSexChanged, &ItemColorPage::Refresh>,   FrHear<CrProfessionChanged, &ItemColorPage::Refresh>,
};
}

constinit const FrClass CrItemColorPageProc = {.rows = ROWS};

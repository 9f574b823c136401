#include "Ui/Game/Item/GmItemSplit.h"

#include "Base/rtl/Str.h"
#include "Client/Item/ItCli.h"
#include "Events/ItemEvents.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
enum : uint32_t
{
    PROMPT,
    VALUE,
    SPINNER,
    ACCEPT,
    ALL,
    CANCEL
};

constexpr FrChild CHILDREN[] = {
    {PROMPT, u"TxtPrompt", &CtlTextProc},
    {VALUE, u"EditValue", &UiCtlEditProc, CTL_EDIT_DIGITS},
    {SPINNER, u"Spinner", &UiCtlScrollProc, CTL_SCROLL_ARROWS_ONLY},
    {ACCEPT, u"BtnOk", &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_DEFAULT},
    {ALL, u"BtnMax", &UiCtlBtnProc, CTL_BTN_ART},
    {CANCEL, u"BtnCancel", &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_CANCEL, TEXT_CANCEL},
};

class ItemSplit : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        constexpr uint32_t MOST_DIGITS = 7;
        const GmItemSplitParam& param = in.Get<GmItemSplitParam>();
        m_item = param.item;
        FrCreateChildren(Frame(), CHILDREN, u"GmItemSplit");
        CtlTextSetText(Child(PROMPT), param.prompt);
        CtlBtnSetText(Child(ACCEPT), param.accept);
        FrSendMessage(Child(VALUE), CtlEditLimitMsg{MOST_DIGITS + 1});
        FrSendMessage(Child(SPINNER), CtlScrollRangeMsg{0, 1});
        Follow({m_item});
        if (m_most < 2)
            return Close();     // the stack has shrunk meanwhile
        SetValue(1);
        FrSetKeyFocus(Child(VALUE));
    }
    void GetPlace(GmItemSplitGetPlaceMsg& in) const { static_cast<GmItemSplitPlace&>(in) = m_place; }
    void SetPlace(const GmItemSplitPlaceMsg& in) { m_place = in; }

    // --- The stack ---
    void Follow(const ItemChanged& in)
    {
        const uint32_t quantity = ItCliItemGetQuantity(m_item);
        if (in.item != m_item || quantity == m_most)
            return;
        m_most = quantity;
        CtlBtnSetText(Child(ALL), {TEXT_MOST_NUMBER, Num1(m_most)});
        if (m_most < m_value)
            SetValue(m_most);
    }
    void Leave(const ItemLeft& in)
    {
        if (in.item == m_item)
            Close();
    }

    // --- The player ---
    void Edit()
    {
        const std::u16string text(CtlEditGetText(Child(VALUE)));
        const uint32_t value = StrToUintW(text.c_str());
        SetValue(value <= m_most ? value : m_value);
    }
    void Step(const CtlScrollBy& in)
    {
        const uint32_t value = m_value - static_cast<uint32_t>(in.lines);
        if (value && value <= m_most)
            SetValue(value);
    }
    void TakeAll()
    {
        SetValue(m_most);
        FrSetKeyFocus(Child(VALUE));
    }
    void Accept()
    {
        FrNotifyParent(Frame(), GmItemSplitDone{m_item, m_value});
        Close();
    }
    void Close() { FrDestroy(Frame()); }

private:
    void SetValue(uint32_t value)
    {
        char16_t text[12] = u"";
        if (value)
            StrPrintfW(text, std::size(text), u"%u", value);
        m_value = value;
        CtlEditSetText(Child(VALUE), text);
        FrEnable(Child(ACCEPT), value != 0);
    }

    ItemId m_item{};
    uint32_t m_value = 1, m_most = 0;
    GmItemSplitPlace m_place;
};

constexpr FrRow<ItemSplit> ROWS[] = {
    FrOn<FrCreateMsg, &ItemSplit::Create>,
    FrOn<GmItemSplitGetPlaceMsg, &ItemSplit::GetPlace>,
    FrOn<GmItemSplitPlaceMsg, &ItemSplit::SetPlace>,
    // the stack
    FrHear<ItemChanged, &ItemSplit::Follow>,
    FrHear<ItemLeft, &ItemSplit::Leave>,
    // the player
    FrFrom<VALUE, CtlChanged, &ItemSplit::Edit>,
    FrFrom<SPINNER, CtlScrollBy, &ItemSplit::Step>,
    FrFrom<ALL, CtlClicked, &ItemSplit::TakeAll>,
    FrFrom<ACCEPT, CtlClicked, &ItemSplit::Accept>,
    FrFrom<CANCEL, CtlClicked, &ItemSplit::Close>,
};
}

constinit const FrClass GmItemSplitProc = {
    .rows = ROWS, .base = &CtlDefProc, .style = FR_STYLE_MODAL | FR_STYLE_WINDOW};

#include "Ui/Game/Item/GmGoldSplit.h"

#include "Client/Item/ItCli.h"
#include "Text/TextNames.h"
#include "Ui/Game/Item/GmGoldEdit.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
enum : uint32_t
{
    PROMPT,
    GOLD,
    MOST,
    OK,
    CANCEL
};

class GmGoldSplit : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        constexpr uint32_t RULES = GM_GOLD_EDIT_DEPOSIT | GM_GOLD_EDIT_WITHDRAW;
        const auto& [prompt, ok] = in.Get<GmGoldSplitParam>();
        const uint32_t rule = FrTestStyle(Frame(), RULES);
        const auto add =
            [&](uint32_t id, const char16_t* name, const FrClass& proc, uint32_t style, const FrParam& text = {})
        { return FrCreate(Frame(), {.id = id, .proc = &proc, .style = style, .parameter = text, .name = name}); };
        add(PROMPT, u"TxtPrompt", CtlTextProc, 0, prompt);
        add(MOST, u"BtnMax", UiCtlBtnProc, CTL_BTN_ART);
        add(OK, u"BtnOk", UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_DEFAULT | FR_STYLE_DISABLED, ok);
        add(CANCEL, u"BtnCancel", UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_CANCEL, TEXT_CANCEL);
        const FrameId gold = add(GOLD, u"GoldEdit", GmGoldEditProc, rule ? rule : +GM_GOLD_EDIT_CARRIED);
        FrFormApply(Frame(), u"GmGoldSplit");
        LabelMost({FrSendMessage(gold, GmGoldEditGetMostMsg{}).gold});
        FrSetKeyFocus(gold);
    }
    void Change(const GmGoldEdited& in) { FrEnable(Child(OK), in.gold != 0); }
    void LabelMost(const GmGoldEditMostChanged& in)
    {
        FrSendMessage(Child(MOST), CtlBtnTextMsg{{TEXT_MOST_TEXT, Str1(ItCliFormatMoney(in.gold, true))}});
    }
    void TakeMost()
    {
        FrSendMessage(Child(GOLD), GmGoldEditSetToMostMsg{});
        FrEnable(Child(OK), true);
    }
    void Accept()
    {
        FrNotifyParent(Frame(), GmGoldChosen{FrSendMessage(Child(GOLD), GmGoldEditGetMsg{}).gold});
        Close();
    }
    void Close() { FrDestroy(Frame()); }
};
constexpr FrRow<GmGoldSplit> ROWS[] = {
    FrOn<FrCreateMsg, &GmGoldSplit::Create>,
    FrFrom<GOLD, GmGoldEdited, &GmGoldSplit::Change>,
    FrFrom<GOLD, GmGoldEditMostChanged, &GmGoldSplit::LabelMost>,
    FrFrom<GOLD, GmGoldEditTooLittle, &GmGoldSplit::Close>,
    FrFrom<MOST, CtlClicked, &GmGoldSplit::TakeMost>,
    FrFrom<OK, CtlClicked, &GmGoldSplit::Accept>,
    FrFrom<CANCEL, CtlClicked, &GmGoldSplit::Close>,
};
}

constinit const FrClass GmGoldSplitProc = {
    .rows = ROWS, .base = &CtlDefProc, .style = FR_STYLE_MODAL | FR_STYLE_WINDOW};

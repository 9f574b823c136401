#include "Ui/Screens/Character/UiChRename.h"

#include "Messages/AccountFeature.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiNameCreator.h"
#include "Ui/Screens/Character/UiChTyped.h"
#include "Ui/Shell/UiWait.h"

#include <string>

namespace
{
constexpr float MOST_WIDTH = 450, BUTTON_WIDTH = 100;

// Children that both dialogs have.
enum : uint32_t
{
    CLOSE,
    RENAME,
    WAIT
};

class RenameBase : public CtlInstance
{
public:
    static const FrRows SHARED;

    void Close()
    {
        FrNotifyParent(Frame(), UiChNameKept{});
        FrDestroy(Frame());
    }

protected:
    bool Begin(const FrCreateMsg& in)
    {
        if (!ED_CHECK(in.Get<UiChNameParam>().name))
        {
            FrDestroy(Frame());
            return false;
        }
        m_name = in.Get<UiChNameParam>().name;
        constexpr FrChild BUTTONS[] = {
            {CLOSE, nullptr, &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_CANCEL | FR_STYLE_ARRANGED, TEXT_CANCEL_3},
            {RENAME, nullptr, &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_DEFAULT | FR_STYLE_ARRANGED, TEXT_RENAME},
        };
        FrCreateChildren(Frame(), BUTTONS);
        return true;
    }
    FrameId AddText(uint32_t child, CodedText text, uint32_t style = 0)
    {
        return FrCreate(Frame(),
                        {.id = child, .proc = &CtlTextProc, .style = FR_STYLE_ARRANGED | style, .parameter = text});
    }
    bool HasNewName(FrameId creator) const
    {
        return FrSendMessage(creator, UiNameCreatorIsValidMsg{}).isValid && NewName(creator) != m_name;
    }
    static std::u16string NewName(FrameId creator)
    {
        return std::u16string(FrSendMessage(creator, UiNameCreatorGetNameMsg{}).name);
    }
    void Finish(const GcRenameReply& reply)
    {
        FrNotifyParent(Frame(), UiChNameChanged{reply.oldName, reply.newName});
        FrDestroy(Frame());
    }

    std::u16string m_name;
};

constexpr FrRow<RenameBase> SHARED_ROWS[] = {FrFrom<CLOSE, CtlClicked, &RenameBase::Close>};
constinit const FrRows RenameBase::SHARED(SHARED_ROWS);

// --- Where the server asks for another name ---

enum : uint32_t
{
    NEW_NAME = 4,
    PROMPT
};

class UiChRename : public RenameBase
{
public:
    void Create(const FrCreateMsg& in)
    {
        if (!Begin(in))
            return;
        FrCreate(Frame(), {.id = NEW_NAME,
                           .proc = &UiNameCreatorProc,
                           .style = FR_STYLE_ARRANGED,
                           .parameter = UiNameKind::CHARACTER});
        AddText(PROMPT, {TEXT_CHOOSE_NEW_NAME, Lit1(m_name.c_str())});
        FrSetKeyFocus(Child(NEW_NAME));
        Check();
    }
    void Check() { FrEnable(Child(RENAME), HasNewName(Child(NEW_NAME))); }
    void Rename()
    {
        UiWaitFor(Frame(), WAIT, GcEvent::RENAME_CHARACTER, GcKind::RENAME_CHARACTER, TEXT_WAIT_CANCEL_MAY_FAIL);
        GcRequestRenameCharacter(m_name.c_str(), NewName(Child(NEW_NAME)).c_str());
    }
    void RenameAgain(const UiWaitFailed& in)
    {
        if (in.wantsAgain)
            Rename();
    }
    void OnRenamed(const UiWaitDone& in) { Finish(in.Get<GcRenameReply>()); }
    void Arrange(FrRoom& in)
    {
        if (in.isMeasured)
            in.width = MOST_WIDTH;
        const float gap = FrGetFontHeight(Frame());
        Margins room = UiChPlaceButtons(in, Child(RENAME), Child(CLOSE), BUTTON_WIDTH);
        room.Place(Child(PROMPT), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        room.Inset(MARGINS_TOP, gap);
        room.Place(Child(NEW_NAME), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        room.Inset(MARGINS_TOP, gap);
    }
};

constexpr FrRow<UiChRename> ROWS[] = {
    FrOn<FrCreateMsg, &UiChRename::Create>,
    FrFrom<NEW_NAME, CtlChanged, &UiChRename::Check>,
    FrFrom<RENAME, CtlClicked, &UiChRename::Rename>,
    FrFrom<WAIT, UiWaitDone, &UiChRename::OnRenamed>,
    FrFrom<WAIT, UiWaitFailed, &UiChRename::RenameAgain>,
    FrOn<FrLayoutMsg, &UiChRename::Arrange>,
    FrOn<FrMeasureMsg, &UiChRename::Arrange>,
};

// --- Where the player pays for it, and confirms it by the present name ---

enum : uint32_t
{
    TYPED = 4,
    PAID_NEW_NAME,
    COST,
    TYPE_PROMPT,
    NAME_PROMPT,
    CREDIT_SIGN,
    CREDIT_TEXT,
    TYPED_SIGN,
    TYPED_TEXT,
    QUESTION
};

class UiChPaidRename : public RenameBase
{
public:
    void Create(const FrCreateMsg& in)
    {
        if (!Begin(in))
            return;
        const uint32_t left = UiChCountRenames();
        FrCreate(Frame(),
                 {.id = COST,
                  .proc = &CtlTextMlProc,
                  .style = FR_STYLE_ARRANGED,
                  .parameter = CodedText{TEXT_NEEDS_NEW_NAME, Str1({TEXT_STRING, Lit1(m_name.c_str())}), Num1(left)}});
        AddText(TYPE_PROMPT, TEXT_TYPE_PRESENT_NAME);
        FrCreate(Frame(),
                 {.id = TYPED, .proc = &UiCtlEditProc, .style = CTL_EDIT_IME | FR_STYLE_ARRANGED | FR_STYLE_TAB_STOP});
        AddSign(CREDIT_SIGN, CREDIT_TEXT);
        ShowSign(CREDIT_SIGN, left, left ? TEXT_NAME_CAN_CHANGE : TEXT_NO_NAME_CHANGES_LEFT);
        AddText(NAME_PROMPT, TEXT_NEW_NAME);
        FrCreate(Frame(), {.id = PAID_NEW_NAME,
                           .proc = &UiNameCreatorProc,
                           .style = FR_STYLE_ARRANGED,
                           .parameter = UiNameKind::CHARACTER});
        AddSign(TYPED_SIGN, TYPED_TEXT);
        FrSetKeyFocus(Child(TYPED));
        Check();
    }
    void Check()
    {
        const bool isTyped = UiChIsTyped(CtlEditGetText(Child(TYPED)), m_name.c_str());
        ShowSign(TYPED_SIGN, isTyped, isTyped ? TEXT_NAMES_AGREE : TEXT_NAMES_DIFFER);
        FrEnable(Child(RENAME), isTyped && UiChCountRenames() && HasNewName(Child(PAID_NEW_NAME)));
    }
    void Ask() { UiAsk(Frame(), QUESTION, TEXT_USE_NAME_CHANGE); }
    void Answer(const UiAnswered& in)
    {
        if (in.yes)
            Rename();
    }
    void Rename()
    {
        UiWaitFor(Frame(), WAIT, GcEvent::RENAME_CHARACTER_2, GcKind::RENAME_CHARACTER, TEXT_WAIT_CANCEL_MAY_FAIL);
        GcRequestRenameCharacterAlt(m_name.c_str(), NewName(Child(PAID_NEW_NAME)).c_str());
    }
    void RenameAgain(const UiWaitFailed& in)
    {
        if (in.wantsAgain)
            Rename();
    }
    void OnRenamed(const UiWaitDone& in) { Finish(in.Get<GcRenameReply2>()); }
    void Arrange(FrRoom& in);

private:
    void AddSign(uint32_t sign, uint32_t text)
    {
        FrCreate(Frame(), {.id = sign, .proc = &UiCtlSignProc, .style = FR_STYLE_ARRANGED});
        AddText(text, nullptr, CTL_TEXT_MIDDLE);
    }
    void ShowSign(uint32_t sign, bool isGood, CodedText text)
    {
        FrSendMessage(Child(sign), UiCtlSignMsg{isGood ? UiSign::TICK : UiSign::CROSS});
        CtlTextSetText(Child(sign + 1), text);
    }
};

void UiChPaidRename::Arrange(FrRoom& in)
{
    constexpr float FIELD_WIDTH = 250, SIGN_WIDTH = 32;
    if (in.isMeasured)
        in.width = MOST_WIDTH;
    const float gap = FrGetFontHeight(Frame());
    Margins room = UiChPlaceButtons(in, Child(RENAME), Child(CLOSE), BUTTON_WIDTH);
    const auto place = [&](uint32_t child)
    {
        room.Place(Child(child), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        room.Inset(MARGINS_TOP, gap / 2);
    };
    const auto placeSign = [&](uint32_t sign)
    {
        room.Place(Child(sign), MARGINS_LEFT | MARGINS_TOP);
        room.Inset(MARGINS_LEFT, SIGN_WIDTH);
        room.Place(Child(sign + 1), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT,
                   {MARGINS_LEAST_HEIGHT, 0, 24});
        room.Inset(MARGINS_TOP, gap / 2);
        room.Inset(MARGINS_LEFT, -SIGN_WIDTH);
    };
    place(COST);
    placeSign(CREDIT_SIGN);
    place(TYPE_PROMPT);
    room.Place(Child(TYPED), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_HEIGHT, {MARGINS_WIDTH, FIELD_WIDTH, 0});
    room.Inset(MARGINS_TOP, gap / 2);
    placeSign(TYPED_SIGN);
    place(NAME_PROMPT);
    place(PAID_NEW_NAME);
}

constexpr FrRow<UiChPaidRename> PAID_ROWS[] = {
    FrOn<FrCreateMsg, &UiChPaidRename::Create>,
    FrFrom<TYPED, CtlChanged, &UiChPaidRename::Check>,
    FrFrom<PAID_NEW_NAME, CtlChanged, &UiChPaidRename::Check>,
    FrFrom<RENAME, CtlClicked, &UiChPaidRename::Ask>,
    FrFrom<QUESTION, UiAnswered, &UiChPaidRename::Answer>,
    FrFrom<WAIT, UiWaitDone, &UiChPaidRename::OnRenamed>,
    FrFrom<WAIT, UiWaitFailed, &UiChPaidRename::RenameAgain>,
    FrOn<FrLayoutMsg, &UiChPaidRename::Arrange>,
    FrOn<FrMeasureMsg, &UiChPaidRename::Arrange>,
};
}

constinit const FrClass UiChRenameProc = {.rows = ROWS, .base = &CtlDefProc};
constinit const FrClass UiChPaidRenameProc = {.rows = PAID_ROWS, .base = &CtlDefProc};

uint32_t UiChCountRenames()
{
    const uint32_t bought = GcGetAccountFeatureCount(FEATURE_RENAMES), used = GcGetAccountCounter();
    return bought > used ? bought - used : 0;
}

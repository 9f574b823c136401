#include "Ui/Screens/UiKeys.h"

#include "Client/Mission/MsCli.h"
#include "Events/CinematicEvents.h"
#include "Events/MissionEvents.h"
#include "Events/ShellEvents.h"
#include "Text/Const/ConstKey.h"
#include "Text/TextNames.h"
#include "Ui/Frame/Frame.h"
#include "Ui/Game/Shared/Window/GmNotice.h"
#include "Ui/GameControls/UiCtlDlg.h"
#include "Ui/GameControls/UiOptions.h"
#include "Ui/Shell/UiApi.h"
#include "Ui/Shell/UiWait.h"

#include <algorithm>
#include <initializer_list>

namespace
{
enum : uint32_t
{
    OPTIONS,
    LOG_OUT
};

bool IsAnyOf(UiScreen screen, std::initializer_list<UiScreen> screens)
{
    return std::ranges::find(screens, screen) != screens.end();
}

class Keys : public CtlInstance
{
public:
    void Create()
    {
        for (const uint32_t key : {ACTION_LOG_OUT, ACTION_OPTIONS, ACTION_CUSTOMISE})
            FrKeyBind(Frame(), key, FR_KEY_ANY);
    }
    FrFlow Press(const FrKeyDownMsg& in)
    {
        switch (in.key)
        {
        case ACTION_LOG_OUT:
            AskLogOut();
            break;
        case ACTION_OPTIONS:
            ShowOptions();
            break;
        case ACTION_CUSTOMISE:
            Customise();
            break;
        default:
            return FrFlow::GO_ON;
        }
        return FrFlow::STOP;
    }

    void AskLogOut();
    void HearWanted()     // by the menu, or in front of a question, which on other screens has to be answered first
    {
        if (UiGetState() == UiScreen::GAME)
            AskLogOut();
    }
    void KeepInFront() { FrActivate(Child(LOG_OUT)); }     // of those that a server asks meanwhile
    void AnswerLogOut(const UiAnswered& in);

    void ShowOptions() { ToggleOptions(UiGetState() == UiScreen::GAME ? 0u : uint32_t(UI_OPTIONS_REDUCED)); }
    void Customise()
    {
        if (UiGetState() == UiScreen::GAME)
            ToggleOptions(UI_OPTIONS_CUSTOMISES);
    }

    void CloseOptions() { FrClose(Child(OPTIONS)); }
    void HearClosed() { UiPlaySound(UI_SOUND_CLOSED, true); }
    void CloseAll()
    {
        FrDestroy(Child(LOG_OUT));
        FrDestroy(Child(OPTIONS));
    }

private:
    void ToggleOptions(uint32_t style);
};

void Keys::AskLogOut()
{
    const UiScreen screen = UiGetState();
    if (IsAnyOf(screen, {UiScreen::ACCOUNT_EDIT, UiScreen::LOGIN, UiScreen::LOADING, UiScreen::LEAVING_GAME}))
        return;
    UiAnswers answers;
    if (screen == UiScreen::GAME)
        answers = {.yes = TEXT_YES, .no = TEXT_CHOOSE_CHARACTER, .cancel = TEXT_NO};
    UiAsk(Frame(), LOG_OUT, TEXT_LOG_OUT_QUESTION, answers);
}

void Keys::AnswerLogOut(const UiAnswered& in)
{
    const UiScreen screen = UiGetState();
    if (IsAnyOf(screen, {UiScreen::LOGIN, UiScreen::LOADING, UiScreen::LEAVING_GAME}))
        return;
    const bool toCharacters = !in.yes && !in.isCancelled && screen == UiScreen::GAME;
    if (!in.yes && !toCharacters)
        return;
    FrDestroy(Child(OPTIONS));
    if (toCharacters)
        MsCliChapterMasksReset();
    GamePost(LeaveWanted{true, toCharacters});
}

void Keys::ToggleOptions(uint32_t style)
{
    if (IsAnyOf(UiGetState(), {UiScreen::LOADING, UiScreen::NONE}))
        return;
    if (Child(OPTIONS) != FrameId{})
    {
        HearClosed();
        return FrDestroy(Child(OPTIONS));
    }
    UiPlaySound(UI_SOUND_OPENED, true);
    const FrameId window = FrCreate(
        Frame(), {.id = OPTIONS, .proc = &UiOptionsProc, .style = FR_STYLE_WINDOW | style, .name = u"Options"});
    UiCtlDlgDress(window, TEXT_OPTIONS);
    if (style & UI_OPTIONS_REDUCED)
        FrKeyBind(window, KEY_ESCAPE, FR_KEY_PRIORITY);     // which a button of the screen behind has, too
    if (const uint32_t key = FrKeyMapFind(ACTION_OPTIONS); key < KEY_CODES)
        FrSetShortcutText(window, ConstKeyGetName(key));
    FrFormApply(Frame(), u"UiOptions");
    if (UiGetState() == UiScreen::GAME)
        GmNoticeSpare(window);
}

constexpr FrRow<Keys> ROWS[] = {
    FrOn<FrCreateMsg, &Keys::Create>,
    FrOn<FrKeyDownMsg, &Keys::Press>,
    FrFrom<LOG_OUT, UiAnswered, &Keys::AnswerLogOut>,
    FrHear<LogOutWanted, &Keys::HearWanted>,
    FrHear<QuestionOpened, &Keys::KeepInFront>,
    FrFrom<OPTIONS, FrCloseNote, &Keys::HearClosed>,
    FrHear<OptionsWanted, &Keys::ShowOptions>,
    FrHear<WindowsClosed, &Keys::CloseOptions>,
    FrHear<CinematicStarted, &Keys::CloseOptions>,     // or they would cover the scene; their key brings them back
    FrHear<GameConnecting, &Keys::CloseAll>,
    FrHear<GameConnectionClosed, &Keys::CloseAll>,     // what they are about has ended
};
}

constinit const FrClass UiKeysProc = {.rows = ROWS};

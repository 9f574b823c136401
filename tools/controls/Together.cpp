// Windows over a landscape, as they stand in play: whether all controls together are one thing, and can be read.

#include "Board.h"

#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiCtlBtn.h"
#include "Ui/GameControls/UiCtlDlg.h"
#include "Ui/GameControls/UiCtlEdit.h"
#include "Ui/GameControls/UiCtlList.h"
#include "Ui/GameControls/UiCtlProgress.h"
#include "Ui/GameControls/UiCtlStat.h"
#include "Ui/GameControls/UiCtlText.h"

namespace
{
constexpr FrArea SIZE = {960, 640};

class Land : public CtlInstance
{
public:
    void Build(const FrBuildMsg& in)
    {
        if (in.mask & 1)
            UiArtAdd(Frame(), ART_LOADING0, in.rect, 0);
    }
};
constexpr FrRow<Land> LAND_ROWS[] = {FrOn<FrBuildMsg, &Land::Build>};
constinit const FrClass LAND = {.rows = LAND_ROWS};
constinit const FrClass EMPTY{};

FrameId AddAt(FrameId parent, const FrClass& proc, const Rect& rect, uint32_t style = 0, const FrParam& parameter = {})
{
    const FrameId frame = FrCreate(parent, {.proc = &proc, .style = style, .parameter = parameter});
    FrSetPlacement(frame, rect);
    return frame;
}

FrameId AddWindow(FrameId land, const Rect& rect, uint32_t flags, CodedText label)
{
    const FrameId window = AddAt(land, EMPTY, rect, FR_STYLE_WINDOW);
    UiCtlDlgDress(window, label, flags);
    return window;
}

void AddSlider(FrameId window, float y, CodedText name, int32_t value)
{
    AddAt(window, CtlTextProc, {0, y, 90, y + 16}, CTL_TEXT_MIDDLE, name);
    const FrameId slider = AddAt(window, UiCtlSliderSkinProc, {96, y - 8, 290, y + 24}, 0, CtlSliderRange{0, 100});
    CtlSliderSetValue(slider, value);
}

void AddOptions(FrameId land)
{
    const FrameId window = AddWindow(land, {620, 250, 940, 600}, UI_CTL_DLG_CAPTION | UI_CTL_DLG_CLOSE, TEXT_SOUND);
    AddSlider(window, 270, TEXT_SOUND_BACKGROUND, 80);
    AddSlider(window, 240, TEXT_SOUND_EFFECTS, 60);
    AddSlider(window, 210, TEXT_SOUND_MUSIC, 35);
    CtlBtnSetChecked(AddAt(window, UiCtlBtnProc, {0, 172, 290, 192}, CTL_BTN_CHECK, TEXT_SOUND_IN_FRONT_ONLY), true);
    AddAt(window, UiCtlBtnProc, {0, 146, 290, 166}, CTL_BTN_CHECK, TEXT_SOUND_ENVIRONMENT);
    AddAt(window, UiCtlBtnProc, {0, 120, 290, 140}, CTL_BTN_CHECK | FR_STYLE_DISABLED, TEXT_SOUND_HARDWARE);
    AddAt(window, UiCtlBtnProc, {60, 0, 172, 30}, CTL_BTN_ART | CTL_BTN_ENTER, TEXT_OK);
    AddAt(window, UiCtlBtnProc, {178, 0, 290, 30}, CTL_BTN_ART, TEXT_CANCEL);
}

void AddFriends(FrameId land)
{
    const FrameId window = AddWindow(land, {330, 250, 590, 600}, UI_CTL_DLG_WIDTH | UI_CTL_DLG_HEIGHT, TEXT_FRIENDS);
    const FrameId list = AddAt(window, UiCtlListProc, {0, 40, 232, 300});
    for (const CodedText& text : std::initializer_list<CodedText>{TEXT_FRIENDS_HERE, TEXT_SAMPLE, TEXT_FRIENDS_AWAY})
        CtlListAdd(list, {text});
    CtlListSelect(list, 1);
    AddAt(window, UiCtlBtnProc, {0, 0, 110, 30}, CTL_BTN_ART, TEXT_SEARCH);
}

void AddTalk(FrameId land)
{
    const FrameId window = AddWindow(land, {16, 16, 300, 200}, 0, TEXT_SEND);
    AddAt(window, CtlTextProc, {0, 40, 250, 150}, CTL_TEXT_BOTTOM, TEXT_ACCOUNT_IS_CREATED);
    FrSendMessage(AddAt(window, UiCtlEditProc, {0, 0, 256, 24}), CtlEditHintMsg{TEXT_SEARCH});
}

void AddBars(FrameId land)
{
    constexpr uint32_t HEALTH = 5, ENERGY = 3;
    float x = 330;
    for (const uint32_t kind : {HEALTH, ENERGY})
    {
        const FrameId bar = AddAt(land, UiCtlProgressStatusProc, {x, 60, x + 220, 80}, CTL_PROGRESS_VALUES);
        FrSendMessage(bar, UiCtlProgressKindMsg{kind});
        CtlProgressSet(bar, kind == HEALTH ? 374 : 22, kind == HEALTH ? 480 : 40);
        x += 240;
    }
    AddAt(land, UiCtlTextProc, {360, 92, 780, 124}, CTL_TEXT_CENTRE, TEXT_OPTIONS);
    const FrameId tip = AddAt(land, EMPTY, {30, 440, 230, 490});
    FrHandlerPush(tip, &UiCtlTipProc);
    AddAt(tip, CtlTextProc, {}, FR_STYLE_FILL, TEXT_LEVEL_HELP);
    const FrameId hint = AddAt(land, EMPTY, {30, 510, 290, 580});
    FrHandlerPush(hint, &UiCtlHintProc, UI_CTL_HINT_CLOSE);
    AddAt(hint, CtlTextProc, {}, FR_STYLE_FILL, TEXT_ACCOUNT_IS_CREATED);
}

void Build(Board& board)
{
    board.Row(u"Over a landscape");
    const FrameId land = board.Add(LAND, SIZE);
    AddBars(land);
    AddTalk(land);
    AddFriends(land);
    AddOptions(land);
}
const BoardEntry s_entry("together", Build);
}

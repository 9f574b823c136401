// Controls that are made of others.

#include "Board.h"

#include "Ui/GameControls/UiArt.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiCtlPlace.h"
#include "Ui/GameControls/UiCtlUrl.h"
#include "Ui/GameControls/UiCtlWebLink.h"
#include "Ui/GameControls/UiFrameQueue.h"
#include "Ui/GameControls/UiNameCreator.h"
#include "Ui/GameControls/UiOptions.h"

#include "Ui/ArtNames.h"

namespace
{
// --- Menus ---

// What a menu's owner brings: the pictures of its button and of the entries.
class MenuButton : public CtlInstance
{
public:
    FrFlow Paint(FrPaintMsg& in)
    {
        if (in.part >= UI_CTL_MENU_ICON_ON)
            in.model = UiArtAdd(Frame(), ART_SIGNS, in.rect, in.layer, in.value);
        else if (in.part == UI_CTL_MENU_LIGHT)
            UiArtDrawHighlight(Frame(), in.rect, in.layer, false, true);
        else if (in.part != 0)
            in.model = UiArtAdd(Frame(),
                                !FrIsEnabled(Frame())            ? ART_BUTTON_SMALL_OFF
                                : in.part == UI_CTL_MENU_BACK_ON ? ART_BUTTON_SMALL_DOWN
                                                                 : ART_BUTTON_SMALL,
                                in.rect, in.layer);
        return FrFlow::STOP;
    }
};
constexpr FrRow<MenuButton> BUTTON_ROWS[] = {FrOn<FrPaintMsg, &MenuButton::Paint>};
constinit const FrClass MENU_BUTTON = {.rows = BUTTON_ROWS, .base = &UiCtlMenuToggleProc};

class MenuOwner : public CtlInstance
{
public:
    void Create()
    {
        FrCreate(Frame(),
                 {.proc = &UiCtlDropMenuProc, .style = FR_STYLE_FILL, .parameter = UiCtlDropMenuButton{&MENU_BUTTON}});
    }
    void Fill()
    {
        const FrameId menu = Child(0);
        FrSendMessage(menu, UiCtlDropMenuAddMsg{{.value = 1, .label = TEXT_OPTIONS, .icon = &MENU_BUTTON}});
        FrSendMessage(menu, UiCtlDropMenuAddMsg{{.value = 2, .label = TEXT_FRIENDS, .icon = &MENU_BUTTON}, true});
        FrSendMessage(menu, UiCtlDropMenuLineMsg{});
        FrSendMessage(menu, UiCtlDropMenuAddMsg{{.value = 3, .label = TEXT_LOG_OUT, .icon = &MENU_BUTTON}});
    }
};
constexpr FrRow<MenuOwner> OWNER_ROWS[] = {
    FrOn<FrCreateMsg, &MenuOwner::Create>,
    FrFrom<0, UiCtlDropMenuOpened, &MenuOwner::Fill>,
};
constinit const FrClass MENU_OWNER = {.rows = OWNER_ROWS};

void BuildMenus(Board& board)
{
    board.Row(u"Closed, disabled, and open");
    board.Add(MENU_OWNER, {24, 24});
    FrEnable(FrGetChild(board.Add(MENU_OWNER, {24, 24}), 0), 0);
    const FrameId menu = FrGetChild(board.Add(MENU_OWNER, {24, 24}), 0);
    board.Play(
        [=](User& user)
        {
            user.Click(menu);
            user.Move(FrGetRelative(FrGetChild(menu, 1), FrRelative::FIRST));
        });
}
const BoardEntry s_menus("menus", BuildMenus);

// --- Names ---

void BuildNames(Board& board)
{
    board.Row(u"Of characters, guilds, and their tags");
    const FrameId names[] = {board.Add(UiNameCreatorProc, {310, 0}, 0, UiNameKind::CHARACTER),
                             board.Add(UiNameCreatorProc, {310, 0}, 0, UiNameKind::GUILD),
                             board.Add(UiNameCreatorProc, {310, 0}, 0, UiNameKind::GUILD_TAG)};
    board.Play(
        [=](User& user)
        {
            constexpr uint32_t EDIT = 1;
            constexpr std::u16string_view TYPED[] = {u"mira vale", u"a name that is much too long", u"Ow l"};
            for (size_t i = 0; i < std::size(names); ++i)
            {
                user.Click(FrGetChild(names[i], EDIT));
                user.Type(TYPED[i]);
            }
        });
}
const BoardEntry s_names("names", BuildNames);

// --- Tips ---

struct Living
{
    uint32_t number = 0;
};
CodedText GetLivingText(const Living& living)
{
    return {TEXT_CHARACTERS_LEFT, Num1(living.number)};
}

void BuildTips(Board& board)
{
    board.Row(u"A long text, in a narrow tip, in a wide one; a text that is asked for");
    const FrameId buttons[] = {
        board.Add(UiCtlBtnProc, {}, CTL_BTN_ART, TEXT_SHOW), board.Add(UiCtlBtnProc, {}, CTL_BTN_ART, TEXT_SHOW),
        board.Add(UiCtlBtnProc, {}, CTL_BTN_ART, TEXT_SHOW), board.Add(UiCtlBtnProc, {}, CTL_BTN_ART, TEXT_SHOW)};
    const CodedText text = TextJoin(TEXT_SAMPLE, TEXT_LINE_BREAK, TextJoin(TEXT_SAMPLE, TEXT_COMMA, TEXT_SAMPLE));
    UiTipSetText(buttons[0], text);
    UiTipSetText(buttons[1], text, UI_TIP_NARROW);
    UiTipSetText(buttons[2], text, UI_TIP_WIDE);
    UiTipSetLive<&GetLivingText>(buttons[3], Living{7});
    for (const FrameId button : buttons)
        board.Play(std::to_string(FrGetChildId(button)).c_str(),
                   [=](User& user)
                   {
                       user.Move(button);
                       user.Wait(2);
                   });
}
const BoardEntry s_tips("tips", BuildTips);

// --- Links ---

void BuildLinks(Board& board)
{
    board.Row(u"From the list of pages, and to the wiki; the tip of the last one");
    for (const uint32_t row : {11, 14, 18})
        board.Add(UiCtlUrlProc, {}, 0, row);
    const FrameId guild = board.Add(UiCtlWebLinkProc);
    FrSendMessage(guild, UiCtlWebLinkGuildMsg{u"Old Owls"});
    FrSendMessage(guild, UiCtlWebLinkTextMsg{TEXT_GUILD});
    board.Play(
        [=](User& user)
        {
            user.Move(FrGetChild(guild, 0));
            user.Wait(2);
        });
}
const BoardEntry s_links("links", BuildLinks);

// --- The options, with other pages than theirs ---

void BuildOptions(Board& board)
{
    for (const FrClass*& page : g_uiServices.optionsPages)
        page = &UiNameCreatorProc;
    const FrameId window = board.Add(UiOptionsProc, {480, 400});
    UiCtlDlgDress(window, TEXT_OPTIONS);
}
const BoardEntry s_options("options", BuildOptions);

// --- What the player arranges, and what waits for its turn ---

void BuildPlaces(Board& board)
{
    board.Row(u"Handles of windows: with the focus, and without");
    const FrameId windows[] = {board.Add(UiCtlTextProc, {240, 80}, 0, TEXT_FRIENDS),
                               board.Add(UiCtlTextProc, {240, 80}, 0, TEXT_GUILD)};
    board.Row(u"A queue, whose second popup waits; at the left edge, it keeps to the left");
    const FrameId queue = board.Add(UiFrameQueueProc, {600, 80}, 0, 1);
    for (const uint32_t id : {0, 1})
        UiFrameQueueAdd(queue, {.id = id, .proc = &UiCtlTextProc, .parameter = id ? TEXT_SEND : TEXT_SAMPLE});
    board.Play(
        [=](User& user)
        {
            constexpr uint32_t FIRST_HANDLE = 1000;
            constexpr PrWindow ROWS[] = {PR_WINDOW_FRIENDS, PR_WINDOW_GUILD};
            for (uint32_t i = 0; i < std::size(windows); ++i)
            {
                FrSetLabel(windows[i], i ? TEXT_GUILD : TEXT_FRIENDS);
                FrCreate(FrGetParent(windows[i]), {.id = FIRST_HANDLE + i,
                                                   .proc = &UiCtlPlaceProc,
                                                   .parameter = UiCtlPlaceTarget{FrGetChildId(windows[i]), ROWS[i]}});
            }
            user.Wait(0.1f);
            user.Click(FrGetChild(FrGetParent(windows[0]), FIRST_HANDLE));
        });
}
const BoardEntry s_places("places", BuildPlaces);
}

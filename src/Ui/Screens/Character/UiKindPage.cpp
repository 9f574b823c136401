#include "Ui/Screens/Character/UiKindPage.h"

#include "Client/Mission/MsCli.h"
#include "Graphics/Core/GrFont.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiBackdrop.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Screens/Character/UiCardPicture.h"
#include "Ui/Screens/Character/UiCardSelect.h"
#include "Ui/Shell/UiSkins.h"

namespace
{
// The band behind the title.
void DrawBand(FrameId frame, const FrBuildMsg& in, uint32_t layer)
{
    UiArtAddTitle(frame, in.rect.x1, layer);
}
constinit const FrClass BandProc = {.rows = UI_BACKDROP<&DrawBand>};

enum : uint32_t
{
    BAND,
    TITLE,
    CARDS,
    BACK,
    NEXT,
    NO_ADVENTURER,     // why there can't be one
    NO_FIGHTER
};
constexpr FrChild CHILDREN[] = {
    {BACK, u"Back", &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_CANCEL, TEXT_BACK},
    {NEXT, u"Next", &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_DEFAULT, TEXT_NEXT},
    {BAND, u"Band", &BandProc},
    {TITLE, u"Title", &CtlTextProc, CTL_TEXT_CENTRE | CTL_TEXT_MIDDLE, TEXT_WHICH_KIND_OF_CHARACTER},
};

// The cards, in their order.
struct Kind
{
    UiArt picture;
    TextId name;
    uint32_t (*getChapters)();     // that the account may play with it
    uint32_t notice;               // the child that tells of their lack
    const char16_t* noticeName;
    TextId noticeText;
};
constexpr Kind KINDS[] = {
    {ART_CARD_ADVENTURE, TEXT_ADVENTURER_2, MsCliGetStoryChapters, NO_ADVENTURER, u"TxtPvmRestrict",
     TEXT_ADVENTURER_NEEDS_CHAPTER},
    {ART_CARD_FIGHT, TEXT_TOURNAMENT_FIGHTER, MsCliGetMatchChapters, NO_FIGHTER, u"TxtPvpRestrict",
     TEXT_NO_ACCESS_TO_TOURNAMENTS},
};
constexpr const char16_t* FORM = u"CharCreate-PvpPvm";

class CrPvpPvmPage : public CtlInstance
{
public:
    void Create();
    void Show(const FrShowMsg& in)
    {
        if (in.isShown)
            FrSendMessage(Child(CARDS), CardSelectRestartDeal{});
    }
    void GoBack()
    {
        UiPlaySound(UI_SOUND_CLICK);
        FrEnable(Frame(), false);
        FrNotifyParent(Frame(), UiKindBack{});
    }
    void GoOn()
    {
        UiPlaySound(UI_SOUND_CLICK);
        Confirm();
    }
    void ChooseCard(const CardSelectNotifySelect& in)
    {
        if (in.isDouble)
            Confirm();
    }
    void Explain(const CardSelectNotifyHighlight& in);

private:
    void Confirm()
    {
        const int32_t card = FrSendMessage(Child(CARDS), CardSelectGetSelection{}).card;
        if (card >= 0)
            FrNotifyParent(Frame(), UiKindChosen{card == 1});
    }
};

void CrPvpPvmPage::Create()
{
    FrCreateChildren(Frame(), CHILDREN);
    CtlTextSetLook(Child(TITLE), {TXT_HEADER_2, FNT_EFFECT_SHADOW, 0xFFFFFFFF});
    FrSetDrawOrder(Child(TITLE), 1);
    FrCreate(Frame(), {.id = CARDS,
                       .proc = &UiCardSelectProc,
                       .style = FR_STYLE_FILL,
                       .parameter = UiCardSelectParams{0.6f, 0.6f, -0.2f, 0, 1, 4}});
    FrSetDrawOrder(Child(CARDS), -1);
    FrSetFont(Child(CARDS), TXT_BANNER_SUB);
    int32_t chosen = -1;
    for (uint32_t i = 0; i < std::size(KINDS); ++i)
    {
        const bool isAllowed = KINDS[i].getChapters();
        UiCardAddPicture(Child(CARDS), i, KINDS[i].picture, KINDS[i].name, isAllowed);
        if (isAllowed && chosen < 0)
            chosen = static_cast<int32_t>(i);
    }
    if (chosen >= 0)
        FrSendMessage(Child(CARDS), CardSelectSetSelection{chosen});
    FrFormApply(Frame(), FORM);
}

void CrPvpPvmPage::Explain(const CardSelectNotifyHighlight& in)
{
    constexpr float SECONDS = 0.5f;
    if (in.card >= std::size(KINDS) || KINDS[in.card].getChapters())
        return;
    const Kind& kind = KINDS[in.card];
    if (!in.isHovered)
        return FrFade(Child(kind.notice), 0, 1, 0, SECONDS);
    const bool isNew = Child(kind.notice) == FrameId{};
    if (isNew)
    {
        FrCreate(Frame(), {.id = kind.notice,
                           .proc = &CtlTextProc,
                           .style = CTL_TEXT_CENTRE | CTL_TEXT_MIDDLE,
                           .parameter = kind.noticeText,
                           .name = kind.noticeName});
        FrHandlerPush(Child(kind.notice), &UiCtlTipProc);
        FrFormApply(Frame(), FORM);
    }
    FrFade(Child(kind.notice), isNew ? uint32_t{FR_FADE_JUMP} : 0u, 0, 1, SECONDS);
}

constexpr FrRow<CrPvpPvmPage> ROWS[] = {
    FrOn<FrCreateMsg, &CrPvpPvmPage::Create>,
    FrOn<FrShowMsg, &CrPvpPvmPage::Show>,
    FrFrom<BACK, CtlClicked, &CrPvpPvmPage::GoBack>,
    FrFrom<NEXT, CtlClicked, &CrPvpPvmPage::GoOn>,
    FrFrom<CARDS, CardSelectNotifySelect, &CrPvpPvmPage::ChooseCard>,
    FrFrom<CARDS, CardSelectNotifyHighlight, &CrPvpPvmPage::Explain>,
};
}

constinit const FrClass CrPvpPvmProc = {.rows = ROWS, .base = &CtlDefProc};

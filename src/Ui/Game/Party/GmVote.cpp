#include "Ui/Game/Party/GmVote.h"

#include "Client/Character/ChCli.h"
#include "Events/CharEvents.h"
#include "Platform/Pref/PrApi.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>
#include <string>

namespace
{
struct Choice
{
    uint32_t value;     // as the server knows it
    TextId title, description;
};
constexpr Choice CHOICES[] = {
    {2, TEXT_REPORT_ADVERTISING_TITLE, TEXT_REPORT_ADVERTISING}, {1, TEXT_REPORT_INSULTS_TITLE, TEXT_REPORT_INSULTS},
    {4, TEXT_REPORT_CHEATING_TITLE, TEXT_REPORT_CHEATING},       {0, TEXT_REPORT_NAME_TITLE, TEXT_REPORT_NAME},
    {5, TEXT_REPORT_ABSENCE_TITLE, TEXT_REPORT_ABSENCE},         {3, TEXT_REPORT_LEAVING_TITLE, TEXT_REPORT_LEAVING},
};
constexpr uint32_t LEAVING = 5;     // the choice that the server may withhold

enum : uint32_t     // from 0 on: the choices
{
    CANCEL = std::size(CHOICES),
    REPORT,
    SIGN,
    DESCRIPTION,
    QUESTION
};

class Vote : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void Choose(const FrNotifyMsg& in)
    {
        if (in.child >= std::size(CHOICES) || !in.As<CtlClicked>())
            return;
        PrSetNumber(PR_NUMBER_VOTE, CHOICES[in.child].value);
        Show(in.child);
    }
    void Send()
    {
        CharCliVoteStart(m_name.c_str(), CHOICES[m_chosen].value);
        Leave();
    }
    void Leave() { FrDestroy(Frame()); }
    void Arrange(FrRoom& in);

private:
    void Show(uint32_t choice)
    {
        m_chosen = choice;
        for (uint32_t i = 0; i < std::size(CHOICES); ++i)
            CtlBtnSetChecked(Child(i), i == choice);
        CtlTextMlSetText(Child(DESCRIPTION), CHOICES[choice].description);
    }

    std::u16string m_name;     // plain
    uint32_t m_chosen = 0;
};

class Sign : public CtlInstance
{
public:
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 4, QUESTION = 1;
        if (in.Has(LAYER))
            UiArtAdd(Frame(), ART_MESSAGE_SIGNS, in.rect, LAYER, QUESTION);
    }
};
constexpr FrRow<Sign> SIGN_ROWS[] = {FrOn<FrBuildMsg, &Sign::Build>};
constinit const FrClass SIGN_CLASS = {.rows = SIGN_ROWS};

void Vote::Create(const FrCreateMsg& in)
{
    const auto& vote = in.Get<VoteAsked>();
    m_name = vote.player ? vote.player : u"";
    FrCreate(Frame(), {.id = SIGN, .proc = &SIGN_CLASS});
    FrCreate(Frame(), {.id = QUESTION,
                       .proc = &CtlTextMlProc,
                       .style = FR_STYLE_ARRANGED,
                       .parameter = CodedText(TEXT_REPORT_WHY, Lit1(m_name.c_str()))});
    for (uint32_t i = 0; i < std::size(CHOICES); ++i)
        FrCreate(Frame(), {.id = i,
                           .proc = &UiCtlBtnProc,
                           .style = CTL_BTN_RADIO | FR_STYLE_ARRANGED,
                           .parameter = CHOICES[i].title});
    FrCreate(Frame(), {.id = DESCRIPTION, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED});
    FrCreate(Frame(), {.id = CANCEL,
                       .proc = &UiCtlBtnProc,
                       .style = CTL_BTN_ART | CTL_BTN_CANCEL | FR_STYLE_ARRANGED,
                       .parameter = TEXT_CANCEL});
    FrCreate(Frame(),
             {.id = REPORT, .proc = &UiCtlBtnProc, .style = CTL_BTN_ART | FR_STYLE_ARRANGED, .parameter = TEXT_REPORT});

    if (!vote.allChoices)
    {
        FrEnable(Child(LEAVING), false);
        UiTipSetText(Child(LEAVING), TEXT_REPORT_NOT_IN_MATCH);
    }
    // What was chosen last, if it can be chosen now.
    const auto* last = std::ranges::find(CHOICES, PrGetNumber(PR_NUMBER_VOTE), &Choice::value);
    const auto index = static_cast<uint32_t>(last - CHOICES);
    Show(last != std::end(CHOICES) && FrIsEnabled(Child(index)) ? index : 0);
}

void Vote::Arrange(FrRoom& in)
{
    constexpr float SIDE = 64, WIDTH = 450, DESCRIPTION_HEIGHT = 40;
    const float gap = FrGetFontHeight(Frame()) / 2;
    constexpr MarginsConstraints BUTTON = {MARGINS_LEAST_WIDTH, 100, 0};
    if (in.isMeasured)
        in.width = SIDE + 2 * gap + WIDTH;
    Margins room(in);
    room.Place(Child(SIGN), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_WIDTH,
               {MARGINS_WIDTH | MARGINS_HEIGHT, SIDE, SIDE});
    room.Inset(MARGINS_LEFT, 2 * gap);
    const auto below = [&](uint32_t id, const MarginsConstraints& size = {})
    {
        room.Place(Child(id), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT, size);
        room.Inset(MARGINS_TOP, gap);
    };
    below(QUESTION);
    for (uint32_t i = 0; i < std::size(CHOICES); ++i)
        below(i);
    below(DESCRIPTION, {MARGINS_LEAST_HEIGHT, 0, DESCRIPTION_HEIGHT});
    room.Place(Child(CANCEL), MARGINS_TOP | MARGINS_RIGHT | MARGINS_CUT_WIDTH, BUTTON);
    room.Inset(MARGINS_RIGHT, gap);
    room.Place(Child(REPORT), MARGINS_TOP | MARGINS_RIGHT | MARGINS_CUT_WIDTH, BUTTON);
}

constexpr FrRow<Vote> ROWS[] = {
    FrOn<FrCreateMsg, &Vote::Create>, FrOn<FrLayoutMsg, &Vote::Arrange>,        FrOn<FrMeasureMsg, &Vote::Arrange>,
    FrOn<FrNotifyMsg, &Vote::Choose>, FrFrom<CANCEL, CtlClicked, &Vote::Leave>, FrFrom<REPORT, CtlClicked, &Vote::Send>,
};
}

constinit const FrClass GmVoteProc = {.rows = ROWS, .base = &CtlDefProc};

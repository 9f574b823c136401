#include "Ui/Screens/Account/ActConciseOffer.h"

#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstSkill.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Skill/GmSkHelpers.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>

namespace
{
enum : uint32_t
{
    SHORT,
    LONG,
    QUESTION,
    SHORT_EXAMPLE,
    LONG_EXAMPLE
};

constexpr FrChild CHILDREN[] = {
    {SHORT, nullptr, &UiCtlBtnProc, CTL_BTN_ART | FR_STYLE_ARRANGED, TEXT_SHORT_FORM},
    {LONG, nullptr, &UiCtlBtnProc, CTL_BTN_ART | FR_STYLE_ARRANGED, TEXT_LONG_FORM},
    {QUESTION, nullptr, &CtlTextMlProc, FR_STYLE_ARRANGED, TEXT_WHICH_FORM},
    {SHORT_EXAMPLE, nullptr, &CtlTextMlProc, FR_STYLE_ARRANGED},
    {LONG_EXAMPLE, nullptr, &CtlTextMlProc, FR_STYLE_ARRANGED},
};

class ConciseOffer : public CtlInstance
{
public:
    void Create()
    {
        constexpr SkillId EXAMPLE{345};
        const TextId name = ConstSkillGet(EXAMPLE).name;
        FrCreateChildren(Frame(), CHILDREN);
        CtlTextMlSetText(Child(SHORT_EXAMPLE), {TEXT_SKILL_SHORT, Str1(name), Str2(GmSkDescribeRange(EXAMPLE, true))});
        CtlTextMlSetText(Child(LONG_EXAMPLE), {TEXT_SKILL_LONG, Str1(name), Str2(GmSkDescribeRange(EXAMPLE, false))});
    }
    void Dress() { FrHandlerPush(Frame(), &UiCtlDlgProc); }

    // Each example above its button.
    void Arrange(FrRoom& in)
    {
        constexpr MarginsConstraints WIDTH = {MARGINS_WIDTH, 400, 0};
        const float line = FrGetFontHeight(Frame());
        Margins room(in);
        const auto place = [&](uint32_t child, float gap)
        {
            const bool isButton = child == SHORT || child == LONG;
            room.Place(Child(child), (isButton ? MARGINS_CENTRE : MARGINS_LEFT) | MARGINS_TOP | MARGINS_CUT_HEIGHT,
                       isButton ? MarginsConstraints{} : WIDTH);
            room.Inset(MARGINS_TOP, gap);
        };
        place(QUESTION, 2 * line);
        place(LONG_EXAMPLE, line);
        place(LONG, 2 * line);
        place(SHORT_EXAMPLE, line);
        place(SHORT, 0);
    }

    template <bool IS_CONCISE>
    void Choose()
    {
        PrSetFlag(PR_FLAG_CONCISE_SKILL_TEXT, IS_CONCISE);
        PrSetFlag(PR_FLAG_OFFER_CONCISE_TEXT, false);
        FrDestroy(Frame());
    }
};
constexpr FrRow<ConciseOffer> ROWS[] = {
    FrOn<FrCreateMsg, &ConciseOffer::Create>,
    FrOn<FrReadyMsg, &ConciseOffer::Dress>,
    FrOn<FrLayoutMsg, &ConciseOffer::Arrange>,
    FrOn<FrMeasureMsg, &ConciseOffer::Arrange>,
    FrFrom<SHORT, CtlClicked, &ConciseOffer::Choose<true>>,
    FrFrom<LONG, CtlClicked, &ConciseOffer::Choose<false>>,
};
}

constinit const FrClass ActConciseOfferProc = {.rows = ROWS, .style = FR_STYLE_MODAL | FR_STYLE_WINDOW};

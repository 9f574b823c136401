// The page on which a new character becomes a man or a woman: both are seen on their cards.

#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrTex.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Screens/Character/UiCardPicture.h"
#include "Ui/Screens/Character/UiCardSelect.h"
#include "Ui/Screens/Character/UiChModel.h"
#include "Ui/Screens/Character/UiPortrait.h"
#include "Ui/Screens/Create/CharCreate.h"
#include "Ui/Screens/Create/CrContext.h"

#include <algorithm>

namespace
{
constexpr uint32_t CARDS = 0;
constexpr ImgSize PORTRAIT = {256, 512};

struct Sex
{
    UiArt picture;     // behind the figure, or on the card where there can be none
    TextId name;
};
constexpr Sex SEX_CARDS[SEXES] = {{ART_CARD_MAN, TEXT_MALE}, {ART_CARD_WOMAN, TEXT_FEMALE}};

class SexPage : public CtlInstance
{
public:
    void Create();
    void Choose(const CardSelectNotifySelect& in)
    {
        CrContextSetSex(in.card);
        if (in.isDouble)
            FrNotifyParent(Frame(), CrNextWanted{});
    }
    void Show(const FrShowMsg& in)
    {
        if (!in.isShown)
            return;
        FrSendMessage(Child(CARDS), CardSelectRestartDeal{});
        Dress();
    }
    void Dress();
    void Update(const FrRenderMsg& in);

private:
    struct Figure
    {
        UiChFigure figure;
        std::unique_ptr<UiPortrait> portrait;
        Owned<HGrModel> back;
    };
    Figure m_figures[SEXES];
    std::vector<HGrModel> m_models;     // keeps its room
};

void SexPage::Create()
{
    FrCreate(Frame(), {.id = CARDS,
                       .proc = &UiCardSelectProc,
                       .style = FR_STYLE_FILL,
                       .parameter = UiCardSelectParams{0.4f, 0.8f, -0.2f, 0, 1, 4}});
    FrSetFont(Child(CARDS), TXT_BANNER_SUB);
    for (uint32_t sex = 0; sex < SEXES; ++sex)
    {
        const UiArt& picture = SEX_CARDS[sex].picture;
        UiCardAddPicture(Child(CARDS), sex, picture, SEX_CARDS[sex].name, true);
        Figure& figure = m_figures[sex];
        figure.portrait = UiPortrait::Create(PORTRAIT);
        if (!figure.portrait)
            continue;
        figure.figure = UiChModelCreate();
        figure.back = UiPortraitMakeBack(ART_PORTRAIT7);
        FrSendMessage(Child(CARDS), CardSelectSetCardMaterial{sex, figure.portrait->Material()});
    }
    FrSendMessage(Child(CARDS), CardSelectSetSelection{static_cast<int32_t>(CrContextGetSex())});
    Dress();
}

void SexPage::Dress()
{
    for (uint32_t sex = 0; sex < SEXES; ++sex)
        if (const UiChFigure& figure = m_figures[sex].figure)
        {
            UiChModelSetAppearance(figure, CrContextGetAppearanceForSex(sex));
            const uint32_t chapter = CrContextIsPvp() ? CrContextGetVariant() + 1 : CrContextGetChapter();
            UiChModelSetStartingOutfit(figure, std::max(chapter, 1u), CrContextGetSlotColor(0));
        }
}

// Each stands at the origin, and is seen from the front.
void SexPage::Update(const FrRenderMsg& in)
{
    constexpr Vec3 EYE = {0, 320, -49}, TARGET = {0, 0, -44};
    constexpr float FIELD_OF_VIEW = 0.15f;     // the tallest man has room for his hair
    if (!FrIsVisible(Frame()))
        return;
    for (Figure& figure : m_figures)
    {
        if (!figure.figure)
            continue;
        m_models.clear();
        UiChModelAnimate(figure.figure, in.seconds, &m_models);
        figure.portrait->Draw(EYE, TARGET, FIELD_OF_VIEW, m_models, figure.back.get());
    }
}

constexpr FrRow<SexPage> ROWS[] = {
    FrOn<FrCreateMsg, &SexPage::Create>,
    FrOn<FrShowMsg, &SexPage::Show>,
    FrFrom<CARDS, CardSelectNotifySelect, &SexPage::Choose>,
    FrHear<FrRenderMsg, &SexPage::Update>,
    FrHear<CrProfessionChanged, &SexPage::Dress>,
};
}

constinit const FrClass CrSexProc = {.rows = ROWS, .base = &CtlDefProc};

// The pages on which the chapter and the profession of a new character are chosen, each from a row of cards.

#include "Client/Mission/MsCli.h"
#include "Events/MissionEvents.h"
#include "Text/Const/ConstChapter.h"
#include "Text/LangApi.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Screens/Character/UiCardPicture.h"
#include "Ui/Screens/Character/UiCardSelect.h"
#include "Ui/Screens/Create/CharCreate.h"
#include "Ui/Screens/Create/CrContext.h"

#include <bit>
#include <vector>

namespace
{
constexpr uint32_t CARDS = 0;

class CardPage : public CtlInstance
{
public:
    static const FrRows SHARED;

    void Show(const FrShowMsg& in)
    {
        if (in.isShown)
            FrSendMessage(Child(CARDS), CardSelectRestartDeal{});
    }

protected:
    void MakeCards(const UiCardSelectParams& params)
    {
        FrDestroy(Child(CARDS));
        FrCreate(Frame(), {.id = CARDS, .proc = &UiCardSelectProc, .style = FR_STYLE_FILL, .parameter = params});
        FrSetDrawOrder(Child(CARDS), -1);
        FrSetFont(Child(CARDS), TXT_BANNER_SUB);
    }
};
constexpr FrRow<CardPage> SHARED_ROWS[] = {FrOn<FrShowMsg, &CardPage::Show>};
constinit const FrRows CardPage::SHARED(SHARED_ROWS);

// --- Chapters ---

class ChapterPage : public CardPage
{
public:
    void Build()
    {
        constexpr UiArt PICTURES[BODY_SETS] = {ART_CARD_FIRST, ART_CARD_SECOND, ART_CARD_THIRD};
        MakeCards({0.5f, 0.5f, 0, 0.5f, 0.7f, 5});
        const uint32_t owned = (CrContextIsPvp() ? MsCliGetMatchChapters() : MsCliGetStoryChapters()) >> 1 & 7;
        for (uint32_t card = 0; card < BODY_SETS; ++card)
            UiCardAddPicture(Child(CARDS), card, PICTURES[card], ConstChapterGetName(card + 1), owned >> card & 1);
        const uint32_t last = std::max(static_cast<uint32_t>(std::bit_width(owned)), 1u);
        FrSendMessage(Child(CARDS), CardSelectSetSelection{static_cast<int32_t>(last) - 1});
        CrContextSetChapter(last);
    }
    void Choose(const CardSelectNotifySelect& in)
    {
        CrContextSetChapter(in.card + 1);
        if (in.isDouble)
            FrNotifyParent(Frame(), CrNextWanted{});
    }
};
constexpr FrRow<ChapterPage> CHAPTER_ROWS[] = {
    FrOn<FrCreateMsg, &ChapterPage::Build>,
    FrFrom<CARDS, CardSelectNotifySelect, &ChapterPage::Choose>,
    FrHear<ChapterMasksChanged, &ChapterPage::Build>,
};

// --- Professions ---

enum : uint32_t
{
    DESCRIPTION = 1,
    NAME
};

struct Profession
{
    UiArt picture;
    TextName<0x40> description;     // with its name
};
constexpr Profession PROFESSIONS[PROFESSION_COUNT] = {
    {ART_CARD_KNIGHT, TEXT_KNIGHT_IN_CREATION},   {ART_CARD_KNIGHT, TEXT_KNIGHT_IN_CREATION},
    {ART_CARD_DRUID, TEXT_DRUID_IN_CREATION},     {ART_CARD_ALCHEMIST, TEXT_ALCHEMIST_IN_CREATION},
    {ART_CARD_BARD, TEXT_BARD_IN_CREATION},       {ART_CARD_ORACLE, TEXT_ORACLE_IN_CREATION},
    {ART_CARD_MAGUS, TEXT_MAGUS_IN_CREATION},     {ART_CARD_DUELIST, TEXT_DUELIST_IN_CREATION},
    {ART_CARD_WARDEN, TEXT_WARDEN_IN_CREATION},   {ART_CARD_CAPTAIN, TEXT_CAPTAIN_IN_CREATION},
    {ART_CARD_PILGRIM, TEXT_PILGRIM_IN_CREATION},
};

class ProfessionPage : public CardPage
{
public:
    void Create()
    {
        FrCreate(Frame(), {.id = DESCRIPTION, .proc = &CtlTextProc, .style = CTL_TEXT_CENTRE | FR_STYLE_LAYS_OUT});
        FrHandlerPush(Child(DESCRIPTION), &UiCtlTipProc);
        FrCreate(Frame(),
                 {.id = NAME, .proc = &CtlTextProc, .style = CTL_TEXT_CENTRE | CTL_TEXT_MIDDLE, .name = u"Name"});
        FrHandlerPush(Child(NAME), &UiCtlTipProc);
        CtlTextSetLook(Child(NAME), {TXT_HEADER_2});
        Build();
        Describe();
        FrFormApply(Frame(), u"CharCreate-Profession");
        ChangeLanguage();
    }
    void Build();
    void Describe()
    {
        const ProfessionId profession = CrContextGetProfession();
        const CodedText name = ConstCharGetProfessionName(profession);
        CtlTextSetText(Child(DESCRIPTION), {PROFESSIONS[IdNumber(profession)].description, Str1(name)});
        CtlTextSetText(Child(NAME), name);
        FrInvalidateRect(Frame());
    }
    void ChangeSex()
    {
        Build();
        Describe();
    }
    // On the narrow cards, words of these languages stand upright and are harder to read.
    void ChangeLanguage()
    {
        const uint32_t language = TextGetLanguage();
        FrShow(Child(NAME), language == LANGUAGE_KOREAN || language == LANGUAGE_CHINESE_TRADITIONAL ||
                                language == LANGUAGE_CHINESE_SIMPLIFIED || language == LANGUAGE_JAPANESE);
    }
    void Choose(const CardSelectNotifySelect& in)
    {
        if (!ED_CHECK(in.card < m_shown.size()))
            return;
        CrContextRequestProfession(m_shown[in.card]);
        if (in.isDouble)
            FrNotifyParent(Frame(), CrNextWanted{});
    }
    void Arrange(const FrLayoutMsg& in)
    {
        constexpr float TOP = 68;
        const FrArea size = FrMeasure(Child(DESCRIPTION), {in.width / 2, 0});
        const float x = (in.width - size.width) / 2, y = in.height - TOP;
        FrSetPlacement(Child(DESCRIPTION), {x, y - size.height, x + size.width, y});
    }

private:
    std::vector<ProfessionId> m_shown;     // by card
};

void ProfessionPage::Build()
{
    constexpr Rect USED = {0, 0, 0.8984375f, 0.876953125f};     // of the pictures
    constexpr float WIDTH = 0.33296f, HEIGHT = 1.3f, DEPTH = 0.98899f, TEXT_SIZE = 0.6f;
    MakeCards({WIDTH, HEIGHT, 0, DEPTH, TEXT_SIZE, CrContextGetChapter() == 1 ? 8u : 10u});
    m_shown.clear();
    int32_t chosen = 0;
    for (uint32_t number = 1; number < PROFESSION_COUNT; ++number)
    {
        const ProfessionId profession{number};
        if (!CrContextIsProfessionAvailable(profession))
            continue;
        const auto card = static_cast<uint32_t>(m_shown.size());
        if (profession == CrContextGetProfession())
            chosen = static_cast<int32_t>(card);
        UiCardAddPicture(Child(CARDS), card, PROFESSIONS[number].picture, ConstCharGetProfessionName(profession), true,
                         USED);
        m_shown.push_back(profession);
    }
    FrSendMessage(Child(CARDS), CardSelectSetSelection{chosen});
}

constexpr FrRow<ProfessionPage> PROFESSION_ROWS[] = {
    FrOn<FrCreateMsg, &ProfessionPage::Create>,
    FrOn<FrLayoutMsg, &ProfessionPage::Arrange>,
    FrFrom<CARDS, CardSelectNotifySelect, &ProfessionPage::Choose>,
    FrHear<CrSexChanged, &ProfessionPage::ChangeSex>,
    FrHear<CrChapterChanged, &ProfessionPage::Build>,
    FrHear<CrProfessionChanged, &ProfessionPage::Describe>,
    FrHear<FrFontTableMsg, &ProfessionPage::ChangeLanguage>,
};
}

constinit const FrClass CrChapterProc = {.rows = CHAPTER_ROWS};
constinit const FrClass CrProfessionProc = {.rows = PROFESSION_ROWS};

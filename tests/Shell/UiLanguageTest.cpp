#include "Ui/Shell/UiLanguage.h"

#include "Events/ShellEvents.h"
#include "Net/Client/GcAccount.h"
#include "Platform/Os/OsUrl.h"
#include "Shell/ShellFixture.h"
#include "Ui/Shell/UiApi.h"

namespace
{
// Whoever knows the screen.
class Screen : public CtlInstance
{
public:
    void Answer(ScreenAsked& in) { in.screen = static_cast<uint32_t>(s_screen); }

    static inline UiScreen s_screen = UiScreen::NONE;
};
constexpr FrRow<Screen> ROWS[] = {FrHear<ScreenAsked, &Screen::Answer>};
constinit const FrClass SCREEN = {.rows = ROWS};

class UiLanguageTest : public ShellTest
{
protected:
    UiLanguageTest()
    {
        Open(SCREEN, 0, {}, {1, 1});
        UiLanguageSet(LANGUAGE_ENGLISH, UiLanguageSlot::TEXT);
    }
    ~UiLanguageTest() override
    {
        GcGetAccount().region = ~0u;
        Screen::s_screen = UiScreen::NONE;
        UiLanguageSet(LANGUAGE_ENGLISH, UiLanguageSlot::TEXT);
    }
};
}

TEST_F(UiLanguageTest, TheAccountAndTheScreenDecideWhatIsOffered)
{
    using enum UiLanguageSlot;
    using enum UiLanguageRefusal;
    struct Case
    {
        UiScreen screen;
        uint32_t region, language;
        UiLanguageSlot slot;
        UiLanguageRefusal refusal;
    };
    for (const Case& choice : std::initializer_list<Case>{
             {UiScreen::LOGIN, ~0u, LANGUAGE_GERMAN, TEXT, NONE},
             {UiScreen::LOGIN, ~0u, LANGUAGE_CHINESE_SIMPLIFIED, TEXT, NOT_ONE},
             {UiScreen::LOGIN, ~0u, LANGUAGE_POLISH, VOICE, NOT_ONE},
             {UiScreen::CHOOSING, 2, LANGUAGE_CHINESE_SIMPLIFIED, VOICE, REGION},
             {UiScreen::CHOOSING, 5, LANGUAGE_ENGLISH, VOICE, NONE},
             {UiScreen::CHOOSING, 5, LANGUAGE_ENGLISH, TEXT, REGION_GROUP},
             {UiScreen::STORE, 2, LANGUAGE_CHINESE_TRADITIONAL, TEXT, STORE},
             {UiScreen::STORE, 2, LANGUAGE_GERMAN, TEXT, NONE},
         })
    {
        Screen::s_screen = choice.screen;
        GcGetAccount().region = choice.region;
        UiLanguageRefusal refusal{};
        EXPECT_EQ(UiLanguageIsAllowed(choice.language, choice.slot, &refusal), choice.refusal == NONE);
        EXPECT_EQ(refusal, choice.refusal) << choice.language << " in region " << choice.region;
    }
}

// The region allows only the language of the system, which has no texts.
TEST_F(UiLanguageTest, IsEnglishWhereNoneIsAllowed)
{
    Screen::s_screen = UiScreen::CHOOSING;
    GcGetAccount().region = 5;
    setenv("LC_ALL", "zh_CN.UTF-8", 1);
    ASSERT_EQ(OsGetUserLanguage(), uint32_t{LANGUAGE_CHINESE_SIMPLIFIED});
    UiLanguageReset();
    unsetenv("LC_ALL");
    EXPECT_EQ(UiLanguageGetChosen(UiLanguageSlot::TEXT), uint32_t{LANGUAGE_ENGLISH});
}

TEST_F(UiLanguageTest, AnotherLanguageLastsUntilTheKeyIsReleased)
{
    using enum UiLanguageSlot;
    EXPECT_TRUE(UiLanguageTrySet(LANGUAGE_GERMAN, TEXT));
    EXPECT_EQ(PrGetNumber(PR_NUMBER_LANGUAGE), uint32_t{LANGUAGE_GERMAN});
    UiLanguageToggleEnglish();
    EXPECT_EQ(TextGetLanguage(), uint32_t{LANGUAGE_ENGLISH});
    EXPECT_EQ(UiLanguageGetChosen(TEXT), uint32_t{LANGUAGE_GERMAN});
    UiLanguageRestoreBoth();
    EXPECT_EQ(TextGetLanguage(), uint32_t{LANGUAGE_GERMAN});
    EXPECT_EQ(UiLanguageGet(TEXT), uint32_t{LANGUAGE_GERMAN});
    EXPECT_FALSE(UiLanguageOverride(LANGUAGE_GERMAN, LANGUAGE_GERMAN, TEXT));     // that is what one reads already
}

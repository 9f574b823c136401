#include "Ui/Screens/Options/DlgOptGeneral.h"

#include "Events/ControlEvents.h"
#include "Events/ShellEvents.h"
#include "Net/Client/GcApi.h"
#include "Platform/Pref/PrApi.h"
#include "Text/Rules/GmRegion.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Shell/UiApi.h"
#include "Ui/Shell/UiError.h"
#include "Ui/Shell/UiLanguage.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

namespace
{
enum : uint32_t
{
    HEADER,
    READ_LABEL,
    READ,
    HEARD_LABEL,
    HEARD,
    FILTER_LABEL,
    FILTER,
    RATING = 10,     // one of CHECKS, which have 7 to 20
    SIZE_LABEL = 21,
    SIZE,
    REFUSAL
};

constexpr FrChild CHILDREN[] = {
    {HEADER, u"HeaderText", &CtlTextProc, 0, TEXT_GENERAL_OPTIONS},
    {READ_LABEL, u"LanguagesText", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_LANGUAGE},
    {READ, u"LanguagesDropList", &UiCtlDropListProc, FR_STYLE_DISABLED},
    {HEARD_LABEL, u"LanguagesAudioText", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_SPOKEN_LANGUAGE},
    {HEARD, u"LanguagesAudioDropList", &UiCtlDropListProc, FR_STYLE_DISABLED},
    {FILTER_LABEL, u"FilterText", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_CHAT_FILTER},
    {FILTER, u"FilterDropList", &UiCtlDropListProc},
    {SIZE_LABEL, u"FloaterScaleLabel", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_SIZE_OF_NUMBERS},
    {SIZE, u"FloaterScaleSlider", &UiCtlSliderSkinProc},
};

struct Check
{
    uint32_t child;
    const char16_t* name;
    TextId text;
    PrFlag flag;
    bool isInverse = false;     // checked when the flag is off
};
constexpr Check CHECKS[] = {
    {8, u"CheckMouseDisableWalk", TEXT_NO_WALK_BY_CLICK, PR_FLAG_MOUSE_WALK, true},
    {9, u"CheckMouseInvertVertical", TEXT_INVERT_MOUSE, PR_FLAG_MOUSE_INVERT},
    {18, u"CheckWalkDoubleTap", TEXT_WALK_BY_DOUBLE_TAP, PR_FLAG_DOUBLE_TAP},
    {7, u"CheckMouseDisableAction", TEXT_NO_ATTACK_BY_CLICK, PR_FLAG_MOUSE_ACTION, true},
    {14, u"CheckTargetEnableAutoForCombat", TEXT_AUTO_TARGET_IN_COMBAT, PR_FLAG_AUTO_TARGET_COMBAT},
    {15, u"CheckTargetEnableAutoForNonCombat", TEXT_AUTO_TARGET_ELSEWHERE, PR_FLAG_AUTO_TARGET_OTHER},
    {16, u"CheckTargetHighlight", TEXT_NAMES_IN_MATCHES, PR_FLAG_TARGET_HIGHLIGHT},
    {19, u"CheckWindowDisableClose", TEXT_ESCAPE_KEEPS_WINDOWS, PR_FLAG_ESCAPE_KEEPS_WINDOWS},
    {13, u"CheckSkillHotkeyDisableTip", TEXT_HIDE_TIPS_OF_SKILL_BAR, PR_FLAG_NO_SKILL_BAR_TIPS},
    {11, u"CheckSkillDescriptionUseConciseText", TEXT_SHORT_DESCRIPTIONS, PR_FLAG_CONCISE_SKILL_TEXT},
    {17, u"CheckTargetTagDistanceFadeEnable", TEXT_FADE_FAR_NAMES, PR_FLAG_NAME_TAGS_STAY, true},
    {12, u"CheckSkillEffectDisableTip", TEXT_HIDE_TIPS_OF_EFFECTS, PR_FLAG_NO_EFFECT_TIPS},
    {20, u"CheckFloaterSkillShowText", TEXT_SHOW_NAMES_OF_SKILLS, PR_FLAG_FLOATER_SKILL_TEXT},
    {RATING, u"CheckShowKoreanRatings", TEXT_SHOW_RATING, PR_FLAG_KOREAN_RATINGS},
};

// A new one takes any number that no other child has.
constexpr bool HasUniqueNumbers()
{
    std::vector<uint32_t> numbers = {REFUSAL};
    for (const FrChild& child : CHILDREN)
        numbers.push_back(child.id);
    for (const Check& check : CHECKS)
        numbers.push_back(check.child);
    std::ranges::sort(numbers);
    return std::ranges::adjacent_find(numbers) == numbers.end();
}
static_assert(HasUniqueNumbers(), "Two children of the page have the same number.");

constexpr uint32_t SAME_AS_TEXTS = 0xFFFF;     // among the voices
constexpr uint32_t LANGUAGES = LANGUAGE_RUSSIAN + 1;

class Page : public CtlInstance
{
public:
    void Create();
    void Show();

    // --- Languages: each is called as the player reads it, and as its own people call it ---
    void TakeOwnName(const FrTextMsg& in);
    void FillLanguages();
    void ChooseText();
    void ChooseVoice();

    // --- The others ---
    void ChooseFilter(const CtlChanged& in)
    {
        const auto level = static_cast<uint32_t>(in.value);
        PrSetChatFilterLevel(level);
        GamePost(FilterChanged{level});
    }
    void ChangeSize(const CtlSliderReleased& in)
    {
        PrSetNumber(PR_NUMBER_FLOATER_SCALE, static_cast<uint32_t>(in.value));
    }
    void Hear(const FrNotifyMsg& in);

private:
    bool HasOwnNames() const { return std::ranges::none_of(m_ownNames, &std::u16string::empty); }
    void FillList(uint32_t list);
    void AddLanguage(uint32_t list, uint32_t language) const;
    void TellRefusal(UiLanguageRefusal reason, uint32_t language) const;

    std::array<std::u16string, LANGUAGES> m_ownNames;
    bool m_isFilling = false, m_areLanguagesOld = false;     // of the lists
};

void Page::Create()
{
    constexpr TextId FILTERS[] = {TEXT_FILTER_NOTHING, TEXT_FILTER_SOME_WORDS, TEXT_FILTER_OFFENSIVE};
    const uint32_t region = GcGetAccountRegion();
    FrCreateChildren(Frame(), CHILDREN);
    for (const Check& check : CHECKS)
        if (check.child != RATING || region == REGION_KOREA)
            FrCreate(Frame(), {check.child, &UiCtlBtnProc, CTL_BTN_CHECK, check.text, check.name});
    CtlTextSetLook(Child(HEADER), {TXT_HEADER_2});
    for (const TextId filter : FILTERS)
        CtlDropListAddItem(Child(FILTER), filter);
    FrSendMessage(Child(SIZE), CtlSliderRangeMsg{{0, 100}});
    FrFormApply(Frame(), u"Options-General");

    // What is asked for now is decoded in the language of now, whenever that ends.
    const uint32_t language = TextGetLanguage();
    for (uint32_t own = LANGUAGES; own-- > 0;)
    {
        TextSetLanguage(own);
        FrTextRequest(Frame(), LangGetNameText(own), own);
    }
    TextSetLanguage(language);
    Show();     // last: own names that are known fill the lists at once, in whatever language it is then
}

void Page::Show()
{
    const uint32_t region = GcGetAccountRegion();
    const bool isKept = GcIsLoggedIn() || UiGetState() != UiScreen::LOGIN;     // by the account, which brings its own
    for (const Check& check : CHECKS)
    {
        CtlBtnSetChecked(Child(check.child), (PrGetFlag(check.flag) != 0) != check.isInverse);
        FrEnable(Child(check.child), isKept);
    }
    FrEnable(Child(FILTER), isKept && !GmRegionIsChina(region));
    CtlSliderSetValue(Child(SIZE), static_cast<int32_t>(PrGetNumber(PR_NUMBER_FLOATER_SCALE)));
    CtlDropListChoose(Child(FILTER), static_cast<int32_t>(std::min(PrGetChatFilterLevel(), 2u)));
    FillLanguages();
}

void Page::Hear(const FrNotifyMsg& in)
{
    const auto* checked = in.As<CtlChecked>();
    if (!checked)
        return;
    for (const Check& check : CHECKS)
        if (check.child == in.child)
            PrSetFlag(check.flag, checked->isChecked != check.isInverse);
}

// --- Languages ---

void Page::TakeOwnName(const FrTextMsg& in)
{
    if (!ED_CHECK(in.cookie < LANGUAGES))
        return;
    m_ownNames[in.cookie] = in.text;
    if (!HasOwnNames())
        return;
    FrEnable(Child(READ), true);
    FrEnable(Child(HEARD), true);
    FillLanguages();
}

void Page::AddLanguage(uint32_t list, uint32_t language) const
{
    const auto add = [&](CodedText name)
    {
        if (language != UiLanguageGet(UiLanguageSlot::TEXT) && language < LANGUAGES && !m_ownNames[language].empty())
            CtlDropListAddItem(Child(list), {TEXT_WITH_REMARK, Str1(name), Lit2(m_ownNames[language].c_str())},
                               language);
        else
            CtlDropListAddItem(Child(list), name, language);
    };
    const TextId name = LangGetNameText(language);
    if (language == LANGUAGE_CHINESE_SIMPLIFIED)
        add({TEXT_SPEECH_ONLY, Str1(name)});
    else
        add(name);
}

// A name that is added may bring the texts that were waited for, and with them the wish to fill the lists anew.
void Page::FillLanguages()
{
    m_areLanguagesOld = true;
    if (std::exchange(m_isFilling, true))
        return;
    while (std::exchange(m_areLanguagesOld, false))
        for (const uint32_t list : {READ, HEARD})
            FillList(list);
    m_isFilling = false;
}

void Page::FillList(uint32_t list)
{
    const auto slot = list == READ ? UiLanguageSlot::TEXT : UiLanguageSlot::VOICE;
    const bool wasOpen = CtlDropListIsOpen(Child(list));     // keys may go on choosing
    FrSendMessage(Child(list), CtlDropListClearMsg{});
    if (list == HEARD)
        CtlDropListAddItem(Child(list), TEXT_SAME_AS_TEXTS, SAME_AS_TEXTS);
    for (uint32_t i = 0; i < LangGetCount(); ++i)
        if (const uint32_t language = LangGetOrdered(i);
            LangIsTextLanguage(language) && UiLanguageIsAllowed(language, slot))
            AddLanguage(list, language);
    const bool isSame = list == HEARD && PrGetFlag(PR_FLAG_AUDIO_MATCHES_TEXT);
    CtlDropListChooseValue(Child(list), isSame ? SAME_AS_TEXTS : UiLanguageGet(slot));
    if (wasOpen)
        FrSendMessage(Child(list), CtlDropListOpenMsg{});
}

void Page::ChooseText()
{
    const uint32_t before = UiLanguageGet(UiLanguageSlot::TEXT),
                   language = CtlDropListGetChosenValue(Child(READ), before);
    if (language == before)
        return;
    UiLanguageRefusal reason;
    if (!UiLanguageTrySet(language, UiLanguageSlot::TEXT, &reason))
    {
        CtlDropListChooseValue(Child(READ), before);
        return TellRefusal(reason, language);
    }
    PrSetFlag(PR_FLAG_LANGUAGE_CHOSEN, 1);
    if (PrGetFlag(PR_FLAG_AUDIO_MATCHES_TEXT))
        UiLanguageTrySet(language, UiLanguageSlot::VOICE);
}

void Page::ChooseVoice()
{
    const uint32_t before = UiLanguageGet(UiLanguageSlot::VOICE),
                   chosen = CtlDropListGetChosenValue(Child(HEARD), before);
    const bool isSame = chosen == SAME_AS_TEXTS, wasSame = PrGetFlag(PR_FLAG_AUDIO_MATCHES_TEXT);
    if (isSame && wasSame)
        return;
    PrSetFlag(PR_FLAG_AUDIO_MATCHES_TEXT, isSame);
    const uint32_t language = isSame ? UiLanguageGet(UiLanguageSlot::TEXT) : chosen;
    UiLanguageRefusal reason;
    if (language == before || UiLanguageTrySet(language, UiLanguageSlot::VOICE, &reason))
        return;
    PrSetFlag(PR_FLAG_AUDIO_MATCHES_TEXT, wasSame);
    CtlDropListChooseValue(Child(HEARD), wasSame ? SAME_AS_TEXTS : before);
    TellRefusal(reason, language);
}

void Page::TellRefusal(UiLanguageRefusal reason, uint32_t language) const
{
    const TextId name = LangGetNameText(language);
    if (reason == UiLanguageRefusal::REGION)
        UiErrorCreateDialog(Frame(), REFUSAL, {TEXT_NOT_OFFERED_IN_REGION, Str1(name)});
    else if (reason == UiLanguageRefusal::STORE)
        UiErrorCreateDialog(Frame(), REFUSAL, {TEXT_NOT_FOR_THE_STORE, Str1(name)});
}

constexpr FrRow<Page> ROWS[] = {
    FrOn<FrCreateMsg, &Page::Create>,
    FrHear<OptionsPageShown, &Page::Show>,
    FrHear<ChoosingShown, &Page::Show>,
    FrHear<LoginShown, &Page::Show>,
    FrOn<FrTextMsg, &Page::TakeOwnName>,
    FrHear<FrFontTableMsg, &Page::FillLanguages>,
    FrFrom<READ, CtlChanged, &Page::ChooseText>,
    FrFrom<HEARD, CtlChanged, &Page::ChooseVoice>,
    FrFrom<FILTER, CtlChanged, &Page::ChooseFilter>,
    FrOn<FrNotifyMsg, &Page::Hear>,
    FrFrom<SIZE, CtlSliderReleased, &Page::ChangeSize>,
};
}

constinit const FrClass DlgOptGeneralProc = {.rows = ROWS};

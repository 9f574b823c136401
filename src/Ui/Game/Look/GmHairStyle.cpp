#include "Ui/Game/Look/GmHairStyle.h"

#include "Base/rtl/Random.h"
#include "Client/Account/AcctCli.h"
#include "Client/Character/ChCli.h"
#include "Events/ItemEvents.h"
#include "Messages/AccountFeature.h"
#include "Text/Const/ConstChar.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlTextMl.h"
#include "Ui/Game/Look/GmOwnLook.h"
#include "Ui/Game/Look/GmPortraits.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Shell/UiApi.h"
#include "Ui/Shell/UiWait.h"

#include <array>

namespace
{
enum : uint32_t
{
    APPLY,
    CANCEL,
    RANDOM,
    PREVIEW,
    OTHER_SEX,
    HELMET,
    LEFT,
    COST,
    SIZE,
    QUESTION,
    FIRST_LABEL,
    FIRST_PICKER = FIRST_LABEL + 4,
    SIZE_LABEL = FIRST_PICKER + 4,
    REFUSAL
};

// The fields that are chosen by portraits, in the order of the pickers.
constexpr uint32_t FIELDS[] = {APPEARANCE_HAIR_STYLE, APPEARANCE_HAIR_COLOR, APPEARANCE_FACE, APPEARANCE_SKIN_COLOR};
constexpr uint32_t PICKERS = std::size(FIELDS);

constexpr FrChild CHILDREN[] = {
    {OTHER_SEX, u"CheckboxGender", &UiCtlBtnProc, CTL_BTN_CHECK, TEXT_STYLE_SEX},
    {HELMET, u"CheckboxHelm", &UiCtlBtnProc, CTL_BTN_CHECK, TEXT_STYLE_SHOW_HELMET},
    {APPLY, u"Apply", &UiCtlBtnProc, CTL_BTN_ART, TEXT_APPLY},
    {CANCEL, u"Cancel", &UiCtlBtnProc, CTL_BTN_ART, TEXT_CANCEL},
    {RANDOM, u"Random", &UiCtlBtnProc, CTL_BTN_ART, TEXT_RANDOM},
    {PREVIEW, u"Preview", &GmDollProc, GM_DOLL_BACKDROP},
    {FIRST_LABEL, u"StyleLabel", &CtlTextProc, 0, TEXT_STYLE_HAIR},
    {FIRST_LABEL + 1, u"ColorLabel", &CtlTextProc, 0, TEXT_STYLE_COLOR},
    {FIRST_LABEL + 2, u"FaceLabel", &CtlTextProc, 0, TEXT_STYLE_FACE},
    {FIRST_LABEL + 3, u"SkinColorLabel", &CtlTextProc, 0, TEXT_STYLE_SKIN_COLOR},
    {SIZE_LABEL, u"ScaleLabel", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_STYLE_HEIGHT},
    {LEFT, u"InfoText", &CtlTextMlProc},
    {COST, u"CostText", &CtlTextMlProc},
    {FIRST_PICKER, u"HairStylePicker", &GmPortraitsProc},
    {FIRST_PICKER + 1, u"HairColorPicker", &GmPortraitsProc},
    {FIRST_PICKER + 2, u"FacePicker", &GmPortraitsProc},
    {FIRST_PICKER + 3, u"SkinColorPicker", &GmPortraitsProc},
    {SIZE, u"SizeSlider", &UiCtlSliderSkinProc},
};

uint32_t CountChoices(uint32_t field, uint32_t look)
{
    const ProfessionId profession{CharCliAppearanceGetField(APPEARANCE_PROFESSION, look)};
    const uint32_t sex = CharCliAppearanceGetField(APPEARANCE_SEX, look);
    switch (field)
    {
    case APPEARANCE_HAIR_STYLE:
        return ConstCharCountHairStyles(profession, sex);
    case APPEARANCE_HAIR_COLOR:
        return ConstCharCountHairColors(profession);
    case APPEARANCE_SKIN_COLOR:
        return ConstCharCountSkinColors(profession);
    default:
        uint32_t faces = 0;
        for (uint32_t set = 0; set < BODY_SETS; ++set)
            faces += ConstCharGetAppearanceRange(field, set, profession, sex);
        return faces;
    }
}

// Some styles hide the hair: a colour is shown on another one.
uint32_t ShowHair(uint32_t look)
{
    struct Row
    {
        uint32_t profession, sex;
        uint64_t styles;     // a bit each
        uint32_t shown;
    };
    const auto bits = [](std::initializer_list<uint32_t> styles)
    {
        uint64_t all = 0;
        for (const uint32_t style : styles)
            all |= uint64_t{1} << style;
        return all;
    };
    const Row rows[] = {
        {4, 0, bits({19}), 15}, {3, 0, bits({0, 4, 5, 6, 7, 8, 17, 18, 19}), 3},
        {3, 1, bits({4}), 3},   {1, 0, bits({0, 1, 21}), 3},
        {1, 1, bits({20}), 10}, {2, 0, bits({17, 20}), 4},
        {2, 1, bits({22}), 2},  {10, 0, bits({1}), 0},
        {10, 1, bits({6}), 3},  {8, 0, bits({2}), 3},
        {9, 0, bits({3}), 2},
    };
    const uint32_t style = CharCliAppearanceGetField(APPEARANCE_HAIR_STYLE, look);
    for (const Row& row : rows)
        if (row.profession == CharCliAppearanceGetField(APPEARANCE_PROFESSION, look) &&
            row.sex == CharCliAppearanceGetField(APPEARANCE_SEX, look) && row.styles >> style & 1)
            return GmLookWith(look, APPEARANCE_HAIR_STYLE, row.shown);
    return look;
}

class HairStyle : public CtlInstance
{
public:
    void Create();
    void Dress() { GmOwnLookWear(Child(PREVIEW), CtlBtnIsChecked(Child(HELMET)) ? 0 : 1 << ITEM_SLOT_CAP); }

    template <uint32_t PICKER>
    void Choose(const GmPortraitChosen& in)
    {
        m_look = GmLookWith(m_look, FIELDS[PICKER], in.index);
        Update();
    }
    template <uint32_t PICKER>
    void Describe(GmPortraitWanted& in)
    {
        const uint32_t look = GmLookWith(m_first, FIELDS[PICKER], in.index);
        in.portrait.appearance = FIELDS[PICKER] == APPEARANCE_HAIR_COLOR ? ShowHair(look) : look;
    }
    void SetSize(const CtlChanged& in)
    {
        m_look = GmLookWith(m_look, APPEARANCE_BODY_SCALE, static_cast<uint32_t>(in.value) ^ MIDDLE_SIZE);
        Update();
    }
    void ChangeSex(const CtlChecked& in);
    void ChooseAny()
    {
        for (const uint32_t field : FIELDS)
            m_look = GmLookWith(m_look, field, RandomNext() % std::max(CountChoices(field, m_look), 1u));
        Update();
        ShowChosen();
    }

    void Ask();
    void HearAnswer(const UiAnswered& in)
    {
        constexpr FileId DONE{144759};
        if (!in.yes || m_look == GmOwnLookGet())
            return;
        CharCliAppearanceChange(m_look);
        UiPlaySound(DONE);
        Close();
    }
    void Close() { FrDestroy(Frame()); }

private:
    static constexpr uint32_t MIDDLE_SIZE = 8, SIZES = 16;     // the number is signed

    bool HasOtherSex() const { return CharCliAppearanceGetField(APPEARANCE_SEX, m_look ^ GmOwnLookGet()) != 0; }
    bool TakesFullChange() const { return HasOtherSex() || !AcctCliFeatureGetAvailable(FEATURE_STYLE_CHANGES); }
    void CountAgain();
    void Update();
    void ShowChosen()
    {
        for (uint32_t picker = 0; picker < PICKERS; ++picker)
            FrSendMessage(Child(FIRST_PICKER + picker), GmPortraitsShowChosenMsg{});
    }

    uint32_t m_look = 0;       // that is tried on
    uint32_t m_before = 0;     // the other sex was tried on
    uint32_t m_first = 0;      // of each sex: with it, portraits show the choices
};

void HairStyle::Create()
{
    m_look = GmOwnLookGet();
    FrCreateChildren(Frame(), CHILDREN, u"GmView-Hair");
    const uint32_t small = AcctCliFeatureGetAvailable(FEATURE_STYLE_CHANGES),
                   full = AcctCliFeatureGetAvailable(FEATURE_FULL_STYLE_CHANGES);
    CtlTextMlSetText(Child(LEFT), small || full ? CodedText{TEXT_STYLE_CHANGES_LEFT, Num1(small), Num2(full)}
                                                : CodedText{TEXT_NO_STYLE_CHANGES_LEFT, Num1(0), Num2(0)});
    FrSendMessage(Child(SIZE), CtlSliderRangeMsg{{0, SIZES - 1}});
    const FrameId preview = Child(PREVIEW);
    FrSendMessage(preview, GmDollColorMsg{GM_PREVIEW_COLOR, true});
    FrSendMessage(preview, GmDollMouseMsg{{.turns = true, .hasCursor = true, .zoom = GmDollPreset::HEAD}});
    FrSendMessage(preview, GmDollFocusMsg{GmDollPreset::HEAD, true});
    Dress();
    CountAgain();
    Update();
}

// Each sex has choices of its own.
void HairStyle::CountAgain()
{
    for (uint32_t picker = 0; picker < PICKERS; ++picker)
    {
        const uint32_t count = CountChoices(FIELDS[picker], m_look);
        if (CharCliAppearanceGetField(FIELDS[picker], m_look) >= count)
            m_look = GmLookWith(m_look, FIELDS[picker], count ? count - 1 : 0);
        FrSendMessage(Child(FIRST_PICKER + picker), GmPortraitsCountMsg{count});
    }
    ShowChosen();
    m_first = m_look;
}

void HairStyle::Update()
{
    const bool hasChanged = m_look != GmOwnLookGet();
    FrSendMessage(Child(PREVIEW), GmDollAppearanceMsg{m_look});
    for (uint32_t picker = 0; picker < PICKERS; ++picker)
        FrSendMessage(Child(FIRST_PICKER + picker),
                      GmPortraitsChooseMsg{CharCliAppearanceGetField(FIELDS[picker], m_look)});
    CtlSliderSetValue(Child(SIZE),
                      static_cast<int32_t>(CharCliAppearanceGetField(APPEARANCE_BODY_SCALE, m_look) ^ MIDDLE_SIZE));
    FrEnable(Child(APPLY), hasChanged);
    FrShow(Child(COST), hasChanged);
    CtlTextMlSetText(Child(COST),
                     TakesFullChange() && (HasOtherSex() || AcctCliFeatureGetAvailable(FEATURE_FULL_STYLE_CHANGES))
                         ? TEXT_STYLE_USES_FULL_CHANGE
                         : TEXT_STYLE_USES_SMALL_CHANGE);
}

void HairStyle::ChangeSex(const CtlChecked& in)
{
    const uint32_t own = CharCliAppearanceGetField(APPEARANCE_SEX, GmOwnLookGet());
    if (in.isChecked)
        m_before = m_look;
    m_look =
        in.isChecked ? GmLookWith(m_look, APPEARANCE_SEX, 1 - own) : m_before;     // its choices may have been fewer
    CountAgain();
    Update();
}

void HairStyle::Ask()
{
    const bool isFull = TakesFullChange();
    if (AcctCliFeatureGetAvailable(isFull ? FEATURE_FULL_STYLE_CHANGES : FEATURE_STYLE_CHANGES))
        UiAsk(Frame(), QUESTION, isFull ? TEXT_USE_FULL_CHANGE : TEXT_USE_SMALL_CHANGE);
    else
        UiTell(Frame(), REFUSAL, TEXT_CHANGE_NOT_MADE, DLG_MSG_SIGN_0);
}

constexpr FrRow<HairStyle> ROWS[] = {
    FrOn<FrCreateMsg, &HairStyle::Create>,
    FrHear<ItemEquipped, &HairStyle::Dress>,
    FrHear<ItemUnequipped, &HairStyle::Dress>,
    // what is chosen
    FrFrom<FIRST_PICKER, GmPortraitWanted, &HairStyle::Describe<0>>,
    FrFrom<FIRST_PICKER + 1, GmPortraitWanted, &HairStyle::Describe<1>>,
    FrFrom<FIRST_PICKER + 2, GmPortraitWanted, &HairStyle::Describe<2>>,
    FrFrom<FIRST_PICKER + 3, GmPortraitWanted, &HairStyle::Describe<3>>,
    FrFrom<FIRST_PICKER, GmPortraitChosen, &HairStyle::Choose<0>>,
    FrFrom<FIRST_PICKER + 1, GmPortraitChosen, &HairStyle::Choose<1>>,
    FrFrom<FIRST_PICKER + 2, GmPortraitChosen, &HairStyle::Choose<2>>,
    FrFrom<FIRST_PICKER + 3, GmPortraitChosen, &HairStyle::Choose<3>>,
    FrFrom<SIZE, CtlChanged, &HairStyle::SetSize>,
    FrFrom<OTHER_SEX, CtlChecked, &HairStyle::ChangeSex>,
    FrFrom<HELMET, CtlClicked, &HairStyle::Dress>,
    FrFrom<RANDOM, CtlClicked, &HairStyle::ChooseAny>,
    // the end
    FrFrom<APPLY, CtlClicked, &HairStyle::Ask>,
    FrFrom<QUESTION, UiAnswered, &HairStyle::HearAnswer>,
    FrFrom<CANCEL, CtlClicked, &HairStyle::Close>,
};
}

constinit const FrClass GmHairStyleProc = {.rows = ROWS, .base = &CtlDefProc};

#include "Ui/GameControls/UiNameCreator.h"

#include "Net/Client/GcApi.h"
#include "Text/Rules/GmName.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlImageList.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/BareControls/CtlTextMl.h"
#include "Ui/GameControls/UiCtlEdit.h"
#include "Ui/GameControls/UiCtlList.h"

namespace
{
// --- What each kind of name has of its own ---

struct Kind
{
    uint32_t (*getRules)(GmScript script);
    GmNameLengths (*getLengths)(GmScript script);
    std::span<const GmScript> (*getScripts)(uint32_t region);
    GmNameResult (*validate)(std::span<char16_t> output, const char16_t* name, GmScript script);
    uint32_t editStyle;
};
constexpr uint32_t EDIT = CTL_EDIT_LETTERS | CTL_EDIT_IME | CTL_EDIT_SINGLE_SPACES | CTL_EDIT_DIGITS;
constexpr Kind KINDS[] = {
    {GmNameGetRules, GmNameGetLengths, GmNameGetScripts, GmNameValidateCharacter, EDIT | CTL_EDIT_CAPITALS},
    {GmNameGetRules, GmNameGetGuildLengths, GmNameGetScripts, GmNameValidateGuild, EDIT | CTL_EDIT_CAPITALS},
    {GmNameGetTagRules, GmNameGetTagLengths, GmNameGetTagScripts, GmNameValidateTag, EDIT},
};

const Kind& GetKind(UiNameKind kind)
{
    const auto index = static_cast<size_t>(kind);
    return KINDS[ED_CHECK(index < std::size(KINDS)) ? index : 0];
}

// --- The rules, and the lines that tell about them ---

enum : uint32_t
{
    LINE_MOST,
    LINE_LEAST,
    LINE_CHARACTERS,
    LINE_NATIVE,
    LINE_WORDS,
    LINE_BLANKS,
    LINES
};
struct Rule
{
    uint32_t rules;     // GmNameRule
    uint32_t line;
};
// As they stand below each other.
constexpr Rule RULES[] = {
    {GM_NAME_TOO_LONG, LINE_MOST},     {GM_NAME_TOO_SHORT, LINE_LEAST},
    {GM_NAME_NOT_NATIVE, LINE_NATIVE}, {GM_NAME_ONE_WORD, LINE_WORDS},
    {GM_NAME_SPACE, LINE_BLANKS},      {GM_NAME_BAD_CHARACTER | GM_NAME_DIGIT, LINE_CHARACTERS},
};

// That the rule is broken; the text behind it says that it is kept.
TextId FindText(const UiNameRule& rule, GmScript script)
{
    const auto index = static_cast<uint32_t>(script);
    switch (rule.line)
    {
    case LINE_MOST:
        return TEXT_NAME_EXCEEDS_MOST;
    case LINE_LEAST:
        return TEXT_NAME_LACKS_LEAST;
    case LINE_CHARACTERS:
        return rule.kind == UiNameKind::GUILD_TAG ? TextId(TEXT_TAG_NOT_LETTERS) : TEXT_NAME_NOT_SIMPLIFIED + 2 * index;
    case LINE_NATIVE:
        return script == GmScript::HAN_SIMPLIFIED    ? TextId(TEXT_TAG_LACKS_CHINESE)
               : script == GmScript::HAN_TRADITIONAL ? TextId(TEXT_NAME_LACKS_CHINESE)
               : script == GmScript::JAPANESE        ? TextId(TEXT_NAME_LACKS_JAPANESE)
                                                     : TextId(TEXT_NAME_LACKS_KOREAN);
    case LINE_WORDS:
        return TEXT_NAME_IS_ONE_WORD;
    default:
        return TEXT_NAME_HAS_BLANKS;
    }
}

// --- One rule ---

enum : uint32_t
{
    ICON,
    TEXT
};

class NameRule : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_rule = in.Get<UiNameRule>();
        ED_CHECK(m_rule.line < LINES);
        FrCreate(Frame(), {ICON, &CtlImageListProc, FR_STYLE_ARRANGED});
        FrCreate(Frame(), {TEXT, &CtlTextProc, CTL_TEXT_MIDDLE | FR_STYLE_ARRANGED});
        SetSign(NO_SIGN);
    }
    void Arrange(FrRoom& in)
    {
        constexpr uint32_t BESIDE = MARGINS_LEFT | MARGINS_CENTRE | MARGINS_CUT_WIDTH;
        Margins room(in);
        room.Place(Child(ICON), BESIDE);
        room.Place(Child(TEXT), BESIDE);
    }
    void SetAlphabet(const UiNameRuleAlphabetMsg& in)
    {
        if (!ED_CHECK(in.alphabet < GM_SCRIPTS) || std::exchange(m_alphabet, in.alphabet) == in.alphabet)
            return;
        ShowText();
    }
    void SetKept(const UiNameRuleKeptMsg& in)
    {
        if (std::exchange(m_isKept, in.isKept) != in.isKept)
            ShowText();
    }
    // Only then does the sign tell anything.
    void OnText() const { SetSign(m_isKept ? TICK : CROSS); }

    static void Open()
    {
        const UiArt& signs = ART_SIGNS;
        constexpr uint32_t SIGNS = 4;
        s_signs = FrImageListCreateNamed({IMG_ARGB_8888}, signs.cell, signs.size, signs.name, SIGNS);
    }
    static void Close() { s_signs.reset(); }

private:
    static constexpr int32_t NO_SIGN = -1, TICK = 1, CROSS = 3;

    void SetSign(int32_t sign) const
    {
        if (s_signs)
            FrSendMessage(Child(ICON), CtlImageListMsg{{s_signs.get(), sign}});
    }
    void ShowText() const
    {
        if (m_alphabet == GM_SCRIPTS)
            return;
        const auto script = GmScript{m_alphabet};
        const GmNameLengths lengths = GetKind(m_rule.kind).getLengths(script);
        const uint32_t number = m_rule.line == LINE_MOST ? lengths.most : lengths.least;
        CtlTextSetText(Child(TEXT), TextEncodeString(FindText(m_rule, script) + (m_isKept ? 1 : 0), {Num1(number)}));
    }

    static inline Owned<HFrameImageList> s_signs;

    UiNameRule m_rule;
    uint32_t m_alphabet = GM_SCRIPTS;     // none yet
    bool m_isKept = false;
};

constexpr FrRow<NameRule> RULE_ROWS[] = {
    FrOn<FrCreateMsg, &NameRule::Create>,
    FrOn<FrLayoutMsg, &NameRule::Arrange>,
    FrOn<FrMeasureMsg, &NameRule::Arrange>,
    FrFrom<TEXT, CtlTextReady, &NameRule::OnText>,
    // from the control
    FrOn<UiNameRuleAlphabetMsg, &NameRule::SetAlphabet>,
    FrOn<UiNameRuleKeptMsg, &NameRule::SetKept>,
};

// --- The control ---

enum : uint32_t
{
    ALPHABET,
    NAME,
    EXPLANATION,
    ALPHABET_LABEL,
    SUMMARY,
    FIRST_RULE
};

class NameCreator : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void Enable(const FrEnableMsg& in)
    {
        for (const FrameId child : FrGetChildren(Frame()))
            FrEnable(child, in.isEnabled);
    }
    void Focus(const FrFocusMsg& in)
    {
        if (in.hasFocus)
            FrSetKeyFocus(Child(NAME));
    }
    void Arrange(FrRoom& in);

    void ChooseAlphabet()
    {
        ShowAlphabet();
        ChangeName();
    }
    void ChangeName()
    {
        Check();
        FrNotifyParent(Frame(), CtlChanged{});
    }
    template <typename Note>
    void PassOn()
    {
        FrNotifyParent(Frame(), Note{});
    }

    void GetName(UiNameCreatorGetNameMsg& in) { in.name = CtlEditGetText(Child(NAME)); }
    void IsValid(UiNameCreatorIsValidMsg& in) { in.isValid = m_isValid; }

private:
    const Kind& Type() const { return GetKind(m_kind); }
    GmScript Script() const { return GmScript{CtlDropListGetChosenValue(Child(ALPHABET))}; }

    void ShowAlphabet();
    void Check();
    void MarkCharacters(std::u16string_view name, const char16_t* checked) const;

    template <typename Do>
    void ForEachRule(Do&& act) const
    {
        const uint32_t rules = Type().getRules(Script());
        for (const Rule& rule : RULES)
            if (rule.rules & rules)
                act(rule);
    }

    UiNameKind m_kind{};
    bool m_isValid = false;
};

void NameCreator::Create(const FrCreateMsg& in)
{
    m_kind = UiNameKind{in.Number()};
    const std::span<const GmScript> scripts = Type().getScripts(GcGetAccountRegion());
    FrCreate(Frame(), {ALPHABET, &UiCtlDropListProc, FR_STYLE_ARRANGED});
    FrCreate(Frame(), {NAME, &UiCtlEditProc, Type().editStyle | FR_STYLE_ARRANGED});
    FrCreate(Frame(), {EXPLANATION, &CtlTextProc, FR_STYLE_ARRANGED});
    FrCreate(Frame(), {ALPHABET_LABEL, &CtlTextProc, FR_STYLE_ARRANGED, TEXT_ALPHABET});
    FrCreate(Frame(), {SUMMARY, &CtlTextMlProc, FR_STYLE_ARRANGED});
    if (!ED_CHECK(!scripts.empty()))
        return;
    for (const GmScript script : scripts)
        CtlDropListAddItem(Child(ALPHABET), TEXT_SCRIPT_SIMPLIFIED + static_cast<uint32_t>(script),
                           static_cast<uint32_t>(script));
    CtlDropListChoose(Child(ALPHABET), 0);
    if (scripts.size() == 1)
        for (const uint32_t child : {ALPHABET, ALPHABET_LABEL})
            FrShow(Child(child), 0);
    ShowAlphabet();
    Check();
}

// Its explanation and its rules. Lines that don't apply wait hidden.
void NameCreator::ShowAlphabet()
{
    for (uint32_t line = 0; line < LINES; ++line)
        FrShow(Child(FIRST_RULE + line), 0);
    const auto alphabet = static_cast<uint32_t>(Script());
    ForEachRule(
        [&](const Rule& rule)
        {
            const uint32_t id = FIRST_RULE + rule.line;
            if (Child(id) == FrameId{})
                FrCreate(Frame(), {id, &UiNameRuleProc, FR_STYLE_ARRANGED, UiNameRule{rule.line, m_kind}});
            FrShow(Child(id), 1);
            FrMoveInSiblings(Child(id), FrPlace::BEFORE);
            FrSendMessage(Child(id), UiNameRuleAlphabetMsg{alphabet});
        });

    const bool isExplained = m_kind != UiNameKind::GUILD_TAG && alphabet > 0;
    if (isExplained)
        CtlTextSetText(Child(EXPLANATION), TEXT_NAMES_IN_CHINESE + (alphabet - 1));
    FrShow(Child(EXPLANATION), isExplained);
    FrInvalidateRect(Frame());
    FrUpdateRect(Frame());
}

void NameCreator::Check()
{
    constexpr size_t MOST = 33;     // with the end
    const std::u16string name(CtlEditGetText(Child(NAME)));
    char16_t checked[MOST] = {};
    const GmNameResult result = Type().validate(std::span(checked), name.substr(0, MOST - 1).c_str(), Script());
    m_isValid = result.broken == 0;
    MarkCharacters(name, checked);

    if (result.broken & GM_NAME_TOO_LONG)
        CtlTextMlSetText(Child(SUMMARY), TEXT_NAME_IS_TOO_LONG);
    else if (result.remaining > 0)
        CtlTextMlSetText(Child(SUMMARY), {TEXT_CHARACTERS_LEFT, Num1(result.remaining)});
    else
        CtlTextMlSetText(Child(SUMMARY), TEXT_NO_CHARACTERS_LEFT);
    ForEachRule(
        [&](const Rule& rule)
        { FrSendMessage(Child(FIRST_RULE + rule.line), UiNameRuleKeptMsg{(result.broken & rule.rules) == 0}); });
}

// Those that the check has replaced or left out.
void NameCreator::MarkCharacters(std::u16string_view name, const char16_t* checked) const
{
    Array<uint32_t> marks;
    for (size_t i = 0; i < name.size(); ++i)
    {
        const bool hasEnded = *checked == 0;
        marks.Append(hasEnded || *checked == u'#');
        checked += !hasEnded;
    }
    FrSendMessage(Child(NAME), CtlEditMarksMsg{marks});
}

void NameCreator::Arrange(FrRoom& in)
{
    constexpr uint32_t BELOW = MARGINS_LEFT | MARGINS_TOP | MARGINS_CUT_HEIGHT;
    constexpr float NAME_WIDTH = 250;
    const float line = FrGetFontHeight(Frame());
    Margins room(in);
    if (FrIsShown(Child(ALPHABET_LABEL)))
    {
        room.Place(Child(ALPHABET_LABEL), BELOW);
        room.Place(Child(ALPHABET), BELOW);
        room.Inset(MARGINS_TOP, line / 4);
    }
    room.Place(Child(NAME), BELOW, {MARGINS_WIDTH, NAME_WIDTH});
    room.Inset(MARGINS_TOP, line / 2);
    room.Place(Child(SUMMARY), BELOW);
    if (FrIsShown(Child(EXPLANATION)))
    {
        room.Inset(MARGINS_TOP, line);
        room.Place(Child(EXPLANATION), BELOW);
    }
    for (const FrameId child : FrGetChildren(Frame()))
        if (FrGetChildId(child) >= FIRST_RULE && FrIsShown(child))
        {
            room.Inset(MARGINS_TOP, line / 2);
            room.Place(child, BELOW);
        }
}

constexpr FrRow<NameCreator> ROWS[] = {
    FrOn<FrCreateMsg, &NameCreator::Create>,
    FrOn<FrEnableMsg, &NameCreator::Enable>,
    FrOn<FrFocusMsg, &NameCreator::Focus>,
    FrOn<FrLayoutMsg, &NameCreator::Arrange>,
    FrOn<FrMeasureMsg, &NameCreator::Arrange>,
    FrFrom<ALPHABET, CtlChanged, &NameCreator::ChooseAlphabet>,
    FrFrom<NAME, CtlChanged, &NameCreator::ChangeName>,
    FrFrom<NAME, CtlEditEntered, &NameCreator::PassOn<CtlEditEntered>>,
    FrFrom<NAME, CtlEditTabbed, &NameCreator::PassOn<CtlEditTabbed>>,
    FrFrom<NAME, CtlEditEscaped, &NameCreator::PassOn<CtlEditEscaped>>,
    // from its owner
    FrOn<UiNameCreatorGetNameMsg, &NameCreator::GetName>,
    FrOn<UiNameCreatorIsValidMsg, &NameCreator::IsValid>,
};
}

constinit const FrClass UiNameCreatorProc = {.rows = ROWS};
constinit const FrClass UiNameRuleProc = {.rows = RULE_ROWS, .open = NameRule::Open, .close = NameRule::Close};

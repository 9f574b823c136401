#include "Ui/Screens/Account/ActCtlLogin.h"

#include "Base/rtl/Char.h"
#include "Net/Client/GcAuthCmd.h"
#include "Platform/Main/Param.h"
#include "Platform/Pref/PrApi.h"
#include "Text/LangApi.h"
#include "Text/Rules/GmName.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiUrl.h"

#include <algorithm>
#include <array>
#include <string>

bool ActCopyText(FrameId edit, std::span<char16_t> text)
{
    const std::u16string_view typed = CtlEditGetText(edit);
    const size_t count = std::min(typed.size(), text.size() - 1);
    std::ranges::copy(typed.substr(0, count), text.begin());
    text[count] = 0;
    return count == typed.size();
}

ActLoginDefaults ActLoginGetDefaults()
{
    const auto choose = [](PrString remembered, ParamSlot given)
    {
        const char16_t* text = ParamGetString(given);
        return text && text[0] ? text : PrGetFlag(PR_FLAG_REMEMBER_EMAIL) ? PrGetString(remembered) : nullptr;
    };
    return {choose(PR_STRING_EMAIL, ParamSlot::EMAIL), choose(PR_STRING_SECURITY_CHARACTER, ParamSlot::CHARACTER)};
}

// --- The account's name, with the ending that belongs to the region ---

namespace
{
struct Ending
{
    uint32_t region;
    uint32_t language;     // that shows it also elsewhere; none for partners
    const char16_t* text;
};
constexpr uint32_t NO_LANGUAGE = ~0u;
constexpr Ending ENDINGS[] = {
    {1, LANGUAGE_KOREAN, u"@korea"},   {3, LANGUAGE_CHINESE_TRADITIONAL, u"@taiwan"},
    {4, LANGUAGE_JAPANESE, u"@japan"}, {5, NO_LANGUAGE, u"@partner1"},
    {6, NO_LANGUAGE, u"@partner2"},
};

const Ending* FindEnding(ActAccountEnding kind)
{
    constexpr uint32_t FIRST_PARTNER = 5, LAST_WITH_OWN = 4;
    uint32_t region;
    if (kind == ActAccountEnding::BY_REGION)
    {
        const uint32_t language = TextGetLanguage();
        if (const auto own = std::ranges::find(ENDINGS, language, &Ending::language); own != std::end(ENDINGS))
            return own;
        GcAuthGetRegion(&region);
        if (region > LAST_WITH_OWN)
            return nullptr;
    }
    else
        region = FIRST_PARTNER + (kind == ActAccountEnding::PARTNER_2);
    const auto found = std::ranges::find(ENDINGS, region, &Ending::region);
    return found == std::end(ENDINGS) ? nullptr : found;
}

FR_MESSAGE(76, AccountGetMsg, std::span<char16_t> text;);
FR_MESSAGE(77, AccountEndingMsg, ActAccountEnding ending;);

class AccountEdit : public CtlInstance
{
public:
    void Create()
    {
        FrSendMessage(Frame(), CtlEditLimitMsg{GC_ACCOUNT_NAME_SIZE});
        UpdateEnding();
    }
    void Hear(const FrOwnNoteMsg& in)
    {
        if (!in.As<CtlChanged>())
            return;
        MarkRefused();
        UpdateEnding();
    }
    void ChooseEnding(const AccountEndingMsg& in)
    {
        m_kind = in.ending;
        UpdateEnding();
    }
    void Get(const AccountGetMsg& in)
    {
        std::u16string account(Typed());
        if (m_ending)
            account += m_ending->text;
        const size_t count = std::min(account.size(), in.text.size() - 1);
        std::ranges::copy_n(account.begin(), static_cast<std::ptrdiff_t>(count), in.text.begin());
        in.text[count] = 0;
    }
    void UpdateEnding();
    void Arrange(const FrLayoutMsg& in)
    {
        constexpr float GAP = 4;
        const FrArea typed = FrTextMeasure(
            Frame(), {.text = Typed(), .rect = {0, 0, in.width, in.height}, .flags = FR_TEXT_SINGLE_LINE});
        const float x = GAP + typed.width;
        FrSetPlacement(Child(ENDING), {x, 0, std::max(x, in.width), in.height});
    }

private:
    static constexpr uint32_t ENDING = 0;

    std::u16string_view Typed() const { return CtlEditGetText(Frame()); }
    void MarkRefused();

    ActAccountEnding m_kind = ActAccountEnding::BY_REGION;
    const Ending* m_ending = nullptr;
};

// Who types an address of his own needs no ending.
void AccountEdit::UpdateEnding()
{
    constexpr uint32_t FAINT = 0x60FFFFFF;
    const Ending* ending = Typed().find(u'@') == std::u16string_view::npos ? FindEnding(m_kind) : nullptr;
    if (std::exchange(m_ending, ending) != ending)
    {
        FrDestroy(Child(ENDING));
        if (ending)
        {
            const FrameId label =
                FrCreate(Frame(), {.id = ENDING, .proc = &CtlTextProc, .style = CTL_TEXT_MIDDLE | FR_STYLE_ARRANGED});
            CtlTextSetTextMarked(label, ending->text);
            FrSendMessage(label, CtlTextColorMsg{FAINT});
        }
    }
    FrInvalidateRect(Frame());     // it follows the name
}

void AccountEdit::MarkRefused()
{
    std::array<uint32_t, GC_ACCOUNT_NAME_SIZE> marks;
    uint32_t count = 0;
    for (const char16_t character : Typed().substr(0, marks.size()))
        marks[count++] = !GmEmailCharAllowed(CharToLower(character), GM_EMAIL_BACKSLASH);
    FrSendMessage(Frame(), CtlEditMarksMsg{{marks.data(), count}});
}

constexpr FrRow<AccountEdit> ACCOUNT_ROWS[] = {
    FrOn<FrCreateMsg, &AccountEdit::Create>,
    FrOn<FrOwnNoteMsg, &AccountEdit::Hear>,
    FrOn<FrLayoutMsg, &AccountEdit::Arrange>,
    FrHear<FrFontTableMsg, &AccountEdit::UpdateEnding>,
    FrAfter<CtlEditTextMsg, &AccountEdit::UpdateEnding>,
    FrOn<AccountGetMsg, &AccountEdit::Get>,
    FrOn<AccountEndingMsg, &AccountEdit::ChooseEnding>,
};
constinit const FrClass ActAccountEditProc = {
    .rows = ACCOUNT_ROWS, .base = &UiCtlEditProc, .style = CTL_EDIT_NO_SPACES};

// --- All fields ---

enum : uint32_t
{
    ACCOUNT_LABEL,
    ACCOUNT,
    REMEMBER,
    PASSWORD_LABEL,
    PASSWORD,
    CHARACTER_LABEL,
    CHARACTER_HELP,
    CHARACTER
};

constexpr FrChild CHILDREN[] = {
    {ACCOUNT_LABEL, u"TxtAccount", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_LOG_IN_NAME},
    {ACCOUNT, u"EditAccount", &ActAccountEditProc, FR_STYLE_TAB_STOP},
    {PASSWORD_LABEL, u"TxtPassword", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_LOG_IN_PASSWORD},
    {PASSWORD, u"EditPassword", &UiCtlEditProc, CTL_EDIT_PASSWORD | FR_STYLE_TAB_STOP},
    {CHARACTER_LABEL, u"TxtSecurityTitle", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_CHARACTER},
    {CHARACTER_HELP, u"TxtSecurityDesc", &CtlTextMlProc, 0, TEXT_NAME_ONE_CHARACTER},
    {CHARACTER, u"EditSecurity", &UiCtlEditProc,
     CTL_EDIT_LETTERS | CTL_EDIT_DIGITS | CTL_EDIT_CAPITALS | CTL_EDIT_SINGLE_SPACES | CTL_EDIT_IME |
         FR_STYLE_TAB_STOP},
};

class CtlLogin : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void Enable(const FrEnableMsg& in)
    {
        if (in.isEnabled)
            FrSetKeyFocus(Child(IsEmpty(ACCOUNT) ? ACCOUNT : PASSWORD));
    }

    void Check() { FrNotifyParent(Frame(), ActLoginChanged{IsComplete()}); }
    void ChangeAccount()
    {
        SuggestCharacter();
        Check();
    }
    template <uint32_t FROM>
    void GoOn()
    {
        const bool hasAccount = FrIsEnabled(Child(ACCOUNT)), hasCharacter = FrIsEnabled(Child(CHARACTER));
        FrSetKeyFocus(Child(FROM == ACCOUNT                    ? PASSWORD
                            : FROM == PASSWORD && hasCharacter ? CHARACTER
                            : hasAccount                       ? ACCOUNT
                                                               : PASSWORD));
    }
    void Remember(const CtlChecked& in) { PrSetFlag(PR_FLAG_REMEMBER_EMAIL, in.isChecked); }
    void FollowLink()
    {
        constexpr uint32_t WHY_A_CHARACTER = 15;
        UiOpenUrlById(WHY_A_CHARACTER);
    }

    void Get(const ActLoginGetMsg& in);
    void Clear()
    {
        CtlEditSetText(Child(ACCOUNT), u"");
        ClearPassword();
        FocusAccount();
    }
    void SetName(const ActLoginNameMsg& in)
    {
        CtlEditSetText(Child(ACCOUNT), in.account);
        if (in.isSameAccount)
            m_account = in.account;
        else
            CtlEditSetText(Child(CHARACTER), u"");
        ClearPassword();
    }
    void ClearPassword()
    {
        CtlEditSetText(Child(PASSWORD), u"");
        Check();
    }
    void AnswerComplete(ActLoginIsCompleteMsg& in) { in.isComplete = IsComplete(); }
    void FocusAccount() { FrSetKeyFocus(Child(FrIsEnabled(Child(ACCOUNT)) ? ACCOUNT : PASSWORD)); }
    void Focus() { FrSetKeyFocus(Child(IsEmpty(ACCOUNT) && FrIsEnabled(Child(ACCOUNT)) ? ACCOUNT : PASSWORD)); }
    void ChooseEnding(const ActLoginEndingMsg& in) { FrSendMessage(Child(ACCOUNT), AccountEndingMsg{in.ending}); }

private:
    bool IsEmpty(uint32_t field) const { return CtlEditGetText(Child(field)).empty(); }
    bool IsComplete() const { return !IsEmpty(ACCOUNT) && !IsEmpty(PASSWORD); }
    void SuggestCharacter();

    std::u16string m_account, m_character;     // who was suggested, and for which account
};

void CtlLogin::Create(const FrCreateMsg& in)
{
    FrIgnoreMouse(Frame());
    FrCreateChildren(Frame(), CHILDREN);
    if (!FrTestStyle(Frame(), ACT_LOGIN_NO_REMEMBER))
    {
        const FrameId remember = FrCreate(Frame(), {.id = REMEMBER,
                                                    .proc = &UiCtlBtnProc,
                                                    .style = CTL_BTN_CHECK,
                                                    .parameter = TEXT_REMEMBER_ME,
                                                    .name = u"BtnRemember"});
        CtlBtnSetChecked(remember, PrGetFlag(PR_FLAG_REMEMBER_EMAIL));
    }
    for (const uint32_t label : {ACCOUNT_LABEL, PASSWORD_LABEL, CHARACTER_LABEL})
        CtlTextSetLook(Child(label), {TXT_BODY_EMPHASIS});
    FrSendMessage(Child(PASSWORD), CtlEditLimitMsg{GC_PASSWORD_SIZE});
    FrSendMessage(Child(CHARACTER), CtlEditLimitMsg{GC_CHARACTER_NAME_SIZE});
    FrFormApply(Frame(), u"ActCtlLogin");

    const auto& defaults = in.Get<ActLoginDefaults>();
    if (defaults.account)
        CtlEditSetText(Child(ACCOUNT), defaults.account);
    if (defaults.character)
        CtlEditSetText(Child(CHARACTER), defaults.character);
    m_account = CtlEditGetText(Child(ACCOUNT));
    m_character = CtlEditGetText(Child(CHARACTER));
    FrEnable(Child(ACCOUNT), !FrTestStyle(Frame(), ACT_LOGIN_FIXED_ACCOUNT));
    FrEnable(Child(CHARACTER), !FrTestStyle(Frame(), ACT_LOGIN_FIXED_CHARACTER));
    Focus();
}

// Another account has others. What the player has typed stays.
void CtlLogin::SuggestCharacter()
{
    const bool isSame = CtlEditGetText(Child(ACCOUNT)) == m_account;
    if (!m_account.empty() && CtlEditGetText(Child(CHARACTER)) == (isSame ? u"" : m_character))
        CtlEditSetText(Child(CHARACTER), isSame ? m_character.c_str() : u"");
}

void CtlLogin::Get(const ActLoginGetMsg& in)
{
    if (!ED_CHECK(in.credentials))
        return;
    FrSendMessage(Child(ACCOUNT), AccountGetMsg{in.credentials->account});
    GcAuthSetPasswordLength(static_cast<uint32_t>(CtlEditGetText(Child(PASSWORD)).size()));
    ActCopyText(Child(PASSWORD), in.credentials->password);
    ActCopyText(Child(CHARACTER), in.credentials->character);
    in.credentials->usesPortal = ParamGetSwitch(ParamSlot::NEWAUTH);
}

constexpr FrRow<CtlLogin> ROWS[] = {
    FrOn<FrCreateMsg, &CtlLogin::Create>,
    FrOn<FrEnableMsg, &CtlLogin::Enable>,
    // from the fields
    FrFrom<ACCOUNT, CtlChanged, &CtlLogin::ChangeAccount>,
    FrFrom<PASSWORD, CtlChanged, &CtlLogin::Check>,
    FrFrom<ACCOUNT, CtlEditTabbed, &CtlLogin::GoOn<ACCOUNT>>,
    FrFrom<PASSWORD, CtlEditTabbed, &CtlLogin::GoOn<PASSWORD>>,
    FrFrom<CHARACTER, CtlEditTabbed, &CtlLogin::GoOn<CHARACTER>>,
    FrFrom<REMEMBER, CtlChecked, &CtlLogin::Remember>,
    FrFrom<CHARACTER_HELP, CtlLinkClicked, &CtlLogin::FollowLink>,
    // from the owner
    FrOn<ActLoginGetMsg, &CtlLogin::Get>,
    FrOn<ActLoginClearMsg, &CtlLogin::Clear>,
    FrOn<ActLoginClearPasswordMsg, &CtlLogin::ClearPassword>,
    FrOn<ActLoginIsCompleteMsg, &CtlLogin::AnswerComplete>,
    FrOn<ActLoginFocusAccountMsg, &CtlLogin::FocusAccount>,
    FrOn<ActLoginFocusMsg, &CtlLogin::Focus>,
    FrOn<ActLoginEndingMsg, &CtlLogin::ChooseEnding>,
    FrOn<ActLoginNameMsg, &CtlLogin::SetName>,
};
}

constinit const FrClass ActCtlLoginLegacyProc = {.rows = ROWS};

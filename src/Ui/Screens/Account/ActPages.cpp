#include "Ui/Screens/Account/ActPages.h"

#include "Base/rtl/Str.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrTex.h"
#include "Text/Const/ConstCountry.h"
#include "Text/Rules/GmName.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Shell/UiSkins.h"

#include <algorithm>
#include <array>
#include <string>

// --- What fields have in common ---

namespace
{
struct Field
{
    const char16_t* name;     // in the form: its label is ...Text, the field ...Edit
    TextId label;
    uint32_t size;     // with one for the end
    uint32_t style = 0;
};

// Labels and fields of a page, with the children's ids from 0 on: label, field, label, field...
class FieldPage : public CtlInstance
{
public:
    static const FrRows SHARED;

    // Tab leads through the fields, and round.
    void GoOn(const FrNotifyMsg& in)
    {
        if (in.child >= 2 * m_fields.size())
            return;
        if (in.As<CtlChanged>())
            return Check();
        if (in.As<CtlEditTabbed>())
            FrSetKeyFocus(FieldOf((in.child / 2 + 1) % static_cast<uint32_t>(m_fields.size())));
    }

protected:
    virtual void Check() = 0;

    void AddFields(std::span<const Field> fields)
    {
        m_fields = fields;
        for (uint32_t i = 0; i < fields.size(); ++i)
        {
            const std::u16string name = fields[i].name, label = name + u"Text", edit = name + u"Edit";
            FrCreate(Frame(), {.id = 2 * i,
                               .proc = &CtlTextProc,
                               .style = CTL_TEXT_MIDDLE,
                               .parameter = fields[i].label,
                               .name = label.c_str()});
            FrCreate(Frame(),
                     {.id = 2 * i + 1, .proc = &UiCtlEditProc, .style = fields[i].style, .name = edit.c_str()});
            FrSendMessage(FieldOf(i), CtlEditLimitMsg{fields[i].size});
        }
    }
    FrameId LabelOf(uint32_t field) const { return Child(2 * field); }
    FrameId FieldOf(uint32_t field) const { return Child(2 * field + 1); }
    std::u16string_view Text(uint32_t field) const { return CtlEditGetText(FieldOf(field)); }

private:
    std::span<const Field> m_fields;
};
constexpr FrRow<FieldPage> FIELD_PAGE_ROWS[] = {FrOn<FrNotifyMsg, &FieldPage::GoOn>};
constinit const FrRows FieldPage::SHARED = FIELD_PAGE_ROWS;

// --- E-mail address and password ---

enum : uint32_t     // fields
{
    EMAIL,
    EMAIL_AGAIN,
    PASSWORD,
    PASSWORD_AGAIN,
    EMAIL_FIELDS
};
constexpr Field EMAIL_PAGE[] = {
    {u"Email", TEXT_EMAIL, GC_ACCOUNT_NAME_SIZE},
    {u"EmailVerify", TEXT_REPEAT_EMAIL, GC_ACCOUNT_NAME_SIZE},
    {u"Password", TEXT_LOG_IN_PASSWORD, GC_PASSWORD_SIZE, CTL_EDIT_PASSWORD},
    {u"PasswordVerify", TEXT_REPEAT_PASSWORD, GC_PASSWORD_SIZE, CTL_EDIT_PASSWORD},
};

enum : uint32_t     // the page's other children
{
    EXPLAIN = 20,
    POLICY,
    FIRST_MARK = 30
};
constexpr uint32_t FIRST_ERROR = 40;

class CrEmail : public FieldPage
{
public:
    void Create();
    template <uint32_t FIELD>
    void Mend()
    {
        FrSetKeyFocus(FieldOf(FIELD));
    }
    void Get(const ActCrEmailGetMsg& in)
    {
        ActCopyText(FieldOf(EMAIL), in.credentials->account);
        ActCopyText(FieldOf(PASSWORD), in.credentials->password);
    }

protected:
    void Check() override;
};

void CrEmail::Create()
{
    constexpr uint32_t LEAST_PASSWORD = 7;
    constexpr FrChild TEXTS[] = {
        {EXPLAIN, u"EmailExplain", &CtlTextProc, 0, TEXT_EMAIL_IS_ACCOUNT_NAME},
        {POLICY, u"EmailPolicyText", &CtlTextProc, 0, TEXT_WHAT_ADDRESS_IS_FOR},
    };
    FrHandlerPush(Frame(), &ActPageBandProc, ACT_BAND_SECOND);
    FrCreateChildren(Frame(), TEXTS);
    AddFields(EMAIL_PAGE);
    const CodedText errors[] = {TEXT_EMAIL_IS_NOT_VALID,
                                TEXT_EMAILS_DIFFER,
                                {TEXT_PASSWORD_IS_TOO_SHORT, Num1(LEAST_PASSWORD)},
                                TEXT_PASSWORDS_DIFFER};
    for (uint32_t i = 0; i < EMAIL_FIELDS; ++i)
    {
        const std::u16string error = std::u16string(u"Error") + EMAIL_PAGE[i].name, mark = error + u"Img";
        FrCreate(Frame(), {.id = FIRST_MARK + i, .proc = &UiCtlSignProc, .name = mark.c_str()});
        FrCreate(Frame(), {.id = FIRST_ERROR + i,
                           .proc = &CtlTextProc,
                           .style = FR_STYLE_HIDDEN,
                           .parameter = errors[i],
                           .name = error.c_str()});
        FrSetFont(Child(FIRST_ERROR + i), TXT_BODY_DEEMPHASIS);
        FrSetMouseMask(Child(FIRST_ERROR + i), FR_MOUSE_LEFT);
    }
    FrFormApply(Frame(), u"ActCrEmail");
}

// A repetition can only be right when what it repeats is.
void CrEmail::Check()
{
    char16_t checked[GC_ACCOUNT_NAME_SIZE];
    const std::u16string email(Text(EMAIL));
    ActLoginCredentials typed;
    ActCopyText(FieldOf(PASSWORD), typed.password);
    std::array<bool, EMAIL_FIELDS> isRight;
    isRight[EMAIL] = GmNameCheckEmail(checked, email.c_str(), 0) == GM_TEXT_OK;
    isRight[EMAIL_AGAIN] = isRight[EMAIL] && email == Text(EMAIL_AGAIN);
    isRight[PASSWORD] = GmPasswordIsLongEnough(typed.password);
    isRight[PASSWORD_AGAIN] = isRight[PASSWORD] && Text(PASSWORD) == Text(PASSWORD_AGAIN);
    for (uint32_t i = 0; i < EMAIL_FIELDS; ++i)
    {
        const bool isWrong = !isRight[i] && !Text(i).empty();
        FrSendMessage(Child(FIRST_MARK + i), UiCtlSignMsg{isRight[i] ? UiSign::TICK
                                                          : isWrong  ? UiSign::CROSS
                                                                     : UiSign::NONE});
        const bool repeats = i == EMAIL_AGAIN || i == PASSWORD_AGAIN;
        FrShow(Child(FIRST_ERROR + i), isWrong && !(repeats && Text(i) == Text(i - 1)));
    }
    FrNotifyParent(Frame(), ActPageChecked{std::ranges::all_of(isRight, std::identity())});
}

constexpr FrRow<CrEmail> EMAIL_ROWS[] = {
    FrOn<FrCreateMsg, &CrEmail::Create>,
    FrFrom<FIRST_ERROR + EMAIL, FrPressedNote, &CrEmail::Mend<EMAIL>>,
    FrFrom<FIRST_ERROR + EMAIL_AGAIN, FrPressedNote, &CrEmail::Mend<EMAIL_AGAIN>>,
    FrFrom<FIRST_ERROR + PASSWORD, FrPressedNote, &CrEmail::Mend<PASSWORD>>,
    FrFrom<FIRST_ERROR + PASSWORD_AGAIN, FrPressedNote, &CrEmail::Mend<PASSWORD_AGAIN>>,
    FrOn<ActCrEmailGetMsg, &CrEmail::Get>,
};

// --- Postal address ---

enum : uint32_t
{
    FIRST_NAME,
    LAST_NAME,
    LINE_1,
    LINE_2,
    CITY,
    POSTAL_CODE
};
constexpr Field ADDRESS_PAGE[] = {
    {u"NameFirst", TEXT_FIRST_NAME, 28},
    {u"NameLast", TEXT_LAST_NAME, 28},
    {u"Address1", TEXT_ADDRESS_LINE, 32},
    {u"Address2", TEXT_ADDRESS_SECOND_LINE, 32},
    {u"City", TEXT_CITY, 28},
    {u"Postal", TEXT_POSTAL_CODE, 12},
};
constexpr uint32_t NEEDED[] = {FIRST_NAME, LAST_NAME, LINE_1, CITY, POSTAL_CODE};

enum : uint32_t
{
    COUNTRY = 50,
    COUNTRY_LABEL,
    ADDRESS_EXPLAIN,
    ADDRESS_MARK,
    ADDRESS_ERROR
};

// Entries of the country list stand for a row and one more; 0 is none.
constexpr uint32_t NO_COUNTRY = 0;

uint32_t RankCountry(uint32_t value)
{
    constexpr const char16_t* FIRST[] = {u"CA", u"FR", u"DE", u"IT", u"ES", u"GB", u"US"};
    if (value == NO_COUNTRY)
        return 0;
    const char16_t* code = ConstCountryGetCode(value - 1);
    const auto found =
        std::ranges::find_if(FIRST, [&](const char16_t* first) { return StrCompareW(first, code) == 0; });
    return static_cast<uint32_t>(found - FIRST) + 1;
}
bool IsCountryBehind(const CtlDropListEntry& a, const CtlDropListEntry& b)
{
    const uint32_t rankA = RankCountry(a.value), rankB = RankCountry(b.value);
    return rankA != rankB ? rankA > rankB : StrCompareIW(a.text, b.text) > 0;
}

class CrAddress : public FieldPage
{
public:
    void Create();
    void ChooseCountry() { Check(); }
    void Mend() { FrSetKeyFocus(FieldOf(FIRST_NAME)); }
    void Get(ActCrAddressGetMsg& in);
    void Set(const ActCrAddressSetMsg& in);

protected:
    void Check() override;
};

void CrAddress::Create()
{
    constexpr float LIST_HEIGHT = 240;
    constexpr FrChild OTHERS[] = {
        {ADDRESS_EXPLAIN, u"AddressExplainText", &CtlTextProc, 0, TEXT_ENTER_POSTAL_ADDRESS},
        {COUNTRY_LABEL, u"CountryText", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_COUNTRY},
        {COUNTRY, u"CountryDroplist", &UiCtlDropListProc, FR_STYLE_TAB_STOP},     // typed letters find one
        {ADDRESS_MARK, u"ErrorAddressImg", &UiCtlSignProc},
        {ADDRESS_ERROR, u"ErrorAddress", &CtlTextProc, CTL_TEXT_MIDDLE | FR_STYLE_HIDDEN, TEXT_FILL_MARKED_FIELDS},
    };
    FrHandlerPush(Frame(), &ActPageBandProc, uint32_t{ACT_BAND_OTHER} | uint32_t{ACT_BAND_SECOND});
    AddFields(ADDRESS_PAGE);
    FrCreateChildren(Frame(), OTHERS, u"ActCrAddress");

    FrSetMouseMask(Child(ADDRESS_ERROR), FR_MOUSE_LEFT);
    const FrameId countries = Child(COUNTRY);
    FrSendMessage(countries, CtlDropListHeightMsg{LIST_HEIGHT});
    FrSendMessage(countries, CtlDropListOrderMsg{IsCountryBehind});
    CtlDropListAddItem(countries, TEXT_CHOOSE_COUNTRY, NO_COUNTRY);
    for (uint32_t row = 0; row < COUNTRY_COUNT; ++row)
        CtlDropListAddItem(countries, ConstCountryGetName(row), row + 1);
    CtlDropListChooseValue(countries, NO_COUNTRY);
}

void CrAddress::Check()
{
    constexpr uint32_t MISSING = 0xFFFF7058, USUAL = 0;
    bool isValid = CtlDropListGetChosenValue(Child(COUNTRY)) != NO_COUNTRY;
    FrSendMessage(Child(COUNTRY_LABEL), CtlTextColorMsg{isValid ? USUAL : MISSING});
    for (const uint32_t field : NEEDED)
    {
        const bool isMissing = Text(field).empty();
        FrSendMessage(LabelOf(field), CtlTextColorMsg{isMissing ? MISSING : USUAL});
        isValid &= !isMissing;
    }
    FrSendMessage(Child(ADDRESS_MARK), UiCtlSignMsg{isValid ? UiSign::TICK : UiSign::CROSS});
    FrShow(Child(ADDRESS_ERROR), !isValid);
    FrNotifyParent(Frame(), ActPageChecked{isValid});
}

void CrAddress::Get(ActCrAddressGetMsg& in)
{
    ActCopyText(FieldOf(FIRST_NAME), in.address.firstName);
    ActCopyText(FieldOf(LAST_NAME), in.address.lastName);
    ActCopyText(FieldOf(LINE_1), in.address.line1);
    ActCopyText(FieldOf(LINE_2), in.address.line2);
    ActCopyText(FieldOf(CITY), in.address.city);
    ActCopyText(FieldOf(POSTAL_CODE), in.address.postalCode);
    if (const uint32_t country = CtlDropListGetChosenValue(Child(COUNTRY)); country != NO_COUNTRY)
        StrCopyW(in.address.country, ConstCountryGetCode(country - 1), std::size(in.address.country));
}

void CrAddress::Set(const ActCrAddressSetMsg& in)
{
    const GcPersonalData& address = in.address;
    const char16_t* const texts[] = {address.firstName, address.lastName, address.line1,
                                     address.line2,     address.city,     address.postalCode};
    for (uint32_t i = 0; i < std::size(texts); ++i)
        CtlEditSetText(FieldOf(i), texts[i]);
    for (uint32_t row = 0; row < COUNTRY_COUNT; ++row)
        if (StrCompareIW(ConstCountryGetCode(row), address.country) == 0)
            CtlDropListChooseValue(Child(COUNTRY), row + 1);
    Check();
}

constexpr FrRow<CrAddress> ADDRESS_ROWS[] = {
    FrOn<FrCreateMsg, &CrAddress::Create>,
    FrFrom<COUNTRY, CtlChanged, &CrAddress::ChooseCountry>,
    FrFrom<ADDRESS_ERROR, FrPressedNote, &CrAddress::Mend>,
    FrOn<ActCrAddressGetMsg, &CrAddress::Get>,
    FrOn<ActCrAddressSetMsg, &CrAddress::Set>,
};

// --- The landscape above ---

struct Tint
{
    float hue, saturation;
};
constexpr Tint TINTS[2][3] = {{{0, 1}, {-0.3f, 0.9f}, {0.4f, 0.5f}}, {{0, 1}, {-0.35f, 0.8f}, {0.5f, 0.6f}}};

class PageBand : public CtlInstance
{
public:
    void Create()
    {
        const bool isOther = Flags() & ACT_BAND_OTHER;
        const Tint& tint = TINTS[isOther][Flags() & ACT_BAND_SECOND ? 1 : Flags() & ACT_BAND_THIRD ? 2 : 0];
        const Owned<HGrTexture> texture(GrTextureLoad((isOther ? ART_PAGE_BAND_OTHER : ART_PAGE_BAND).name,
                                                      GR_TEX_MODIFIABLE | GR_TEX_FULL_DETAIL));
        GrTextureAdjustColors(texture.get(), {.hue = tint.hue, .saturation = tint.saturation});
        const GrMatLayer layer = {texture.get(), GR_OP_BLEND, GR_LAYER_FADES};
        m_material.reset(GrMaterialCreate({&layer, 1}, GR_MATERIAL_OVERLAY));
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 1, EDGE = 0xFFB58F4E;
        constexpr float INSET = 8, HEIGHT = 88, EDGE_HEIGHT = 2;
        constexpr Rect MIDDLE = {0, 0.3f, 1, 0.56f};     // of the picture, which is higher
        if (!in.Has(LAYER))
            return;
        const Rect band = {in.outer.x0 + INSET, in.outer.y1 - INSET - HEIGHT, in.outer.x1 - INSET, in.outer.y1 - INSET};
        FrContentAddModel(Frame(), m_material.get(), band, LAYER, MIDDLE);
        FrContentAddModel(Frame(), FrModelColorMaterial(EDGE), {band.x0, band.y0 - EDGE_HEIGHT, band.x1, band.y0},
                          LAYER);
    }

private:
    Owned<HGrMaterial> m_material;
};
constexpr FrRow<PageBand> BAND_ROWS[] = {FrOn<FrCreateMsg, &PageBand::Create>, FrOn<FrBuildMsg, &PageBand::Build>};
}

constinit const FrClass ActCrEmailProc = {.rows = EMAIL_ROWS, .base = &UiArtPanelProc};
constinit const FrClass ActCrAddressProc = {.rows = ADDRESS_ROWS, .base = &UiArtPanelProc};
constinit const FrClass ActPageBandProc = {.rows = BAND_ROWS};

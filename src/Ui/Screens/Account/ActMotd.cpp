#include "Ui/Screens/Account/ActMotd.h"

#include "Base/rtl/File.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Profile.h"
#include "Base/rtl/Str.h"
#include "Graphics/Core/GrFont.h"
#include "Graphics/Image/Font/FntConv.h"
#include "Net/Client/GcAuthCmd.h"
#include "Net/Client/GcEvent.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Os/OsTime.h"
#include "Text/Const/ConstEula.h"
#include "Text/LangApi.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiUrl.h"
#include "Ui/Shell/UiApi.h"

#include <algorithm>
#include <optional>
#include <string_view>

// --- For whom a message is ---

namespace
{
constexpr uint32_t FIRST_REGION = 0x10000, REGIONS = 7;

struct Token
{
    const char16_t* name;
    uint32_t flag;     // a bit for each language, and one for each region
};
constexpr Token TOKENS[] = {
    {u"LangEnglish", 0x1},  {u"LangKorean", 0x2},    {u"LangFrench", 0x4},    {u"LangGerman", 0x8},
    {u"LangItalian", 0x10}, {u"LangSpanish", 0x20},  {u"LangCHT", 0x40},      {u"LangCHS", 0x80},
    {u"LangJPN", 0x100},    {u"LangPolish", 0x200},  {u"LangRussian", 0x400}, {u"LocAmerica", FIRST_REGION},
    {u"LocKorea", 0x20000}, {u"LocEurope", 0x40000}, {u"LocCHT", 0x80000},    {u"LocJPN", 0x100000},
    {u"LocCHS", 0x200000},  {u"LocCHN", 0x400000},
};

// None when a word of them is unknown.
std::optional<uint32_t> ParseFlags(std::u16string_view text)
{
    constexpr std::u16string_view BLANKS = u" \t";
    uint32_t flags = 0;
    for (size_t at = text.find_first_not_of(BLANKS); at != text.npos; at = text.find_first_not_of(BLANKS, at))
    {
        const std::u16string word(text.substr(at, text.find_first_of(BLANKS, at) - at));
        at += word.size();
        const auto token =
            std::ranges::find_if(TOKENS, [&](const Token& row) { return StrCompareIW(row.name, word.c_str()) == 0; });
        if (token == std::end(TOKENS))
        {
            LogPrintW(LOG_FAILURE, u"Unknown flag token '%s' in MotD file", word.c_str());
            return {};
        }
        flags |= token->flag;
    }
    return flags;
}

bool IsFor(uint32_t reader, HProfile file, const char16_t* section)
{
    const auto exact = ParseFlags(ProfileGetString(file, section, u"exact", u""));
    const auto partial = ParseFlags(ProfileGetString(file, section, u"partial", u""));
    return exact && partial && (reader & *exact) == *exact && (!*partial || reader & *partial);
}

// --- What comes back every year, or every few weeks ---

struct News
{
    uint32_t start[3], end[3];     // month, day and hour
    TextId title, text;
};
struct WeekNews
{
    uint32_t event;
    TextId title, text;
};
#include "Tables/News.inc"
#include "Tables/WeekNews.inc"

uint64_t TimeOf(uint32_t year, const uint32_t (&date)[3])
{
    return OsTimeFieldsToFileTime({.year = year, .month = date[0], .day = date[1], .hour = date[2]});
}

// Some begin in one year and end in the next.
bool IsNow(const News& news, uint64_t now)
{
    OsTimeFields today;
    OsTimeFileTimeToFields(&today, now);
    const uint32_t endYear = today.year + (news.end[0] < news.start[0]);
    return TimeOf(today.year, news.start) < now && now < TimeOf(endYear, news.end);
}

// --- One of them: its title, and a text that opens and closes ---

struct MotdItemParam
{
    const char16_t* plainTitle = nullptr;     // null: the coded ones
    const char16_t* plainText = nullptr;
    TextId title = TEXT_NONE, text = TEXT_NONE;
    bool isOpen = false;
};

enum : uint32_t
{
    EXPAND,
    HEADER,
    BODY
};

class MotdItem : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const auto& item = in.Get<MotdItemParam>();
        const auto add = [&](uint32_t id, const char16_t* plain, TextId text)
        {
            const FrameId frame = FrCreate(Frame(), {.id = id, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED});
            CtlTextMlSetText(frame, plain ? CodedText{TEXT_STRING, Lit1(plain)} : CodedText(text));
            return frame;
        };
        const FrameId header = add(HEADER, item.plainTitle, item.title);
        const bool isDense = TextGetLanguage() == LANGUAGE_CHINESE_TRADITIONAL;     // its signs need a plainer font
        FrSetFont(header, isDense ? TXT_BODY_EMPHASIS : TXT_HEADER_2);
        FrSendMessage(header, CtlTextMlColorMsg{isDense ? 0xFFFFFFFF : CTL_COLOR_TEXT});
        FrSendMessage(header, CtlTextMlEffectsMsg{GR_FONT_UNDERLINE | FNT_EFFECT_SHADOW});
        FrSetMouseMask(header, FR_MOUSE_LEFT | FR_MOUSE_HOVER);
        add(BODY, item.plainText, item.text);
        FrCreate(Frame(), {.id = EXPAND, .proc = &UiCtlBtnExpandProc});
        for (const uint32_t child : {HEADER, EXPAND})
            FrCursorSetStandard(Child(child), FrCursor::HAND);
        FrShow(Child(BODY), item.isOpen);
        CtlBtnSetChecked(Child(EXPAND), item.isOpen);
    }
    void Toggle()
    {
        const bool isOpen = !FrIsShown(Child(BODY));
        UiPlaySound(UI_SOUND_CLICK);
        FrShow(Child(BODY), isOpen);
        CtlBtnSetChecked(Child(EXPAND), isOpen);
        FrUpdateRect(Frame());
    }
    void FollowLink(const CtlLinkClicked& in)
    {
        const std::u16string address = FrSendMessage(Child(BODY), CtlTextMlGetLinkTextMsg{in.link}).text;
        if (!address.empty())
            UiOpenUrlWide(address.c_str());
    }
    void Arrange(FrRoom& in)
    {
        constexpr float INDENT = 20, GAP = 8, SIGN = 16;
        Margins room(in);
        room.Inset(MARGINS_TOP | MARGINS_BOTTOM, GAP / 2);
        room.Place(Child(EXPAND), MARGINS_TOP | MARGINS_LEFT, {MARGINS_WIDTH | MARGINS_HEIGHT, SIGN, SIGN});
        room.Inset(MARGINS_LEFT, INDENT);
        room.Place(Child(HEADER), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        if (!FrIsShown(Child(BODY)))
            return;
        room.Inset(MARGINS_TOP, GAP);
        room.Place(Child(BODY), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
    }
};
constexpr FrRow<MotdItem> ITEM_ROWS[] = {
    FrOn<FrCreateMsg, &MotdItem::Create>,
    FrOn<FrLayoutMsg, &MotdItem::Arrange>,
    FrOn<FrMeasureMsg, &MotdItem::Arrange>,
    FrFrom<EXPAND, CtlClicked, &MotdItem::Toggle>,
    FrFrom<HEADER, FrPressedNote, &MotdItem::Toggle>,
    FrFrom<BODY, CtlLinkClicked, &MotdItem::FollowLink>,
};
constinit const FrClass ActMotdItemProc = {.rows = ITEM_ROWS, .style = FR_STYLE_ARRANGED};

// --- All of them ---

constexpr float FADE_SECONDS = 0.25f;

enum : uint32_t
{
    ANNOUNCE,
    LIST
};

class Motd : public CtlInstance
{
public:
    void Create()
    {
        constexpr FrChild CHILDREN[] = {
            {ANNOUNCE, u"Announce", &CtlTextProc, 0, TEXT_NEWS},
            {LIST, u"List", &UiCtlViewProc, CTL_VIEW_BAR_RIGHT},
        };
        FrCreateChildren(Frame(), CHILDREN, u"Motd");
        CtlTextSetLook(Child(ANNOUNCE), {TXT_HEADER_2});
        FrSetAlpha(Frame(), 0);
        Fill();
    }
    FrFlow GetMargins(FrMarginsMsg& in)
    {
        constexpr float SIDE = 16;
        return in.Answer({SIDE, SIDE, SIDE, SIDE});
    }
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(0))
            UiArtAdd(Frame(), ART_SHELL_PANEL, in.outer, 0);
    }
    void Hear(const FrAppMsg& in)
    {
        if (GcEventAs<GcHello>(in.event) || GcEventAs<GcDataFileNotice>(in.event))
            FrMsgSubscribe<FrTickMsg>(*this);     // once, however often the server says it
    }
    void Tick()
    {
        FrMsgUnsubscribe<FrTickMsg>(*this);
        Fill();
    }
    void Fill();

private:
    void Add(MotdItemParam item)
    {
        item.isOpen = !m_count;
        CtlFrameListAddItem(CtlViewGetContent(Child(LIST)),
                            {.id = m_count++, .proc = &ActMotdItemProc, .parameter = item});
    }
    void AddFromFile(uint32_t reader);

    uint32_t m_count = 0;
};

void Motd::Fill()
{
    uint32_t region;
    m_count = 0;
    if (GcAuthGetRegion(&region) != GC_SUCCESS)
        return FrFade(Frame(), 0, FrGetAlpha(Frame()), 0, FADE_SECONDS);     // until the server has said hello
    CtlViewSetContent(Child(LIST), {&CtlFrameListProc});
    AddFromFile((1u << (TextGetLanguage() % LANGUAGE_IDS)) |
                (region < REGIONS ? FIRST_REGION << region : FIRST_REGION));
    const uint64_t now = EvtGetCalendarTime();
    for (const News& news : NEWS)
        if (IsNow(news, now))
            Add({.title = news.title, .text = news.text});
    for (const uint32_t event : {ConstEulaGetWeeklyA(now), ConstEulaGetWeeklyB(now)})
        if (const auto news = std::ranges::find(WEEK_NEWS, event, &WeekNews::event); news != std::end(WEEK_NEWS))
            Add({.title = news->title, .text = news->text});
    FrFade(Frame(), 0, 0, m_count ? 1.0f : 0.0f, FADE_SECONDS);
}

void Motd::AddFromFile(uint32_t reader)
{
    constexpr FileId FILE{10};
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(FILE, name);
    const Owned<HProfile> file(ProfileCreate());
    if (!ProfileLoad(file.get(), name))
        return;
    const Owned<HProfSectionEnum> sections(ProfileSectionEnumCreate(file.get()));
    while (const char16_t* section = ProfileSectionEnumNext(sections.get()))
        if (StrCompareIW(section, u"ChatFilter") != 0 && IsFor(reader, file.get(), section))
            Add({.plainTitle = ProfileGetString(file.get(), section, u"header", u""),
                 .plainText = ProfileGetString(file.get(), section, u"text", u"")});
}

constexpr FrRow<Motd> ROWS[] = {
    FrOn<FrCreateMsg, &Motd::Create>,    FrOn<FrMarginsMsg, &Motd::GetMargins>, FrOn<FrBuildMsg, &Motd::Build>,
    FrHear<FrFontTableMsg, &Motd::Fill>, FrHear<FrAppMsg, &Motd::Hear>,         FrHearWhile<FrTickMsg, &Motd::Tick>,
};
}

constinit const FrClass ActMotdProc = {.rows = ROWS};

#include "Ui/GameControls/UiCtlWebLink.h"

#include "Base/rtl/Str.h"
#include "Platform/Os/OsUrl.h"
#include "Text/Const/ConstMission.h"
#include "Text/Const/ConstSkill.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiTip.h"
#include "Ui/GameControls/UiUrl.h"

#include <string>

namespace
{
constexpr uint32_t BUTTON = 0;                          // the child
constexpr uint32_t HOME = 4, WIKI = 20, LINKS = 51;     // as OsUrlBuild knows them
constexpr uint32_t QUESTS = 1440, PROFESSIONS = 11;

constexpr size_t MOST_ADDRESS = 512;
using Address = std::array<char, MOST_ADDRESS>;

class WebLink : public CtlInstance
{
public:
    void Create()
    {
        FrCreate(Frame(), {BUTTON, &CtlTextBtnProc, FR_STYLE_ARRANGED, TEXT_UNNAMED});
        ShowTip();
    }
    void Click()
    {
        if (const Address address = Build(); address[0])
            UiOpenUrl(address.data());
    }
    void PassOn(const CtlTextReady& in) { FrNotifyParent(Frame(), in); }

    void Arrange(FrRoom& in)
    {
        Margins room(in);
        room.Place(Child(BUTTON), MARGINS_LEFT | MARGINS_FILL_HEIGHT | MARGINS_CUT_WIDTH);
        if (in.isMeasured && FrTestStyle(Frame(), UI_CTL_WEB_LINK_HIGH))
            in.needed.height += 8;
    }
    void ShowTip();

    // --- What it leads to ---

    void SetPage(const UiCtlWebLinkPageMsg& in)
    {
        if (ED_CHECK(in.link >= 1 && in.link <= LINKS))
            SetTarget(in.link, {});
    }
    void SetQuest(const UiCtlWebLinkQuestMsg& in)
    {
        if (IdNumber(in.quest) < QUESTS)     // servers may have others
            SetWiki("Entry:Quest_%u", IdNumber(in.quest));
    }
    void SetGuild(const UiCtlWebLinkGuildMsg& in);
    void SetMap(const UiCtlWebLinkMapMsg& in)
    {
        if (!ED_CHECK(IdNumber(in.map) < MISSION_COUNT))
            return;
        if (!in.isInstance)
            SetWiki("Entry:Outpost_%u", IdNumber(in.map));
        else if (ConstMissionGet(in.map).kind == MISSION_WILDERNESS)
            SetWiki("Entry:Explorable_%u", IdNumber(in.map));
        else
            SetWiki("Entry:Mission_%u", IdNumber(in.map));
    }
    void SetSkill(const UiCtlWebLinkSkillMsg& in)
    {
        if (ED_CHECK(IdNumber(in.skill) < SKILL_COUNT))
            SetWiki("Entry:Skill_%u", IdNumber(in.skill));
    }
    void SetProfession(const UiCtlWebLinkProfessionMsg& in)
    {
        if (ED_CHECK(IdNumber(in.profession) < PROFESSIONS))
            SetWiki("Entry:Skills_for_profession_%u", IdNumber(in.profession));
    }

    // --- What it shows ---

    void GetText(UiCtlWebLinkGetTextMsg& in) { in.text = CtlTextBtnGetText(Child(BUTTON)); }
    void GetState(UiCtlWebLinkGetStateMsg& in) { in.state = 1; }
    void SetText(const UiCtlWebLinkTextMsg& in) { CtlTextBtnSetValue(Child(BUTTON), in.text); }

private:
    void SetWiki(StrFormatA<uint32_t> format, uint32_t number)
    {
        char page[64];
        StrPrintfA(page, std::size(page), format, number);
        SetTarget(WIKI, page);
    }
    void SetTarget(uint32_t link, std::string page)
    {
        m_link = link;
        m_page = std::move(page);
        ShowTip();
    }

    // Empty where the product has no such page.
    Address Build() const
    {
        Address address{};
        if (m_link == WIKI && !m_page.empty())
            OsUrlBuildWithParam(WIKI, m_page.c_str(), address.size(), address.data());
        else
            OsUrlBuild(m_link, address.size(), address.data());
        return address;
    }

    uint32_t m_link = HOME;
    std::string m_page;     // of the wiki
};

void WebLink::SetGuild(const UiCtlWebLinkGuildMsg& in)
{
    if (!ED_CHECK(in.name && *in.name))
        return;
    std::u16string name = in.name;
    std::ranges::replace(name, u' ', u'_');
    std::string text(StrUtf8MaxSize(name.c_str()), '\0');
    StrToUtf8(text.data(), name.c_str(), text.size());
    std::string encoded(OsUrlEncodedSize(text.c_str()), '\0');
    OsUrlEncode(encoded.data(), text.c_str(), encoded.size());
    SetTarget(WIKI, "Guild:" + std::string(encoded.c_str()));
}

// Where it leads; of the wiki only the host.
void WebLink::ShowTip()
{
    const Address address = Build();
    std::string_view shown = address.data();
    if (shown.empty())
        return FrTipClear(Child(BUTTON));
    if (const size_t scheme = shown.find("://"); scheme != shown.npos)
        shown.remove_prefix(scheme + 3);
    if (shown.find("wiki.") != shown.npos)
        shown = shown.substr(0, shown.find('/'));
    const std::u16string wide(shown.begin(), shown.end());
    UiTipSetText(Child(BUTTON), {TEXT_STRING, Lit1(wide.c_str())}, UI_TIP_WIDE);
}

constexpr FrRow<WebLink> ROWS[] = {
    FrOn<FrCreateMsg, &WebLink::Create>,
    FrFrom<BUTTON, CtlClicked, &WebLink::Click>,
    FrFrom<BUTTON, CtlTextReady, &WebLink::PassOn>,
    FrOn<FrLayoutMsg, &WebLink::Arrange>,
    FrOn<FrMeasureMsg, &WebLink::Arrange>,
    FrHear<FrFontTableMsg, &WebLink::ShowTip>,
    // from its owner
    FrOn<UiCtlWebLinkPageMsg, &WebLink::SetPage>,
    FrOn<UiCtlWebLinkQuestMsg, &WebLink::SetQuest>,
    FrOn<UiCtlWebLinkGuildMsg, &WebLink::SetGuild>,
    FrOn<UiCtlWebLinkMapMsg, &WebLink::SetMap>,
    FrOn<UiCtlWebLinkSkillMsg, &WebLink::SetSkill>,
    FrOn<UiCtlWebLinkProfessionMsg, &WebLink::SetProfession>,
    FrOn<UiCtlWebLinkGetTextMsg, &WebLink::GetText>,
    FrOn<UiCtlWebLinkGetStateMsg, &WebLink::GetState>,
    FrOn<UiCtlWebLinkTextMsg, &WebLink::SetText>,
};
}

constinit const FrClass UiCtlWebLinkProc = {.rows = ROWS};

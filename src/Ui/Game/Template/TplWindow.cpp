#include "Ui/Game/Template/TplWindow.h"

#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/AccountEvents.h"
#include "Events/CharEvents.h"
#include "Events/ItemEvents.h"
#include "Events/WindowEvents.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Window/GmEditField.h"
#include "Ui/Game/Shared/Window/GmFollow.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/Game/Shared/Window/GmRows.h"
#include "Ui/Game/Template/TplBuild.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Shell/UiWait.h"

#include <algorithm>

namespace
{
enum : uint32_t     // styles: what a window is for
{
    LOADS = 0x400,
    SAVES = 0x800,
    MANAGES = 0x1000,
    SHOWS_CODE = 0x2000,
    EQUIPMENT = 0x4000     // in place of skills; who manages has both
};
enum : uint32_t
{
    LIST,
    NAME,
    CODE,
    BUILD,
    LOAD,
    SAVE,
    RENAME,
    DELETE,
    SEND,
    SURE,
    FAILED,
    NOTHING
};

struct ChildRow
{
    uint32_t styles;     // of the windows that have it
    FrNew frame;
};
constexpr uint32_t BUTTON = CTL_BTN_ART | FR_STYLE_ARRANGED;
const ChildRow CHILDREN[] = {
    {LOADS | SAVES | MANAGES, {.id = LIST, .proc = &UiCtlListProc, .style = FR_STYLE_ARRANGED}},
    {LOADS | SAVES | MANAGES,
     {.id = NOTHING,
      .proc = &CtlTextProc,
      .style = FR_STYLE_ARRANGED | FR_STYLE_HIDDEN}},     // instead of an empty list
    {SAVES | MANAGES | SHOWS_CODE, {.id = NAME, .proc = &GmEditFieldProc, .style = CTL_EDIT_IME | FR_STYLE_ARRANGED}},
    {SHOWS_CODE, {.id = CODE, .proc = &GmEditFieldProc, .style = FR_STYLE_ARRANGED}},
    {LOADS | SAVES | MANAGES | SHOWS_CODE, {.id = BUILD, .proc = &TplBuildProc, .style = FR_STYLE_ARRANGED}},
};
struct ButtonRow
{
    uint32_t styles, id;
    TextId text;
};
constexpr ButtonRow BUTTONS[] = {
    {LOADS | MANAGES | SHOWS_CODE, SEND, TEXT_TO_CHAT},
    {MANAGES, DELETE, TEXT_DELETE},
    {MANAGES, RENAME, TEXT_RENAME},
    {SAVES | SHOWS_CODE, SAVE, TEXT_SAVE},
    {LOADS | SHOWS_CODE, LOAD, TEXT_LOAD},
};

// Each template with its folders, as its name is typed.
template <typename Visit>
void ForEachTemplate(AcctTemplateKind kind, const Visit& visit, const std::u16string& folder = {})
{
    for (uint32_t id = 0; (id = AcctCliTemplateNext(kind, folder.c_str(), id)) != 0;)
        visit(id, folder + AcctCliTemplateGetName(id));
    for (uint32_t id = 0; (id = AcctCliTemplateNextFolder(kind, folder.c_str(), id)) != 0;)
        ForEachTemplate(kind, visit, std::u16string(AcctCliTemplateGetFolderName(id)) + u'\\');
}

class TplWindow : public GmPlain
{
public:
    void Create(const FrCreateMsg& in);
    void Refresh() override;
    void Arrange(const FrLayoutMsg& in);
    void Follow(const GmAgentMsg& in)
    {
        SetAgent(in.agent);
        Later();
    }
    void Turn(const RosterChosen& in) { Follow({in.agent}); }     // as the window that it was opened from

    void Choose()
    {
        if (const std::optional<uint32_t> chosen = Chosen(); chosen && Has(SAVES | MANAGES))
            CtlEditSetText(Child(NAME), PathOf(*chosen).c_str());
        ShowBuild();
    }
    void ShowBuild();
    void Load()
    {
        const std::optional<TplBuild> build = GetBuild();
        if (!build || !TplBuildCanLoad(*build, m_agent))
            return;
        TplBuildLoad(*build, m_agent);
        FrDestroy(Frame());
    }
    void ChooseTwice()
    {
        if (Has(LOADS))
            Load();
    }
    void Save()
    {
        m_saved = GetBuild();            // which may have changed when the player answers
        AcctCliTemplateLoad(Kind());     // another client, or the player, may have put one there
        if (AcctCliTemplateFind(Kind(), Typed(NAME).c_str()))
            UiAsk(Frame(), SURE, {TEXT_REPLACE_TEMPLATE, Lit1(Typed(NAME).c_str())});
        else
            Write();
    }
    void Enter()
    {
        if (Has(SAVES) && !Typed(NAME).empty())
            Save();
    }
    void Rename()
    {
        if (const std::optional<uint32_t> chosen = Chosen())
            Tell(AcctCliTemplateRename(*chosen, Typed(NAME).c_str()));
    }
    void Delete()
    {
        m_deleted = Chosen().value_or(0);
        if (m_deleted)
            UiAsk(Frame(), SURE, {TEXT_DELETE_TEMPLATE, Lit1(PathOf(m_deleted).c_str())});
    }
    void Confirm(const UiAnswered& in)
    {
        if (!in.yes)
            return;
        if (Has(MANAGES))
            Tell(AcctCliTemplateDelete(m_deleted));
        else
            Write();
    }
    void Send();

private:
    void SetAgent(AgentId agent)
    {
        m_agent = agent != AgentId{} ? agent : CharCliPlayerGetAgent();
        if (Has(SAVES) && Has(EQUIPMENT) && m_agent != AgentId{})
            ItCliRequestEquipSummary(m_agent);
    }
    bool Has(uint32_t styles) const { return FrTestStyle(Frame(), styles) != 0; }
    AcctTemplateKind Kind() const { return Has(EQUIPMENT) ? AcctTemplateKind::EQUIPMENT : AcctTemplateKind::SKILLS; }
    std::optional<uint32_t> Chosen() const { return Has(SHOWS_CODE) ? std::nullopt : GmRowsGetChosen(Child(LIST)); }
    std::u16string Typed(uint32_t edit) const { return std::u16string(CtlEditGetText(Child(edit))); }
    static std::u16string PathOf(uint32_t wanted)
    {
        std::u16string path;
        ForEachTemplate(AcctCliTemplateGetKind(wanted),
                        [&](uint32_t id, const std::u16string& name) { path = id == wanted ? name : path; });
        return path;
    }
    std::optional<TplBuild> GetBuild() const
    {
        if (Has(SAVES))
            return TplBuildFromAgent(Kind(), m_agent);
        return Has(SHOWS_CODE) ? TplBuildFromCode(Kind(), Typed(CODE).c_str()) : TplBuildFromFile(Chosen().value_or(0));
    }
    void Write() { Tell(m_saved ? TplBuildSave(Typed(NAME).c_str(), *m_saved) : AcctTemplateResult::INVALID); }
    void Tell(AcctTemplateResult result)
    {
        if (result == AcctTemplateResult::FILE_ERROR && !Has(MANAGES))
            UiTell(Frame(), FAILED, {TEXT_DISK_MAY_BE_FULL, Str1(TEXT_TEMPLATE_NOT_SAVED)});
        else if (result != AcctTemplateResult::DONE)
            UiTell(Frame(), FAILED, TEXT_TEMPLATE_FAILED);
        else if (!Has(MANAGES))
            FrDestroy(Frame());     // it is saved
    }

    AgentId m_agent{};
    std::optional<TplBuild> m_saved;
    uint32_t m_deleted = 0;     // that the player was asked about
};

void TplWindow::Create(const FrCreateMsg& in)
{
    const auto& code = in.Get<TemplateCodeWanted>();
    SetAgent(Has(LOADS)   ? in.Get<TemplateLoadWanted>().agent
             : Has(SAVES) ? in.Get<TemplateSaveWanted>().agent
                          : code.agent);
    for (const AcctTemplateKind kind : {AcctTemplateKind::SKILLS, AcctTemplateKind::EQUIPMENT})
        if (Has(MANAGES) || kind == Kind())
            AcctCliTemplateLoad(kind);
    for (const ChildRow& child : CHILDREN)
        if (Has(child.styles))
            FrCreate(Frame(), child.frame);
    for (const ButtonRow& button : BUTTONS)
        if (Has(button.styles))
            FrCreate(Frame(), {.id = button.id,
                               .proc = &UiCtlBtnProc,
                               .style = BUTTON | (Has(LOADS) && button.id == LOAD ? uint32_t{CTL_BTN_ENTER} : 0),
                               .parameter = button.text});
    if (FrIsValid(Child(SEND)))
        UiTipSetText(Child(SEND), TEXT_TEMPLATE_TO_CHAT_HELP);
    CtlTextSetText(Child(NOTHING), TEXT_NO_TEMPLATES);
    if (Has(SAVES | MANAGES | SHOWS_CODE))
        FrSendMessage(Child(NAME), CtlEditHintMsg{TEXT_NAME_OF_TEMPLATE});
    if (Has(SAVES))
        FrSetKeyFocus(Child(NAME));
    if (Has(SHOWS_CODE))
    {
        CtlEditSetText(Child(NAME), code.name ? code.name : u"");
        CtlEditSetText(Child(CODE), code.code ? code.code : u"");
    }
    FrSetMinSize(Frame(), {360, 200});
}

void TplWindow::Arrange(const FrLayoutMsg& in)
{
    constexpr float GAP = 6, LINE = 24, CONTENT = 90;
    FrRoom all = in;
    Margins room(all);
    {
        Margins line(all);
        for (const ButtonRow& button : BUTTONS)
            line.Place(Child(button.id), MARGINS_BOTTOM | MARGINS_RIGHT | MARGINS_CUT_WIDTH,
                       {MARGINS_LEAST_WIDTH | MARGINS_HEIGHT, 80, LINE});
    }
    room.Inset(MARGINS_BOTTOM, LINE + GAP);
    for (const uint32_t line : {BUILD, CODE, NAME})
        if (FrIsValid(Child(line)))
        {
            room.Place(Child(line), MARGINS_BOTTOM | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT,
                       {.flags = MARGINS_HEIGHT, .height = line == BUILD ? CONTENT : LINE});
            room.Inset(MARGINS_BOTTOM, GAP);
        }
    if (!FrIsValid(Child(LIST)))
        return;
    room.Place(Child(LIST), MARGINS_FILL);
    room.Place(Child(NOTHING), MARGINS_TOP | MARGINS_FILL_WIDTH);
}

void TplWindow::Refresh()
{
    if (!Has(SHOWS_CODE))
    {
        bool hasAny = false;
        GmRows rows(Child(LIST));
        for (const AcctTemplateKind kind : {AcctTemplateKind::SKILLS, AcctTemplateKind::EQUIPMENT})
            if (Has(MANAGES) || kind == Kind())
                ForEachTemplate(kind,
                                [&](uint32_t id, const std::u16string& name)
                                {
                                    rows.Add(id, {TextEncodeString(TEXT_STRING, {Lit1(name.c_str())})});
                                    hasAny = true;
                                });
        FrShow(Child(LIST), hasAny);
        FrShow(Child(NOTHING), !hasAny);
    }
    ShowBuild();
}

void TplWindow::ShowBuild()
{
    const std::optional<TplBuild> build = GetBuild();
    FrSendMessage(Child(BUILD), TplBuildMsg{build ? &*build : nullptr, m_agent});
    const bool hasName = Has(SAVES | MANAGES | SHOWS_CODE) && !CtlEditGetText(Child(NAME)).empty();
    FrEnable(Child(LOAD), build && TplBuildCanLoad(*build, m_agent));
    FrEnable(Child(SAVE), build && hasName);
    FrEnable(Child(SEND), build.has_value());
    FrEnable(Child(RENAME), Chosen() && hasName);
    FrEnable(Child(DELETE), Chosen().has_value());
}

void TplWindow::Send()
{
    const std::optional<TplBuild> build = GetBuild();
    if (!build)
        return;
    const std::optional<uint32_t> chosen = Chosen();
    std::u16string name = chosen ? std::u16string(AcctCliTemplateGetName(*chosen)) : Typed(NAME);
    constexpr std::u16string_view PARTS_OF_LINK = u"[;]";
    std::erase_if(name, [&](char16_t letter) { return PARTS_OF_LINK.find(letter) != PARTS_OF_LINK.npos; });
    if (name.find_first_not_of(u' ') == name.npos)
        name = MsCliGetCharacterName();     // a link without a name would be none
    GamePost(ChatTextWanted{(u"[" + name + u";" + TplBuildToCode(*build) + u"]").c_str()});
}

constexpr FrRow<TplWindow> ROWS[] = {
    FrOn<FrCreateMsg, &TplWindow::Create>,
    FrOn<FrLayoutMsg, &TplWindow::Arrange>,
    FrOn<GmAgentMsg, &TplWindow::Follow>,
    FrHear<RosterChosen, &TplWindow::Turn>,
    FrFrom<LIST, CtlListSelected, &TplWindow::Choose>,
    FrFrom<LIST, CtlListDoubleClicked, &TplWindow::ChooseTwice>,
    FrFrom<NAME, CtlChanged, &TplWindow::ShowBuild>,
    FrFrom<CODE, CtlChanged, &TplWindow::ShowBuild>,
    FrFrom<NAME, CtlEditEntered, &TplWindow::Enter>,
    // what is done with it
    FrFrom<LOAD, CtlClicked, &TplWindow::Load>,
    FrFrom<SAVE, CtlClicked, &TplWindow::Save>,
    FrFrom<RENAME, CtlClicked, &TplWindow::Rename>,
    FrFrom<DELETE, CtlClicked, &TplWindow::Delete>,
    FrFrom<SEND, CtlClicked, &TplWindow::Send>,
    FrFrom<SURE, UiAnswered, &TplWindow::Confirm>,
    // the files, what is worn, and skills
    FrHear<TemplateCreated, &TplWindow::Later>,
    FrHear<TemplateRemoved, &TplWindow::Later>,
    FrHear<TemplateSaved, &TplWindow::Later>,
    FrHear<TemplatesRead, &TplWindow::Later>,
    FrHear<EquipmentSummarised, &TplWindow::Later>,
    FrHear<SkillBarChanged, &TplWindow::Later>,
    FrHear<AttributeChanged, &TplWindow::Later>,
    FrHear<ProfessionsChanged, &TplWindow::Later>,
};
}

constinit const FrClass TplLoadProc = {.rows = ROWS, .style = LOADS};
constinit const FrClass TplSaveProc = {.rows = ROWS, .style = SAVES};
constinit const FrClass TplManageProc = {.rows = ROWS, .style = MANAGES};
constinit const FrClass TplCodeProc = {.rows = ROWS, .style = SHOWS_CODE};
constinit const FrClass TplLoadEquipmentProc = {.rows = ROWS, .style = LOADS | EQUIPMENT};
constinit const FrClass TplSaveEquipmentProc = {.rows = ROWS, .style = SAVES | EQUIPMENT};
constinit const FrClass TplCodeEquipmentProc = {.rows = ROWS, .style = SHOWS_CODE | EQUIPMENT};

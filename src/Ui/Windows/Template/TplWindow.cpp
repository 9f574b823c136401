#include "Ui/Windows/Template/TplWindow.h"

#include "Client/Account/AcctCli.h"
#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/AccountEvents.h"
#include "Events/CharEvents.h"
#include "Events/WindowEvents.h"
#include "Text/Const/ConstChar.h"
#include "Text/TextNames.h"
#include "Ui/Controls/UiControls.h"
#include "Ui/Game/Controls/GmCtlSkImage.h"
#include "Ui/Game/Skill/GmSkHelpers.h"
#include "Ui/Shell/UiWait.h"
#include "Ui/Windows/Common/GmPlain.h"
#include "Ui/Windows/Common/GmRows.h"

#include <algorithm>

namespace
{
enum : uint32_t     // styles: what a window is for
{
    LOADS = 0x400,
    SAVES = 0x800,
    MANAGES = 0x1000,
    SHOWS_CODE = 0x2000
};
enum : uint32_t
{
    LIST,
    NAME,
    CODE,
    ABOUT,     // the professions
    LOAD,
    SAVE,
    RENAME,
    DELETE,
    SEND,
    SURE,
    FAILED,
    FIRST_SKILL
};
constexpr AcctTemplateKind KIND = AcctTemplateKind::SKILLS;

struct ChildRow
{
    uint32_t styles;     // of the windows that have it
    FrNew frame;
};
constexpr uint32_t BUTTON = CTL_BTN_ART | FR_STYLE_ARRANGED;
const ChildRow CHILDREN[] = {
    {LOADS | SAVES | MANAGES, {.id = LIST, .proc = &UiCtlListProc, .style = FR_STYLE_ARRANGED}},
    {SAVES | MANAGES | SHOWS_CODE, {.id = NAME, .proc = &UiCtlEditProc, .style = CTL_EDIT_IME | FR_STYLE_ARRANGED}},
    {SHOWS_CODE, {.id = CODE, .proc = &UiCtlEditProc, .style = FR_STYLE_ARRANGED}},
    {LOADS | SAVES | MANAGES | SHOWS_CODE, {.id = ABOUT, .proc = &CtlTextProc, .style = FR_STYLE_ARRANGED}},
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

// Each template with its folder, as its name is typed.
template <typename Visit>
void ForEachTemplate(const Visit& visit)
{
    const auto visitFolder = [&](const std::u16string& folder)
    {
        for (uint32_t id = 0; (id = AcctCliTemplateNext(KIND, folder.c_str(), id)) != 0;)
            visit(id, folder + AcctCliTemplateGetName(id));
    };
    visitFolder(u"");
    for (uint32_t id = 0; (id = AcctCliTemplateNextFolder(KIND, u"", id)) != 0;)
        visitFolder(std::u16string(AcctCliTemplateGetFolderName(id)) + u'\\');
}

AcctSkillTemplate Describe(AgentId agent)
{
    AcctSkillTemplate build{.primary = CharCliAgentGetPrimary(agent), .secondary = CharCliAgentGetSecondary(agent)};
    for (const AttribEntry& entry : CharCliAttribEnum(agent))
        if (entry.rank > 0 && build.attributeCount + 1 < TEMPLATE_ATTRIBUTES)
        {
            build.attributes[build.attributeCount] = entry.attribute;
            build.ranks[build.attributeCount++] = static_cast<uint32_t>(entry.rank);
        }
    for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
        build.skills[slot] = CharCliSkillBarGetSlot(agent, slot).skill;
    return build;
}

class TplWindow : public GmPlain
{
public:
    void Create(const FrCreateMsg& in);
    void Refresh() override;
    void Arrange(const FrLayoutMsg& in);

    void Choose()
    {
        if (const std::optional<uint32_t> chosen = Chosen(); chosen && Has(SAVES | MANAGES))
            CtlEditSetText(Child(NAME), PathOf(*chosen).c_str());
        ShowBuild();
    }
    void ShowBuild();
    void Load();
    void Save()
    {
        if (AcctCliTemplateFind(KIND, Typed(NAME).c_str()))
            UiAsk(Frame(), SURE, {TEXT_REPLACE_TEMPLATE, Lit1(Typed(NAME).c_str())});
        else
            Write();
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
    bool Has(uint32_t styles) const { return FrTestStyle(Frame(), styles) != 0; }
    std::optional<uint32_t> Chosen() const { return Has(SHOWS_CODE) ? std::nullopt : GmRowsGetChosen(Child(LIST)); }
    std::u16string Typed(uint32_t edit) const { return std::u16string(CtlEditGetText(Child(edit))); }
    static std::u16string PathOf(uint32_t wanted)
    {
        std::u16string path;
        ForEachTemplate([&](uint32_t id, const std::u16string& name) { path = id == wanted ? name : path; });
        return path;
    }
    std::optional<AcctSkillTemplate> GetBuild() const;
    void Write()
    {
        const std::optional<AcctSkillTemplate> build = GetBuild();
        Tell(build ? AcctCliTemplateSaveSkill(Typed(NAME).c_str(), *build) : AcctTemplateResult::INVALID);
    }
    void Tell(AcctTemplateResult result)
    {
        if (result != AcctTemplateResult::DONE)
            UiTell(Frame(), FAILED, TEXT_TEMPLATE_FAILED);
        else if (Has(SAVES))
            FrDestroy(Frame());
    }

    AgentId m_agent{};
    uint32_t m_deleted = 0;     // that the player was asked about
};

void TplWindow::Create(const FrCreateMsg& in)
{
    const auto& code = in.Get<TemplateCodeWanted>();
    m_agent = Has(LOADS)   ? in.Get<TemplateLoadWanted>().agent
              : Has(SAVES) ? in.Get<TemplateSaveWanted>().agent
                           : code.agent;
    if (m_agent == AgentId{})
        m_agent = CharCliPlayerGetAgent();
    AcctCliTemplateLoad(KIND);
    for (const ChildRow& child : CHILDREN)
        if (Has(child.styles))
            FrCreate(Frame(), child.frame);
    for (const ButtonRow& button : BUTTONS)
        if (Has(button.styles))
            FrCreate(Frame(), {.id = button.id, .proc = &UiCtlBtnProc, .style = BUTTON, .parameter = button.text});
    for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
        FrCreate(Frame(), {.id = FIRST_SKILL + slot, .proc = &GmCtlSkImageProc, .style = FR_STYLE_ARRANGED});
    if (Has(SHOWS_CODE))
    {
        CtlEditSetText(Child(NAME), code.name ? code.name : u"");
        CtlEditSetText(Child(CODE), code.code ? code.code : u"");
    }
    FrSetMinSize(Frame(), {360, 200});
}

void TplWindow::Arrange(const FrLayoutMsg& in)
{
    constexpr float GAP = 6, LINE = 24, SIDE = 38;
    FrRoom all = in;
    Margins room(all);
    {
        Margins line(all);
        for (const ButtonRow& button : BUTTONS)
            line.Place(Child(button.id), MARGINS_BOTTOM | MARGINS_RIGHT | MARGINS_CUT_WIDTH,
                       {MARGINS_LEAST_WIDTH | MARGINS_HEIGHT, 80, LINE});
    }
    room.Inset(MARGINS_BOTTOM, LINE + GAP);
    {
        Margins line(room);
        for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
            line.Place(Child(FIRST_SKILL + slot), MARGINS_BOTTOM | MARGINS_LEFT | MARGINS_CUT_WIDTH,
                       {MARGINS_WIDTH | MARGINS_HEIGHT, SIDE, SIDE});
    }
    room.Inset(MARGINS_BOTTOM, SIDE + GAP);
    for (const uint32_t line : {ABOUT, CODE, NAME})
        if (FrIsValid(Child(line)))
        {
            room.Place(Child(line), MARGINS_BOTTOM | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT,
                       {.flags = MARGINS_HEIGHT, .height = LINE});
            room.Inset(MARGINS_BOTTOM, GAP);
        }
    if (FrIsValid(Child(LIST)))
        room.Place(Child(LIST), MARGINS_FILL);
}

void TplWindow::Refresh()
{
    if (!Has(SHOWS_CODE))
    {
        GmRows rows(Child(LIST));
        ForEachTemplate([&](uint32_t id, const std::u16string& name)
                        { rows.Add(id, {TextEncodeString(TEXT_STRING, {Lit1(name.c_str())})}); });
    }
    ShowBuild();
}

// --- What it is about ---

std::optional<AcctSkillTemplate> TplWindow::GetBuild() const
{
    if (Has(SAVES))
        return Describe(m_agent);
    AcctSkillTemplate build{};
    const std::optional<uint32_t> chosen = Chosen();
    const bool isThere = Has(SHOWS_CODE)
                             ? AcctTemplateSkillFromCode(Typed(CODE).c_str(), build)
                             : chosen && AcctCliTemplateGetSkill(*chosen, build) == AcctTemplateResult::DONE;
    return isThere ? std::optional(build) : std::nullopt;
}

void TplWindow::ShowBuild()
{
    const std::optional<AcctSkillTemplate> build = GetBuild();
    for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
        FrSendMessage(Child(FIRST_SKILL + slot), GmSkImageSkillMsg{build ? build->skills[slot] : SkillId{}});
    CodedText professions = TEXT_EMPTY;
    if (build && build->secondary != PROFESSION_NONE)
        professions =
            TextJoin(GmSkGetProfessionName(build->primary), TEXT_COMMA, GmSkGetProfessionName(build->secondary));
    else if (build)
        professions = GmSkGetProfessionName(build->primary);
    CtlTextSetText(Child(ABOUT), professions);

    const bool hasName = Has(SAVES | MANAGES | SHOWS_CODE) && !CtlEditGetText(Child(NAME)).empty();
    FrEnable(Child(LOAD), build && build->primary == CharCliAgentGetPrimary(m_agent) &&
                              MsCliGetInstanceKind() != InstanceKind::FIELD);
    FrEnable(Child(SAVE), build && hasName);
    FrEnable(Child(SEND), build.has_value());
    FrEnable(Child(RENAME), Chosen() && hasName);
    FrEnable(Child(DELETE), Chosen().has_value());
}

// --- What is done with it ---

void TplWindow::Load()
{
    const std::optional<AcctSkillTemplate> build = GetBuild();
    if (!build || build->primary != CharCliAgentGetPrimary(m_agent))
        return;
    if (build->secondary != PROFESSION_NONE && build->secondary != CharCliAgentGetSecondary(m_agent))
        CharCliAgentSetProfession(m_agent, build->secondary);
    CharCliAttribSetAll(m_agent, std::span(build->attributes).first(build->attributeCount),
                        std::span(build->ranks).first(build->attributeCount));
    CharCliSkillBarEditAll(m_agent, build->skills);
    FrDestroy(Frame());
}

void TplWindow::Send()
{
    const std::optional<AcctSkillTemplate> build = GetBuild();
    if (!build)
        return;
    const std::optional<uint32_t> chosen = Chosen();
    Array<char16_t> code;
    AcctTemplateSkillToCode(*build, code);
    const std::u16string name = chosen ? std::u16string(AcctCliTemplateGetName(*chosen)) : Typed(NAME);
    const std::u16string text = u"[" + name + u";" + std::u16string(code.begin(), code.end() - 1) + u"]";
    GamePost(ChatTextWanted{text.c_str()});
}

constexpr FrRow<TplWindow> ROWS[] = {
    FrOn<FrCreateMsg, &TplWindow::Create>,
    FrOn<FrLayoutMsg, &TplWindow::Arrange>,
    FrFrom<LIST, CtlListSelected, &TplWindow::Choose>,
    FrFrom<NAME, CtlChanged, &TplWindow::ShowBuild>,
    FrFrom<CODE, CtlChanged, &TplWindow::ShowBuild>,
    // what is done with it
    FrFrom<LOAD, CtlClicked, &TplWindow::Load>,
    FrFrom<SAVE, CtlClicked, &TplWindow::Save>,
    FrFrom<RENAME, CtlClicked, &TplWindow::Rename>,
    FrFrom<DELETE, CtlClicked, &TplWindow::Delete>,
    FrFrom<SEND, CtlClicked, &TplWindow::Send>,
    FrFrom<SURE, UiAnswered, &TplWindow::Confirm>,
    // the files
    FrHear<TemplateCreated, &TplWindow::Later>,
    FrHear<TemplateRemoved, &TplWindow::Later>,
    FrHear<TemplateSaved, &TplWindow::Later>,
    FrHear<TemplatesRead, &TplWindow::Later>,
};
}

constinit const FrClass TplLoadProc = {.rows = ROWS, .style = LOADS};
constinit const FrClass TplSaveProc = {.rows = ROWS, .style = SAVES};
constinit const FrClass TplManageProc = {.rows = ROWS, .style = MANAGES};
constinit const FrClass TplCodeProc = {.rows = ROWS, .style = SHOWS_CODE};

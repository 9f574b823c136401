#include "Ui/Game/Shared/Agent/GmAgentLabel.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Events/AgentEvents.h"
#include "Graphics/Image/Font/FntConv.h"
#include "Text/Const/ConstChar.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlTextMl.h"
#include "Ui/Game/Shared/Agent/GmAgent.h"

namespace
{
enum : uint32_t
{
    NAME,
    PROFESSIONS
};

class AgentLabel : public GmFollower
{
public:
    void Create()
    {
        const auto add = [&](uint32_t id)
        {
            const FrameId text = FrCreate(
                Frame(), {.id = id, .proc = &CtlTextMlProc, .style = CTL_TEXT_ML_SINGLE_LINE | FR_STYLE_ARRANGED});
            FrIgnoreMouse(text);
            FrSendMessage(text, CtlTextMlEffectsMsg{FNT_EFFECT_SHADOW});
        };
        constexpr float PALE = 0.5f;
        add(PROFESSIONS);
        if (!FrTestStyle(Frame(), GM_AGENT_LABEL_NO_NAME))
            add(NAME);
        if (FrTestStyle(Frame(), GM_AGENT_LABEL_PALE))
            FrSetAlpha(Frame(), PALE);
    }

    // --- Whom it names ---
    void Refresh() override     // somebody else
    {
        m_player = {};
        Restart();
    }
    void SetPlayer(const GmAgentLabelPlayerMsg& in)
    {
        Follow({CharCliPlayerGetAgentId(in.player)});
        m_player = in.player;
        Restart();
    }
    void SetFollowing(const GmAgentLabelFollowMsg& in)
    {
        m_isFrozen = !in.follows;
        Update();
    }
    void Update()
    {
        UpdateName();
        UpdateProfessions();
    }
    void UpdateName()
    {
        const AvKind kind = AvAgentGetKind(Agent());
        const CodedText name = m_player != PlayerId{} ? CharCliPlayerGetName(m_player)
                               : IsPlayer()           ? CharCliAgentFindName(Agent())
                               : kind != AV_KIND_NONE ? GmAgentGetName(Agent())
                                                      : CodedText();
        if (!m_isFrozen && name && *name)
            SetText(NAME, name);
    }
    void UpdateProfessions()
    {
        if (m_isFrozen)
            return;
        const bool hasLevel = !FrTestStyle(Frame(), GM_AGENT_LABEL_NO_LEVEL);
        const std::u16string text = IsPlayer() ? GmAgentProfessionText(Agent(), hasLevel) : std::u16string();
        SetText(PROFESSIONS, text.empty() ? CodedText(TEXT_EMPTY) : CodedText(text.c_str()));
    }

    // --- What the owner says itself ---
    void SetName(const GmAgentLabelNameMsg& in) { SetText(NAME, in.name ? in.name : CodedText(TEXT_EMPTY)); }
    void SetProfessions(const GmAgentLabelProfessionsMsg& in)
    {
        SetText(PROFESSIONS, CodedText(GmProfessionText(in.primary, in.secondary, in.level).c_str()));
    }
    void SetColor(const GmAgentLabelColorMsg& in) { GmTellChildren(Frame(), CtlTextMlColorMsg{in.color}); }
    void SetEffects(const GmAgentLabelEffectsMsg& in) { GmTellChildren(Frame(), CtlTextMlEffectsMsg{in.effects}); }

    void Arrange(FrRoom& in)
    {
        constexpr float GAP = 6;
        Margins room(in);
        room.Place(Child(PROFESSIONS), MARGINS_LEFT | MARGINS_CENTRE | MARGINS_CUT_WIDTH);
        if (FrMeasure(Child(PROFESSIONS)).width > 0)
            room.Inset(MARGINS_LEFT, GAP);
        room.Place(Child(NAME), MARGINS_LEFT | MARGINS_CENTRE | MARGINS_CUT_WIDTH);
    }

private:
    bool IsPlayer() const
    {
        return m_player != PlayerId{} || FrTestStyle(Frame(), GM_AGENT_LABEL_PLAYER) ||
               AvAgentGetKind(Agent()) == AV_KIND_CHARACTER;
    }
    void Restart()
    {
        m_isFrozen = false;
        SetText(NAME, TEXT_EMPTY);
        Update();
    }
    void SetText(uint32_t id, CodedText text) const
    {
        if (const FrameId child = Child(id); child != FrameId{})
            CtlTextMlSetText(child, text);
    }

    PlayerId m_player{};
    bool m_isFrozen = false;
};

constexpr FrRow<AgentLabel> ROWS[] = {
    FrOn<FrCreateMsg, &AgentLabel::Create>,
    FrOn<FrLayoutMsg, &AgentLabel::Arrange>,
    FrOn<FrMeasureMsg, &AgentLabel::Arrange>,
    // whom it names
    FrOn<GmAgentLabelPlayerMsg, &AgentLabel::SetPlayer>,
    FrOn<GmAgentLabelFollowMsg, &AgentLabel::SetFollowing>,
    GmAbout<AgentShown, &AgentLabel::Update>,
    GmAbout<AgentLevelChanged, &AgentLabel::UpdateProfessions>,
    GmAbout<AgentProfessions, &AgentLabel::UpdateProfessions>,
    GmAbout<AgentNameChanged, &AgentLabel::UpdateName>,
    // what the owner says itself
    FrOn<GmAgentLabelNameMsg, &AgentLabel::SetName>,
    FrOn<GmAgentLabelProfessionsMsg, &AgentLabel::SetProfessions>,
    FrOn<GmAgentLabelColorMsg, &AgentLabel::SetColor>,
    FrOn<GmAgentLabelEffectsMsg, &AgentLabel::SetEffects>,
};
}

constinit const FrClass GmAgentLabelProc = {.rows = ROWS};

CodedText GmAgentLabelGetName(FrameId label)
{
    return CodedText(CtlTextMlGetFirstPart(FrGetChild(label, NAME)));
}

std::u16string GmProfessionText(ProfessionId primary, ProfessionId secondary, int32_t level)
{
    // Servers name any profession.
    const auto shorten = [](ProfessionId profession)
    {
        return profession > PROFESSION_NONE && profession < PROFESSION_UNKNOWN
                   ? CodedText(ConstCharGetProfessionAbbrev(profession))
                   : CodedText();
    };
    const CodedText first = shorten(primary), second = shorten(secondary);
    const auto number = static_cast<uint32_t>(level);
    CodedText text = TEXT_EMPTY;
    if (level != GM_LEVEL_NONE)
        text = first && second ? CodedText{TEXT_PROFESSIONS_WITH_LEVEL, Str1(first), Str2(second), Num1(number)}
               : first         ? CodedText{TEXT_PROFESSION_WITH_LEVEL, Str1(first), Num1(number)}
                               : CodedText{TEXT_LEVEL_ONLY, Num1(number)};
    else if (first)
        text = second ? CodedText{TEXT_BOTH_PROFESSIONS, Str1(first), Str2(second)} : first;
    return static_cast<const char16_t*>(text);
}

std::u16string GmAgentProfessionText(AgentId agent, bool withLevel)
{
    const AvProfessions professions = AvCharGetProfessions(agent);
    const uint32_t level = AvCharGetLevel(agent);
    const bool isKnown = withLevel && level != LEVEL_UNKNOWN;
    return GmProfessionText(professions.primary, professions.secondary,
                            isKnown ? static_cast<int32_t>(level) : GM_LEVEL_NONE);
}

#include "Ui/Game/View/GmFirst.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Client/Chat/CommCli.h"
#include "Events/AgentEvents.h"
#include "Events/ChatEvents.h"
#include "Text/TextNames.h"
#include "Ui/Controls/UiControls.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>

namespace
{
// --- The last lines, and one to write ---

class GmFirstChat : public CtlInstance
{
public:
    void Create()
    {
        for (uint32_t line = 0; line < LINES; ++line)
            FrIgnoreMouse(FrCreate(Frame(), {.id = line, .proc = &CtlTextProc, .style = CTL_TEXT_SINGLE_LINE}));
        FrShow(FrCreate(Frame(), {.id = EDIT, .proc = &UiCtlEditProc}), false);
        FrKeyBind(Frame(), KEY_ENTER);
    }
    void Place(const FrLayoutMsg& in)
    {
        constexpr float EDIT_HEIGHT = 24;
        const float height = (in.height - EDIT_HEIGHT) / LINES;
        FrSetPlacement(Child(EDIT), {0, 0, in.width, EDIT_HEIGHT});
        for (uint32_t line = 0; line < LINES; ++line)
        {
            const float top = in.height - height * static_cast<float>(line);
            FrSetPlacement(Child(line), {0, top - height, in.width, top});
        }
    }

    void Hear(const ChatLine& in)
    {
        constexpr uint32_t REFUSALS = 7;     // the view shows them
        if (in.channel != REFUSALS)
            Add(CodedText(in.text));
    }
    void HearSpeaker(const SpeakerLine& in) { Add({TEXT_SPEECH, Str1(CodedText(in.name)), Str2(CodedText(in.text))}); }
    void HearSender(const SenderLine& in) { Add({TEXT_SPEECH, Lit1(in.sender), Str2(CodedText(in.text))}); }
    void HearPlayer(const PlayerLine& in)
    {
        Add({TEXT_SPEECH, Str1(CharCliPlayerGetName(in.player)), Str2(CodedText(in.text))});
    }

    void Open()
    {
        FrShow(Child(EDIT), true);
        FrSetKeyFocus(Child(EDIT));
    }
    void Send()
    {
        const std::u16string text(CtlEditGetText(Child(EDIT)));
        if (!text.empty())
            CommCliSendChat((u"!" + text).c_str(), {});
        Leave();
    }
    void Leave()
    {
        CtlEditSetText(Child(EDIT), u"");
        FrShow(Child(EDIT), false);
        FrSetKeyFocus({});
    }

private:
    static constexpr uint32_t LINES = 8, EDIT = LINES;

    void Add(CodedText text)
    {
        std::shift_left(m_lines.begin(), m_lines.end(), 1);
        m_lines.back() = text;
        for (uint32_t line = 0; line < LINES; ++line)
            CtlTextSetText(Child(line),
                           m_lines[line].empty() ? CodedText(TEXT_EMPTY) : CodedText(m_lines[line].c_str()));
    }

    std::array<std::u16string, LINES> m_lines;     // coded
};

constexpr FrRow<GmFirstChat> CHAT_ROWS[] = {
    FrOn<FrCreateMsg, &GmFirstChat::Create>,        FrOn<FrLayoutMsg, &GmFirstChat::Place>,
    FrOn<FrKeyDownMsg, &GmFirstChat::Open>,         FrFrom<8, CtlEditEntered, &GmFirstChat::Send>,
    FrFrom<8, CtlEditEscaped, &GmFirstChat::Leave>, FrHear<ChatLine, &GmFirstChat::Hear>,
    FrHear<SpeakerLine, &GmFirstChat::HearSpeaker>, FrHear<SenderLine, &GmFirstChat::HearSender>,
    FrHear<PlayerLine, &GmFirstChat::HearPlayer>,
};

// --- Name and health ---

class GmFirstStatus : public CtlInstance
{
public:
    void Create()
    {
        constexpr uint32_t HEALTH = 5;     // a kind of bar
        FrIgnoreMouse(Frame());
        const FrameId bar = FrCreate(Frame(), {.proc = &UiCtlProgressStatusProc, .style = UI_CTL_PROGRESS_WIDE_TEXT});
        FrIgnoreMouse(bar);
        FrSendMessage(bar, UiCtlProgressKindMsg{HEALTH});
    }
    void Place(const FrLayoutMsg& in)
    {
        constexpr float HEIGHT = 22;
        FrSetPlacement(Child(0), {0, in.height - HEIGHT, in.width, in.height});
    }
    void Update()
    {
        const AgentId agent = FrTestStyle(Frame(), GM_FIRST_OF_TARGET) ? AvSelectGetActive() : CharCliPlayerGetAgent();
        const CharMeterDisplay health = AvCharGetHealth(agent);
        const auto maximum = static_cast<uint32_t>(health.maximum);
        const auto points = static_cast<uint32_t>(std::lround(health.fraction * static_cast<float>(maximum)));
        CtlProgressSet(Child(0), points, std::max(maximum, 1u));
        if (std::exchange(m_agent, agent) == agent)
            return;
        FrShow(Child(0), AvAgentGetKind(agent) == AV_KIND_CHARACTER);
        FrSendMessage(Child(0), CtlProgressLabelMsg{CharCliAgentGetName(agent)});
    }

private:
    AgentId m_agent{UINT32_MAX};
};

constexpr FrRow<GmFirstStatus> STATUS_ROWS[] = {
    FrOn<FrCreateMsg, &GmFirstStatus::Create>,
    FrOn<FrLayoutMsg, &GmFirstStatus::Place>,
    FrHear<FrTickMsg, &GmFirstStatus::Update>,
};
}

constinit const FrClass GmFirstChatProc = {.rows = CHAT_ROWS};
constinit const FrClass GmFirstStatusProc = {.rows = STATUS_ROWS};

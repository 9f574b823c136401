#include "Ui/Game/Notice/GmAgentSpeech.h"

#include "AgentView/AvApi.h"
#include "Events/ChatEvents.h"
#include "Messages/ChatChannel.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Ui/Game/Shared/Agent/GmApi.h"
#include "Ui/Game/Shared/Doll/GmAgentDoll.h"
#include "Ui/Game/Shared/Window/GmNotice.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Shell/UiApi.h"

#include <string>

namespace
{
class AgentSpeech : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void Arrange(FrRoom& in);
    void Stay()
    {
        FrSendMessage(
            Frame(),
            GmNoticeStayMsg{m_seconds > 0 ? m_seconds : GmTextGetReadSeconds(CtlTextMlGetLastPart(Child(TEXT)))});
    }
    void Tell()
    {
        constexpr FileId SOUND{175322};
        UiPlaySound(SOUND);
        FrBroadcast(SpeakerLine{CHAT_PARTY, m_text.c_str(), m_name.c_str(), m_agent, true});
    }

private:
    enum : uint32_t
    {
        NAME,
        TEXT,
        PORTRAIT
    };
    void AddText(uint32_t id, const std::u16string& text, TxtStyle style)
    {
        const FrameId frame = FrCreate(
            Frame(),
            {.id = id, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED, .parameter = CodedText(text.c_str())});
        FrSetFont(frame, style);
        FrIgnoreMouse(frame);
    }

    AgentId m_agent{};
    std::u16string m_name, m_text;     // coded
    float m_seconds = 0;               // 0: as long as it takes to read
};

void AgentSpeech::Create(const FrCreateMsg& in)
{
    constexpr float MS = 0.001f;
    const auto& speech = in.Get<NpcSpeech>();
    m_agent = speech.agent;
    m_name = speech.name ? speech.name : u"";
    m_text = speech.text ? speech.text : u"";
    m_seconds = static_cast<float>(speech.milliseconds) * MS;
    FrHandlerPush(Frame(), &UiCtlTipProc, 1);
    FrHandlerPush(Frame(), &GmNoticeProc, GM_NOTICE_CLICK | GM_NOTICE_HURRY);
    if (!m_name.empty())
        AddText(NAME, m_name, TXT_HEADER_2);
    if (AvAgentIsValid(m_agent))
    {
        const FrameId portrait = FrCreate(
            Frame(),
            {.id = PORTRAIT, .proc = &GmAgentDollProc, .style = GM_AGENT_DOLL_BACKDROP | GM_AGENT_DOLL_BORDER});
        FrIgnoreMouse(portrait);
        FrSendMessage(portrait, GmAgentMsg{m_agent});
        FrSendMessage(portrait, GmAgentDollFocusMsg{GmDollPreset::HEAD, true});
    }
    AddText(TEXT, m_text, TXT_HEADER_1);
}

void AgentSpeech::Arrange(FrRoom& in)
{
    constexpr float SIDE = 70, GAP = 4, WIDEST = 400;
    if (in.isMeasured && (in.width <= 0 || in.width > WIDEST))
        in.width = WIDEST;
    const uint32_t side = FrTestStyle(Frame(), GM_AGENT_SPEECH_RIGHT) ? MARGINS_RIGHT : MARGINS_LEFT;
    Margins room(in);
    if (FrIsValid(Child(PORTRAIT)))
    {
        room.Place(Child(PORTRAIT), MARGINS_TOP | side | MARGINS_CUT_WIDTH,
                   {MARGINS_WIDTH | MARGINS_HEIGHT, SIDE, SIDE});
        room.Inset(side, GAP);
    }
    if (FrIsValid(Child(NAME)))
    {
        room.Place(Child(NAME), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
        room.Inset(MARGINS_TOP, GAP);
    }
    room.Place(Child(TEXT), MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
}

constexpr FrRow<AgentSpeech> ROWS[] = {
    FrOn<FrCreateMsg, &AgentSpeech::Create>,    FrOn<FrLayoutMsg, &AgentSpeech::Arrange>,
    FrOn<FrMeasureMsg, &AgentSpeech::Arrange>,  FrFrom<1, CtlTextReady, &AgentSpeech::Stay>,
    FrOn<GmNoticeShownMsg, &AgentSpeech::Tell>,
};
}

constinit const FrClass GmAgentSpeechProc = {.rows = ROWS, .style = FR_STYLE_WINDOW};

#include "Ui/Game/Chat/GmChatLog.h"

#include "Client/Character/ChCli.h"
#include "Client/Chat/CtChat.h"
#include "Client/Mission/MsCli.h"
#include "Events/ChatEvents.h"
#include "Events/PrefEvents.h"
#include "Events/ShellEvents.h"
#include "Events/WindowEvents.h"
#include "Graphics/Image/Font/FntConv.h"
#include "Platform/Pref/PrApi.h"
#include "Text/LangApi.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlLabel.h"
#include "Ui/Game/Chat/GmChatMarkup.h"
#include "Ui/Game/Shared/Window/GmContext.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>
#include <array>
#include <string>

namespace
{
// --- Channels ---

struct ChannelColors
{
    uint32_t text, link;
};
constexpr ChannelColors CHANNELS[CHAT_CHANNELS] = {
    {0xFFE0E0E0, 0xFFFFC060}, {0xFFE0E0E0, 0xFF60A0FF}, {0xFFC0D0FF, 0xFFC0D0FF}, {0xFFFFFFFF, 0xFFFFFF80},
    {0xFFB0B0B0, 0xFFCCCCCC}, {0xFF50FFDF, 0xFF50FFDF}, {0xFFFFFFFF, 0xFFFFFFFF}, {0xFFCCCCCC, 0xFFCCCCCC},
    {0xFF50FFDF, 0xFFCCCCCC}, {0xFFE0E0E0, 0xFF00FF60}, {0xFF80FF80, 0xFF80FF80}, {0xFFE0E0E0, 0xFF80C0FF},
    {0xFFFFC4C0, 0xFFFFC0C4}, {0xFFFF9020, 0xFFFF9020}, {0xFFE0E0E0, 0xFF80C0FF},
};
constexpr ChannelColors OTHER_CHANNEL = {0xFFCCCCCC, 0xFFCCCCCC};

const ChannelColors& ColorsOf(uint32_t channel)
{
    return channel < CHAT_CHANNELS ? CHANNELS[channel] : OTHER_CHANNEL;
}

// --- What is heard, as it is written ---

// Servers may leave out any text.
CodedText TextOf(const char16_t* text)
{
    return TextIsCoded(text) ? CodedText(text) : CodedText(TEXT_EMPTY);
}

CodedText Write(const ChatLine& in)
{
    return TextOf(in.text);
}
CodedText Write(const SpeakerLine& in)
{
    return {TEXT_CHAT_LINE, Str1(TextOf(in.name)), Str2(TextOf(in.text))};
}
CodedText Write(const SenderLine& in)
{
    const char16_t* sender = in.sender ? in.sender : u"";
    const CodedText name = in.tag && *in.tag ? CodedText{TEXT_NAME_WITH_TITLE, Lit1(sender), Lit2(in.tag)}
                                             : CodedText{TEXT_STRING, Lit1(sender)};
    return {TEXT_CHAT_LINE, Str1(name), Str2(TextOf(in.text))};
}
CodedText Write(const PlayerLine& in)
{
    const auto name = Str1(TextOf(CharCliPlayerGetName(in.player)));
    const auto text = Str2(TextOf(in.text));
    if (in.channel == CHAT_PARTY && MsCliIsObserving())
        return {TEXT_CHAT_LINE_OF_TEAM, name, text};
    return in.channel == CHAT_PARTY_2 ? CodedText{TEXT_CHAT_LINE_2, name, text} : CodedText{TEXT_CHAT_LINE, name, text};
}

// Channels come from servers, and the view shows errors elsewhere.
bool IsKept(uint32_t channel)
{
    return channel < CHAT_CHANNELS && channel != CHAT_ERROR;
}

const GmForgets s_forgets(CtChatForget);

class Store : public CtlInstance
{
public:
    template <typename Line>
    void Hear(const Line& in)
    {
        if (IsKept(in.channel))
            CtChatLogAdd(in.channel, Write(in));
    }
};
constexpr FrRow<Store> STORE_ROWS[] = {
    FrHear<ChatLine, &Store::Hear<ChatLine>>,
    FrHear<SpeakerLine, &Store::Hear<SpeakerLine>>,
    FrHear<SenderLine, &Store::Hear<SenderLine>>,
    FrHear<PlayerLine, &Store::Hear<PlayerLine>>,
};

enum : uint32_t     // the only child of each
{
    VIEW = 0,
    TEXT = 0
};

// --- A line ---

FR_MESSAGE(67, LineMsg, uint32_t channel; CodedText text;);
FR_MESSAGE(68, LineWriteAgainMsg);
FR_MESSAGE(7, LineAsksCaptions, std::u16string_view skills; std::u16string_view equipment;);

class Line : public CtlInstance
{
public:
    void Create()
    {
        constexpr uint32_t EFFECTS = FNT_EFFECT_OUTLINE | FNT_EFFECT_SHADOW, LINK_UNDER_MOUSE = 0xFFFF0000;
        FrIgnoreMouse(Frame());
        const FrameId text = FrCreate(Frame(), {.id = TEXT, .proc = &CtlTextMlProc, .style = FR_STYLE_MEASURES});
        FrIgnoreMouse(text);
        FrSendMessage(text, CtlTextMlFilterMsg{true});
        FrSendMessage(text, CtlTextMlEffectsMsg{EFFECTS});
        FrSendMessage(text, CtlTextMlLinkEffectsMsg{EFFECTS});
        FrSendMessage(text, CtlTextMlLinkHoverColorMsg{LINK_UNDER_MOUSE});
    }
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({0, 0, 0, HasWideLines(TextGetLanguage()) ? 6.0f : 2.0f}); }
    void Arrange(FrRoom& in)
    {
        Margins room(in);
        room.Place(Child(TEXT), MARGINS_FILL);
    }

    void Set(const LineMsg& in)
    {
        const FrameId text = Child(TEXT);
        m_channel = in.channel;
        FrSendMessage(text, CtlTextMlColorMsg{GmChatChannelTextColor(in.channel)});
        FrSendMessage(text, CtlTextMlLinkColorMsg{GmChatChannelLinkColor(in.channel)});
        CtlTextMlSetText(text, in.channel == CHAT_AWAY ? TextConcat(TEXT_NOTICE, in.text) : in.text);
    }
    void WriteAgain() { FrSendMessage(Child(TEXT), CtlTextMlFilterAgainMsg{}); }
    void Write(const CtlTextMlFilter& in)
    {
        const LineAsksCaptions captions = FrNotifyParent(Frame(), LineAsksCaptions{});
        GmChatMarkup line = GmChatMarkupWrite(in.text->Data(),
                                              {m_channel, PrGetChatFilterLevel(), captions.skills, captions.equipment});
        in.text->Clear();
        in.text->Append(std::span(line.text.c_str(), line.text.size() + 1));
        m_sender = std::move(line.sender);
        m_links = std::move(line.links);
    }
    void Click(const CtlLinkClicked& in)
    {
        constexpr uint32_t SENDER = 1;
        if (in.link == SENDER && !m_sender.empty())
            FrNotifyParent(Frame(), GmChatNameClicked{m_sender.c_str()});
        const auto link = std::ranges::find(m_links, in.link, &GmChatLink::id);
        if (link != m_links.end())
        {
            const GmChatLink copy = *link;     // the line may get another text meanwhile
            GamePost(TemplateCodeWanted{{}, copy.isEquipment, copy.code.c_str(), copy.name.c_str()});
        }
    }

private:
    static bool HasWideLines(uint32_t language)
    {
        constexpr uint32_t WIDE = 1 << LANGUAGE_KOREAN | 1 << LANGUAGE_CHINESE_TRADITIONAL |
                                  1 << LANGUAGE_CHINESE_SIMPLIFIED | 1 << LANGUAGE_JAPANESE;
        return WIDE >> language & 1;
    }

    uint32_t m_channel = CHAT_ALL;
    std::u16string m_sender;
    std::vector<GmChatLink> m_links;
};
constexpr FrRow<Line> LINE_ROWS[] = {
    FrOn<FrCreateMsg, &Line::Create>,
    FrOn<FrMarginsMsg, &Line::GetMargins>,
    FrOn<FrLayoutMsg, &Line::Arrange>,
    FrOn<FrMeasureMsg, &Line::Arrange>,
    FrOn<LineMsg, &Line::Set>,
    FrOn<LineWriteAgainMsg, &Line::WriteAgain>,
    FrFrom<TEXT, CtlTextMlFilter, &Line::Write>,
    FrFrom<TEXT, CtlLinkClicked, &Line::Click>,
};
constinit const FrClass LINE_PROC = {.rows = LINE_ROWS};

// --- The log ---

// Lines are items of the list by their places here. When there are as many as are kept, the oldest one is written anew.
class Log : public CtlInstance
{
public:
    void Create();
    void End() { CtChatLogLeave(); }
    void SetActive(const GmChatLogActiveMsg& in);

    template <typename Event>
    void Hear(const Event& in)
    {
        if (IsKept(in.channel))
            Add(in.channel, Write(in), false);
    }
    void FadeLine(const FrTimerMsg& in);
    void ChangeFlag(const FlagChanged& in);
    void FollowEnd(const CtlViewResized& in);
    void WriteAgain()
    {
        for (uint32_t line = 0; line < m_count; ++line)
            FrSendMessage(GetFrame(line), LineWriteAgainMsg{});
    }

    void HearLine(const CtlFrameListNote& in)
    {
        if (auto* captions = in.item.As<LineAsksCaptions>())
            *captions = {m_skills.Shown(), m_equipment.Shown()};
        else if (const auto* name = in.item.As<GmChatNameClicked>())
            FrNotifyParent(Frame(), *name);
    }
    void Decode(const FrTextMsg& in)
    {
        if (m_skills.OnDecoded(in) || m_equipment.OnDecoded(in))
            WriteAgain();
    }
    void ChangeFontTable()
    {
        m_skills.OnFontTable(Frame(), SKILLS);
        m_equipment.OnFontTable(Frame(), EQUIPMENT);
    }

private:
    struct Entry
    {
        uint32_t channel = 0;
        bool hasFaded = false;
    };
    static constexpr uint32_t SKILLS = 0, EQUIPMENT = 1;     // cookies

    FrameId GetFrame(uint32_t line) const { return CtlFrameListGetItem(Child(VIEW), line); }
    uint32_t Take();
    void Add(uint32_t channel, CodedText text, bool isOld);
    void ShowLine(uint32_t line) const
    {
        const bool isShown = (m_isActive || !m_lines[line].hasFaded) && !CtChannelHidden(m_lines[line].channel);
        FrSendMessage(Child(VIEW), CtlFrameListShowMsg{line, isShown});
    }
    void SetAlpha(uint32_t line, float alpha) const { FrFade(GetFrame(line), FR_FADE_JUMP, alpha, alpha, 0); }
    void ScrollToEnd() const { FrSendMessage(Child(VIEW), CtlViewScrollYMsg{INT32_MAX}); }
    static bool IsAtEnd(const CtlScrollInfo& bar)
    {
        return bar.page == 0 || bar.position + static_cast<int32_t>(bar.page) > bar.maximum;
    }

    std::array<Entry, 256> m_lines;
    uint32_t m_count = 0;
    bool m_isActive = false;
    CtlLabel m_skills, m_equipment;     // what links to templates begin with
};

void Log::Create()
{
    FrIgnoreMouse(Frame());
    FrCreate(Frame(), {.id = VIEW,
                       .proc = &UiCtlViewProc,
                       .style = CTL_VIEW_LOW | CTL_VIEW_BAR_LEFT | CTL_VIEW_KEEPS_BARS | FR_STYLE_FILL,
                       .parameter = CtlViewContent{&CtlFrameListProc}});
    FrIgnoreMouse(CtlViewGetContent(Child(VIEW)));
    SetActive({false});
    m_skills.SetCoded(Frame(), TEXT_SKILLS, SKILLS);
    m_equipment.SetCoded(Frame(), TEXT_EQUIPMENT, EQUIPMENT);
    uint32_t cursor = 0;
    for (CtChatLine line = CtChatLogNext(cursor); line.text; line = CtChatLogNext(cursor))
        Add(line.channel, line.text, line.wasSeen);
}

// What the player reads further up stays in its place.
uint32_t Log::Take()
{
    const FrameId view = Child(VIEW);
    if (m_count < m_lines.size())
    {
        CtlFrameListAddItem(view, {.id = m_count, .proc = &LINE_PROC});
        return m_count++;
    }
    const CtlFrameListPlace oldest = FrSendMessage(view, CtlFrameListFindMsg{{FrRelative::FIRST, 0}});
    const CtlScrollInfo bar = FrSendMessage(view, CtlViewGetYMsg{});
    if (m_isActive && FrIsShown(oldest.item) && !IsAtEnd(bar))
    {
        const auto height = static_cast<int32_t>(FrGetSize(oldest.item).height + 0.5f);
        FrSendMessage(view, CtlViewScrollYMsg{bar.position - height});
    }
    FrSendMessage(view, CtlFrameListMoveMsg{oldest.id, FrPlace::BEFORE, {}});
    return oldest.id;
}

void Log::Add(uint32_t channel, CodedText text, bool isOld)
{
    constexpr float SECONDS_SHOWN = 18.5f;
    const uint32_t line = Take();
    m_lines[line] = {channel, isOld};
    FrSendMessage(GetFrame(line), LineMsg{channel, text});
    ShowLine(line);
    SetAlpha(line, isOld ? 0 : 1);
    if (!m_isActive)
        ScrollToEnd();
    FrTimerKill(Frame(), line);
    if (!isOld)
        FrTimerSet(Frame(), line, SECONDS_SHOWN);
}

void Log::FadeLine(const FrTimerMsg& in)
{
    constexpr float SECONDS = 2.5f;
    if (in.timer >= m_count)
        return;
    m_lines[in.timer].hasFaded = true;
    if (!m_isActive)
        FrFade(GetFrame(in.timer), 0, 1, 0, SECONDS);
}

void Log::SetActive(const GmChatLogActiveMsg& in)
{
    m_isActive = in.isActive;
    const FrameId view = Child(VIEW);
    FrSendMessage(view, CtlViewShowBarsMsg{in.isActive});
    FrIgnoreMouse(view);
    if (in.isActive)
        FrSetMouseMask(view, FR_MOUSE_LEFT | FR_MOUSE_HOVER | FR_MOUSE_WHEEL);
    for (uint32_t line = 0; line < m_count; ++line)
    {
        if (in.isActive)
            SetAlpha(line, 1);
        ShowLine(line);
    }
    if (!in.isActive)
        ScrollToEnd();
}

void Log::ChangeFlag(const FlagChanged& in)
{
    if (in.row < PR_FLAG_HIDE_CHANNEL_0 || in.row > PR_FLAG_HIDE_CHANNEL_12)
        return;
    for (uint32_t line = 0; line < m_count; ++line)
    {
        SetAlpha(line, 1);
        FrSendMessage(Child(VIEW), CtlFrameListShowMsg{line, !CtChannelHidden(m_lines[line].channel)});
    }
}

// As long as the player hasn't scrolled up.
void Log::FollowEnd(const CtlViewResized& in)
{
    if (IsAtEnd(in.before.y))
        ScrollToEnd();
}

constexpr FrRow<Log> ROWS[] = {
    FrOn<FrCreateMsg, &Log::Create>,
    FrOn<FrDestroyMsg, &Log::End>,
    FrOn<GmChatLogActiveMsg, &Log::SetActive>,
    FrOn<FrTimerMsg, &Log::FadeLine>,
    FrOn<FrTextMsg, &Log::Decode>,
    FrHear<FrFontTableMsg, &Log::ChangeFontTable>,
    FrFrom<VIEW, CtlFrameListNote, &Log::HearLine>,
    FrFrom<VIEW, CtlViewResized, &Log::FollowEnd>,
    // what is said
    FrHear<ChatLine, &Log::Hear<ChatLine>>,
    FrHear<SpeakerLine, &Log::Hear<SpeakerLine>>,
    FrHear<SenderLine, &Log::Hear<SenderLine>>,
    FrHear<PlayerLine, &Log::Hear<PlayerLine>>,
    // what the player wants to see of it
    FrHear<FilterChanged, &Log::WriteAgain>,
    FrHear<FlagChanged, &Log::ChangeFlag>,
};
}

constinit const FrClass GmChatLogProc = {.rows = ROWS};
constinit const FrClass GmChatStoreProc = {.rows = STORE_ROWS};

uint32_t GmChatChannelTextColor(uint32_t channel)
{
    return ColorsOf(channel).text;
}

uint32_t GmChatChannelLinkColor(uint32_t channel)
{
    return ColorsOf(channel).link;
}

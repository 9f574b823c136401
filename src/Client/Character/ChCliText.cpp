// Texts that the server sends: lines for the chat, which arrive in pieces, talks, and what stands over the picture.
#include "Client/Character/ChCliInt.h"

#include "Client/Chat/CommCli.h"
#include "Client/Friend/Friend.h"
#include "Events/ChatEvents.h"
#include "Text/TextNames.h"

namespace
{
// A line, once all of its pieces are there.
class Line
{
public:
    Line() : m_text(s_client->texts.chat.Take()) {}

    // What a player may see of it: nothing from somebody who is ignored, or when it can't be decoded.
    CodedText Show(const char16_t* from = nullptr) const
    {
        if (m_text.IsEmpty())
            return {};
        if (!TextIsCoded(m_text.Data()))
        {
            LogPrint(LOG_FAILURE, "Invalid coded string received from server");
            return {};
        }
        if (from && *from && FriendIsIgnored(from))
            return {};
        return TextMapParams(CodedText(m_text.Data()),
                             [](uint32_t player) { return CharCliPlayerGetName(PlayerId{player}); });
    }

private:
    Array<char16_t> m_text;
};

// In some languages a line depends on who says it.
CodedText WithSex(CodedText line, PlayerId player)
{
    const PlayerId speaker = player == PlayerId{} ? MsCliGetPlayerNumber() : player;
    const CharPlayer* found = speaker == PlayerId{} ? nullptr : s_client->players.Find(speaker);
    if (!found)
        return line;
    const uint32_t sex = CharDataGetField(APPEARANCE_SEX, found->definition.appearance);
    return TextEncodeAppend(line, sex ? TEXT_FEMALE_SUBJECT : TEXT_MALE_SUBJECT);
}

const char16_t* NameOf(PlayerId player)
{
    return player == PlayerId{} ? nullptr : CharCliPlayerGetPlainName(player);
}

struct Receiver
{
    // --- Lines for the chat: the message that ends the pieces says whose it is ---

    static void On(const In::ChatPiece& in) { s_client->texts.chat.Add(in.text); }
    static void On(const In::ChatLine& in)
    {
        const Line line;
        if (const CodedText text = line.Show(NameOf(in.player)); text && IsChannel(in))
            GamePost(ChatLine{in.channel, WithSex(text, in.player)});
    }
    static void On(const In::ChatSpeakerLine& in)
    {
        const Line line;
        if (const CodedText text = line.Show(); text && IsChannel(in))
            GamePost(SpeakerLine{in.channel, text, ClientCheckText(in.name), in.agent, false});
    }
    static void On(const In::ChatSenderLine& in)
    {
        const Line line;
        if (const CodedText text = line.Show(in.sender); text && IsChannel(in))
            GamePost(SenderLine{in.channel, text, in.sender, in.tag});
    }
    static void On(const In::ChatPlayerLine& in)
    {
        const Line line;
        if (const CodedText text = line.Show(NameOf(in.player)); text && IsChannel(in))
            GamePost(PlayerLine{in.channel, text, in.player});
    }
    template <typename Message>
    static bool IsChannel(const Message& in)
    {
        if (in.channel >= CHAT_CHANNELS)
            ClientRefuse(in);
        return in.channel < CHAT_CHANNELS;
    }

    // --- Talks ---

    static void On(const In::DialogPiece& in) { s_client->texts.dialog.Add(in.text); }
    static void On(const In::DialogText& in)
    {
        const Array<char16_t> text = s_client->texts.dialog.Take();
        if (!text.IsEmpty() && !TextIsCoded(text.Data()))
            return ClientRefuse(in);
        if (s_client->own)
            CharAgentFace(*s_client->own, in.agent);
        GamePost(Conversation{true, in.agent, text.Data()});
    }
    static void On(const In::DialogAnswerOffer& in)
    {
        if (!TextIsCoded(in.text))
            return ClientRefuse(in);
        const SkillId skill = IdNumber(in.skill) < SKILL_COUNT ? in.skill : SkillId{};
        GamePost(DialogAnswerOffered{in.kind, in.text, in.answer, skill});
    }

    // --- Over the picture ---

    static void On(const In::Announcement& in)
    {
        if (!TextIsCoded(in.text))
            return ClientRefuse(in);
        GamePost(Announcement{in.text});
    }
    static void On(const In::ScreenLine& in)
    {
        constexpr float USUAL_TIME = -1;
        GamePost(ScreenLine{ClientCheckText(in.title), ClientCheckText(in.text), in.kind, USUAL_TIME, in.color});
    }

    // --- The account's name, with values that belong to it ---

    static void On(const In::NamedValuesCreate& in)
    {
        if (Named())
            return ClientRefuse(in);
        Named() = {in.name.units, in.values};
        GamePost(NamedValuesCreated{&*Named()});
    }
    static void On(const In::NamedValuesRename& in)
    {
        if (!Named())
            return ClientRefuse(in);
        Named()->name = in.name;
        GamePost(NamedValuesRenamed{&*Named()});
    }
    static void On(const In::NamedValuesSet& in)
    {
        if (!Named())
            return ClientRefuse(in);
        Named()->values = in.values;
        GamePost(NamedValuesChanged{&*Named()});
    }
    static std::optional<CharCliNamedValues>& Named() { return s_client->texts.namedValues; }
};
const GameReceiver<Receiver> s_receiver;
}

const CharCliNamedValues* CharCliGetNamedValues()
{
    const std::optional<CharCliNamedValues>& values = s_client->texts.namedValues;
    return values ? &*values : nullptr;
}

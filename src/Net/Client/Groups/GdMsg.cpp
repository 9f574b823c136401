#include "Net/Client/Groups/GdMsg.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Str.h"
#include "Net/Client/Groups/CharCliMsgHandlers.h"

namespace
{
// Far more than any text has; what a server sends beyond it is dropped.
constexpr size_t MOST_TEXT = 65536;

constinit GdCliMsgHandlers s_client;

// A text that comes in pieces, with its terminator; empty when there is none.
constinit Array<char16_t> s_text{ArrayStep{128}};

void AppendText(const char16_t* piece)
{
    const size_t size = StrLenW(piece) + 1;
    if (s_text.Count() + size > MOST_TEXT)
        return LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "A text of the server is too long");
    if (!s_text.IsEmpty())
        s_text.Pop();
    s_text.Append(std::span(piece, size));
}

struct Receiver
{
    static void On(const GameIn<264>& in) { s_client.kindDefine(in.kind, in.modelFile, in.flags, in.scale, in.name); }
    static void On(const GameIn<265>& in) { s_client.kindFlag(in.kind); }
    static void On(const GameIn<266>& in) { s_client.text(in.value, in.text); }
    static void On(const GameIn<267>& in) { CharCliGetMsgHandlers().textNotice(in.a, in.text, in.b, in.c); }
    static void On(const GameIn<268>& in) { AppendText(in.text); }
    static void On(const GameIn<269>& in)
    {
        s_client.textDone(in.value, s_text.Data());
        s_text.Free();
    }
    static void On(const GameIn<270>& in) { s_client.launch(in.agent); }
    static void On(const GameIn<271>& in) { s_client.propAnimate(in.propKey, in.playIndex, in.flags); }
    static void On(const GameIn<272>& in) { s_client.propColor(in.propKey, in.color); }
    static void On(const GameIn<273>& in) { s_client.propTeam(in.propKey, in.party); }
    static void On(const GameIn<274>& in) { s_client.propGates(in.propKey, in.states, in.mask); }
    static void On(const GameIn<275>& in) { s_client.color(in.agent, in.color); }
    static void On(const GameIn<276>& in) { s_client.name(in.agent, in.name); }
    static void On(const GameIn<277>& in) { s_client.team(in.agent, in.party); }
    static void On(const GameIn<278>& in) { s_client.flags(in.agent, in.flags); }
};

const GameGroup<GameIds{}, GameIdsTo(264, 278), Receiver> s_group;
}

GdCliMsgHandlers& GdCliGetMsgHandlers()
{
    return s_client;
}

void GdCliMsgForgetText()
{
    s_text.Free();
}

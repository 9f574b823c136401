// What all client modules are made of. Each keeps what the server says in one state, takes its messages with receivers,
// answers questions about it, and posts events when it changes.
//
//     struct TradeState { ... };
//     const ClientModule<TradeState, PropSlot::TRADE> s_trade;
//
//     struct Receiver
//     {
//         static void On(const In::TradePartnerGold& in)
//         {
//             s_trade->partnerGold = in.gold;
//             GamePost(TradePartnerSubmitted{in.gold});
//         }
//     };
//     const GameReceiver<Receiver> s_receiver;
//
// What a server sends is compared with what it can be before anything is done with it. What doesn't fit changes nothing
// and leaves one line in the log (ClientRefuse). ED_CHECK is for what callers pass.
#pragma once

#include "Base/rtl/Ids.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Prop.h"
#include "Events/GamePost.h"
#include "Net/Client/Groups/GameMsg.h"
#include "Text/TextApi.h"

#include <string>

// A module's state lives as long as the module context, and is handed out here. `State{}` is the module as it starts. One
// that has to do more then, such as registering a type of agents, says so:  static void Begin();
template <typename State, PropSlot SLOT>
class ClientModule
{
public:
    ClientModule() : m_module(SLOT, Create, Destroy) {}

    State* operator->() const { return PropGet<State>(SLOT); }
    State& operator*() const { return *PropGet<State>(SLOT); }
    explicit operator bool() const { return PropGet<State>(SLOT) != nullptr; }     // no context, no state

private:
    static void* Create()
    {
        if constexpr (requires { State::Begin(); })
            State::Begin();
        return new State;
    }
    static void Destroy(void* state) { delete static_cast<State*>(state); }

    PropModule m_module;
};

// A message that doesn't fit what the client knows is dropped:  if (!known) return ClientRefuse(in);
template <typename Message>
void ClientRefuse(const Message& in)
{
    LogPrintOnce(LOG_FAILURE, __FILE__, Message::ID, "Message %u of the server doesn't fit and is dropped",
                 in.messageId);
}

// A text of the server, to be kept: empty when it can't be decoded.
inline std::u16string ClientKeepText(const char16_t* text)
{
    return TextIsCoded(text) ? text : u"";
}

// A text of the server that is only passed on: none when it can't be decoded.
inline CodedText ClientCheckText(const char16_t* text)
{
    return TextIsCoded(text) ? CodedText(text) : CodedText();
}

// A text that was kept, for whoever shows it: none when it is empty.
inline CodedText ClientText(const std::u16string& kept)
{
    return kept.empty() ? CodedText() : CodedText(kept.c_str());
}

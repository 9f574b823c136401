// Windows that keep nothing of the game's state, and ask for it anew when something has changed:
//
//     class GuRoster : public GmPlain
//     {
//     public:
//         void Create();
//         void Refresh() override;     // reads the client module, writes the children
//     };
//     constexpr FrRow<GuRoster> ROWS[] = {
//         FrOn<FrCreateMsg, &GuRoster::Create>,
//         FrHear<GuildMemberChanged, &GuRoster::Later>,
//     };
//
// However many events come, there is one refresh before the next picture. The first one comes by itself, when the window
// is there.
#pragma once

#include "Events/AgentEvents.h"
#include "Ui/Game/Shared/Window/GmAwait.h"
#include "Ui/Game/Shared/Window/GmLate.h"

class GmPlain : public GmLate
{
public:
    static const FrRows SHARED;

    // Of what GmAwait waits for. A server that is silent may hear of it yet, and would do once more what it is asked again.
    void MissAnswer() { m_isServerSilent ? GmAwaitOn(Frame()) : Later(); }
    void HearSilence(const ServerSilence& in) { m_isServerSilent = in.isSilent; }

protected:
    bool m_isServerSilent = false;
};

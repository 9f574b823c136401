#include "Net/Client/Groups/CiMsg.h"

namespace
{
constinit CiCliMsgHandlers s_client;

struct Receiver
{
    static void On(const GameIn<255>&) { s_client.skipConfirmed(); }
    static void On(const GameIn<256>& in) { s_client.notice256(in.a, in.b); }
    static void On(const GameIn<257>& in) { s_client.sceneStart(in.scene); }
    static void On(const GameIn<258>& in) { s_client.startEmpty(in.announce); }
    static void On(const GameIn<259>& in) { s_client.characterDefine(in.token, in.agent, in.name); }
    static void On(const GameIn<260>&) { s_client.start(); }
    static void On(const GameIn<261>& in) { s_client.scriptPiece(in.bytes); }
    static void On(const GameIn<262>&) { s_client.scriptMayEnd(); }
};

const GameGroup<GameIdsTo(102, 102), GameIdsTo(255, 262), Receiver> s_group;
}

void CiCliMsgSend102()
{
    GameSend(GameOut<102>{});
}

CiCliMsgHandlers& CiCliGetMsgHandlers()
{
    return s_client;
}

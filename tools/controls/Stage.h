// The game server of a board: what it says reaches the windows there. It ends with the board.
//
//     GameServer& server = BoardServer(board);
//     server.Enter(InstanceKind::TOWN);
#pragma once

#include "../Support/Server.h"
#include "Board.h"

FR_MESSAGE(64, BoardStageMsg, GameServer* server;);

class BoardStage : public CtlInstance
{
public:
    void Tell(BoardStageMsg& in) { in.server = &m_server; }

private:
    GameServer m_server;
};
inline constexpr FrRow<BoardStage> BOARD_STAGE_ROWS[] = {FrOn<BoardStageMsg, &BoardStage::Tell>};
inline constinit const FrClass BOARD_STAGE = {.rows = BOARD_STAGE_ROWS};

inline GameServer& BoardServer(const Board& board)
{
    const FrameId stage = FrCreate(board.Frame(), {.id = UINT32_MAX, .proc = &BOARD_STAGE, .style = FR_STYLE_HIDDEN});
    return *FrSendMessage(stage, BoardStageMsg{}).server;
}

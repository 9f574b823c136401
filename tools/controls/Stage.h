// The game server of a board: what it says reaches the windows there. It ends with the board.
//
//     GameServer& server = BoardServer(board);
//     server.Enter(InstanceKind::TOWN);
#pragma once

#include "../Support/Server.h"
#include "Board.h"
#include "Model/CpsApi.h"

FR_MESSAGE(64, BoardStageMsg, GameServer* server;);

class BoardStage : public CtlInstance
{
public:
    void Tell(BoardStageMsg& in) { in.server = &m_server; }
    void Render(const FrRenderMsg& in) { ModelAdvanceTime(in.seconds); }     // as the world does

private:
    GameServer m_server;
};
inline constexpr FrRow<BoardStage> BOARD_STAGE_ROWS[] = {FrOn<BoardStageMsg, &BoardStage::Tell>,
                                                         FrHear<FrRenderMsg, &BoardStage::Render>};
inline constinit const FrClass BOARD_STAGE = {.rows = BOARD_STAGE_ROWS};

inline GameServer& BoardServer(const Board& board)
{
    constexpr FileId COMPOSITES{13290};     // what people wear
    CompositeInitialize(COMPOSITES);
    const FrameId stage = FrCreate(board.Frame(), {.id = UINT32_MAX, .proc = &BOARD_STAGE, .style = FR_STYLE_HIDDEN});
    return *FrSendMessage(stage, BoardStageMsg{}).server;
}

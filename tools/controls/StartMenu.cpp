#include "../Support/Server.h"
#include "Board.h"
#include "Ui/Game/Menu/GmHelpGuide.h"
#include "Ui/Game/Menu/GmStartMenu.h"
#include "Ui/Game/Menu/GmStartMenuBar.h"
#include "Ui/Game/Shared/Window/GmContext.h"
#include "Ui/Game/Shared/Window/GmHelpGuideHistory.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
// A screen with a bar in each corner.
class Corners : public CtlInstance
{
public:
    void Create()
    {
        m_server.Enter(InstanceKind::TOWN);
        for (uint32_t corner = 0; corner < 4; ++corner)
            FrCreate(Frame(), {.id = corner, .proc = &GmStartMenuBarProc, .style = FR_STYLE_WINDOW});
        for (uint32_t entry = 0; entry < 3; ++entry)
            GmStartMenuCreateShortcut(entry, Frame(), 4 + entry);
    }
    void Arrange(const FrLayoutMsg& in)
    {
        constexpr float EDGE = 8, WIDTH = 84, HEIGHT = 21, ICON = 24;
        for (uint32_t corner = 0; corner < 4; ++corner)
        {
            const float x = corner & 1 ? in.width - EDGE - WIDTH : EDGE;
            const float y = corner & 2 ? in.height - EDGE - HEIGHT : EDGE;
            FrSetPlacement(Child(corner), {x, y, x + WIDTH, y + HEIGHT});
        }
        for (uint32_t icon = 0; icon < 3; ++icon)
        {
            const float x = in.width / 2 + ICON * 2 * static_cast<float>(icon);
            FrSetPlacement(Child(4 + icon), {x, in.height / 2, x + ICON, in.height / 2 + ICON});
        }
    }

private:
    GameServer m_server;
};
constexpr FrRow<Corners> CORNERS_ROWS[] = {FrOn<FrCreateMsg, &Corners::Create>, FrOn<FrLayoutMsg, &Corners::Arrange>};
constinit const FrClass CORNERS = {.rows = CORNERS_ROWS};

void BuildStartMenu(Board& board)
{
    board.Row(u"The menu opens toward the middle");
    const FrameId corners = board.Add(CORNERS, {900, 800});
    board.Play(
        [=](User& user)
        {
            user.Click(FrGetChild(corners, 1));
            user.Wait(0.5f);
            user.Move(FrGetChild(FrGetChild(FrGetChild(corners, 1), 0), 6));
        });
    constexpr struct
    {
        const char* name;
        uint32_t corner;
    } OTHERS[] = {{"lower-left", 0}, {"upper-left", 2}, {"upper-right", 3}};
    for (const auto& other : OTHERS)
        board.Play(other.name,
                   [=](User& user)
                   {
                       user.Click(FrGetChild(corners, other.corner));
                       user.Wait(0.5f);
                   });
}
const BoardEntry s_startMenu("start-menu", BuildStartMenu);

class Help : public CtlInstance
{
public:
    void Create()
    {
        m_server.Enter(InstanceKind::TOWN);
        for (const uint32_t skill : {180, 186, 192})
            GmHelpGuideNoteSkill(SkillId{skill});
        for (const uint32_t map : {2, 3})
            GmHelpGuideNoteMission(MapId{map}, 0);
        UiCtlDlgDress(FrCreate(Frame(), {.proc = &GmHelpGuideProc, .style = FR_STYLE_FILL}), TEXT_HELP_TITLE);
    }

private:
    GameServer m_server;
};
constexpr FrRow<Help> HELP_ROWS[] = {FrOn<FrCreateMsg, &Help::Create>};
constinit const FrClass HELP = {.rows = HELP_ROWS};

void BuildHelp(Board& board)
{
    board.Row(u"The help guide");
    board.Add(HELP, {400, 440});
    board.Play([](User& user) { user.Wait(0.5f); });
}
const BoardEntry s_help("help-guide", BuildHelp);
}

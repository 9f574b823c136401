#include "Hands.h"

#include "Measured/Keys.h"

#include "Platform/Evt/EvtApi.h"
#include "Ui/Game/Party/GmSelectMission.h"
#include "Ui/Game/View/GmView.h"
#include "Ui/Game/View/GmWindowTable.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <sys/socket.h>
#include <sys/un.h>
#include <thread>
#include <unistd.h>
#include <utility>

namespace
{
constexpr const char* SCREENS[] = {"ACCOUNT_EDIT", "LOGIN",   "CHOOSING", "NEW_KIND",     "CREATION", "PREGAME",
                                   "STORE",        "LOADING", "GAME",     "LEAVING_GAME", "NONE"};
constexpr const char* PASSWORD = "throw-away";     // of the realm's account
constexpr std::chrono::milliseconds PATIENCE{500};
constexpr std::chrono::seconds MOST_WAIT{90};

// It has nothing to show but the missions that it gets: servers name them, once one wants to leave a town.
FrameId OpenMissions()
{
    static constexpr MapId MAPS[] = {MapId{1}, MapId{2}, MapId{12}};
    static const GmMissionOption OPTIONS[] = {{0, TextId{1}, TextId{2}}, {1, TextId{2}, TextId{1}}};
    return GmWindowOpen(GmWindow::SELECT_MISSION, GmSelectMissionParam{MAPS, OPTIONS});
}

GmWindow ReadWindow(std::istringstream& words)
{
    std::string name;
    words >> name;
    uint32_t window = 0;
    while (window < uint32_t(GmWindow::COUNT) && name != SightWindowName(window))
        ++window;
    return GmWindow(window);
}

// Heroes and pets have windows of their own, which only keys and the party's list open for them.
bool IsOfFollower(GmWindow window)
{
    return window <= GmWindow::AGENT_COMMANDER_7 ||
           (window >= GmWindow::PET_COMMANDER && window <= GmWindow::PET_COMMANDER_HERO_7);
}

template <typename Number>
Number ReadNumber(std::istringstream& words, Number otherwise)
{
    Number number = {};
    return words >> number ? number : otherwise;
}
}

const char* ScreenName(UiScreen screen)
{
    return SCREENS[uint32_t(screen)];
}

void Hands::Begin(const std::string& deed)
{
    static constexpr struct
    {
        const char* name;
        void (Hands::*act)(Words& words);
    } VERBS[] = {{"open", &Hands::Open},        {"close", &Hands::Close},  {"take", &Hands::Take},
                 {"drop", &Hands::Drop},        {"click", &Hands::Click},  {"twice", &Hands::ClickTwice},
                 {"right", &Hands::ClickRight}, {"roll", &Hands::Roll},    {"type", &Hands::TypeLetters},
                 {"press", &Hands::PressKey},   {"hold", &Hands::HoldKey}, {"free", &Hands::FreeKey},
                 {"size", &Hands::Resize},      {"look", &Hands::Look},    {"realm", &Hands::Command},
                 {"point", &Hands::Point},      {"turn", &Hands::Turn},    {"rest", &Hands::Rest},
                 {"see", &Hands::WaitFor}};
    Words words(deed.substr(0, deed.find(" #")));
    std::string name;
    words >> name;
    const auto* verb = std::ranges::find_if(VERBS, [&](const auto& each) { return name == each.name; });
    if (verb == std::end(VERBS))
        std::fprintf(stderr, "Nobody knows how to %s\n", deed.c_str());
    else
        (this->*verb->act)(words);
    constexpr int FRAMES = 2;     // until its effect can be seen
    for (int i = 0; i < FRAMES; ++i)
        Then([] {});
}

void Hands::GoOn()
{
    const std::function<void()> step = std::move(m_steps.front());
    m_steps.pop_front();
    step();
}

// --- Windows ---

void Hands::Open(Words& words)
{
    const GmWindow window = ReadWindow(words);
    if (window == GmWindow::SELECT_MISSION)
        OpenMissions();
    else if (window != GmWindow::COUNT && !IsOfFollower(window))
        GmWindowOpen(window);
    else if (window != GmWindow::COUNT && GmWindowFind(window) == FrameId{})
        FrSendMessage(GmViewGetFrame(), FrKeyDownMsg{{GmWindowGetRow(window).key}});
}
void Hands::Close(Words& words)
{
    if (const GmWindow window = ReadWindow(words); window != GmWindow::COUNT)
        GmWindowClose(window);
}

void Hands::Resize(Words& words)
{
    const auto width = ReadNumber<uint32_t>(words, 1024), height = ReadNumber<uint32_t>(words, 768);
    if (m_resize)
        m_resize({width, height});
}
void Hands::Look(Words& words)
{
    std::string where;
    if (words >> where && where == "around")
    {
        for (const Thing& thing : SightNow().things)
            std::fprintf(stderr, "He sees %s: %s\n", thing.place.c_str(), thing.kind.c_str());
        return;
    }
    OsInputPostEntry({0, WM_KILLFOCUS, 0, 0, nullptr});
    Then([] { OsInputPostEntry({0, WM_SETFOCUS, 0, 0, nullptr}); });
}

// --- The mouse ---

Hands::Target Hands::Read(Words& words)
{
    std::string place;
    words >> place;
    const float x = ReadNumber(words, 0.5f), y = ReadNumber(words, 0.5f);
    return {SightFind(place), place.starts_with('@') ? SightSpotOf(place).value_or(Spot{}) : Spot{x, y}};
}

void Hands::PointAt(const Target& target)
{
    m_mouse = SightPixel(target.frame, target.spot);
    Mouse(WM_MOUSEMOVE);
}
void Hands::Pull(int pixels)
{
    m_mouse = {m_mouse.x + pixels, m_mouse.y + pixels};
    Mouse(WM_MOUSEMOVE);
}
void Hands::Mouse(UINT message, WPARAM parameter) const
{
    OsInputPostEntry({0, message, parameter, static_cast<LPARAM>(m_mouse.y << 16 | (m_mouse.x & 0xFFFF)), nullptr});
}

void Hands::Click(Words& words, UINT down, UINT up, UINT again)
{
    const Target target = Read(words);
    if (target.frame == FrameId{})
        return;
    PointAt(target);
    Then(
        [=, this]
        {
            Mouse(down);
            Mouse(up);
            if (!again)
                return;
            Mouse(again);
            Mouse(up);
        });
}

void Hands::Take(Words& words)
{
    const Target target = Read(words);
    if (target.frame == FrameId{})
        return;
    PointAt(target);
    Then([this] { Mouse(WM_LBUTTONDOWN); });
    for (const int pixels : {4, 8})     // a hand that only trembles takes nothing
        Then([=, this] { Pull(pixels); });
}
void Hands::Drop(Words& words)
{
    const Target target = Read(words);
    if (target.frame != FrameId{})
        PointAt(target);
    Then([this] { Pull(1); });
    Then([this] { Mouse(WM_LBUTTONUP); });
}

void Hands::Turn(Words& words)
{
    PointAt(Read(words));
    Then([this] { Mouse(WM_RBUTTONDOWN); });
    for (const int pixels : {8, 40, -120})
        Then([=, this] { Pull(pixels); });
    Then([this] { Mouse(WM_RBUTTONUP); });
}

void Hands::Roll(Words& words)
{
    const Target target = Read(words);
    constexpr int NOTCH = 120;
    PointAt(target);
    Then([this] { Mouse(WM_MOUSEWHEEL, static_cast<WPARAM>(NOTCH) << 16); });
    Then([this] { Mouse(WM_MOUSEWHEEL, static_cast<WPARAM>(-2 * NOTCH) << 16); });
}

// --- Keys ---

void Hands::TypeLetters(Words& words)
{
    std::string text;
    std::getline(words >> std::ws, text);
    ::Type(text);
}
void Hands::PressKey(Words& words)
{
    ::Press(ReadNumber<WPARAM>(words, VK_RETURN));
}
void Hands::HoldKey(Words& words)
{
    PostKey(WM_KEYDOWN, ReadNumber<WPARAM>(words, VK_SHIFT));
}
void Hands::FreeKey(Words& words)
{
    PostKey(WM_KEYUP, ReadNumber<WPARAM>(words, VK_SHIFT));
}

// --- Others ---

// Nobody waits for the answer: what it changes comes at any moment, as from others.
void Hands::Command(Words& words)
{
    std::string command;
    std::getline(words >> std::ws, command);
    if (m_door.empty())
        return;
    std::thread(
        [door = m_door, line = command + '\n']
        {
            sockaddr_un address = {AF_UNIX, {}};
            std::strncpy(address.sun_path, door.c_str(), sizeof address.sun_path - 1);
            const int realm = socket(AF_UNIX, SOCK_STREAM, 0);
            char answer[200];
            ssize_t size = -1;
            if (connect(realm, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0 &&
                write(realm, line.data(), line.size()) > 0)
                size = read(realm, answer, sizeof answer);
            if (size < 0)
                std::fprintf(stderr, "The realm doesn't hear: %s", line.c_str());
            else
                std::fprintf(stderr, "%.*s: the realm says %.*s\n", int(line.size() - 1), line.c_str(), int(size),
                             answer);
            close(realm);
        })
        .detach();
}

void Hands::Rest(Words& words)
{
    const auto end = Clock::now() + std::chrono::milliseconds(ReadNumber(words, 0));
    Then([=, this] { RestUntil(end); });
}
void Hands::RestUntil(Clock::time_point end)
{
    if (Clock::now() < end)
        m_steps.push_front([=, this] { RestUntil(end); });
}

// As long as it needs; but who never gets there does something else, as who plays already when he shall see the characters.
void Hands::WaitFor(Words& words)
{
    std::string name;
    words >> name;
    const bool isPast = UiGetState() == UiScreen::GAME && name != ScreenName(UiScreen::GAME);
    const auto end = Clock::now() + (isPast ? PATIENCE : MOST_WAIT);
    Then([=, this] { GoOnUntil(name, end, isPast ? end : Clock::now()); });
}
void Hands::GoOnUntil(const std::string& name, Clock::time_point end, Clock::time_point next)
{
    const Clock::time_point now = Clock::now();
    const UiScreen screen = UiGetState();
    if (name == ScreenName(screen) || now > end)
        return;
    if (now >= next)
    {
        next = now + PATIENCE;
        GoTowardGame(screen);
    }
    m_steps.push_front([=, this] { GoOnUntil(name, end, next); });
}

// What each screen and its messages ask for.
void Hands::GoTowardGame(UiScreen screen)
{
    constexpr uint32_t ESCAPES = 10;     // from what Enter doesn't end
    constexpr uint32_t MOST_MADE = 10;
    const bool isMaking = screen == UiScreen::NEW_KIND || screen == UiScreen::CREATION;
    if (!std::exchange(m_isMaking, isMaking) && isMaking && ++m_made == MOST_MADE)
    {
        std::fprintf(stderr, "He has deleted his hero\n");
        return EvtRequestQuit();
    }
    ++m_tries;
    if (screen == UiScreen::LOGIN && m_tries % 2)
        ::Type(PASSWORD);
    if (isMaking && m_tries % 2)
        return ::Press(VK_F1 + 11);     // out of it, after a question
    ::Press(m_tries % ESCAPES ? VK_RETURN : VK_ESCAPE);
}

#include "Win/ForeignInt.h"

#include "Win/File.h"
#include "Win/Ghost.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <memory>
#include <mutex>

#include <unistd.h>
#include <xcb/xcb.h>

namespace
{
constexpr uint32_t LONGEST_PROPERTY = 16384;     // words

template <typename Reply>
using Owned = std::unique_ptr<Reply, decltype(&free)>;

// One connection for the process, opened by the first question. It is never closed: threads may ask to the end.
struct Display
{
    xcb_connection_t* connection = nullptr;
    xcb_window_t root = 0;

    Display()
    {
        const char* name = getenv("DISPLAY");
        if (!name || !*name)
            return;
        connection = xcb_connect(nullptr, nullptr);
        if (xcb_connection_has_error(connection))
        {
            xcb_disconnect(connection);
            connection = nullptr;
            return;
        }
        root = xcb_setup_roots_iterator(xcb_get_setup(connection)).data->root;
    }
};

const Display& TheDisplay()
{
    static Display* display = new Display;
    return *display;
}

xcb_atom_t Atom(const char* name)
{
    const Display& display = TheDisplay();
    const auto cookie = xcb_intern_atom(display.connection, 0, static_cast<uint16_t>(strlen(name)), name);
    const Owned<xcb_intern_atom_reply_t> reply(xcb_intern_atom_reply(display.connection, cookie, nullptr), free);
    return reply ? reply->atom : xcb_atom_t{XCB_ATOM_NONE};
}

// A property's bytes; empty when the window or the property is missing.
std::string Property(xcb_window_t window, const char* name)
{
    const Display& display = TheDisplay();
    if (!display.connection)
        return {};
    const auto cookie =
        xcb_get_property(display.connection, 0, window, Atom(name), XCB_GET_PROPERTY_TYPE_ANY, 0, LONGEST_PROPERTY);
    const Owned<xcb_get_property_reply_t> reply(xcb_get_property_reply(display.connection, cookie, nullptr), free);
    if (!reply)
        return {};
    return {static_cast<const char*>(xcb_get_property_value(reply.get())),
            static_cast<size_t>(xcb_get_property_value_length(reply.get()))};
}

DWORD FirstWord(const std::string& bytes)
{
    DWORD word = 0;
    if (bytes.size() >= sizeof(word))
        memcpy(&word, bytes.data(), sizeof(word));
    return word;
}

// Linux key numbers follow the PC scan codes up to F12; extended keys have numbers of their own.
int LinuxKey(int scanCode)
{
    switch (scanCode)
    {
    case 0x11D:     // right Ctrl
        return 97;
    case 0x138:     // right Alt
        return 100;
    case 0x148:
        return 103;
    case 0x14B:
        return 105;
    case 0x14D:
        return 106;
    case 0x150:
        return 108;
    default:
        return scanCode < 0x59 ? scanCode : 0;
    }
}

// The property holds rules, model, layouts, variants and options, each with a terminator. Several layouts are joined by
// commas, and so are their variants: the first ones count.
std::string ReadLayout()
{
    constexpr size_t LAYOUTS = 2, VARIANTS = 3;
    const std::string names = Property(TheDisplay().root, "_XKB_RULES_NAMES");
    std::string fields[VARIANTS + 1];
    size_t start = 0;
    for (std::string& field : fields)
    {
        const size_t end = names.find('\0', start);
        if (end == std::string::npos)
            break;
        field = names.substr(start, end - start);
        field.resize(std::min(field.find(','), field.size()));
        start = end + 1;
    }
    return fields[LAYOUTS] + (fields[VARIANTS].empty() ? "" : "(" + fields[VARIANTS] + ")");
}

// The game may ask for it in every frame, and reading it means waiting for the display: so it is kept until the display
// tells of a change.
struct Layout
{
    std::mutex lock;
    std::string name;
    bool isWatched = false;
    bool isKnown = false;
};

uint32_t DisplayId(HWND window)
{
    return static_cast<uint32_t>(reinterpret_cast<uintptr_t>(window)) & ~FOREIGN_WINDOW;
}
}     // namespace

std::vector<HWND> WinForeignWindows()
{
    const std::string list = Property(TheDisplay().root, "_NET_CLIENT_LIST");
    std::vector<HWND> windows;
    for (size_t at = 0; at + sizeof(uint32_t) <= list.size(); at += sizeof(uint32_t))
    {
        const auto window = reinterpret_cast<HWND>(uintptr_t{FirstWord(list.substr(at)) | FOREIGN_WINDOW});
        if (WinForeignProcess(window) != static_cast<DWORD>(getpid()))
            windows.push_back(window);
    }
    return windows;
}

bool WinForeignExists(HWND window)
{
    for (const HWND existing : WinForeignWindows())
        if (existing == window)
            return true;
    return false;
}

// The property holds two names, each with a terminator. With us, the second one is the program's.
std::u16string WinForeignClass(HWND window)
{
    const std::string names = Property(DisplayId(window), "WM_CLASS");
    return WinTextFromHost(names.c_str());
}

std::u16string WinForeignTitle(HWND window)
{
    const std::string title = Property(DisplayId(window), "_NET_WM_NAME");
    return WinTextFromHost(title.empty() ? Property(DisplayId(window), "WM_NAME") : title);
}

DWORD WinForeignProcess(HWND window)
{
    return FirstWord(Property(DisplayId(window), "_NET_WM_PID"));
}

// A process that is stopped or ends has a window as long as the display hears nothing of that.
bool WinAnswers(HWND window)
{
    constexpr unsigned ENDS = 0x4;     // among the flags of a process
    if (!WinIsForeign(window))
        return true;
    std::string text;
    std::getline(std::ifstream("/proc/" + std::to_string(WinForeignProcess(window)) + "/stat"), text);
    const size_t nameEnd = text.rfind(')');
    char state = 0;
    unsigned flags = 0;
    return nameEnd != text.npos && std::sscanf(&text[nameEnd + 1], " %c %*d %*d %*d %*d %*d %u", &state, &flags) == 2 &&
           !std::strchr("TtZX", state) && !(flags & ENDS);
}

bool WinForeignActivate(HWND window)
{
    const Display& display = TheDisplay();
    if (!display.connection)
        return false;
    constexpr uint32_t FROM_A_PAGER = 2;     // the window manager obeys it whoever has the focus
    xcb_client_message_event_t event = {};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 32;
    event.window = DisplayId(window);
    event.type = Atom("_NET_ACTIVE_WINDOW");
    event.data.data32[0] = FROM_A_PAGER;
    xcb_send_event(display.connection, 0, display.root,
                   XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT,
                   reinterpret_cast<const char*>(&event));
    return xcb_flush(display.connection) > 0;
}

WinKeyboard WinForeignKey(int scanCode)
{
    const Display& display = TheDisplay();
    if (!display.connection)
        return WinKeyboard::NO_DISPLAY;
    const auto cookie = xcb_query_keymap(display.connection);
    const Owned<xcb_query_keymap_reply_t> reply(xcb_query_keymap_reply(display.connection, cookie, nullptr), free);
    if (!reply)
        return WinKeyboard::NO_DISPLAY;
    constexpr int FIRST_KEY = 8;     // the display counts its keys from here
    const int key = LinuxKey(scanCode) + FIRST_KEY;
    return key > FIRST_KEY && reply->keys[key / 8] >> key % 8 & 1 ? WinKeyboard::DOWN : WinKeyboard::UP;
}

std::string WinForeignLayout()
{
    const Display& display = TheDisplay();
    if (!display.connection)
        return {};
    static Layout& layout = *new Layout;
    std::lock_guard guard(layout.lock);
    if (!layout.isWatched)
    {
        constexpr uint32_t EVENTS = XCB_EVENT_MASK_PROPERTY_CHANGE;
        xcb_change_window_attributes(display.connection, display.root, XCB_CW_EVENT_MASK, &EVENTS);
        layout.isWatched = true;
    }
    while (Owned<xcb_generic_event_t> event{xcb_poll_for_event(display.connection), free})
        layout.isKnown = false;
    if (!layout.isKnown)
        layout.name = ReadLayout();
    layout.isKnown = true;
    return layout.name;
}

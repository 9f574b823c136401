#include "Win/InputMethod.h"

#include "Win/Detach.h"
#include "Win/DisplayMethod.h"
#include "Win/File.h"
#include "Win/System.h"

#include <algorithm>
#include <atomic>
#include <bitset>
#include <cerrno>
#include <chrono>
#include <cstddef>
#include <cstdio>
#include <cstdlib>
#include <future>
#include <map>
#include <optional>
#include <tuple>
#include <utility>

#include <dbus/dbus.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

namespace
{
using Clock = std::chrono::steady_clock;

// ---------------------------------------------------------------------------------------- the message bus

constexpr const char* BUS = "org.freedesktop.DBus";
constexpr const char* BUS_PATH = "/org/freedesktop/DBus";
constexpr const char* SERVICE = "org.freedesktop.portal.IBus";
constexpr const char* SERVICE_PATH = "/org/freedesktop/IBus";
constexpr const char* PORTAL = "org.freedesktop.IBus.Portal";
constexpr const char* CONTEXT = "org.freedesktop.IBus.InputContext";

struct MessageEnd
{
    void operator()(DBusMessage* message) const { dbus_message_unref(message); }
};
using Message = std::unique_ptr<DBusMessage, MessageEnd>;

constexpr const char* BUS_VARIABLE = "DBUS_SESSION_BUS_ADDRESS";

// Who listens at the other end; nothing when nobody does.
std::optional<uid_t> FindListener(int line)
{
    ucred listener = {};
    socklen_t length = sizeof listener;
    const bool isKnown = getsockopt(line, SOL_SOCKET, SO_PEERCRED, &listener, &length) == 0;
    return isKnown ? std::optional(listener.uid) : std::nullopt;
}

bool IsUsersOwn(std::optional<uid_t> listener)
{
    return listener && (*listener == getuid() || *listener == 0);
}

// The same for a socket of this machine. Never waits for long.
std::optional<uid_t> FindListener(std::string_view name)
{
    constexpr int MOST_TRIES = 20;     // while others call there, too
    sockaddr_un place = {.sun_family = AF_UNIX, .sun_path = {}};
    if (name.size() >= sizeof place.sun_path)
        return {};
    name.copy(place.sun_path, name.size());
    const bool isFile = name[0] != 0;     // whose name has a terminator
    const auto size = static_cast<socklen_t>(offsetof(sockaddr_un, sun_path) + name.size() + isFile);
    const int line = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    int result = -1;
    for (int tries = 0; (result = connect(line, reinterpret_cast<sockaddr*>(&place), size)) != 0 && errno == EAGAIN &&
                        tries < MOST_TRIES;
         ++tries)
        usleep(5000);
    const std::optional<uid_t> listener = result == 0 ? FindListener(line) : std::nullopt;
    close(line);
    return listener;
}

// The place of a bus may be free again after its end, while programs of that session still know it. Another user of the machine
// could listen there then, and would be told what is typed, or never answer.
bool IsUsersBus(const char* address)
{
    DBusAddressEntry** entries = nullptr;
    int count = 0;
    if (!dbus_parse_address(address, &entries, &count, nullptr))
        return false;
    std::optional<uid_t> listener;
    for (int i = 0; i < count && !listener; ++i)
    {
        if (const char* path = dbus_address_entry_get_value(entries[i], "path"))
            listener = FindListener(path);
        else if (const char* name = dbus_address_entry_get_value(entries[i], "abstract"))
            listener = FindListener(std::string(1, '\0') + name);
    }
    dbus_address_entries_free(entries);
    return IsUsersOwn(listener);
}

// The libraries that the program stands on speak to the bus by themselves. Before it begins: no other thread reads the variables
// yet.
[[maybe_unused]] const bool s_isWary = []
{
    const char* address = std::getenv(BUS_VARIABLE);
    const bool isOthers = address && std::string_view(address).starts_with("unix:") && !IsUsersBus(address);
    return isOthers && setenv(BUS_VARIABLE, "unix:path=/dev/null/none", true) == 0;
}();

// The bus as a socket of this machine; other kinds start programs or wait. Empty for none.
std::string BusAddress()
{
    const char* known = std::getenv(BUS_VARIABLE);
    const char* folder = std::getenv("XDG_RUNTIME_DIR");
    const std::string address = known && *known ? known : folder ? "unix:path=" + std::string(folder) + "/bus" : "";
    return address.starts_with("unix:") && IsUsersBus(address.c_str()) ? address : "";
}

// The bus's library reads a little at a time, and a list of candidates is long.
bool HasInput(DBusConnection* bus, int milliseconds)
{
    pollfd socket = {-1, POLLIN, 0};
    return dbus_connection_get_unix_fd(bus, &socket.fd) && poll(&socket, 1, milliseconds) > 0;
}

// Reads what a message holds. What isn't as expected gives nothing, and marks the whole reading as failed.
class Reader
{
public:
    Reader(DBusMessage* message, bool* failed) : m_failed(failed), m_hasPlace(dbus_message_iter_init(message, &m_place))
    {
    }

    bool HasMore() { return Type() != DBUS_TYPE_INVALID; }
    uint32_t Number() { return Basic<dbus_uint32_t>(DBUS_TYPE_UINT32); }
    int32_t Signed() { return Basic<dbus_int32_t>(DBUS_TYPE_INT32); }
    bool Flag() { return Basic<dbus_bool_t>(DBUS_TYPE_BOOLEAN) != 0; }
    std::string Text() { return Named(DBUS_TYPE_STRING); }
    std::string Path() { return Named(DBUS_TYPE_OBJECT_PATH); }
    void Skip()
    {
        if (m_hasPlace)
            dbus_message_iter_next(&m_place);
    }

    Reader Enter(int type)
    {
        Reader inner(m_failed);
        if (Is(type))
        {
            dbus_message_iter_recurse(&m_place, &inner.m_place);
            inner.m_hasPlace = true;
            Skip();
        }
        return inner;
    }
    // Objects come as a variant around their name, their attachments and their own fields.
    Reader EnterObject(const char* name)
    {
        Reader object = Enter(DBUS_TYPE_VARIANT).Enter(DBUS_TYPE_STRUCT);
        if (object.Text() != name)
            *m_failed = true;
        object.Skip();
        return object;
    }

private:
    explicit Reader(bool* failed) : m_failed(failed) {}
    int Type() { return m_hasPlace ? dbus_message_iter_get_arg_type(&m_place) : DBUS_TYPE_INVALID; }
    bool Is(int type)
    {
        if (Type() == type)
            return true;
        *m_failed = true;
        return false;
    }
    template <typename T>
    T Basic(int type)
    {
        T value = {};
        if (!Is(type))
            return value;
        dbus_message_iter_get_basic(&m_place, &value);
        Skip();
        return value;
    }
    std::string Named(int type)
    {
        const char* text = Basic<const char*>(type);
        return text ? text : "";
    }

    DBusMessageIter m_place = {};
    bool* m_failed;
    bool m_hasPlace = false;     // the bus's library ends the program over a place that leads nowhere
};

struct Mark
{
    uint32_t type, start, end;     // in whole characters
};
constexpr uint32_t MARK_BACKGROUND = 3;
struct MarkedText
{
    std::u16string text;
    std::vector<Mark> marks;
};

MarkedText ReadText(Reader& in)
{
    constexpr size_t MOST_MARKS = 256;
    Reader object = in.EnterObject("IBusText");
    MarkedText marked = {WinTextFromHost(object.Text()), {}};
    Reader list = object.EnterObject("IBusAttrList").Enter(DBUS_TYPE_ARRAY);
    while (list.HasMore() && marked.marks.size() < MOST_MARKS)
    {
        Reader mark = list.EnterObject("IBusAttribute");
        const uint32_t type = mark.Number();
        mark.Skip();     // a colour
        const uint32_t start = mark.Number();
        marked.marks.push_back({type, start, mark.Number()});
    }
    return marked;
}

// Places count whole characters there, and 16-bit units here.
uint32_t UnitOf(const std::u16string& text, uint32_t character)
{
    uint32_t unit = 0;
    for (; character && unit < text.size(); --character)
        unit += text[unit] >> 10 == 0xD800 >> 10 && unit + 1 < text.size() ? 2 : 1;
    return unit;
}

// ---------------------------------------------------------------------------------------- keys as the bus names them

constexpr uint32_t SHIFT_BIT = 1, LOCK_BIT = 2, CTRL_BIT = 4, ALT_BIT = 8, SUPER_BIT = 0x40, THIRD_LEVEL_BIT = 0x80;
constexpr uint32_t RELEASED_BIT = 1u << 30;

constexpr struct
{
    int scanCode;
    uint32_t bit;
} MODIFIERS[] = {{0x2A, SHIFT_BIT}, {0x36, SHIFT_BIT},        {0x1D, CTRL_BIT},   {0x11D, CTRL_BIT},
                 {0x38, ALT_BIT},   {0x138, THIRD_LEVEL_BIT}, {0x15B, SUPER_BIT}, {0x15C, SUPER_BIT}};

// Where the host's key codes aren't the PC scan codes.
constexpr struct
{
    int scanCode;
    uint32_t code;
} KEY_CODES[] = {{0x11C, 96},  {0x11D, 97},  {0x135, 98},  {0x137, 99},  {0x138, 100}, {0x147, 102},
                 {0x148, 103}, {0x149, 104}, {0x14B, 105}, {0x14D, 106}, {0x14F, 107}, {0x150, 108},
                 {0x151, 109}, {0x152, 110}, {0x153, 111}, {0x45, 119},  {0x145, 69},  {0x15B, 125},
                 {0x15C, 126}, {0x15D, 127}, {0x70, 93},   {0x71, 123},  {0x72, 122}};

constexpr struct
{
    int scanCode;
    uint32_t symbol;
} KEY_SYMBOLS[] = {
    {0x01, 0xFF1B},  {0x0E, 0xFF08},  {0x0F, 0xFF09},  {0x1C, 0xFF0D},  {0x11C, 0xFF8D}, {0x1D, 0xFFE3},
    {0x11D, 0xFFE4}, {0x2A, 0xFFE1},  {0x36, 0xFFE2},  {0x38, 0xFFE9},  {0x138, 0xFFEA}, {0x3A, 0xFFE5},
    {0x147, 0xFF50}, {0x14B, 0xFF51}, {0x148, 0xFF52}, {0x14D, 0xFF53}, {0x150, 0xFF54}, {0x149, 0xFF55},
    {0x14F, 0xFF57}, {0x151, 0xFF56}, {0x152, 0xFF63}, {0x153, 0xFFFF}, {0x57, 0xFFC8},  {0x58, 0xFFC9},
    {0x70, 0xFF27},  {0x71, 0xFF34},  {0x72, 0xFF31},  {0x15B, 0xFFEB}, {0x15C, 0xFFEC}, {0x15D, 0xFF67},
};

uint32_t CodeOf(int scanCode)
{
    for (const auto& entry : KEY_CODES)
        if (entry.scanCode == scanCode)
            return entry.code;
    return static_cast<uint32_t>(scanCode & 0xFF);
}

int ScanOf(uint32_t code)
{
    for (const auto& entry : KEY_CODES)
        if (entry.code == code)
            return entry.scanCode;
    return static_cast<int>(code & 0x7F);
}

uint32_t SymbolOfCharacter(char16_t character)
{
    constexpr uint32_t OTHER_CHARACTERS = 0x01000000;
    return character < 0x100 ? character : OTHER_CHARACTERS | character;
}

// By what the key types, so that layout, Shift and Caps Lock are in it. 0 for keys that mean nothing by themselves.
uint32_t SymbolOf(const WinKeyAct& key, const std::u16string& text)
{
    constexpr int SCAN_F1 = 0x3B, SCAN_F10 = 0x44;
    constexpr uint32_t SYMBOL_F1 = 0xFFBE;
    constexpr int SCAN_HOME = 0x47, SCAN_DELETE = 0x53, EXTENDED = 0x100;
    const bool isOnPad = text.empty() && !key.character && key.scanCode >= SCAN_HOME && key.scanCode <= SCAN_DELETE;
    const int scanCode = isOnPad ? key.scanCode | EXTENDED : key.scanCode;
    for (const auto& entry : KEY_SYMBOLS)
        if (entry.scanCode == scanCode)
            return entry.symbol;
    if (key.scanCode >= SCAN_F1 && key.scanCode <= SCAN_F10)
        return SYMBOL_F1 + static_cast<uint32_t>(key.scanCode - SCAN_F1);
    return text.size() > 1 ? 0 : SymbolOfCharacter(text.empty() ? key.character : text[0]);
}

// ---------------------------------------------------------------------------------------- the input method

constexpr uintptr_t METHOD_LAYOUT = 0xE0010000;
constexpr LANGID JAPANESE = 0x0411, KOREAN = 0x0412, SIMPLIFIED_CHINESE = 0x0804, TRADITIONAL_CHINESE = 0x0404;

// 0 for languages that are typed without a composition to be shown.
LANGID LanguageOf(std::string_view name)
{
    if (name.starts_with("ja"))
        return JAPANESE;
    if (name.starts_with("ko"))
        return KOREAN;
    if (name.starts_with("zh"))
        return name.starts_with("zh_TW") || name.starts_with("zh_HK") ? TRADITIONAL_CHINESE : SIMPLIFIED_CHINESE;
    return 0;
}

// For a service that doesn't say. The whole composition shows in the field under the rules of Japanese.
LANGID LanguageOfUser()
{
    const LANGID user = GetUserDefaultLangID();
    constexpr LANGID KNOWN[] = {JAPANESE, KOREAN, SIMPLIFIED_CHINESE, TRADITIONAL_CHINESE};
    return std::ranges::find(KNOWN, user) != std::end(KNOWN) ? user : JAPANESE;
}

// What the window shows by itself; without it, the desktop shows it.
constexpr dbus_uint32_t SHOWS_ALL = 31, SHOWS_NOTHING = 8;

enum class Answer
{
    HELLO,
    CONTEXT,
    ENGINE,
    KEY,
    SETTLED     // whatever was typed and asked before has been dealt with
};

// Something of the mouse waits behind the keys that were pressed before, as the message that it becomes.
struct WaitingKey
{
    enum State
    {
        UNSENT,
        SENT,
        EATEN,
        TYPED
    };
    HWND window;     // 0: the key is for the method alone
    WinKeyAct key;
    bool down;
    uint32_t modifiers;
    std::u16string text = {};
    State state = UNSENT;
    uint32_t serial = 0;
    Clock::time_point sent = {};
    std::optional<MSG> ofMouse = {};
};

struct Step
{
    MSG message;
    WinComposing shown;
};

std::atomic<HKL> s_layout = 0;
std::atomic<int> s_patienceMs = 500;
thread_local bool t_serves = false;

class Method
{
public:
    bool Start();     // whether there may be one
    void Serve(HWND window, WinService service);
    void Focus(HWND window, bool focused);
    bool TakesKey(HWND window, const WinKeyAct& key, bool down);
    bool TakesText(HWND window, const WCHAR* text);
    bool TakesMouse(const MSG& message);
    void Pump();
    void Follow(const MSG& message);

    const WinComposing& Taken() const { return m_taken; }
    const std::string& Name() const { return m_engine; }
    void Choose(uint32_t candidate) { m_chosen = candidate; }
    void TurnTo(uint32_t candidate);
    void EndComposition(bool keepsText);
    void CloseCandidates() { ShowCandidates(false); }
    void Place(const RECT& onScreen);
    bool IsOpen() const { return m_serves && ShowsAll(); }

    // From here on messages are kept for the caller, who sends them at once; those that wait in the queue go first.
    void StartSending();
    std::vector<Step> EndSending() { return std::exchange(m_toSend, {}).value_or(std::vector<Step>{}); }
    void SetTaken(const WinComposing& shown) { m_taken = shown; }

private:
    void OpenBus(const std::string& address);
    void StartDisplay();
    bool IsActive() const { return m_serves && !m_isSilent; }
    bool ShowsAll() const { return m_language && m_service == WinService::ALL; }
    bool HasService() const { return m_isOnDisplay || !m_context.empty(); }
    void UpdateFocus();
    void TellFocus(HWND window);     // 0: it is lost

    template <typename... Args>
    uint32_t Call(const char* service, const char* path, const char* interface, const char* method, bool answers,
                  Args... args);
    template <typename... Args>
    void Tell(const char* method, Args... args)
    {
        if (!m_context.empty())
            Call(SERVICE, m_context.c_str(), CONTEXT, method, false, args...);
    }
    void Ask(Answer answer, uint32_t serial) { m_answers[serial] = answer; }
    void AskEngine() { Ask(Answer::ENGINE, Call(SERVICE, m_context.c_str(), CONTEXT, "GetEngine", true)); }
    void Settle();
    void Reset() { m_isOnDisplay ? DisplayMethodReset() : Tell("Reset"); }

    void AskContext()
    {
        Ask(Answer::CONTEXT, Call(SERVICE, SERVICE_PATH, PORTAL, "CreateInputContext", true, "Kyrovan"));
    }
    void PumpBus();
    void PumpDisplay();
    void TakeFromDisplay(const DisplaySaying& saying);
    void OnKeyAnswer(uint32_t serial, bool isEaten);
    void OnSettled(uint32_t serial);
    void Take(DBusMessage* message);
    void TakeAnswer(DBusMessage* message, bool isError, bool* failed);
    void TakeSignal(DBusMessage* message, bool* failed);
    void TakeEngine(DBusMessage* message, bool isError);
    void SetEngine(const std::string& name, LANGID language);
    void TellLanguage();
    void LoseContext();
    void LeaveComposition();

    void SendKeys();
    void Send(WaitingKey& waiting);
    uint32_t SendKey(bool down, uint32_t symbol, uint32_t code, uint32_t modifiers);
    void PressKey(int scanCode, const std::u16string& text = {});
    void GiveKeys();
    void GiveAllAsTyped();
    void FallSilent();

    void Post(UINT message, WPARAM wParam = 0, LPARAM lParam = 0);
    void ShowComposition(const MarkedText& text, uint32_t caret, bool visible);
    void Commit(const std::u16string& text);
    void ShowCandidates(bool visible);
    void ShowReading(const std::u16string& reading);
    void ReadCandidates(Reader& in);
    void Forward(uint32_t symbol, uint32_t code, uint32_t state);

    DBusConnection* m_bus = nullptr;
    std::map<uint32_t, Answer> m_answers;     // by the number of the question
    std::string m_context;                    // its path on the bus; empty for none
    bool m_isOnDisplay = false;               // the display leads to the method, and not the bus
    bool m_startedDisplay = false;
    std::string m_engine;
    LANGID m_language = 0;
    std::tuple<HWND, std::string, LANGID> m_told;     // which window knows the last two
    bool m_isSilent = false;                          // it let a key wait too long, and hasn't answered since
    uint32_t m_settles = 0;                           // the question after which what it says counts again

    std::map<HWND, WinService> m_windows;     // that have a context
    HWND m_focus = 0;
    HWND m_served = 0;     // the one of both kinds
    bool m_serves = false;
    WinService m_service = WinService::NONE;
    std::bitset<512> m_held;     // keys, by scan code
    std::vector<WaitingKey> m_keys;

    WinComposing m_shown;          // as the service told last
    bool m_hasStarted = false;     // a composition
    bool m_isInField = false;      // the text of the composition is in the program's field
    bool m_hasCandidates = false;
    WinComposing m_taken;          // as the program knows it
    std::vector<Step> m_steps;     // messages that were posted and not taken yet
    std::optional<std::vector<Step>> m_toSend;
    std::optional<uint32_t> m_chosen;
    // A reset lets some methods commit what they showed, which was dealt with already. They do it before they answer
    // the next key.
    std::u16string m_settled;
    uint32_t m_settledUntil = 0;
};

void Append(DBusMessage* message, const char* text)
{
    dbus_message_append_args(message, DBUS_TYPE_STRING, &text, DBUS_TYPE_INVALID);
}
void Append(DBusMessage* message, dbus_uint32_t number)
{
    dbus_message_append_args(message, DBUS_TYPE_UINT32, &number, DBUS_TYPE_INVALID);
}
void Append(DBusMessage* message, dbus_int32_t number)
{
    dbus_message_append_args(message, DBUS_TYPE_INT32, &number, DBUS_TYPE_INVALID);
}

template <typename... Args>
uint32_t Method::Call(const char* service, const char* path, const char* interface, const char* method, bool answers,
                      Args... args)
{
    const Message message(dbus_message_new_method_call(service, path, interface, method));
    (Append(message.get(), args), ...);
    dbus_message_set_no_reply(message.get(), !answers);
    dbus_uint32_t serial = 0;
    if (m_bus)
        dbus_connection_send(m_bus, message.get(), &serial);
    return serial;
}

void Method::StartDisplay()
{
    const char* const modifiers = std::getenv("XMODIFIERS");
    if (!std::exchange(m_startedDisplay, true) && WinHasDisplay() && modifiers && *modifiers)
        DisplayMethodStart();
}

bool Method::Start()
{
    if (DisplayMethodIsNamed())
    {
        StartDisplay();
        return true;
    }
    Pump();     // the last bus may have gone
    const std::string address = BusAddress();
    if (!m_bus && !address.empty())
        OpenBus(address);
    if (!m_bus)
        StartDisplay();
    return m_bus || m_startedDisplay;
}

void Method::OpenBus(const std::string& address)
{
    m_bus = dbus_connection_open_private(address.c_str(), nullptr);
    if (!m_bus)
        return;
    dbus_connection_set_exit_on_disconnect(m_bus, FALSE);
    // Somebody else may have taken its place since it was looked at.
    if (int line = -1; !dbus_connection_get_unix_fd(m_bus, &line) || !IsUsersOwn(FindListener(line)))
    {
        dbus_connection_close(m_bus);
        dbus_connection_unref(std::exchange(m_bus, nullptr));
        return;
    }
    Ask(Answer::HELLO, Call(BUS, BUS_PATH, BUS, "Hello", true));
    Call(BUS, BUS_PATH, BUS, "AddMatch", false, "type='signal',interface='org.freedesktop.IBus.InputContext'");
    Call(BUS, BUS_PATH, BUS, "AddMatch", false,
         "type='signal',sender='org.freedesktop.DBus',member='NameOwnerChanged',arg0='org.freedesktop.portal.IBus'");
    AskContext();
}

void Method::Serve(HWND window, WinService service)
{
    if (service == WinService::NONE)
        m_windows.erase(window);
    else
        m_windows[window] = service;
    UpdateFocus();
}

void Method::Focus(HWND window, bool focused)
{
    GiveAllAsTyped();
    m_held.reset();
    m_focus = focused ? window : m_focus == window ? 0 : m_focus;
    UpdateFocus();
}

void Method::UpdateFocus()
{
    const HWND wanted = m_windows.contains(m_focus) && HasService() ? m_focus : 0;
    if (wanted == m_served)
        return;
    GiveAllAsTyped();
    if (m_served)
    {
        EndComposition(true);
        TellFocus(0);
        PostMessage(m_served, WM_IME_SETCONTEXT, FALSE, 0);
    }
    m_served = wanted;
    m_serves = wanted != 0;
    if (m_serves)
    {
        m_service = m_windows[wanted];
        TellFocus(m_served);
        PostMessage(m_served, WM_IME_SETCONTEXT, TRUE, 0);
        Settle();
        TellLanguage();
        if (!m_isOnDisplay)
            AskEngine();     // it may have changed elsewhere
    }
}

void Method::TellFocus(HWND window)
{
    if (m_isOnDisplay)
        DisplayMethodFocus(window ? WinHostNumber(WinHostWindow(window)) : 0, m_service == WinService::ALL);
    else
        Tell(window ? "FocusIn" : "FocusOut");
}

// ---------------------------------------------------------------------------------------- keys

bool Method::TakesKey(HWND window, const WinKeyAct& key, bool down)
{
    uint32_t modifiers = down ? 0 : RELEASED_BIT;
    for (const auto& modifier : MODIFIERS)
        if (m_held[static_cast<size_t>(modifier.scanCode)])
            modifiers |= modifier.bit;
    m_held[static_cast<size_t>(key.scanCode) & 0x1FF] = down;
    if (!IsActive() || window != m_served)
        return false;
    bool isLocked = false;
    if (WinHostToggle(VK_CAPITAL, &isLocked) && isLocked)
        modifiers |= LOCK_BIT;
    m_keys.push_back({window, key, down, modifiers});
    return true;
}

// A text belongs to the key before it, which isn't sent before both are here.
bool Method::TakesText(HWND window, const WCHAR* text)
{
    if (m_keys.empty() || m_keys.back().window != window || m_keys.back().ofMouse)
        return false;
    m_keys.back().text += text;
    return true;
}

// Nobody clicks into another field before the last key has come to the first.
bool Method::TakesMouse(const MSG& message)
{
    if (m_keys.empty() || message.hwnd != m_served)
        return false;
    m_keys.push_back({.window = message.hwnd, .state = WaitingKey::TYPED, .ofMouse = message});
    return true;
}

// The service on the bus may take up calls in another order than they came in. So a key, also one that is let go of, waits
// there until the one before it was answered.
void Method::SendKeys()
{
    for (WaitingKey& waiting : m_keys)
    {
        if (waiting.state == WaitingKey::UNSENT)
            Send(waiting);
        if (waiting.state == WaitingKey::SENT && !m_isOnDisplay)
            return;
    }
}

void Method::Send(WaitingKey& waiting)
{
    waiting.state = WaitingKey::TYPED;
    const uint32_t symbol = SymbolOf(waiting.key, waiting.text);
    // An accent types nothing before its letter, and the method is asked about both as one.
    const bool isAccent = waiting.down && waiting.text.empty() && waiting.key.character > ' ' &&
                          !(waiting.modifiers & (CTRL_BIT | ALT_BIT | SUPER_BIT));
    if (!symbol || isAccent)
        return;
    const uint32_t serial = SendKey(waiting.down, symbol, CodeOf(waiting.key.scanCode), waiting.modifiers);
    if (!waiting.down && m_isOnDisplay)
        return;     // which says nothing of those
    waiting.state = WaitingKey::SENT;
    waiting.serial = serial;
    waiting.sent = Clock::now();
    if (waiting.down && !m_settled.empty() && !m_settledUntil)
        m_settledUntil = serial;
}

uint32_t Method::SendKey(bool down, uint32_t symbol, uint32_t code, uint32_t modifiers)
{
    constexpr uint32_t FIRST_CODE_OF_DISPLAY = 8, ALL_MODIFIERS = 0xFF;
    if (m_isOnDisplay)
        return DisplayMethodKey(down, code + FIRST_CODE_OF_DISPLAY, modifiers & ALL_MODIFIERS);
    const uint32_t serial = Call(SERVICE, m_context.c_str(), CONTEXT, "ProcessKeyEvent", true, symbol, code, modifiers);
    Ask(Answer::KEY, serial);
    return serial;
}

void Method::PressKey(int scanCode, const std::u16string& text)
{
    if (m_isOnDisplay || !IsActive())
        return;
    for (const bool down : {true, false})
        m_keys.push_back({0, {scanCode, 0, 0}, down, down ? 0 : RELEASED_BIT, text});
}

void Method::GiveKeys()
{
    size_t given = 0;
    for (; given < m_keys.size() && m_keys[given].state >= WaitingKey::EATEN; ++given)
    {
        const WaitingKey& key = m_keys[given];
        if (!key.window)
            continue;
        if (const auto& mouse = key.ofMouse)
        {
            PostMessage(mouse->hwnd, mouse->message, mouse->wParam, mouse->lParam);
            continue;
        }
        const bool isModifier =
            std::ranges::any_of(MODIFIERS, [&](const auto& modifier) { return modifier.scanCode == key.key.scanCode; });
        if (key.state == WaitingKey::EATEN && !isModifier)
        {
            WinKeyArrived(key.window, {key.key.scanCode, VK_PROCESSKEY, 0}, key.down);
            continue;
        }
        WinKeyArrived(key.window, key.key, key.down);
        if (!key.text.empty())
            WinTextArrived(key.window, key.text.c_str());
    }
    m_keys.erase(m_keys.begin(), m_keys.begin() + static_cast<long>(given));
}

void Method::GiveAllAsTyped()
{
    for (WaitingKey& key : m_keys)
        if (key.state < WaitingKey::EATEN)
            key.state = WaitingKey::TYPED;
    GiveKeys();
}

// Whatever it still makes of the keys that it was sent is void: they were typed without it, or into another field. A
// key that is let go of does nothing, but has its turn behind them.
void Method::Settle()
{
    constexpr uint32_t NO_SYMBOL = 0xFFFFFF;
    if (m_isOnDisplay)
    {
        m_settles = DisplayMethodSettle();
        return;
    }
    m_settles =
        Call(SERVICE, m_context.c_str(), CONTEXT, "ProcessKeyEvent", true, NO_SYMBOL, uint32_t{0}, RELEASED_BIT);
    Ask(Answer::SETTLED, m_settles);
}

void Method::FallSilent()
{
    m_isSilent = true;
    GiveAllAsTyped();
    LeaveComposition();
    Reset();
    Settle();
}

// ---------------------------------------------------------------------------------------- what the bus says

void Method::Pump()
{
    if (!m_bus && !m_startedDisplay)
        return;
    if (const auto chosen = std::exchange(m_chosen, {}); chosen && *chosen < m_shown.candidates.size())
    {
        constexpr uint32_t SCAN_1 = 2, DIGITS = 10;
        TurnTo(*chosen);
        const uint32_t place = *chosen % std::max(m_shown.pageSize, 1u);
        if (place < DIGITS)
            PressKey(static_cast<int>(SCAN_1 + place), {static_cast<char16_t>(u'0' + (place + 1) % DIGITS)});
    }
    SendKeys();
    if (m_bus)
        PumpBus();
    if (m_startedDisplay)
        PumpDisplay();
    if (!m_keys.empty() && m_keys[0].state == WaitingKey::SENT &&
        Clock::now() - m_keys[0].sent > std::chrono::milliseconds(s_patienceMs))
        FallSilent();
    GiveKeys();
}

void Method::PumpBus()
{
    // While others wait behind a key, its answer is worth a moment: there may be fewer pictures than keys.
    const auto end = Clock::now() + std::chrono::milliseconds(10);
    const auto findPatience = [&]
    {
        const bool areWaiting =
            std::ranges::any_of(m_keys, [](const WaitingKey& key) { return key.state == WaitingKey::UNSENT; });
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count();
        return areWaiting ? static_cast<int>(std::max<long>(left, 0)) : 0;
    };
    do
    {
        const bool isConnected = dbus_connection_read_write(m_bus, 0);
        while (const Message message{dbus_connection_pop_message(m_bus)})
            Take(message.get());
        if (!isConnected)
        {
            if (!m_isOnDisplay)
                LoseContext();
            dbus_connection_close(m_bus);
            dbus_connection_unref(std::exchange(m_bus, nullptr));
        }
    } while (m_bus && HasInput(m_bus, findPatience()));
}

void Method::PumpDisplay()
{
    for (const DisplaySaying& saying : DisplayMethodTake())
        TakeFromDisplay(saying);
}

void Method::TakeFromDisplay(const DisplaySaying& saying)
{
    const bool counts = m_isOnDisplay && m_serves && !m_settles;
    switch (saying.what)
    {
    case DisplaySays::READY:
        if (!m_context.empty())
            return;
        m_isOnDisplay = true;
        SetEngine("method", LanguageOfUser());
        return UpdateFocus();
    case DisplaySays::GONE:
        if (m_isOnDisplay)
            LoseContext();
        return;
    case DisplaySays::KEY:
        return OnKeyAnswer(saying.number, saying.isEaten);
    case DisplaySays::SETTLED:
        return OnSettled(saying.number);
    case DisplaySays::COMMIT:
        if (counts)
            Commit(WinTextFromHost(saying.text));
        return;
    case DisplaySays::COMPOSING:
        if (counts)
        {
            MarkedText text = {WinTextFromHost(saying.text), {}};
            for (const auto& [start, end] : saying.targets)
                text.marks.push_back({MARK_BACKGROUND, start, end});
            ShowComposition(text, saying.caret, true);
        }
        return;
    }
}

void Method::OnKeyAnswer(uint32_t serial, bool isEaten)
{
    for (WaitingKey& key : m_keys)
        if (key.serial == serial && key.state == WaitingKey::SENT)
            key.state =
                isEaten && key.down ? WaitingKey::EATEN : WaitingKey::TYPED;     // programs hear of every release
    GiveKeys();     // before whatever the next message brings
    if (serial == m_settledUntil)
    {
        m_settled.clear();
        m_settledUntil = 0;
    }
    SendKeys();
}

void Method::OnSettled(uint32_t serial)
{
    if (serial != m_settles)
        return;
    m_settles = 0;
    m_settled.clear();
    m_settledUntil = 0;
    if (std::exchange(m_isSilent, false) && !m_isOnDisplay)
        AskEngine();
}

void Method::Take(DBusMessage* message)
{
    const int type = dbus_message_get_type(message);
    bool failed = false;
    if (type == DBUS_MESSAGE_TYPE_SIGNAL)
        TakeSignal(message, &failed);
    else if (type == DBUS_MESSAGE_TYPE_METHOD_RETURN || type == DBUS_MESSAGE_TYPE_ERROR)
        TakeAnswer(message, type == DBUS_MESSAGE_TYPE_ERROR, &failed);
    if (failed)
    {
        const char* name = dbus_message_get_member(message);
        std::fprintf(stderr, "Input method: what it said isn't understood (%s)\n", name ? name : "an answer");
    }
}

void Method::TakeAnswer(DBusMessage* message, bool isError, bool* failed)
{
    const uint32_t serial = dbus_message_get_reply_serial(message);
    const auto found = m_answers.find(serial);
    if (found == m_answers.end())
        return;
    const Answer answer = found->second;
    m_answers.erase(found);
    Reader in(message, failed);
    switch (answer)
    {
    case Answer::HELLO:
        if (!isError)
            dbus_bus_set_unique_name(m_bus, in.Text().c_str());
        break;
    case Answer::CONTEXT:
        if (isError)
        {
            StartDisplay();
            break;
        }
        if (m_isOnDisplay)
            LoseContext();
        m_context = in.Path();
        Tell("SetCapabilities", SHOWS_ALL);
        UpdateFocus();
        break;
    case Answer::ENGINE:
        TakeEngine(message, isError);
        break;
    case Answer::SETTLED:
        OnSettled(serial);
        break;
    case Answer::KEY:
        OnKeyAnswer(serial, !isError && in.Flag());
        break;
    }
}

void Method::TakeEngine(DBusMessage* message, bool isError)
{
    bool failed = isError;
    std::string name, language;
    if (!isError)
    {
        Reader engine = Reader(message, &failed).EnterObject("IBusEngineDesc");
        name = engine.Text();
        engine.Text();     // its name for people,
        engine.Text();     // and a description
        language = engine.Text();
    }
    const bool isKnown = !failed && !language.empty();
    SetEngine(isKnown ? name : "method", isKnown ? LanguageOf(language) : LanguageOfUser());
}

void Method::SetEngine(const std::string& name, LANGID language)
{
    m_engine = name;
    m_language = language;
    s_layout = m_language ? reinterpret_cast<HKL>(METHOD_LAYOUT | m_language) : nullptr;
    TellLanguage();
}

// An answer may come when no window has the focus; the next one that gets it hears then.
void Method::TellLanguage()
{
    const std::tuple now(m_served, m_engine, m_language);
    if (!m_served || m_engine.empty() || now == m_told)
        return;
    m_told = now;
    Tell("SetCapabilities", ShowsAll() ? SHOWS_ALL : SHOWS_NOTHING);
    PostMessage(m_served, WM_INPUTLANGCHANGE, 0, reinterpret_cast<LPARAM>(GetKeyboardLayout(0)));
}

// Its text stays in the field, as far as it got.
void Method::LeaveComposition()
{
    ShowCandidates(false);
    ShowReading(u"");
    m_shown = {};
    m_isInField = false;
    if (std::exchange(m_hasStarted, false))
        Post(WM_IME_ENDCOMPOSITION);
}

void Method::LoseContext()
{
    GiveAllAsTyped();
    LeaveComposition();
    m_context.clear();
    if (std::exchange(m_isOnDisplay, false))
        DisplayMethodFocus(0, false);
    m_answers.clear();
    m_engine.clear();
    m_settled.clear();
    m_settledUntil = 0;
    m_isSilent = false;
    m_settles = 0;
    m_told = {};
    if (std::exchange(m_language, 0))
    {
        s_layout = nullptr;
        PostMessage(m_served, WM_INPUTLANGCHANGE, 0, reinterpret_cast<LPARAM>(GetKeyboardLayout(0)));
    }
    m_served = 0;
    m_serves = false;
}

void Method::TakeSignal(DBusMessage* message, bool* failed)
{
    const std::string_view name = dbus_message_get_member(message);
    Reader in(message, failed);
    if (name == "NameOwnerChanged" && dbus_message_has_sender(message, BUS))
    {
        in.Text();
        const bool hadOwner = !in.Text().empty();
        if (hadOwner && !m_isOnDisplay)
            LoseContext();
        const bool isAsked =
            std::ranges::any_of(m_answers, [](const auto& answer) { return answer.second == Answer::CONTEXT; });
        if (!in.Text().empty() && !isAsked)
            AskContext();
        return;
    }
    if (m_context.empty() || !dbus_message_has_path(message, m_context.c_str()) || !m_serves)
        return;
    if (name == "RegisterProperties")
        return AskEngine();     // another one came
    if (m_settles)
        return;

    if (name == "CommitText")
    {
        const MarkedText text = ReadText(in);
        if (!*failed)
            Commit(text.text);
    }
    else if (name == "UpdatePreeditText" || name == "UpdatePreeditTextWithMode")
    {
        const MarkedText text = ReadText(in);
        const uint32_t caret = in.Number();
        const bool visible = in.Flag();
        if (!*failed)
            ShowComposition(text, caret, visible);
    }
    else if (name == "HidePreeditText")
        ShowComposition({}, 0, false);
    else if (name == "UpdateAuxiliaryText")
    {
        const MarkedText text = ReadText(in);
        const bool visible = in.Flag();
        if (!*failed)
            ShowReading(visible ? text.text : u"");
    }
    else if (name == "HideAuxiliaryText")
        ShowReading(u"");
    else if (name == "UpdateLookupTable")
    {
        const WinComposing before = m_shown;
        ReadCandidates(in);
        const bool visible = in.Flag();
        if (*failed)
            m_shown = before;
        else
            ShowCandidates(visible);
    }
    else if (name == "ShowLookupTable")
        ShowCandidates(true);
    else if (name == "HideLookupTable")
        ShowCandidates(false);
    else if (name == "ForwardKeyEvent")
    {
        const uint32_t symbol = in.Number(), code = in.Number(), state = in.Number();
        if (!*failed)
            Forward(symbol, code, state);
    }
}

// ---------------------------------------------------------------------------------------- what the window is told

void Method::Post(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (!m_served)
        return;
    std::vector<Step>& steps = m_toSend ? *m_toSend : m_steps;
    steps.push_back({{m_served, message, wParam, lParam}, m_shown});
    if (!m_toSend)
        PostMessage(m_served, message, wParam, lParam);
}

void Method::StartSending()
{
    m_toSend = std::exchange(m_steps, {});
    for (const auto& [window, service] : m_windows)
    {
        WinQueue::Mine().Forget({window, WM_IME_STARTCOMPOSITION, WM_IME_COMPOSITION});
        WinQueue::Mine().Forget({window, WM_IME_NOTIFY, WM_IME_NOTIFY});
    }
}

// Messages that went with their window are passed over.
void Method::Follow(const MSG& message)
{
    const auto found =
        std::ranges::find_if(m_steps,
                             [&](const Step& step)
                             {
                                 return step.message.hwnd == message.hwnd && step.message.message == message.message &&
                                        step.message.wParam == message.wParam && step.message.lParam == message.lParam;
                             });
    if (found == m_steps.end())
        return;
    m_taken = std::move(found->shown);
    m_steps.erase(m_steps.begin(), found + 1);
}

void Method::ShowComposition(const MarkedText& text, uint32_t caret, bool visible)
{
    m_shown.text = visible ? text.text : u"";
    const uint32_t length = static_cast<uint32_t>(m_shown.text.size());
    m_shown.caret = UnitOf(m_shown.text, caret);
    m_shown.attributes.assign(length, ATTR_INPUT);
    m_shown.clauses = {0, length};
    for (const Mark& mark : text.marks)
    {
        const uint32_t start = UnitOf(m_shown.text, mark.start), end = UnitOf(m_shown.text, mark.end);
        if (mark.type != MARK_BACKGROUND || start >= end)
            continue;
        std::ranges::replace(m_shown.attributes, ATTR_INPUT, ATTR_CONVERTED);
        std::fill(m_shown.attributes.begin() + start, m_shown.attributes.begin() + end, ATTR_TARGET_CONVERTED);
        m_shown.clauses.insert(m_shown.clauses.end(), {start, end});
    }
    std::ranges::sort(m_shown.clauses);
    const auto same = std::ranges::unique(m_shown.clauses);
    m_shown.clauses.erase(same.begin(), same.end());

    if (length && !std::exchange(m_hasStarted, true))
        Post(WM_IME_STARTCOMPOSITION);
    if (length || m_isInField)
        Post(WM_IME_COMPOSITION, 0, GCS_COMPSTR);
    m_isInField = length != 0;
    if (!length && std::exchange(m_hasStarted, false))
        Post(WM_IME_ENDCOMPOSITION);
}

void Method::Commit(const std::u16string& text)
{
    if (!m_settled.empty() && text == m_settled)
        return m_settled.clear();
    if (!ShowsAll())
        return WinTextArrived(m_served, text.c_str());
    m_shown.text.clear();     // the result takes its place
    m_shown.result = text;
    m_isInField = false;
    Post(WM_IME_COMPOSITION, 0, GCS_RESULTSTR);
}

void Method::ShowCandidates(bool visible)
{
    constexpr LPARAM FIRST_LIST = 1;
    visible = visible && !m_shown.candidates.empty();
    const bool hadCandidates = std::exchange(m_hasCandidates, visible);
    if (visible)
        Post(WM_IME_NOTIFY, hadCandidates ? IMN_CHANGECANDIDATE : IMN_OPENCANDIDATE, FIRST_LIST);
    else if (hadCandidates)
        Post(WM_IME_NOTIFY, IMN_CLOSECANDIDATE, FIRST_LIST);
}

void Method::ShowReading(const std::u16string& reading)
{
    if (m_shown.reading == reading)
        return;
    m_shown.reading = reading;
    Post(WM_IME_NOTIFY, IMN_PRIVATE);
}

void Method::ReadCandidates(Reader& in)
{
    constexpr size_t MOST_CANDIDATES = 4096;
    Reader table = in.EnterObject("IBusLookupTable");
    m_shown.pageSize = table.Number();
    m_shown.selected = table.Number();
    table.Flag();       // whether the selection shows
    table.Flag();       // whether it goes round
    table.Signed();     // the orientation, which follows from the language here
    m_shown.candidates.clear();
    Reader list = table.Enter(DBUS_TYPE_ARRAY);
    while (list.HasMore() && m_shown.candidates.size() < MOST_CANDIDATES)
        m_shown.candidates.push_back(ReadText(list).text);
}

// The method read the key and hands it on, perhaps another one than was typed.
void Method::Forward(uint32_t symbol, uint32_t code, uint32_t state)
{
    const int scanCode = ScanOf(code);
    WinKeyAct key;
    if (!WinHostKey(scanCode, &key))
    {
        const int virtualKey = WinUsKeyFromScan(scanCode);
        key = {scanCode, virtualKey, WinUsCharacter(virtualKey)};
    }
    const bool down = !(state & RELEASED_BIT);
    WinKeyArrived(m_served, key, down);
    const bool isText = (symbol >= ' ' && symbol < 0x7F) || (symbol >= 0xA0 && symbol <= 0xFF);
    const WCHAR text[] = {static_cast<WCHAR>(symbol), 0};
    if (down && isText && !(state & (CTRL_BIT | ALT_BIT)))
        WinTextArrived(m_served, text);
}

// ---------------------------------------------------------------------------------------- commands

void Method::TurnTo(uint32_t candidate)
{
    constexpr int SCAN_PAGE_UP = 0x149, SCAN_PAGE_DOWN = 0x151;
    m_chosen.reset();
    if (candidate >= m_shown.candidates.size())
        return;
    const uint32_t size = std::max(m_shown.pageSize, 1u);
    for (uint32_t page = m_shown.selected / size; page < candidate / size; ++page)
        PressKey(SCAN_PAGE_DOWN);
    for (uint32_t page = candidate / size; page < m_shown.selected / size; ++page)
        PressKey(SCAN_PAGE_UP);
}

void Method::EndComposition(bool keepsText)
{
    const std::u16string text = m_shown.text;
    if (!text.empty())
    {
        m_settled.clear();
        if (keepsText)
            Commit(text);
        ShowComposition({}, 0, false);
        m_settled = text;
        m_settledUntil = 0;
    }
    ShowCandidates(false);
    ShowReading(u"");
    Reset();
}

void Method::Place(const RECT& onScreen)
{
    if (m_isOnDisplay)
        return DisplayMethodPlace(onScreen.left, onScreen.bottom);
    Tell("SetCursorLocation", onScreen.left, onScreen.top, onScreen.right - onScreen.left,
         onScreen.bottom - onScreen.top);
}

// ---------------------------------------------------------------------------------------- the one method

struct Shared
{
    std::mutex lock;
    Method method;
};

Shared& TheMethod()
{
    static Shared& shared = *new Shared;
    return shared;
}

// Answers whatever the use answers.
template <typename Use>
auto With(Use&& use)
{
    Shared& shared = TheMethod();
    const std::lock_guard guard(shared.lock);
    return use(shared.method);
}

// The window learns at once what comes of a command, as if the method had its own hand in it: the next thing that its
// thread does may be to tell of another text.
template <typename Use>
void Command(Use&& use)
{
    const std::vector<Step> steps = With(
        [&](Method& method)
        {
            method.StartSending();
            use(method);
            return method.EndSending();
        });
    for (const Step& step : steps)
    {
        With([&](Method& method) { method.SetTaken(step.shown); });
        SendMessage(step.message.hwnd, step.message.message, step.message.wParam, step.message.lParam);
    }
}
}     // namespace

// The bus's library waits for it as long as it says nothing, and so does whoever uses it as it is.
bool WinBusAnswers()
{
    constexpr std::chrono::seconds PATIENCE(1);
    const auto greeted = std::make_shared<std::promise<void>>();
    const std::future<void> greeting = greeted->get_future();
    const auto greet = [greeted, address = BusAddress()]
    {
        if (DBusConnection* const bus = dbus_connection_open_private(address.c_str(), nullptr))
        {
            dbus_bus_register(bus, nullptr);
            dbus_connection_close(bus);
            dbus_connection_unref(bus);
        }
        greeted->set_value();
    };
    return WinDetach(greet) && greeting.wait_for(PATIENCE) == std::future_status::ready;
}

bool WinMethodTakesKey(HWND window, const WinKeyAct& key, bool down)
{
    return With([&](Method& method) { return method.TakesKey(window, key, down); });
}
bool WinMethodTakesText(HWND window, const WCHAR* text)
{
    return With([&](Method& method) { return method.TakesText(window, text); });
}
bool WinMethodTakesMouse(const MSG& message)
{
    return With([&](Method& method) { return method.TakesMouse(message); });
}
void WinMethodFocus(HWND window, bool focused)
{
    With([&](Method& method) { method.Focus(window, focused); });
}

void WinMethodPump()
{
    if (t_serves)
        With([](Method& method) { method.Pump(); });
}
bool WinMethodNeedsPump()
{
    return t_serves;
}

void WinMethodFollow(const MSG& message)
{
    if (t_serves)
        With([&](Method& method) { method.Follow(message); });
}

HKL WinMethodLayout()
{
    return s_layout;
}

void WinMethodStart()
{
    t_serves = With([](Method& method) { return method.Start(); });
}
void WinMethodServe(HWND window, WinService service)
{
    Command([=](Method& method) { method.Serve(window, service); });
}
bool WinMethodIsOpen()
{
    return With([](Method& method) { return method.IsOpen(); });
}
WinComposing WinMethodTaken()
{
    return With([](Method& method) { return method.Taken(); });
}
std::string WinMethodName()
{
    return With([](Method& method) { return method.Name(); });
}
void WinMethodChoose(uint32_t candidate)
{
    With([=](Method& method) { method.Choose(candidate); });
}
void WinMethodCloseCandidates()
{
    Command([](Method& method) { method.CloseCandidates(); });
}
void WinMethodTurnTo(uint32_t candidate)
{
    With([=](Method& method) { method.TurnTo(candidate); });
}
void WinMethodEndComposition(bool keepsText)
{
    Command([=](Method& method) { method.EndComposition(keepsText); });
}
void WinMethodPlace(const RECT& onScreen)
{
    With([&](Method& method) { method.Place(onScreen); });
}

void WinInject::MethodPatience(int milliseconds)
{
    s_patienceMs = milliseconds;
}
void WinInject::Layout(HKL layout)
{
    s_layout = layout;
}

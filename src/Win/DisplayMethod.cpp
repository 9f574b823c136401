#include "Win/DisplayMethod.h"

#include "Win/Detach.h"

#include <X11/XKBlib.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <algorithm>
#include <clocale>
#include <cstdlib>
#include <initializer_list>
#include <mutex>
#include <span>
#include <string_view>
#include <utility>

#include <langinfo.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

namespace
{
struct Request
{
    enum Kind
    {
        FOCUS,
        PLACE,
        RESET,
        KEY,
        SETTLE
    } kind;
    uint32_t number = 0;
    Window window = 0;
    bool saysComposing = false;
    int x = 0, y = 0;
    bool down = false;
    uint32_t code = 0, modifiers = 0;
};

// Between the two threads.
struct Desk
{
    std::mutex lock;
    std::vector<Request> asked;
    std::vector<DisplaySaying> said;
    uint32_t lastNumber = 0;
    int wake = -1;
};
Desk& TheDesk()
{
    static Desk& desk = *new Desk;
    return desk;
}

uint32_t Ask(Request request)
{
    Desk& desk = TheDesk();
    const std::lock_guard guard(desk.lock);
    if (desk.wake < 0)
        return 0;
    request.number = ++desk.lastNumber;
    desk.asked.push_back(request);
    eventfd_write(desk.wake, 1);
    return request.number;
}

void Say(DisplaySaying saying)
{
    Desk& desk = TheDesk();
    const std::lock_guard guard(desk.lock);
    desk.said.push_back(std::move(saying));
}

struct Character
{
    std::string text;
    bool isTarget = false;
};
std::vector<Character> Split(std::string_view text)
{
    std::vector<Character> characters;
    for (const char unit : text)
        if ((unit & 0xC0) == 0x80 && !characters.empty())
            characters.back().text += unit;
        else
            characters.push_back({{unit}});
    return characters;
}

// The display's library looks for a method by the language of the whole process, and counts characters by the thread's.
class WithUserLanguage
{
public:
    WithUserLanguage() : m_before(std::setlocale(LC_CTYPE, nullptr)) { std::setlocale(LC_CTYPE, ""); }
    ~WithUserLanguage() { std::setlocale(LC_CTYPE, m_before.c_str()); }
    WithUserLanguage(const WithUserLanguage&) = delete;
    WithUserLanguage& operator=(const WithUserLanguage&) = delete;

private:
    std::string m_before;
};

// Where it is seen what is composed.
constexpr XIMStyle AT_CALLER = XIMPreeditCallbacks | XIMStatusNothing, AT_TEXT = XIMPreeditPosition | XIMStatusNothing,
                   ANYWHERE = XIMPreeditNothing | XIMStatusNothing;

class Speaker
{
public:
    void Run();

private:
    bool Open();
    void Close();
    XIMStyle FindStyle(std::initializer_list<XIMStyle> wanted) const;
    void CreateContext();
    void Do(const Request& request);
    void Focus(Window window, bool saysComposing);
    void Press(const Request& request);
    void Place();
    void Wait();
    bool TakeEvents(const XKeyEvent* sent);
    std::string TakeText(XKeyEvent* event);

    void Draw(const XIMPreeditDrawCallbackStruct& change);
    void Show();

    // As the display's library calls them.
    static void OnMethod(Display*, XPointer self, XPointer) { reinterpret_cast<Speaker*>(self)->Open(); }
    static void OnMethodEnds(XIM, XPointer self, XPointer) { reinterpret_cast<Speaker*>(self)->Close(); }
    static int OnStart(XIC, XPointer, XPointer) { return -1; }     // of any length
    static void OnDone(XIC, XPointer self, XPointer) { reinterpret_cast<Speaker*>(self)->m_text.clear(); }
    static void OnDraw(XIC, XPointer self, XPointer change)
    {
        if (change)
            reinterpret_cast<Speaker*>(self)->Draw(*reinterpret_cast<XIMPreeditDrawCallbackStruct*>(change));
    }
    static void OnCaret(XIC, XPointer self, XPointer change)
    {
        auto* const caret = reinterpret_cast<XIMPreeditCaretCallbackStruct*>(change);
        if (caret && caret->direction == XIMAbsolutePosition)
            reinterpret_cast<Speaker*>(self)->m_caret = static_cast<uint32_t>(std::max(caret->position, 0));
    }

    Display* m_display = nullptr;
    XIM m_method = nullptr;
    XIC m_context = nullptr;
    XFontSet m_fonts = nullptr;
    Window m_window = 0;     // that has the focus
    bool m_saysComposing = false;
    int m_x = 0, m_y = 0;

    std::vector<Character> m_text;     // that is composed
    uint32_t m_caret = 0;
    DisplaySaying m_shown = {DisplaySays::COMPOSING};
};

void Speaker::Run()
{
    const locale_t language = newlocale(LC_CTYPE_MASK, "", nullptr);
    if (!language || std::string_view(nl_langinfo_l(CODESET, language)) != "UTF-8")
        return;
    uselocale(language);
    m_display = XOpenDisplay(nullptr);
    if (!m_display)
        return;
    if (!Open())
        XRegisterIMInstantiateCallback(m_display, nullptr, nullptr, nullptr, OnMethod,
                                       reinterpret_cast<XPointer>(this));
    Desk& desk = TheDesk();
    while (true)
    {
        TakeEvents(nullptr);
        XFlush(m_display);
        pollfd inputs[] = {{ConnectionNumber(m_display), POLLIN, 0}, {desk.wake, POLLIN, 0}};
        poll(inputs, 2, -1);
        std::vector<Request> asked;
        {
            const std::lock_guard guard(desk.lock);
            eventfd_t count;
            if (inputs[1].revents)
                eventfd_read(desk.wake, &count);
            asked = std::exchange(desk.asked, {});
        }
        for (const Request& request : asked)
            Do(request);
    }
}

// False as long as there is none.
bool Speaker::Open()
{
    const WithUserLanguage language;
    if (m_method || !XSupportsLocale() || !XSetLocaleModifiers(""))
        return false;
    m_method = XOpenIM(m_display, nullptr, nullptr, nullptr);
    if (!m_method)
        return false;
    if (!FindStyle({AT_CALLER, AT_TEXT}))     // what the display's library offers by itself, without any method
    {
        XCloseIM(std::exchange(m_method, nullptr));
        return false;
    }
    XIMCallback ends = {reinterpret_cast<XPointer>(this), OnMethodEnds};
    XSetIMValues(m_method, XNDestroyCallback, &ends, nullptr);
    char** missing = nullptr;
    int count = 0;
    if (!m_fonts)
        m_fonts = XCreateFontSet(m_display, "fixed,-*-*-medium-r-normal--*-*-*-*-*-*-*-*", &missing, &count, nullptr);
    if (missing)
        XFreeStringList(missing);
    Say({DisplaySays::READY});
    return true;
}

void Speaker::Close()
{
    m_method = nullptr;
    m_context = nullptr;
    m_text.clear();
    Say({DisplaySays::GONE});
    XRegisterIMInstantiateCallback(m_display, nullptr, nullptr, nullptr, OnMethod, reinterpret_cast<XPointer>(this));
}

// The first that the method knows; 0 for none.
XIMStyle Speaker::FindStyle(std::initializer_list<XIMStyle> wanted) const
{
    XIMStyles* styles = nullptr;
    if (XGetIMValues(m_method, XNQueryInputStyle, &styles, nullptr) || !styles)
        return 0;
    const std::span known(styles->supported_styles, styles->count_styles);
    const auto* const found =
        std::ranges::find_if(wanted, [&](XIMStyle style) { return std::ranges::find(known, style) != known.end(); });
    XFree(styles);
    return found == wanted.end() ? 0 : *found;
}

void Speaker::CreateContext()
{
    const XPointer self = reinterpret_cast<XPointer>(this);
    XICCallback start = {self, reinterpret_cast<XICProc>(OnStart)};
    XIMCallback done = {self, reinterpret_cast<XIMProc>(OnDone)}, draw = {self, reinterpret_cast<XIMProc>(OnDraw)},
                caret = {self, reinterpret_cast<XIMProc>(OnCaret)};
    XPoint spot = {0, 0};
    const XIMStyle style = FindStyle({m_saysComposing ? AT_CALLER : AT_TEXT, AT_TEXT, ANYWHERE});
    const XVaNestedList preedit =
        style == AT_CALLER ? XVaCreateNestedList(0, XNPreeditStartCallback, &start, XNPreeditDoneCallback, &done,
                                                 XNPreeditDrawCallback, &draw, XNPreeditCaretCallback, &caret, nullptr)
                           : XVaCreateNestedList(0, XNSpotLocation, &spot, XNFontSet, m_fonts, nullptr);
    m_context = XCreateIC(m_method, XNInputStyle, style, XNClientWindow, m_window, XNFocusWindow, m_window,
                          XNPreeditAttributes, preedit, nullptr);
    XFree(preedit);
}

void Speaker::Do(const Request& request)
{
    switch (request.kind)
    {
    case Request::FOCUS:
        return Focus(request.window, request.saysComposing);
    case Request::PLACE:
        m_x = request.x;
        m_y = request.y;
        return Place();
    case Request::RESET:
        if (m_context)
            XFree(Xutf8ResetIC(m_context));
        m_text.clear();
        m_shown.text.clear();     // who asks for it knows
        return;
    case Request::KEY:
        return Press(request);
    case Request::SETTLE:
        Wait();
        TakeEvents(nullptr);
        return Say({DisplaySays::SETTLED, request.number});
    }
}

// The context lasts while no window has the focus: the method keeps there what the user has switched to.
void Speaker::Focus(Window window, bool saysComposing)
{
    if (m_context && (window != m_window || saysComposing != m_saysComposing))
    {
        XUnsetICFocus(m_context);
        if (window)
            XDestroyIC(std::exchange(m_context, nullptr));
        m_text.clear();
        m_shown.text.clear();
    }
    if (!window)
        return;
    m_window = window;
    m_saysComposing = saysComposing;
    if (!m_method)
        return;
    if (!m_context)
        CreateContext();
    if (m_context)
        XSetICFocus(m_context);
    Place();
}

// In the window, at the lower edge of the text.
void Speaker::Place()
{
    int x = 0, y = 0;
    Window child = 0;
    if (!m_context ||
        !XTranslateCoordinates(m_display, DefaultRootWindow(m_display), m_window, m_x, m_y, &x, &y, &child))
        return;
    XPoint spot = {static_cast<short>(x), static_cast<short>(y)};
    const XVaNestedList preedit = XVaCreateNestedList(0, XNSpotLocation, &spot, nullptr);
    XSetICValues(m_context, XNPreeditAttributes, preedit, nullptr);
    XFree(preedit);
}

// The answer to any question comes behind everything that the method has made of the keys before.
void Speaker::Wait()
{
    unsigned long events = 0;
    if (m_context)
        XGetICValues(m_context, XNFilterEvents, &events, nullptr);
}

void Speaker::Press(const Request& request)
{
    XkbStateRec layout = {};
    XkbGetState(m_display, XkbUseCoreKbd, &layout);
    XEvent event = {};
    XKeyEvent& key = event.xkey;
    key.type = request.down ? KeyPress : KeyRelease;
    key.serial = LastKnownRequestProcessed(m_display);
    key.display = m_display;
    key.window = m_window;
    key.root = DefaultRootWindow(m_display);
    key.time = static_cast<Time>(request.number);
    key.state = request.modifiers | layout.locked_mods | static_cast<unsigned>(layout.group) << 13;
    key.keycode = request.code;
    key.same_screen = True;
    bool isEaten = false;
    if (m_context && XFilterEvent(&event, None))
    {
        Wait();
        isEaten = !TakeEvents(&key);
    }
    Say({DisplaySays::KEY, request.number, isEaten});
}

// Whether the method has given the key back. The keys that come are all from it, the last one first: those that it gives back,
// and some without a code, which stand for texts.
bool Speaker::TakeEvents(const XKeyEvent* sent)
{
    bool isBack = false, hasKeys = false;
    std::vector<std::string> texts;
    while (XPending(m_display))
    {
        XEvent event;
        XNextEvent(m_display, &event);
        const bool isKey = event.type == KeyPress || event.type == KeyRelease;
        // The display's library lets one key pass after any number of these.
        if (!isKey || !std::exchange(hasKeys, true))
            if (XFilterEvent(&event, None))
                continue;
        if (!isKey)
            continue;
        if (event.xkey.keycode)
            isBack |= sent && event.xkey.keycode == sent->keycode;
        else if (event.type == KeyPress)
            texts.push_back(TakeText(&event.xkey));
    }
    for (auto text = texts.rbegin(); text != texts.rend(); ++text)
        if (!text->empty())
            Say({.what = DisplaySays::COMMIT, .text = std::move(*text)});
    Show();
    return isBack;
}

std::string Speaker::TakeText(XKeyEvent* event)
{
    std::string text(256, '\0');
    Status status = XLookupNone;
    const auto look = [&]
    {
        const int room = static_cast<int>(text.size());
        return static_cast<size_t>(Xutf8LookupString(m_context, event, text.data(), room, nullptr, &status));
    };
    size_t length = m_context ? look() : 0;
    if (status == XBufferOverflow)
    {
        text.resize(length);
        length = look();
    }
    text.resize(status == XLookupChars || status == XLookupBoth ? length : 0);
    return text;
}

void Speaker::Draw(const XIMPreeditDrawCallbackStruct& change)
{
    const auto within = [this](int place) { return m_text.begin() + std::clamp<long>(place, 0, std::ssize(m_text)); };
    const auto first = within(change.chg_first);
    m_text.erase(first, std::max(first, within(change.chg_first + change.chg_length)));
    if (const XIMText* const added = change.text; added && added->string.multi_byte)
    {
        std::vector<Character> characters = Split(added->string.multi_byte);
        for (size_t i = 0; added->feedback && i < std::min<size_t>(added->length, characters.size()); ++i)
            characters[i].isTarget = added->feedback[i] & (XIMReverse | XIMHighlight);
        m_text.insert(within(change.chg_first), characters.begin(), characters.end());
    }
    m_caret = static_cast<uint32_t>(std::max(change.caret, 0));
}

void Speaker::Show()
{
    DisplaySaying now = {DisplaySays::COMPOSING};
    for (uint32_t i = 0; i < m_text.size(); ++i)
    {
        now.text += m_text[i].text;
        if (m_text[i].isTarget && i && m_text[i - 1].isTarget)
            ++now.targets.back().end;
        else if (m_text[i].isTarget)
            now.targets.push_back({i, i + 1});
    }
    now.caret = std::min(m_caret, static_cast<uint32_t>(m_text.size()));
    if (now.text == m_shown.text && now.targets == m_shown.targets && now.caret == m_shown.caret)
        return;
    m_shown = now;
    Say(std::move(now));
}
}     // namespace

bool DisplayMethodIsNamed()
{
    constexpr std::string_view MARK = "@im=";
    const char* const modifiers = std::getenv("XMODIFIERS");
    const std::string_view all = modifiers ? modifiers : "";
    const size_t at = all.find(MARK);
    if (at == all.npos)
        return false;
    const std::string_view name = all.substr(at + MARK.size(), all.find('@', at + 1) - at - MARK.size());
    return !name.empty() && name != "none" && name != "local" && name != "ibus" && name != "fcitx";
}

void DisplayMethodStart()
{
    Desk& desk = TheDesk();
    const std::lock_guard guard(desk.lock);
    if (desk.wake >= 0)
        return;
    desk.wake = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    if (!WinDetach([] { (new Speaker)->Run(); }))
        close(std::exchange(desk.wake, -1));     // keys go on as typed
}

std::vector<DisplaySaying> DisplayMethodTake()
{
    Desk& desk = TheDesk();
    const std::lock_guard guard(desk.lock);
    return std::exchange(desk.said, {});
}

void DisplayMethodFocus(unsigned long window, bool saysComposing)
{
    Ask({.kind = Request::FOCUS, .window = window, .saysComposing = saysComposing});
}
void DisplayMethodPlace(int x, int y)
{
    Ask({.kind = Request::PLACE, .x = x, .y = y});
}
void DisplayMethodReset()
{
    Ask({.kind = Request::RESET});
}
uint32_t DisplayMethodKey(bool down, uint32_t code, uint32_t modifiers)
{
    return Ask({.kind = Request::KEY, .down = down, .code = code, .modifiers = modifiers});
}
uint32_t DisplayMethodSettle()
{
    return Ask({.kind = Request::SETTLE});
}

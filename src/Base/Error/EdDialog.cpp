// The crash dialog. It runs in a process of its own, which the failing one starts: so it neither stands on a broken
// heap nor keeps the failed game alive.
#include "Base/Error/EdError.h"
#include "Base/Error/EdInt.h"
#include "Base/Error/EdMail.h"
#include "Base/rtl/Mem.h"
#include "Base/rtl/Str.h"
#include "Platform/Os/OsStr.h"
#include "Platform/Os/OsWindow.h"
#include "Win/Crash.h"
#include "Win/Window.h"

#include <algorithm>
#include <atomic>
#include <iterator>
#include <memory>
#include <optional>
#include <string>
#include <thread>
#include <vector>

namespace
{
constexpr size_t TEXTS = static_cast<size_t>(EdText::COUNT);
constexpr size_t TEXT_SIZE = 512;
constexpr char PROGRAM[] = "Ky.exe";
constexpr char16_t TITLE[] = u"Ky.exe";

// What the failing process hands over, followed by the report.
struct Handed
{
    char texts[TEXTS][TEXT_SIZE];
    char replyAddress[128];
    char kind[32];
    char file[128];
    uint32_t line;
};

constinit Handed s_handed = {
    {
        "&Send report to Dramhold",
        "Don't send",
        "A serious error has occurred that prevents the program from continuing to run; however, your help can help "
        "prevent this error from occurring in the future by reporting the error to Dramhold. Please press the send "
        "button to report this error.",
        "Your assistance in tracking this error is greatly appreciated, and your email address will not be used for "
        "any purpose other than in relation to this error report.",
        "&Please enter any notes you think might be helpful to solving this problem.",
        "&Include email reply address",
        "Your error log has been sent to Dramhold. Your help is appreciated!",
        "An error prevented your email from being sent to Dramhold!",
        "Cancel send:%u",
        "Sho&w details >>",
    },
};
constinit bool s_isShown = true;

constexpr uint32_t SEND_MS = 60'000;
constexpr uint32_t TICK_MS = 50;
constexpr size_t MOST_NOTES = 512;

constexpr OsRect WHAT_HAPPENED = OsWindowPlace(10, 3, 399, 24);
constexpr OsRect THANKS = OsWindowPlace(10, 30, 399, 16);
constexpr OsRect DETAILS = OsWindowPlace(10, 49, 66, 14);
constexpr OsRect SEND = OsWindowPlace(212, 49, 120, 14);
constexpr OsRect DONT_SEND = OsWindowPlace(339, 49, 70, 14);
constexpr OsRect INCLUDE_ADDRESS = OsWindowPlace(212, 64, 185, 10);
constexpr OsRect NOTES_LABEL = OsWindowPlace(10, 73, 399, 8);
constexpr OsRect NOTES = OsWindowPlace(10, 84, 399, 33);
constexpr OsRect REPORT = OsWindowPlace(10, 121, 399, 126);
constexpr int WIDTH = OsWindowPlace(0, 0, 420, 122).right;
constexpr int HEIGHT = OsWindowPlace(0, 0, 420, 122).bottom;
constexpr int HEIGHT_WITH_DETAILS = HEIGHT + REPORT.bottom - NOTES.bottom;

struct Color
{
    uint8_t blue, green, red;
};
constexpr Color BLACK = {0, 0, 0};
constexpr Color GREY = {128, 128, 128};
constexpr Color WHITE = {255, 255, 255};
constexpr Color BUTTON = {225, 225, 225};

bool IsInside(const OsRect& rect, const OsInputRecord& input)
{
    return input.x >= rect.left && input.x < rect.right && input.y >= rect.top && input.y < rect.bottom;
}

std::string WithoutMnemonic(std::string text)
{
    std::erase(text, '&');
    return text;
}

// The mail on its thread, which may outlive the dialog by moments and then ends with the process.
struct Sending
{
    enum State
    {
        RUNNING,
        SENT,
        FAILED
    };
    std::atomic<State> state = RUNNING;
    uint32_t deadline = GetTickCount() + SEND_MS;

    uint32_t SecondsLeft() const
    {
        const int32_t left = TimeDiff(deadline, GetTickCount());
        return left > 0 ? static_cast<uint32_t>(left) / 1000 : 0;
    }
};

class CrashDialog : public OsWindow
{
public:
    CrashDialog(const Handed& handed, std::string_view report)
        : m_handed(handed), m_report(report), m_mail(EdMailSettings::Load())
    {
        for (size_t start = 0; start < report.size();)
        {
            const size_t end = std::min(report.find('\n', start), report.size());
            m_lines.emplace_back(report.substr(start, end - start - (end > start && report[end - 1] == '\r')));
            start = end + 1;
        }
        Open(HEIGHT);
    }

    void Run()
    {
        while (!m_isDone && OsWindowPumpMessage(true))
        {
            // A new window may only be made when no message of the old one is at work.
            if (m_wantsDetails && !m_hasDetails)
            {
                m_hasDetails = true;
                OsWindowDestroy(this);
                Open(HEIGHT_WITH_DETAILS);
            }
        }
        OsWindowDestroy(this);
    }

    void OnInput(const OsInputRecord& input) override
    {
        switch (input.kind)
        {
        case OsInputKind::MOUSE_UP:
            Click(input);
            break;
        case OsInputKind::MOUSE_WHEEL:
            Scroll(static_cast<int32_t>(input.first) > 0 ? -3 : 3);
            break;
        case OsInputKind::KEY_DOWN:
            if (input.first == KEY_ESCAPE)
                m_isDone = true;
            else if (input.first == KEY_ENTER || input.first == KEY_PAD_ENTER)
                Type(u'\n');
            else if (input.first == KEY_BACKSPACE)
                Type(u'\b');
            else if (input.first == KEY_PAGE_UP || input.first == KEY_PAGE_DOWN)
                Scroll(input.first == KEY_PAGE_UP ? -10 : 10);
            break;
        case OsInputKind::CHARACTER:
            Type(static_cast<char16_t>(input.first));
            break;
        case OsInputKind::TIMER:
            Tick();
            break;
        default:
            return;
        }
        if (!m_isDone)
            OsWindowRepaint(this);
    }

    void OnPaint(uint8_t* pixels, int width) override
    {
        m_pixels = pixels;
        m_width = width;
        Write(WHAT_HAPPENED, Text(EdText::WHAT_HAPPENED), OS_TEXT_WRAP);
        Write(THANKS, Text(EdText::THANKS), OS_TEXT_WRAP);
        if (!m_hasDetails)
            DrawButton(DETAILS, Text(EdText::DETAILS));
        if (CanSend())
            DrawButton(SEND, m_sending ? CancelText() : Text(EdText::SEND));
        if (!m_sending)
            DrawButton(DONT_SEND, Text(EdText::DONT_SEND));
        if (CanSend() && !m_sending)
            DrawCheckBox();
        Write(NOTES_LABEL, Text(EdText::NOTES), 0);
        DrawNotes();
        if (m_hasDetails)
            DrawReport();
    }

private:
    void Open(int height)
    {
        OsWindowCreate(this, TITLE, WIDTH, height, true);
        m_font = OsWindowAddFont(this, -11, false, false);
        if (m_sending)
            OsWindowStartTimer(this, TICK_MS);
        OsWindowRepaint(this);
    }

    std::string Text(EdText index) const { return WithoutMnemonic(m_handed.texts[static_cast<size_t>(index)]); }

    // The text comes from a translation, so it is not used as a format.
    std::string CancelText() const
    {
        std::string text = Text(EdText::CANCEL_SEND);
        if (const size_t at = text.find("%u"); at != text.npos)
            text.replace(at, 2, std::to_string(m_sending->SecondsLeft()));
        return text;
    }

    // One attempt is made.
    bool CanSend() const { return m_mail.IsComplete() && !m_hasFailed; }

    void Click(const OsInputRecord& input)
    {
        if (IsInside(DETAILS, input))
            m_wantsDetails = true;
        else if (IsInside(SEND, input) && CanSend())
        {
            if (m_sending)
                m_isDone = true;
            else
                Send();
        }
        else if (IsInside(DONT_SEND, input) && !m_sending)
            m_isDone = true;
        else if (IsInside(INCLUDE_ADDRESS, input) && !m_sending)
            m_includesAddress = !m_includesAddress;
    }

    void Type(char16_t character)
    {
        if (m_sending)
            return;
        if (character == u'\b')
        {
            if (!m_notes.empty())
                m_notes.pop_back();
        }
        else if (m_notes.size() < MOST_NOTES && (character >= u' ' || character == u'\n'))
            m_notes += character;
    }

    void Scroll(int lines)
    {
        const auto last = static_cast<int>(m_lines.size()) - 1;
        m_firstLine = std::clamp(m_firstLine + lines, 0, std::max(last, 0));
    }

    void Send()
    {
        m_sending = std::make_shared<Sending>();
        EdMail mail;
        mail.subject = EdMailSubject(m_handed.kind, PROGRAM, m_handed.file, m_handed.line, !m_notes.empty());
        mail.replyAddress = m_includesAddress && m_handed.replyAddress[0] ? m_handed.replyAddress : m_mail.sender;
        std::vector<char> notes(StrUtf8MaxSize(m_notes.c_str()) + 1);
        StrToUtf8(notes.data(), m_notes.c_str(), notes.size());
        mail.notes = notes.data();
        mail.report = m_report;
        std::thread([sending = m_sending, settings = m_mail, mail]
                    { sending->state = EdMailSend(settings, mail) ? Sending::SENT : Sending::FAILED; })
            .detach();
        OsWindowStartTimer(this, TICK_MS);
    }

    void Tick()
    {
        if (!m_sending)
            return;
        const Sending::State state = m_sending->state;
        if (state == Sending::SENT)
        {
            Tell(EdText::SENT);
            m_isDone = true;
        }
        else if (state == Sending::FAILED || TimeDiff(GetTickCount(), m_sending->deadline) >= 0)
        {
            OsWindowStopTimer(this);
            m_sending = nullptr;
            m_hasFailed = true;
            Tell(EdText::NOT_SENT);
        }
    }

    void Tell(EdText index) const
    {
        char16_t text[TEXT_SIZE];
        OsStrFromShown(text, m_handed.texts[static_cast<size_t>(index)], TEXT_SIZE);
        MessageBoxW(0, text, TITLE, MB_OK | MB_TASKMODAL);
    }

    // ------------------------------------------------------------------------------------------ drawing

    void Fill(const OsRect& rect, Color color)
    {
        for (int y = rect.top; y < rect.bottom; ++y)
            for (int x = rect.left; x < rect.right; ++x)
                MemCopy(m_pixels + 3 * (static_cast<ptrdiff_t>(y) * m_width + x), &color, sizeof color);
    }

    void Frame(const OsRect& rect, Color inside)
    {
        Fill(rect, GREY);
        Fill({rect.left + 1, rect.top + 1, rect.right - 1, rect.bottom - 1}, inside);
    }

    // Draws as many lines as there are and fit, and answers the height used.
    int Write(const OsRect& rect, const std::string& text, uint32_t flags)
    {
        const int lineHeight = OsWindowGetFontHeight(this, m_font) + 3;
        OsRect line = rect;
        const char* next = text.c_str();
        while (*next && line.top + lineHeight <= rect.bottom + 3)
        {
            OsWindowDrawText(this, {m_font, BLACK.blue, BLACK.green, BLACK.red, line, flags, next, &next});
            if (!(flags & OS_TEXT_WRAP))
                break;
            line.top += lineHeight;
        }
        return line.top - rect.top;
    }

    void DrawButton(const OsRect& rect, const std::string& text)
    {
        Frame(rect, BUTTON);
        Write(rect, text, OS_TEXT_CENTRE | OS_TEXT_MIDDLE);
    }

    void DrawCheckBox()
    {
        const int size = INCLUDE_ADDRESS.bottom - INCLUDE_ADDRESS.top - 4;
        OsRect box = {INCLUDE_ADDRESS.left, INCLUDE_ADDRESS.top + 2, INCLUDE_ADDRESS.left + size,
                      INCLUDE_ADDRESS.top + 2 + size};
        Frame(box, WHITE);
        if (m_includesAddress)
            Fill({box.left + 3, box.top + 3, box.right - 3, box.bottom - 3}, BLACK);
        box = INCLUDE_ADDRESS;
        box.left += size + 5;
        Write(box, Text(EdText::INCLUDE_ADDRESS), OS_TEXT_MIDDLE);
    }

    void DrawNotes()
    {
        Frame(NOTES, m_sending ? BUTTON : WHITE);
        std::vector<char> narrow(StrUtf8MaxSize(m_notes.c_str()) + 1);
        OsStrToShown(narrow.data(), m_notes.c_str(), narrow.size());
        std::string text = narrow.data();

        // The lines at the end, where the next letter will stand.
        constexpr size_t SHOWN_LINES = 3;
        size_t start = text.size();
        for (size_t lines = 0; start > 0 && lines < SHOWN_LINES; ++lines)
            start = text.rfind('\n', start - 1) == text.npos ? 0 : text.rfind('\n', start - 1);
        text = text.substr(start && text[start] == '\n' ? start + 1 : start) + (m_sending ? "" : "|");
        Write({NOTES.left + 4, NOTES.top + 3, NOTES.right - 4, NOTES.bottom - 3}, text, OS_TEXT_WRAP);
    }

    void DrawReport()
    {
        Frame(REPORT, WHITE);
        const int lineHeight = OsWindowGetFontHeight(this, m_font) + 3;
        OsRect line = {REPORT.left + 4, REPORT.top + 3, REPORT.right - 4, REPORT.top + 3 + lineHeight};
        for (auto i = static_cast<size_t>(m_firstLine); i < m_lines.size() && line.bottom < REPORT.bottom; ++i)
        {
            Write(line, m_lines[i], 0);
            line.top += lineHeight;
            line.bottom += lineHeight;
        }
    }

    const Handed& m_handed;
    const std::string_view m_report;
    const EdMailSettings m_mail;
    std::vector<std::string> m_lines;     // of the report
    std::u16string m_notes;
    std::shared_ptr<Sending> m_sending;
    uint32_t m_font = 0;
    uint8_t* m_pixels = nullptr;
    int m_width = 0;
    int m_firstLine = 0;
    bool m_includesAddress = true;
    bool m_wantsDetails = false;
    bool m_hasDetails = false;
    bool m_hasFailed = false;
    bool m_isDone = false;
};
}

void EdSetText(EdText index, const char* text)
{
    if (index < EdText::COUNT)
        StrCopyA(s_handed.texts[static_cast<size_t>(index)], text, TEXT_SIZE);
}

void EdSetReplyAddress(const char16_t* address)
{
    OsStrToAnsi(s_handed.replyAddress, address, std::size(s_handed.replyAddress));
}

void EdShowCrashDialog(const EdReport& report, const EdCrash& crash)
{
    // The first lines say what happened; the rest is in the crash log.
    constexpr size_t SHOWN = 300;
    WinWriteError(report.text, std::min(report.used.load(), SHOWN));
    WinWriteError("\n", 1);
    if (!s_isShown || WinIsUnattended())
        return;

    StrCopyA(s_handed.kind, crash.kind, std::size(s_handed.kind));
    StrCopyA(s_handed.file, crash.file, std::size(s_handed.file));
    s_handed.line = crash.line;
    const WinData parts[] = {{&s_handed, sizeof s_handed}, {report.text, report.used}};
    WinStartAnew(parts, std::size(parts));
}

void EdSetCrashDialog(bool isShown)
{
    s_isShown = isShown;
}

bool EdShowHandedReport()
{
    const WinData data = WinTakeHandedData();
    if (data.size < sizeof(Handed))
        return false;
    s_isShown = false;     // if the viewer fails, too
    const auto* bytes = static_cast<const char*>(data.bytes);
    CrashDialog dialog(*reinterpret_cast<const Handed*>(bytes), {bytes + sizeof(Handed), data.size - sizeof(Handed)});
    dialog.Run();
    return true;
}

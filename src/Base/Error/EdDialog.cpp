// The crash dialog. It runs in a process of its own, which the failing one starts: so it neither stands on a broken
// heap nor keeps the failed game alive.
#include "Base/Error/EdError.h"
#include "Base/Error/EdInt.h"
#include "Base/Error/EdMail.h"
#include "Base/rtl/Mem.h"
#include "Base/rtl/Str.h"
#include "Platform/Dialog/DlgControls.h"
#include "Platform/Os/OsStr.h"
#include "Win/Crash.h"
#include "Win/Detach.h"
#include "Win/Window.h"

#include <algorithm>
#include <atomic>
#include <iterator>
#include <memory>
#include <optional>
#include <string>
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

constexpr int LETTER_HEIGHT = -11;     // for which the places below are made
constexpr OsRect WHAT_HAPPENED_PLACE = OsWindowPlace(10, 3, 399, 24);
constexpr OsRect THANKS_PLACE = OsWindowPlace(10, 30, 399, 16);
constexpr OsRect DETAILS_PLACE = OsWindowPlace(10, 49, 66, 14);
constexpr OsRect SEND_PLACE = OsWindowPlace(212, 49, 120, 14);
constexpr OsRect DONT_SEND_PLACE = OsWindowPlace(339, 49, 70, 14);
constexpr OsRect INCLUDE_ADDRESS_PLACE = OsWindowPlace(212, 64, 185, 10);
constexpr OsRect NOTES_LABEL_PLACE = OsWindowPlace(10, 73, 399, 8);
constexpr OsRect NOTES_PLACE = OsWindowPlace(10, 84, 399, 33);
constexpr OsRect REPORT_PLACE = OsWindowPlace(10, 121, 399, 126);
constexpr int WIDTH = OsWindowPlace(0, 0, 420, 122).right;
constexpr int HEIGHT = OsWindowPlace(0, 0, 420, 122).bottom;
constexpr int HEIGHT_WITH_DETAILS = HEIGHT + REPORT_PLACE.bottom - NOTES_PLACE.bottom;

enum ControlId : uint32_t
{
    SEND = 1,
    DONT_SEND,
    REPORT,
    NOTES,
    INCLUDE_ADDRESS,
    DETAILS,
    NOTES_LABEL
};

constexpr uint32_t GREY = 0xFF808080;
constexpr int BOX_SIZE = 12;     // of the one to check
constexpr int BOX_ROOM = BOX_SIZE + 5;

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

// What stays when the window is made anew, larger.
struct CrashReport
{
    const Handed& handed;
    const std::string_view text;
    const EdMailSettings mail = EdMailSettings::Load();
    std::u16string notes;
    bool includesAddress = true;
    std::shared_ptr<Sending> sending;
    bool hasFailed = false;     // one attempt is made

    bool CanSend() const { return mail.IsComplete() && !hasFailed; }
};

// ------------------------------------------------------------------------------------------------ controls

void DrawField(DlgCanvas& canvas, const OsRect& rect)
{
    CanvasFill(canvas, DLG_WHITE, rect);
    CanvasFrame(canvas, GREY, rect, 1);
}

void DrawCheckBox(DlgCanvas& canvas, const DlgControl& control)
{
    OsRect rect = control.rect;
    const int top = (rect.top + rect.bottom - BOX_SIZE) / 2;
    const OsRect box = {rect.left, top, rect.left + BOX_SIZE, top + BOX_SIZE};
    DrawField(canvas, box);
    if (control.value)
        CanvasFill(canvas, DLG_BLACK, RectInset(box, 3));
    rect.left += BOX_ROOM;
    CanvasText(canvas, DLG_BLACK, rect, control.textFlags, control.text.c_str());
    if (control.flags & DLG_FOCUSED)
        CanvasDottedRect(canvas, DLG_BLACK, {rect.left - 2, rect.top, rect.right, rect.bottom});
}

// The lines at the end, where the next letter will stand.
void DrawNotes(DlgCanvas& canvas, const DlgControl& control)
{
    DrawField(canvas, control.rect);
    const OsRect rect = RectInset(control.rect, 4);
    const std::string text = control.text + (control.flags & DLG_FOCUSED ? "|" : "");
    const int lineHeight = CanvasFontHeight(canvas, 0) + 1;
    const auto shown = static_cast<size_t>((RectHeight(rect) + 1) / lineHeight);
    std::vector<const char*> lines;
    constexpr int OUTSIDE = 1 << 14;
    for (const char* next = text.c_str(); *next;)
    {
        lines.push_back(next);
        OsWindowDrawText(canvas.owner, {canvas.fonts[0],
                                        0,
                                        0,
                                        0,
                                        {rect.left, OUTSIDE, rect.right, OUTSIDE + lineHeight},
                                        OS_TEXT_WRAP,
                                        next,
                                        &next});
    }
    if (!lines.empty())
        CanvasText(canvas, DLG_BLACK, rect, DLG_TEXT_WRAP, lines[lines.size() - std::min(lines.size(), shown)]);
}

// From the line on that its value says.
void DrawReport(DlgCanvas& canvas, const DlgControl& control)
{
    DrawField(canvas, control.rect);
    OsRect line = RectInset(control.rect, 4);
    const int bottom = line.bottom, lineHeight = CanvasFontHeight(canvas, 0) + 3;
    const char* text = control.text.c_str();
    for (uint32_t i = 0; text && i < control.value; ++i)
        text = StrFindCharA(text, '\n') ? StrFindCharA(text, '\n') + 1 : nullptr;
    for (; text && line.top + lineHeight <= bottom; line.top += lineHeight)
    {
        CanvasText(canvas, DLG_BLACK, {line.left, line.top, line.right, line.top + lineHeight}, 0, text);
        text = StrFindCharA(text, '\n') ? StrFindCharA(text, '\n') + 1 : nullptr;
    }
}

// ------------------------------------------------------------------------------------------------ the dialog

class CrashDialog : public Dlg
{
public:
    CrashDialog(CrashReport& report, bool hasDetails)
        : Dlg(TITLE, WIDTH, hasDetails ? HEIGHT_WITH_DETAILS : HEIGHT, true), m_report(report), m_hasDetails(hasDetails)
    {
        fonts[0] = OsWindowAddFont(this, LETTER_HEIGHT, false, false);
        Fill(NOTES);
        if (m_report.sending)
            OsWindowStartTimer(this, TICK_MS);
    }

    bool WantsDetails() const { return m_wantsDetails; }

    void OnInput(const OsInputRecord& input) override
    {
        switch (input.kind)
        {
        case OsInputKind::MOUSE_WHEEL:
            return Scroll(static_cast<int32_t>(input.first) > 0 ? -3 : 3);
        case OsInputKind::TIMER:
            return Tick();
        case OsInputKind::CHARACTER:
            if (HasFocus(NOTES))
                Type(static_cast<char16_t>(input.first));
            else
                PressMarked(static_cast<char16_t>(input.first));
            return;
        case OsInputKind::KEY_DOWN:
            if (TakeKey(input.first))
                return;
            break;
        default:
            break;
        }
        Dlg::OnInput(input);
        // Which may have stopped it.
        if (m_report.sending && (input.kind == OsInputKind::KEY_DOWN || input.kind == OsInputKind::MOUSE_DOWN))
            OsWindowStartTimer(this, TICK_MS);
    }

    void OnCommand(uint32_t id) override
    {
        switch (id)
        {
        case DETAILS:
            isDone = m_wantsDetails = true;
            return;
        case SEND:
            if (m_report.sending)
                isDone = true;
            else
                Send();
            return;
        case DONT_SEND:
            isDone = true;
            return;
        case INCLUDE_ADDRESS:
            m_report.includesAddress = !m_report.includesAddress;
            return DlgSetControlValue(*this, INCLUDE_ADDRESS, m_report.includesAddress);
        case NOTES:
        case REPORT:
            return Focus(id);
        }
    }

    void OnPaint(uint8_t* pixels, int width) override
    {
        Dlg::OnPaint(pixels, width);
        DlgCanvas canvas = {pixels, width, height, this, fonts};
        for (const Marked& marked : m_marked)
            Underline(canvas, marked);
    }

private:
    // A letter that stands for a control, as the text marks it.
    struct Marked
    {
        uint32_t id;
        size_t at;     // in its text
        char16_t letter;
    };

    // What there is at the moment.
    void Fill(uint32_t focus)
    {
        DlgClearControls(*this);
        m_marked.clear();
        const bool isSending = m_report.sending != nullptr, canSend = m_report.CanSend();
        Add(DlgText(0, WHAT_HAPPENED_PLACE, DLG_BLACK, DLG_TEXT_WRAP, ""), EdText::WHAT_HAPPENED);
        Add(DlgText(0, THANKS_PLACE, DLG_BLACK, DLG_TEXT_WRAP, ""), EdText::THANKS);
        if (!m_hasDetails)
            Add(DlgButton(DETAILS, DETAILS_PLACE, DLG_FACE, ""), EdText::DETAILS);
        if (canSend)
            Add(DlgButton(SEND, SEND_PLACE, DLG_FACE, "", DLG_FALLBACK), EdText::SEND);
        if (!isSending)
            Add(DlgButton(DONT_SEND, DONT_SEND_PLACE, DLG_FACE, "", DLG_FALLBACK), EdText::DONT_SEND);
        if (canSend && !isSending)
            Add({.draw = DrawCheckBox,
                 .id = INCLUDE_ADDRESS,
                 .rect = INCLUDE_ADDRESS_PLACE,
                 .flags = DLG_CLICKABLE | DLG_TAB_STOP,
                 .textFlags = DLG_TEXT_MIDDLE,
                 .value = m_report.includesAddress},
                EdText::INCLUDE_ADDRESS);
        Add(DlgText(NOTES_LABEL, NOTES_LABEL_PLACE, DLG_BLACK, 0, ""), EdText::NOTES);
        DlgAddControls(
            *this,
            {{.draw = DrawNotes, .id = NOTES, .rect = NOTES_PLACE, .flags = isSending ? 0u : uint32_t{DLG_TAB_STOP}}});
        if (m_hasDetails)
        {
            std::string lines(m_report.text);
            std::erase(lines, '\r');
            DlgAddControls(*this, {{.draw = DrawReport,
                                    .id = REPORT,
                                    .rect = REPORT_PLACE,
                                    .flags = DLG_TAB_STOP,
                                    .text = lines,
                                    .value = static_cast<uint32_t>(m_firstLine)}});
        }
        ShowNotes();
        if (isSending)
            ShowSecondsLeft();
        Focus(focus);
    }

    void Add(DlgControl control, EdText index)
    {
        control.text = m_report.handed.texts[static_cast<size_t>(index)];
        if (const size_t mark = control.text.find('&'); mark != std::string::npos)
        {
            control.text.erase(mark, 1);
            char16_t letter[TEXT_SIZE];
            OsStrFromShown(letter, control.text.c_str() + mark, TEXT_SIZE);
            m_marked.push_back({control.id, mark, letter[0]});
        }
        DlgAddControls(*this, {control});
    }

    void Underline(DlgCanvas& canvas, const Marked& marked)
    {
        const DlgControl* const control = DlgFindById(*this, marked.id);
        if (!control || marked.at >= control->text.size())
            return;
        const auto widthOf = [&](size_t count)
        { return CanvasTextWidth(canvas, 0, control->text.substr(0, count).c_str()); };
        const OsRect& rect = control->rect;
        const int fontHeight = CanvasFontHeight(canvas, 0);
        int left = rect.left + (control->id == INCLUDE_ADDRESS ? BOX_ROOM : 0);
        if (control->textFlags & DLG_TEXT_CENTRE)
            left += (RectWidth(rect) - 1 - widthOf(control->text.size())) / 2;
        const int top = rect.top + (control->textFlags & DLG_TEXT_MIDDLE ? (RectHeight(rect) - fontHeight) / 2 : 0) +
                        fontHeight + 1;
        CanvasFill(canvas, DLG_BLACK, {left + widthOf(marked.at), top, left + widthOf(marked.at + 1), top + 1});
    }

    // ------------------------------------------------------------------------------------------ keys

    bool HasFocus(uint32_t id)
    {
        const DlgControl* const control = DlgFindById(*this, id);
        return control && control->flags & DLG_FOCUSED;
    }

    void Focus(uint32_t id)
    {
        for (DlgControl& control : controls)
            control.flags = control.id == id && control.flags & DLG_TAB_STOP ? control.flags | DLG_FOCUSED
                                                                             : control.flags & ~DLG_FOCUSED;
        DlgMoveFocus(*this, DlgMove::NONE);
    }

    // The letter alone is enough where nothing is written.
    bool PressMarked(char16_t letter)
    {
        const char16_t typed[] = {letter, 0};
        for (const Marked& marked : m_marked)
        {
            const char16_t wanted[] = {marked.letter, 0};
            if (letter && StrCompareIW(typed, wanted) == 0)
            {
                OnCommand(marked.id == NOTES_LABEL ? uint32_t{NOTES} : marked.id);     // which may change the list
                return true;
            }
        }
        return false;
    }

    // False for what all dialogs do with it.
    bool TakeKey(uint32_t key)
    {
        if (OsInputIsCommand(KEY_ALT))
            return PressMarked(OsInputKeyCodeToChar(key));
        const bool writes = HasFocus(NOTES), reads = HasFocus(REPORT);
        switch (key)
        {
        case KEY_ESCAPE:
            isDone = true;
            return true;
        case KEY_PAGE_UP:
        case KEY_PAGE_DOWN:
            Scroll(key == KEY_PAGE_UP ? -10 : 10);
            return true;
        case KEY_UP:
        case KEY_DOWN:
            if (reads)
                Scroll(key == KEY_UP ? -1 : 1);
            return writes || reads;
        case KEY_ENTER:
        case KEY_PAD_ENTER:
        case KEY_BACKSPACE:
            if (writes)
                Type(key == KEY_BACKSPACE ? u'\b' : u'\n');
            return writes;
        case KEY_SPACE:     // comes as a letter, too
        case KEY_LEFT:
        case KEY_RIGHT:
            return writes;
        }
        return false;
    }

    void Type(char16_t character)
    {
        std::u16string& notes = m_report.notes;
        if (character == u'\b' && !notes.empty())
            notes.pop_back();
        else if (notes.size() < MOST_NOTES && (character >= u' ' || character == u'\n'))
            notes += character;
        ShowNotes();
    }

    void ShowNotes()
    {
        std::vector<char> narrow(StrUtf8MaxSize(m_report.notes.c_str()) + 1);
        OsStrToShown(narrow.data(), m_report.notes.c_str(), narrow.size());
        DlgSetControlText(*this, NOTES, narrow.data());
    }

    void Scroll(int lines)
    {
        if (!m_hasDetails)
            return;
        const auto last = static_cast<int>(std::ranges::count(m_report.text, '\n'));
        m_firstLine = std::clamp(m_firstLine + lines, 0, last);
        DlgSetControlValue(*this, REPORT, static_cast<uint32_t>(m_firstLine));
    }

    // ------------------------------------------------------------------------------------------ the mail

    void Send()
    {
        m_report.sending = std::make_shared<Sending>();
        const Handed& handed = m_report.handed;
        const std::u16string& written = m_report.notes;
        EdMail mail;
        mail.subject = EdMailSubject(handed.kind, PROGRAM, handed.file, handed.line, !written.empty());
        mail.replyAddress =
            m_report.includesAddress && handed.replyAddress[0] ? handed.replyAddress : m_report.mail.sender;
        std::vector<char> notes(StrUtf8MaxSize(written.c_str()) + 1);
        StrToUtf8(notes.data(), written.c_str(), notes.size());
        mail.notes = notes.data();
        mail.report = m_report.text;
        if (!WinDetach([sending = m_report.sending, settings = m_report.mail, mail]
                       { sending->state = EdMailSend(settings, mail) ? Sending::SENT : Sending::FAILED; }))
            m_report.sending->state = Sending::FAILED;
        OsWindowStartTimer(this, TICK_MS);
        Fill(SEND);
    }

    // The text comes from a translation, so it is not used as a format.
    void ShowSecondsLeft()
    {
        std::string text = m_report.handed.texts[static_cast<size_t>(EdText::CANCEL_SEND)];
        std::erase(text, '&');
        if (const size_t at = text.find("%u"); at != text.npos)
            text.replace(at, 2, std::to_string(m_report.sending->SecondsLeft()));
        if (DlgFindById(*this, SEND)->text != text)
            DlgSetControlText(*this, SEND, text.c_str());
    }

    void Tick()
    {
        if (!m_report.sending)
            return;
        const Sending::State state = m_report.sending->state;
        if (state == Sending::SENT)
        {
            OsWindowStopTimer(this);
            Tell(EdText::SENT);
            isDone = true;
        }
        else if (state == Sending::FAILED || TimeDiff(GetTickCount(), m_report.sending->deadline) >= 0)
        {
            OsWindowStopTimer(this);
            m_report.sending = nullptr;
            m_report.hasFailed = true;
            Fill(DONT_SEND);
            Tell(EdText::NOT_SENT);
        }
        else
            ShowSecondsLeft();
    }

    void Tell(EdText index) const
    {
        char16_t text[TEXT_SIZE];
        OsStrFromShown(text, m_report.handed.texts[static_cast<size_t>(index)], TEXT_SIZE);
        MessageBoxW(0, text, TITLE, MB_OK | MB_TASKMODAL);
    }

    CrashReport& m_report;
    const bool m_hasDetails;
    std::vector<Marked> m_marked;
    int m_firstLine = 0;     // of the report
    bool m_wantsDetails = false;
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
    if (!s_isShown || !WinMayHaveUser())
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
    if (WinIsUnattended())
        return true;
    const auto* bytes = static_cast<const char*>(data.bytes);
    CrashReport report = {*reinterpret_cast<const Handed*>(bytes),
                          {bytes + sizeof(Handed), data.size - sizeof(Handed)}};
    for (bool hasDetails = false;; hasDetails = true)
    {
        CrashDialog dialog(report, hasDetails);
        if (!DlgRun(dialog) || !dialog.WantsDetails())
            return true;
    }
}

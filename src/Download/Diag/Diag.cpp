#include "Download/Diag/Diag.h"

#include "Base/rtl/Path.h"
#include "Download/Diag/DiagTests.h"
#include "Graphics/Core/GrDev.h"
#include "Platform/Dialog/DlgControls.h"
#include "Platform/Main/MainCli.h"
#include "Platform/Os/OsUrl.h"
#include "Win/Kernel.h"
#include "Win/Window.h"

#include <utility>

namespace
{
constexpr int LETTER_HEIGHT = -11;     // for which the places below are made
constexpr OsRect ALL = OsWindowPlace(0, 0, 190, 100);
constexpr OsRect BUTTON = OsWindowPlace(65, 80, 60, 12);     // "View results" fits in any font
constexpr uint32_t BUTTON_ID = 2;
constexpr uint32_t FIRST_STATUS_ID = 3000;

enum class DiagState
{
    RUNNING,       // the button cancels the tests
    CANCELING,     // it does nothing; the window closes by itself
    FINISHED       // it closes the window and shows the log
};

class DiagDialog : public Dlg
{
public:
    explicit DiagDialog(const char16_t* logPath) : Dlg(AppGetProductName(), ALL.right, ALL.bottom, true), m_run(logPath)
    {
        fonts[0] = OsWindowAddFont(this, LETTER_HEIGHT, false, false);
        DlgAddControls(*this, {DlgFill({0, 0, ALL.right + 4, ALL.bottom + 4}, DLG_FACE),
                               DlgButton(BUTTON_ID, BUTTON, DLG_FACE, "Cancel", DLG_FALLBACK)});
        uint32_t row = 0;
        for (const DiagTest& test : m_run.tests)
        {
            const int top = 10 + 10 * static_cast<int>(row);
            DlgAddControls(*this, {DlgText(0, OsWindowPlace(10, top, 130, 8), DLG_BLACK, 0, test.name),
                                   DlgText(FIRST_STATUS_ID + row, OsWindowPlace(140, top, 50, 8), DLG_BLACK, 0, "")});
            ++row;
        }
        DiagStartTests(m_run, OsWindowGetCurrent());
    }

    void OnCommand(uint32_t) override
    {
        Update();     // what the button means now
        if (m_state == DiagState::FINISHED)
            isDone = true;
        else if (m_state == DiagState::RUNNING)
        {
            m_run.Cancel();
            SetState(DiagState::CANCELING, "Canceling");
        }
    }

    bool OnClose() override
    {
        OnCommand(BUTTON_ID);
        return false;
    }

    // The thread of the tests wakes the window.
    void OnIdle() override
    {
        Update();
        Dlg::OnIdle();
        if (isDone)
            DiagWake(m_run);     // nobody looks before the next message
    }

    bool HasResults() const { return m_state == DiagState::FINISHED; }

private:
    static uint32_t StatusOf(size_t row) { return FIRST_STATUS_ID + static_cast<uint32_t>(row); }

    void Update()
    {
        const bool hasEnded = m_run.hasEnded;
        for (const size_t done = m_run.done; m_shown < done; ++m_shown)
            DlgSetControlText(*this, StatusOf(m_shown), "Complete");
        if (m_shown < m_run.tests.size() && !hasEnded)
            ShowAsRunning(StatusOf(m_shown));
        if (hasEnded && m_state == DiagState::CANCELING)
            isDone = true;
        if (hasEnded && m_state == DiagState::RUNNING)
            SetState(DiagState::FINISHED, "View results");
    }

    void ShowAsRunning(uint32_t id)
    {
        if (DlgFindById(*this, id)->text.empty())
            DlgSetControlText(*this, id, "Testing...");
    }

    void SetState(DiagState state, const char* label)
    {
        m_state = state;
        DlgSetControlText(*this, BUTTON_ID, label);
    }

    DiagRun m_run;
    DiagState m_state = DiagState::RUNNING;
    size_t m_shown = 0;     // tests whose end is shown
};

// Without a window: whoever started it reads the log.
void RunUnattended(const char16_t* logPath)
{
    DiagRun run(logPath);
    DiagStartTests(run, 0);
    constexpr DWORD ROUND_MS = 100;
    while (run.thread && !GetSystemMetrics(SM_SHUTTINGDOWN) &&
           WaitForSingleObject(run.thread, ROUND_MS) == WAIT_TIMEOUT)
    {
    }
}

[[maybe_unused]] const bool s_isKnownBelow = []
{
    g_mainServices.diagnoseNetwork = DiagRunDialog;
    return true;
}();
}

const char16_t* DiagGetLogName()
{
    return u"NetworkDiag.log";
}

void DiagRunDialog(const char16_t* logPath)
{
    if (WinIsUnattended())
        return RunUnattended(logPath);
    const HWND game = GrDeviceExists() ? GrDeviceGetWindow(nullptr) : 0;
    if (game)
        ShowWindow(game, SW_HIDE);
    bool showsResults;
    {
        DiagDialog dialog(logPath);
        showsResults = DlgRun(dialog) && dialog.HasResults();
    }
    if (game)
        ShowWindow(game, showsResults ? SW_MINIMIZE : SW_SHOWNORMAL);
    if (showsResults)
        OsShellOpenW(logPath);
}

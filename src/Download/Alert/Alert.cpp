#include "Download/Alert/Alert.h"

#include "Base/rtl/Path.h"
#include "Download/Alert/DnImage.h"
#include "Graphics/Core/GrDev.h"
#include "Platform/Os/OsUrl.h"
#include "Text/Const/ConstTxtEmb.h"

#include <string>

namespace
{
constexpr uint32_t YES_TEXT = 53, NO_TEXT = 54, OK_TEXT = 55, DOWNLOADER_OK_TEXT = 13;     // embedded ones

constexpr int WIDTH = 600;
constexpr int HEIGHT = 200;
constexpr uint32_t FACE = 0xFFECE9D8;
constexpr uint32_t LINK_COLOR = 0xFF003399;
constexpr uint32_t HOVERED_LINK_COLOR = 0xFFFF3300;

enum Command : uint32_t
{
    OPEN_LINK = 1,
    FIRST_BUTTON = 2,
    SECOND_BUTTON = 3
};

std::string AddressOf(uint32_t link)
{
    char address[260];
    OsUrlBuild(link, sizeof address, address);
    return address;
}

class Alert : public Dlg
{
public:
    explicit Alert(uint32_t link) : Dlg(AppGetProductName(), WIDTH, HEIGHT, false), m_link(link)
    {
        DlgAddControls(*this, {DlgFill({0, 0, WIDTH, HEIGHT}, FACE)});
    }

    void AddText(const OsRect& rect, const char* text)
    {
        DlgAddControls(*this, {DlgText(0, rect, DLG_BLACK, DLG_TEXT_WRAP, text)});
    }

    void AddButton(Command command, int left, uint32_t embeddedText)
    {
        const uint32_t flags = DLG_HOVERS | (command == FIRST_BUTTON ? DLG_FALLBACK : 0u);
        DlgAddControls(*this,
                       {DlgButton(command, {left, 167, left + 76, 190}, FACE, ConstTxtEmbGet(embeddedText), flags)});
    }

    void AddLink(const OsRect& rect)
    {
        const std::string address = AddressOf(m_link);
        if (!address.empty())
            DlgAddControls(*this, {DlgLink(OPEN_LINK, rect, LINK_COLOR, HOVERED_LINK_COLOR, address.c_str())});
    }

    void OnCommand(uint32_t id) override
    {
        if (id == OPEN_LINK)
        {
            // The browser would stay behind a game that fills the screen.
            if (GrDeviceExists())
                OsWindowMinimize(GrDeviceGetWindow(nullptr));
            return OsUrlOpen(m_link);
        }
        isYes = id == FIRST_BUTTON;
        isDone = true;
    }

    bool isYes = false;

private:
    const uint32_t m_link;
};

struct ErrorWindow : Dlg
{
    static constexpr uint32_t CLOSE = 1;

    explicit ErrorWindow(const char* text) : Dlg(AppGetProductName(), DN_WINDOW_WIDTH, DN_WINDOW_HEIGHT, false)
    {
        constexpr uint32_t PANEL_COLOR = 0xF0804040;
        constexpr OsRect PANEL = {32, 158, 480, 294};
        const DlgImage& banner = DnImageGetBanner();
        DlgAddControls(*this, {DlgPicture({0, 0, DN_WINDOW_WIDTH, DN_WINDOW_HEIGHT}, DnImageGetTile()),
                               DlgPicture(DnImageCenter(banner, {28, 50, 488, 186}), banner),
                               DlgFill(PANEL, PANEL_COLOR), DlgFrame(PANEL, DLG_BLACK),
                               DlgText(0, RectInset(PANEL, 4), DLG_WHITE, DLG_TEXT_WRAP | DLG_TEXT_BOLD, text),
                               DlgButton(CLOSE, {388, 258, 468, 282}, DLG_FACE, ConstTxtEmbGet(DOWNLOADER_OK_TEXT))});
    }

    void OnCommand(uint32_t id) override { isDone = id == CLOSE; }
};
}     // namespace

void AlertShow(const char* text, uint32_t link)
{
    if (DlgPrintUnattended((std::string(text) + "\n" + AddressOf(link)).c_str()))
        return;
    Alert alert(link);
    alert.AddText({16, 16, 584, 128}, text);
    alert.AddButton(FIRST_BUTTON, 262, OK_TEXT);
    alert.AddLink({16, 128, 584, 144});
    DlgRun(alert);
}

bool AlertAsk(const char* text, const char* question, uint32_t link)
{
    if (DlgPrintUnattended((std::string(text) + "\n" + AddressOf(link) + "\n" + question).c_str()))
        return false;
    Alert alert(link);
    alert.AddText({16, 16, 584, 96}, text);
    alert.AddText({16, 128, 584, 144}, question);
    alert.AddButton(FIRST_BUTTON, 220, YES_TEXT);
    alert.AddButton(SECOND_BUTTON, 304, NO_TEXT);
    alert.AddLink({16, 96, 584, 128});
    DlgRun(alert);
    return alert.isYes;
}

void DnErrorShow(const char* text)
{
    if (DlgPrintUnattended(text))
        return;
    ErrorWindow window(text);
    DlgRun(window);
}

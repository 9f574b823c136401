#include "Download/Dn/DnWindow.h"

#include "Base/rtl/Path.h"
#include "Platform/Os/OsPath.h"
#include "Platform/Os/OsStr.h"
#include "Win/Window.h"

DnWindow::DnWindow() : Dlg(AppGetProductName(), DN_WINDOW_WIDTH, DN_WINDOW_HEIGHT, true)
{
}

void DnWindow::ShowPage(std::initializer_list<DlgControl> page)
{
    const DlgImage& strip = DnImageGetStrip();
    const DlgImage& banner = DnImageGetBanner();
    DlgClearControls(*this);
    DlgAddControls(*this, {DlgPicture({0, 0, DN_WINDOW_WIDTH, DN_WINDOW_HEIGHT}, DnImageGetTile()),
                           DlgPicture(DnImageCenter(banner, DN_BANNER), banner),
                           DlgPicture({0, DN_WINDOW_HEIGHT - strip.height, strip.width, DN_WINDOW_HEIGHT}, strip)});
    DlgAddControls(*this, page);
}

bool DnWindow::Pump()
{
    MSG message;
    while (PeekMessage(&message, 0, 0, 0, PM_NOREMOVE) && OsWindowPumpMessage(false))     // the game's may be left
        ;
    OsWindowPumpMessage(false);     // paints, now that nothing else waits
    return OsWindowIsOpen(this);
}

std::string DnShownPath(const char16_t* path)
{
    char16_t wide[PATH_SIZE];
    char shown[3 * PATH_SIZE];     // bytes
    PathForUser(wide, path, PATH_SIZE);
    return {shown, OsStrToShown(shown, wide, sizeof shown)};
}

DlgControl DnStatusText(uint32_t id, const OsRect& rect, const char* text)
{
    return DlgText(id, rect, DN_TEXT_COLOR, DLG_TEXT_MIDDLE, text);
}

DlgControl DnPageText(const char* text, uint32_t id)
{
    return DlgText(id, DN_PAGE, DN_TEXT_COLOR, DLG_TEXT_WRAP, text);
}

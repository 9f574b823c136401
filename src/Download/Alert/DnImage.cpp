#include "Download/Alert/DnImage.h"

#include "Platform/Os/OsUrl.h"

namespace
{
#include "Download/DialogPictures.inc"

struct Span
{
    LONG first, end;
};

Span Center(LONG size, LONG first, LONG end, LONG window)
{
    const LONG start = std::min(first + (end - first) / 2 - size / 2, window - size);
    return start < 0 ? Span{0, std::min(size, window)} : Span{start, start + size};
}
}     // namespace

const DlgImage& DnImageGetStrip()
{
    return DIALOG_STRIP;
}

const DlgImage& DnImageGetSmall()
{
    return DIALOG_SMALL;
}

const DlgImage& DnImageGetTile()
{
    return DIALOG_TILE;
}

const DlgImage& DnImageGetBanner()
{
    const bool isWhole = OsGetUserLanguage() == static_cast<uint32_t>(OsLanguage::CHINESE_TRADITIONAL);
    return isWhole ? DIALOG_WHOLE : DIALOG_BANNER;
}

OsRect DnImageCenter(const DlgImage& image, const OsRect& rect)
{
    const Span x = Center(image.width, rect.left, rect.right, DN_WINDOW_WIDTH);
    const Span y = Center(image.height, rect.top, rect.bottom, DN_WINDOW_HEIGHT);
    return {x.first, y.first, x.end, y.end};
}

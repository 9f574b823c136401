#include "Ui/Game/Shared/Window/GmDrag.h"

#include "Base/rtl/File.h"
#include "Ui/Frame/FrCursor.h"

#include <utility>

namespace
{
struct FileName
{
    char16_t text[FILE_ID_NAME_SIZE];

    explicit FileName(FileId file) { FileIdToNameNoStream(file, text); }
};
}

void GmDragFeedback(FrameId source, uint32_t answer)
{
    constexpr FileId POINTER{8957}, GRAB{9075}, REFUSAL{89820};
    const bool isRefused = GmDragIsRefused(answer);
    FrCursorSetImage(source, FileName(isRefused ? POINTER : GRAB).text);
    if (isRefused)
        FrCursorSetNamed(source, FileName(REFUSAL).text);
}

void GmDragSource::Press(const FrPressMsg& in)
{
    if (in.button != OsMouseButton::LEFT)
        return;
    m_press = {in.x, in.y};
    m_isPressed = true;
}

bool GmDragSource::Starts(const FrMouseMoveMsg& in)
{
    constexpr float FAR_ENOUGH = 3;
    const Vec2 way = Vec2{in.x, in.y} - m_press;
    return m_isPressed && !m_isDragging && way.x * way.x + way.y * way.y >= FAR_ENOUGH * FAR_ENOUGH;
}

bool GmDragSource::Release(const FrReleaseMsg& in)
{
    if (in.button != OsMouseButton::LEFT)
        return false;
    return std::exchange(m_isPressed, false) && !m_isDragging && in.isOver;
}

FrameId GmDragSource::ShowPicture(const GmDragPicture& picture)
{
    FrDragCancel();
    m_isDragging = true;
    return FrDragImageCreate(picture.proc, picture.parameter, picture.size,
                             {picture.size.width / 2, picture.size.height / 2}, picture.style);
}

void GmDragSource::End(FrameId source)
{
    m_isPressed = m_isDragging = false;
    FrCursorReset(source);
}

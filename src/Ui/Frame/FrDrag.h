// Drag and drop: a frame lets the mouse carry a record to another one.
//
// Frames that take FR_MOUSE_DROP are asked with FrDragOverMsg whether they accept it. The source hears of every move and
// of the end, whatever brings it.
#pragma once

#include "Ui/Frame/FrMsg.h"

enum class FrDragMode : uint32_t
{
    RELEASE,       // the button's release drops
    NEXT_PRESS     // the next press does
};

// Ends the drag before it, if there is one. The record is copied.
void FrDragBeginRecord(FrameId source, OsMouseButton button, FrDragMode mode, const FrType& type, const void* record,
                       size_t size);
template <typename Record>
void FrDragBegin(FrameId source, OsMouseButton button, FrDragMode mode, const Record& record)
{
    static_assert(std::is_trivially_copyable_v<Record>);
    FrDragBeginRecord(source, button, mode, FR_TYPE<Record>, &record, sizeof(Record));
}
void FrDragCancel();

// A window that follows the mouse until the drag ends, or until it is destroyed. The mouse holds it at the hot spot.
FrameId FrDragImageCreate(const FrClass* proc, const FrParam& parameter, FrArea size, Vec2 hotSpot, uint32_t style = 0);
void FrDragImageDestroy();

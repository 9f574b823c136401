// Not built yet.
#include "Ui/Frame/Margins.h"

Margins::Margins(FrRoom& room) : m_room(room)
{
}

Rect Margins::Place(FrameId, uint32_t, const MarginsConstraints&)
{
    return {};
}

void Margins::Inset(uint32_t, float)
{
}

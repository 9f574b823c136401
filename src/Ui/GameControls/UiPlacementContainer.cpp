#include "Ui/GameControls/UiPlacementContainer.h"

namespace
{
float Align(uint32_t anchors, uint32_t near, uint32_t far, float room, float length)
{
    return anchors & near ? 0 : anchors & far ? room - length : (room - length) / 2;
}

class PlacementContainer : public CtlInstance
{
public:
    void Create() { FrIgnoreMouse(Frame()); }

    void Placed(const FrPlacedMsg& in)
    {
        const uint32_t anchors =
            PrChooseAnchors({in.rect.x0, in.rect.y0}, {in.rect.x1 - in.rect.x0, in.rect.y1 - in.rect.y0},
                            {in.parent.width, in.parent.height});
        if (std::exchange(m_anchors, anchors) != anchors)
            FrInvalidateRect(Frame());
    }
    void Layout(const FrLayoutMsg& in)
    {
        for (const FrameId child : FrGetChildren(Frame()))
        {
            const FrArea size = FrMeasure(child, in);
            const float x = Align(m_anchors, FR_ANCHOR_LEFT, FR_ANCHOR_RIGHT, in.width, size.width);
            const float y = Align(m_anchors, FR_ANCHOR_BOTTOM, FR_ANCHOR_TOP, in.height, size.height);
            FrSetPlacement(child, {x, y, x + size.width, y + size.height});
        }
    }
    void Measure(FrMeasureMsg& in) { in.needed = in; }

    void CreateChild(UiPlacementCreateMsg& in)
    {
        in.frame = FrCreate(Frame(), {in.id, in.proc, in.style | FR_STYLE_ARRANGED, in.parameter});
    }
    void DestroyChild(const UiPlacementDestroyMsg& in)
    {
        if (const FrameId child = Child(in.id); ED_CHECK(child != FrameId{}))
            FrDestroy(child);
    }
    void GetChild(UiPlacementGetMsg& in) { in.frame = Child(in.id); }

private:
    uint32_t m_anchors = 0;     // FrAnchorFlags
};

constexpr FrRow<PlacementContainer> ROWS[] = {
    FrOn<FrCreateMsg, &PlacementContainer::Create>,
    FrOn<FrPlacedMsg, &PlacementContainer::Placed>,
    FrOn<FrLayoutMsg, &PlacementContainer::Layout>,
    FrOn<FrMeasureMsg, &PlacementContainer::Measure>,
    // from its owner
    FrOn<UiPlacementCreateMsg, &PlacementContainer::CreateChild>,
    FrOn<UiPlacementDestroyMsg, &PlacementContainer::DestroyChild>,
    FrOn<UiPlacementGetMsg, &PlacementContainer::GetChild>,
};
}

constinit const FrClass UiPlacementContainerProc = {.rows = ROWS};

FrameId UiPlacementCreateChild(FrameId container, const FrNew& child)
{
    return FrSendMessage(container, UiPlacementCreateMsg{child}).frame;
}

FrameId UiPlacementGetChild(FrameId container, uint32_t id)
{
    return FrSendMessage(container, UiPlacementGetMsg{id}).frame;
}

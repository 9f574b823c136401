#include "Ui/BareControls/CtlImageList.h"

#include "Ui/BareControls/CtlPicture.h"

namespace
{
constexpr FrRow<CtlPicture> PICTURE_ROWS[] = {
    FrOn<FrPressMsg, &CtlPicture::Press>,
    FrOn<FrHoverMsg, &CtlPicture::Hover>,
    FrOn<FrDragEndMsg, &CtlPicture::EndDrag>,
};

class ImageList : public CtlPicture
{
public:
    void Create(const FrCreateMsg& in)
    {
        TakeNoMouse();
        if (const auto& image = in.Get<CtlImageCell>(); image.list)
            SetImage({image});
    }
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(LAYER) && m_list && m_cell >= 0)
            FrContentAddImageListCell(Frame(), m_list.get(), static_cast<uint32_t>(m_cell), in.rect, LAYER);
    }
    void Measure(FrMeasureMsg& in)
    {
        if (!m_list)
            return;
        const ImgSize cell = FrImageListGetCellSize(m_list.get());
        in.needed = {static_cast<float>(cell.width), static_cast<float>(cell.height)};
    }

    void GetImage(CtlImageListGetMsg& in) { static_cast<CtlImageCell&>(in) = {m_list.get(), m_cell}; }
    void SetCell(const CtlImageListCellMsg& in)
    {
        if (!ED_CHECK(m_list))
            return;
        m_cell = in.cell;
        FrInvalidateMask(Frame(), 1 << LAYER);
    }
    void SetImage(const CtlImageListMsg& in)
    {
        if (!ED_CHECK(in.list))
            return;
        m_list.reset(HandleDuplicate(in.list));
        m_cell = in.cell;
        FrInvalidateMask(Frame(), 1 << LAYER);
        FrUpdateRect(Frame());
    }

private:
    Owned<HFrameImageList> m_list;
    int32_t m_cell = -1;
};

constexpr FrRow<ImageList> ROWS[] = {
    FrOn<FrCreateMsg, &ImageList::Create>,
    FrOn<FrBuildMsg, &ImageList::Build>,
    FrOn<FrMeasureMsg, &ImageList::Measure>,
    // from its owner
    FrOn<CtlImageListGetMsg, &ImageList::GetImage>,
    FrOn<CtlImageListCellMsg, &ImageList::SetCell>,
    FrOn<CtlImageListMsg, &ImageList::SetImage>,
};
}

constinit const FrRows CtlPicture::SHARED = PICTURE_ROWS;
constinit const FrClass CtlImageListProc = {.rows = ROWS};

CtlImageCell CtlImageListGetImage(FrameId frame)
{
    return FrSendMessage(frame, CtlImageListGetMsg{});
}

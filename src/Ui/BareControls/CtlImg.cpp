#include "Ui/BareControls/CtlImg.h"

#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Ui/BareControls/CtlPicture.h"

#include <optional>

namespace
{
// How a picture lies in its frame.
struct Fit
{
    Rect picture;     // all of it, which may reach out of the frame
    Rect drawn;       // what is seen of the picture
    Rect texture;     // the part of the texture that is seen
};

float Width(const Rect& rect)
{
    return rect.x1 - rect.x0;
}
float Height(const Rect& rect)
{
    return rect.y1 - rect.y0;
}

// As large as it can be inside the frame.
Fit Contain(FrArea frame, const CtlImage& image)
{
    const float scale = std::min(frame.width / image.size.width, frame.height / image.size.height);
    const FrArea size = {image.size.width * scale, image.size.height * scale};
    const float x = (frame.width - size.width) / 2, y = (frame.height - size.height) / 2;
    const Rect rect = {x, y, x + size.width, y + size.height};
    return {rect, rect, image.texture};
}

// As small as it can be without leaving room free. That part of what is too much is cut off at the left and above.
Fit Cover(FrArea frame, const CtlImage& image, float part)
{
    const float scale = std::max(frame.width / image.size.width, frame.height / image.size.height);
    const FrArea size = {image.size.width * scale, image.size.height * scale};
    const float x = (frame.width - size.width) * part, top = frame.height - (frame.height - size.height) * part;

    const Rect& all = image.texture;
    const float u = Width(all) / size.width, v = Height(all) / size.height;     // for each unit of the frame
    const Vec2 corner = {all.x0 - x * u, all.y0 + (top - frame.height) * v};
    return {{x, top - size.height, x + size.width, top},
            {0, 0, frame.width, frame.height},
            {corner.x, corner.y, corner.x + frame.width * u, corner.y + frame.height * v}};
}

class Img : public CtlPicture
{
public:
    void Create(const FrCreateMsg& in)
    {
        TakeNoMouse();
        SetImage({in.Get<CtlImage>()});
    }
    void Build(const FrBuildMsg& in);
    void Measure(FrMeasureMsg& in) { in.needed = m_image.size; }

    void ToFrame(CtlImgToFrameMsg& in)
    {
        in.point = {m_picture.x0 + Width(m_picture) * in.place.x, m_picture.y1 - Height(m_picture) * in.place.y};
    }
    void FromFrame(CtlImgFromFrameMsg& in)
    {
        in.place = {};
        if (Width(m_picture) > 0 && Height(m_picture) > 0)
            in.place = {(in.point.x - m_picture.x0) / Width(m_picture),
                        (m_picture.y1 - in.point.y) / Height(m_picture)};
    }
    void SetImage(const CtlImgMsg& in)
    {
        m_material.reset(in.material ? HandleDuplicate(in.material) : nullptr);
        m_image = in;
        m_image.material = m_material.get();
        FrInvalidate(Frame());
        FrUpdateRect(Frame());
    }
    void SetOverlays(const CtlImgOverlaysMsg& in)
    {
        m_overlays.Clear();
        for (const CtlImgOverlay& overlay : in.overlays)
            if (ED_CHECK(overlay.model))
                m_overlays.Append({Owned<HGrModel>(HandleDuplicate(overlay.model)), overlay.transform});
        FrInvalidate(Frame());
    }

private:
    static constexpr uint32_t OVERLAY_LAYER = LAYER + 1;

    struct Overlay
    {
        Owned<HGrModel> model;
        GrMatrix transform;
    };

    // Nothing when a picture that keeps its shape has none.
    std::optional<Fit> FindFit(FrArea frame) const;

    CtlImage m_image;
    Owned<HGrMaterial> m_material;
    Rect m_picture{};     // where it was drawn last
    Array<Overlay> m_overlays;
};

std::optional<Fit> Img::FindFit(FrArea frame) const
{
    const bool isContained = FrTestStyle(Frame(), CTL_IMG_CONTAIN), covers = FrTestStyle(Frame(), CTL_IMG_COVER),
               coversFromCorner = FrTestStyle(Frame(), CTL_IMG_COVER_CORNER);
    const Rect all = {0, 0, frame.width, frame.height};
    if (!isContained && !covers && !coversFromCorner)
        return Fit{all, all, m_image.texture};
    if (m_image.size.width <= 0 || m_image.size.height <= 0)
        return {};
    if (isContained)
        return Contain(frame, m_image);
    return Cover(frame, m_image, coversFromCorner ? 0 : 0.5f);
}

void Img::Build(const FrBuildMsg& in)
{
    const std::optional<Fit> fit = FindFit({in.rect.x1, in.rect.y1});
    m_picture = fit ? fit->picture : Rect{};
    if (!fit || !m_material)
        return;
    if (in.Has(LAYER))
        FrContentAddModel(Frame(), m_material.get(), fit->drawn, LAYER, fit->texture);
    if (in.Has(OVERLAY_LAYER))
        for (const Overlay& overlay : m_overlays)
        {
            GrTransLoadMatrix(GR_TRANS_MODEL, overlay.transform);
            GrModelSetTransform(overlay.model.get(), 0);
            const HGrModel model = overlay.model.get();
            FrContentAddModels(Frame(), {&model, 1}, OVERLAY_LAYER);
        }
}

constexpr FrRow<Img> ROWS[] = {
    FrOn<FrCreateMsg, &Img::Create>,
    FrOn<FrBuildMsg, &Img::Build>,
    FrOn<FrMeasureMsg, &Img::Measure>,
    // from its owner
    FrOn<CtlImgToFrameMsg, &Img::ToFrame>,
    FrOn<CtlImgFromFrameMsg, &Img::FromFrame>,
    FrOn<CtlImgMsg, &Img::SetImage>,
    FrOn<CtlImgOverlaysMsg, &Img::SetOverlays>,
};
}

constinit const FrClass CtlImgProc = {.rows = ROWS};

void CtlImgSetImage(FrameId frame, const CtlImage& image)
{
    FrSendMessage(frame, CtlImgMsg{image});
}

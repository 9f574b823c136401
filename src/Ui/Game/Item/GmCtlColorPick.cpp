#include "Ui/Game/Item/GmCtlColorPick.h"

#include "Base/rtl/Math.h"
#include "Graphics/Core/GrTex.h"
#include "Text/Const/ConstItemColor.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlBtn.h"
#include "Ui/Game/Shared/Window/GmCell.h"
#include "Ui/GameControls/UiCtlAnimSelection.h"

#include <cmath>

namespace
{
constexpr ImgSize CELL = ART_SWATCHES.cell;
constexpr uint32_t TO_BE_TINTED = 3;     // the picture

// --- One colour ---

FR_MESSAGE(75, SwatchColorMsg, HFrameImageList list; uint32_t cell; bool isNone;);

class Swatch : public CtlInstance
{
public:
    void Create()
    {
        const FrameId mark =
            FrCreate(Frame(), {.id = MARK, .proc = &UiCtlAnimSelectionProc, .style = FR_STYLE_FILL | FR_STYLE_HIDDEN});
        FrSetDrawOrder(mark, 2);
        FrIgnoreMouse(mark);
    }
    FrFlow Stop() { return FrFlow::STOP; }     // the button draws nothing of its own
    void SetColor(const SwatchColorMsg& in)
    {
        m_color = in;
        FrInvalidate(Frame());
    }
    void Build(const FrBuildMsg& in)
    {
        const bool isChosen = CtlBtnIsChecked(Frame()) || CtlBtnIsPressed(Frame());
        const bool isLarge = isChosen || FrIsHovered(Frame()) || FrHasKeyFocus(Frame());
        FrShow(Child(MARK), isChosen);
        FrSetDrawOrder(Frame(), isLarge);
        m_size.target = isLarge ? LARGE : SMALL;
        if (m_size.current != m_size.target)
            FrMsgSubscribe<FrTickMsg>(*this);

        const float left = (in.rect.x1 - in.rect.x0) * (1 - m_size.current) / 2,
                    below = (in.rect.y1 - in.rect.y0) * (1 - m_size.current) / 2;
        const Rect place = {in.rect.x0 + left, in.rect.y0 + below, in.rect.x1 - left, in.rect.y1 - below};
        if (in.Has(0) && m_color.list && !m_color.isNone)
            FrContentAddImageListCell(Frame(), m_color.list, m_color.cell, place, 0);
        if (in.Has(1))
            GmCellAdd(Frame(), ART_SWATCHES, isLarge ? 2 : 0, place, 1);
    }
    void Tick(const FrTickMsg& in)
    {
        constexpr float NEAR = 0.002f;
        SmoothValueUpdate(m_size, in.seconds);
        if (std::abs(m_size.current - m_size.target) < NEAR)
        {
            m_size.current = m_size.target;
            m_size.velocity = 0;
            FrMsgUnsubscribe<FrTickMsg>(*this);
        }
        FrInvalidate(Frame());
    }

private:
    static constexpr uint32_t MARK = 0;
    static constexpr float SMALL = 0.85f, LARGE = 1;

    SwatchColorMsg m_color{};
    SmoothValue m_size{.smoothTime = 0.075f, .current = SMALL, .target = SMALL};
};
constexpr FrRow<Swatch> SWATCH_ROWS[] = {
    FrOn<FrCreateMsg, &Swatch::Create>, FrOn<FrPaintMsg, &Swatch::Stop>,         FrOn<FrMarginsMsg, &Swatch::Stop>,
    FrOn<FrBuildMsg, &Swatch::Build>,   FrOn<SwatchColorMsg, &Swatch::SetColor>, FrHearWhile<FrTickMsg, &Swatch::Tick>,
};
constinit const FrClass SWATCH = {
    .rows = SWATCH_ROWS, .base = &CtlBtnProc, .style = CTL_BTN_RADIO | CTL_BTN_ART | CTL_BTN_ON_PRESS};

// --- All of them ---

class ColorPick : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const auto& parameter = in.Get<GmColorPickParam>();
        m_count = static_cast<uint32_t>(parameter.colors.size());
        m_rows = parameter.rows;
        m_isPalette = parameter.isPalette;
        m_firstIsNone = parameter.firstIsNone;
        m_list = FrImageListCreate({IMG_DXT3}, CELL);
        for (uint32_t i = 0; i < m_count; ++i)
        {
            FrCreate(Frame(), {.id = i, .proc = &SWATCH});
            FrImageListAllocCell(m_list.get());
        }
        SetColors({parameter.colors, parameter.chosen});
    }
    void Place(const FrLayoutMsg& in)
    {
        if (m_count == 0 || m_rows == 0 || in.width <= 0 || in.height <= 0)
            return;
        const uint32_t inRow = (m_count + m_rows - 1) / m_rows;
        const float side = std::min(in.width / static_cast<float>(inRow), in.height);
        for (uint32_t i = 0; i < m_count; ++i)
        {
            const float x = side * static_cast<float>(i % inRow),
                        top = in.height - side * static_cast<float>(i / inRow);
            FrSetPlacement(Child(i), {x, top - side, x + side, top});
        }
    }

    void SetColors(const GmColorPickColorsMsg& in)
    {
        if (!ED_CHECK(in.colors.size() == m_count))
            return;
        CtlBtnSetChecked(Child(m_chosen), false);
        const Owned<HGrTexture> sheet(GrTextureLoad(ART_SWATCHES.name, GR_TEX_ONE_LEVEL));
        const Owned<HGrTexture> grey(GrTextureCreateEmpty(IMG_DXT3, CELL, 0, GR_TEX_ONE_LEVEL | GR_TEX_MODIFIABLE));
        constexpr uint32_t LEFT = TO_BE_TINTED * CELL.width;
        GrTextureBltRect(grey.get(), {}, sheet.get(), {LEFT, 0, LEFT + CELL.width, CELL.height});
        for (uint32_t i = 0; i < m_count; ++i)
        {
            const Owned<HGrTexture> tinted(GrTextureDuplicate(grey.get()));
            const auto [brightness, contrast, hue, saturation, value] = FindTint(in.colors[i]);
            GrTextureAdjustColors(tinted.get(), {brightness, contrast, hue, saturation, value});
            FrImageListBlitTexture(m_list.get(), i, tinted.get());
            FrSendMessage(Child(i), SwatchColorMsg{m_list.get(), i, i == 0 && m_firstIsNone});
        }
        m_chosen = in.chosen;
        CtlBtnSetChecked(Child(m_chosen), true);
    }
    void Choose(const GmColorPickChooseMsg& in)
    {
        if (ED_CHECK(in.index < m_count))
            FrSendMessage(Child(in.index), CtlBtnClickMsg{});
    }
    void Hear(const FrNotifyMsg& in)
    {
        if (!in.As<CtlClicked>())
            return;
        m_chosen = in.child;
        FrNotifyParent(Frame(), GmColorPicked{m_chosen});
    }
    void Get(GmColorPickGetMsg& in) const { in.chosen = m_chosen; }

private:
    ColorAdjust FindTint(uint32_t color) const
    {
        return m_isPalette ? ConstColorGetTeamAdjust(color) : ConstItemColorDecodeAny(color, ITEM_DYED, 0);
    }

    Owned<HFrameImageList> m_list;     // a cell for each colour
    uint32_t m_count = 0, m_rows = 0;
    uint32_t m_chosen = UINT32_MAX;
    bool m_isPalette = false, m_firstIsNone = false;
};
constexpr FrRow<ColorPick> ROWS[] = {
    FrOn<FrCreateMsg, &ColorPick::Create>,
    FrOn<FrLayoutMsg, &ColorPick::Place>,
    FrOn<FrNotifyMsg, &ColorPick::Hear>,
    // from its owner
    FrOn<GmColorPickGetMsg, &ColorPick::Get>,
    FrOn<GmColorPickChooseMsg, &ColorPick::Choose>,
    FrOn<GmColorPickColorsMsg, &ColorPick::SetColors>,
};
}

constinit const FrClass GmCtlColorPickProc = {.rows = ROWS};

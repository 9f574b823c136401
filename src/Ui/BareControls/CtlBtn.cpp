#include "Ui/BareControls/CtlBtn.h"

#include "Base/rtl/Char.h"
#include "Graphics/Core/GrFont.h"
#include "Ui/BareControls/CtlClick.h"
#include "Ui/BareControls/CtlDef.h"
#include "Ui/BareControls/CtlPaint.h"
#include "Ui/BareControls/CtlPush.h"

namespace
{
// --- Keys ---

constexpr uint32_t NO_KEY = KEY_CODES;

constexpr bool IsClickKey(uint32_t key)
{
    return key == KEY_ENTER || key == KEY_PAD_ENTER || key == KEY_SPACE;
}

struct KeyOfStyle
{
    uint32_t style;     // CtlBtnStyle
    uint32_t key;
    uint32_t flags;     // FrKeyBindFlags
};
constexpr KeyOfStyle KEYS[] = {
    {CTL_BTN_CANCEL, KEY_ESCAPE, FR_KEY_PRIORITY},
    {CTL_BTN_DEFAULT, KEY_ENTER, FR_KEY_PRIORITY},
    {CTL_BTN_DEFAULT, KEY_PAD_ENTER, FR_KEY_PRIORITY},
    {CTL_BTN_DEFAULT | CTL_BTN_ENTER, KEY_SPACE, 0},
    {CTL_BTN_ENTER, KEY_ENTER, 0},
    {CTL_BTN_ENTER, KEY_PAD_ENTER, 0},
};

// The letter or digit behind the first mark. A doubled mark shows one, and is none.
uint32_t FindHotKey(std::u16string_view label)
{
    constexpr char16_t MARK = u'_';
    for (size_t i = 0; i + 1 < label.size(); ++i)
    {
        if (label[i] != MARK)
            continue;
        const uint32_t key = CharToUpper(label[++i]);
        if (key == MARK)
            continue;
        const bool hasKey = (key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z');
        return hasKey ? key : NO_KEY;
    }
    return NO_KEY;
}

class Btn : public CtlPush
{
public:
    Btn() : CtlPush(CTL_BTN_ON_PRESS) {}

    void Create(const FrCreateMsg& in)
    {
        for (const KeyOfStyle& key : KEYS)
            if (FrTestStyle(Frame(), key.style))
                FrKeyBind(Frame(), key.key, key.flags);
        if (in.Text())
            SetCoded(in.Text());
    }

    // --- Looks ---

    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({4, 4, 4, 4}); }
    FrFlow Paint(FrPaintMsg& in);
    void Build(const FrBuildMsg& in);
    void DrawText(CtlDrawTextMsg& in);
    void Measure(FrMeasureMsg& in);
    void Redraw() { FrInvalidate(Frame()); }

    // --- Clicks ---

    // A key that it has bound always clicks it, the focus alone gives it but a few.
    void KeyDown(const FrKeyDownMsg& in)
    {
        if (in.isBound || IsClickKey(in.key))
            Click();
    }
    void ClickFor()
    {
        if (!IsPressed())
            Click();
    }
    void Check(const CtlBtnCheckMsg& in) { SetChecked(in.isChecked); }
    void GetState(CtlStateMsg& in)
    {
        in.state |= (m_isChecked ? uint32_t{CTL_CHECKED} : 0) | (IsPressed() ? uint32_t{CTL_PRESSED} : 0) |
                    (m_isDim ? uint32_t{CTL_FLASHING} : 0);
    }

    // --- What it shows ---

    void SetCell(const CtlBtnCellMsg& in)
    {
        m_cell = in.cell;
        FrInvalidateMask(Frame(), 1 << IMAGE_LAYER);
    }
    void SetImage(const CtlBtnImageMsg& in)
    {
        m_image.reset(in.list ? HandleDuplicate(in.list) : nullptr);
        FrInvalidateMask(Frame(), 1 << IMAGE_LAYER);
        FrUpdateRect(Frame());
    }
    void SetText(const CtlBtnTextMsg& in) { SetCoded(in.label); }
    void SetPlainText(const CtlBtnPlainTextMsg& in)
    {
        if (ED_CHECK(in.label))
            SetLiteral(in.label);
    }
    void Flash(const CtlBtnFlashMsg& in)
    {
        const bool flashes = in.seconds > 0;
        if (flashes != (m_flashSeconds > 0))
        {
            m_isDim = flashes;
            if (flashes)
                FrTimerSet(Frame(), FLASH_TIMER, in.seconds);
            else
                FrTimerKill(Frame(), FLASH_TIMER);
        }
        m_flashSeconds = flashes ? in.seconds : 0;
        FrInvalidateMask(Frame(), 1 << FR_LAYER_TEXT);
    }
    void Timer(const FrTimerMsg& in)
    {
        if (in.timer != FLASH_TIMER || m_flashSeconds <= 0)
            return;
        m_isDim = !m_isDim;
        FrTimerSet(Frame(), FLASH_TIMER, m_flashSeconds);
        FrInvalidateMask(Frame(), 1 << FR_LAYER_TEXT);
    }

private:
    static constexpr uint32_t IMAGE_LAYER = 4;
    static constexpr uint32_t FLASH_TIMER = 0;

    // What stands before the label: the image or the check box.
    struct Sign
    {
        FrArea size;
        float gap;     // between it and the label
        bool hasBox;
    };
    Sign FindSign() const;

    void Click() override;
    void SetChecked(bool isChecked);
    void CheckByUser(bool isChecked);
    void UncheckGroup();
    void OnPressed() override { ChangeLook(); }
    void OnLabel() override;

    // Skins move the label of a pressed button.
    void ChangeLook()
    {
        FrInvalidate(Frame());
        FrInvalidateRect(Frame());
    }

    bool m_isChecked = false;
    bool m_isDim = false;
    float m_flashSeconds = 0;
    uint32_t m_cell = 0;
    uint32_t m_hotKey = NO_KEY;
    Owned<HFrameImageList> m_image;
};

// --- Looks ---

Btn::Sign Btn::FindSign() const
{
    const bool hasBox = FrTestStyle(Frame(), CTL_BTN_CHECK | CTL_BTN_RADIO) && !FrTestStyle(Frame(), CTL_BTN_ART);
    const CtlBtnBoxMsg box = hasBox ? FrSendMessage(Frame(), CtlBtnBoxMsg{}) : CtlBtnBoxMsg{};
    if (!m_image)
        return {{box.width, box.size}, box.gap, hasBox};
    const ImgSize cell = FrImageListGetCellSize(m_image.get());
    return {{static_cast<float>(cell.width), static_cast<float>(cell.height)}, box.gap, hasBox};
}

FrFlow Btn::Paint(FrPaintMsg& in)
{
    if (in.part != 0)
        return FrFlow::GO_ON;
    const uint32_t state = CtlGetState(Frame());
    const uint32_t color = state & (CTL_CHECKED | CTL_PRESSED) ? 0xFF8080FF
                           : state & CTL_HOVERED               ? 0xFF808080
                                                               : 0xFF404040;
    in.rect = {in.rect.x0 + 1, in.rect.y0 + 1, in.rect.x1 - 1, in.rect.y1 - 1};
    CtlPaintColor(Frame(), in, color);
    return FrFlow::STOP;
}

void Btn::Build(const FrBuildMsg& in)
{
    const Sign sign = FindSign();
    const float y = (in.rect.y1 - sign.size.height) / 2;
    const Rect place = {0, y, sign.size.width, y + sign.size.height};
    if (in.Has(IMAGE_LAYER))
    {
        if (m_image)
            FrContentAddImageListCell(Frame(), m_image.get(), m_cell, place, IMAGE_LAYER);
        else if (sign.hasBox)
            FrSendPaint(Frame(), CTL_BTN_PART_BOX, place, IMAGE_LAYER);
    }
    if (in.Has(FR_LAYER_TEXT) && !m_label.Shown().empty())
        FrSendMessage(Frame(),
                      CtlDrawTextMsg{{.text = m_label.Shown(),
                                      .rect = {place.x1 + sign.gap, 0, in.rect.x1, in.rect.y1},
                                      .flags = uint32_t{FR_TEXT_MIDDLE} | (sign.hasBox ? 0 : uint32_t{FR_TEXT_CENTRE}),
                                      .effects = GR_FONT_MARKS},
                                     CtlGetState(Frame())});
}

void Btn::DrawText(CtlDrawTextMsg& in)
{
    if (in.state & CTL_FLASHING)
        return;
    in.color = in.state & CTL_HOVERED ? 0xFFFFFFFF : 0xFFDCDCDC;
    CtlPaintText(Frame(), in);
}

void Btn::Measure(FrMeasureMsg& in)
{
    const Sign sign = FindSign();
    const float before = sign.size.width + sign.gap;
    FrArea label{};
    if (!m_label.Shown().empty())
        label = FrTextMeasure(Frame(), {.text = m_label.Shown(),
                                        .rect = {before, 0, std::max(before, in.width), in.height},
                                        .flags = sign.hasBox ? 0 : uint32_t{FR_TEXT_SINGLE_LINE},
                                        .effects = GR_FONT_MARKS});
    else if (!m_image)
        label = {FrGetFontHeight(Frame()), FrGetFontHeight(Frame())};

    const bool isWide = FrTestStyle(Frame(), CTL_BTN_WIDE), isWider = FrTestStyle(Frame(), CTL_BTN_WIDER);
    const float ratio = isWide && isWider ? 6 : isWider ? 4.5f : isWide ? 3 : 1;
    in.needed.height = std::max(label.height, sign.size.height);
    in.needed.width = sign.hasBox ? std::max(label.width, label.height * ratio) + before
                                  : std::max(label.width + before, in.needed.height * ratio);
}

// --- Clicks ---

void Btn::Click()
{
    if (!FrIsEnabled(Frame()))
        return;
    if (FrTestStyle(Frame(), CTL_BTN_CHECK))
        CheckByUser(!m_isChecked);
    else if (FrTestStyle(Frame(), CTL_BTN_RADIO))
    {
        CheckByUser(true);
        UncheckGroup();
    }
    FrNotifyParent(Frame(), CtlClicked{});
    if (g_ctlClickProc)
        g_ctlClickProc();
}

void Btn::SetChecked(bool isChecked)
{
    if (std::exchange(m_isChecked, isChecked) != isChecked)
        ChangeLook();
}

void Btn::CheckByUser(bool isChecked)
{
    if (isChecked == m_isChecked)
        return;
    SetChecked(isChecked);
    FrNotifyParent(Frame(), CtlChecked{isChecked});
}

// The group reaches to the next sibling that is no button or that begins a group.
void Btn::UncheckGroup()
{
    const FrameId parent = FrGetParent(Frame());
    const auto uncheck = [](FrameId button)
    {
        if (FrTestStyle(button, CTL_BTN_RADIO))
            CtlBtnSetChecked(button, false);
    };
    const auto next = [&](FrameId from, FrRelative where)
    {
        const FrameId sibling = FrGetRelative(parent, where, from);
        return FrHandlerHas(sibling, &CtlBtnProc) ? sibling : FrameId{};
    };

    for (FrameId at = Frame(); at != FrameId{} && !FrTestStyle(at, CTL_BTN_FIRST);)
        if (at = next(at, FrRelative::PREVIOUS); at != FrameId{})
            uncheck(at);
    for (FrameId at = next(Frame(), FrRelative::NEXT); at != FrameId{} && !FrTestStyle(at, CTL_BTN_FIRST);
         at = next(at, FrRelative::NEXT))
        uncheck(at);
}

void Btn::OnLabel()
{
    constexpr uint32_t FLAGS[] = {0, FR_KEY_PRIORITY | FR_KEY_ALT};
    const uint32_t key = FindHotKey(m_label.Shown()), before = std::exchange(m_hotKey, key);
    for (const uint32_t flags : FLAGS)
    {
        if (before != NO_KEY)
            FrKeyUnbind(Frame(), before, flags);
        if (key != NO_KEY)
            FrKeyBind(Frame(), key, flags);
    }
}

constexpr FrRow<Btn> ROWS[] = {
    FrOn<FrCreateMsg, &Btn::Create>,
    FrOn<FrMarginsMsg, &Btn::GetMargins>,
    FrOn<FrPaintMsg, &Btn::Paint>,
    FrOn<FrBuildMsg, &Btn::Build>,
    FrOn<FrMeasureMsg, &Btn::Measure>,
    FrOn<FrEnableMsg, &Btn::Redraw>,
    FrOn<FrFocusMsg, &Btn::Redraw>,
    FrOn<FrHoverMsg, &Btn::Redraw>,
    FrOn<FrShowMsg, &Btn::Redraw>,
    FrOn<FrKeyDownMsg, &Btn::KeyDown>,
    FrOn<FrTimerMsg, &Btn::Timer>,
    // from its owner
    FrOn<CtlBtnClickMsg, &Btn::ClickFor>,
    FrOn<CtlBtnCheckMsg, &Btn::Check>,
    FrOn<CtlStateMsg, &Btn::GetState>,
    FrOn<CtlBtnCellMsg, &Btn::SetCell>,
    FrOn<CtlBtnImageMsg, &Btn::SetImage>,
    FrOn<CtlBtnTextMsg, &Btn::SetText>,
    FrOn<CtlBtnFlashMsg, &Btn::Flash>,
    FrOn<CtlBtnPlainTextMsg, &Btn::SetPlainText>,
    // from itself, when no skin answers
    FrOn<CtlDrawTextMsg, &Btn::DrawText>,
};
}

constinit const FrClass CtlBtnProc = {.rows = ROWS, .base = &CtlDefControlProc};

void CtlBtnSetText(FrameId button, CodedText label)
{
    FrSendMessage(button, CtlBtnTextMsg{label});
}

void CtlBtnSetTextB(FrameId button, PlainText label)
{
    FrSendMessage(button, CtlBtnPlainTextMsg{label});
}

void CtlBtnSetChecked(FrameId button, bool isChecked)
{
    FrSendMessage(button, CtlBtnCheckMsg{isChecked});
}

bool CtlBtnIsChecked(FrameId button)
{
    return FrSendMessage(button, CtlStateMsg{}).state & CTL_CHECKED;
}

bool CtlBtnIsPressed(FrameId button)
{
    return FrSendMessage(button, CtlStateMsg{}).state & CTL_PRESSED;
}

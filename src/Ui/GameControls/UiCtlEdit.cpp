#include "Ui/GameControls/UiCtlEdit.h"

#include "Platform/Evt/EvtOs.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/BareControls/CtlPaint.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/GameControls/UiCtlBtn.h"
#include "Ui/GameControls/UiCtlDlg.h"
#include "Ui/GameControls/UiCtlList.h"
#include "Ui/GameControls/UiCtlText.h"
#include "Ui/GameControls/UiSkin.h"

namespace
{
// --- Text boxes ---

constexpr uint32_t SELECTION_COLOR = 0x60A096DC;

constexpr UiLook BACK[] = {{CTL_READ_ONLY, ART_ENTRY}, {CTL_FOCUSED, ART_ENTRY_ACTIVE}, {0, ART_ENTRY}};
constexpr UiTextLook TEXT[] = {{CTL_DISABLED, CTL_COLOR_DISABLED}, {CTL_HINT, 0xFF9BA3A8}, {0, CTL_COLOR_TEXT}};
constexpr CtlEditWindowsMsg WINDOWS = {&UiCtlImeCandProc, &UiCtlImeReadingProc, &UiCtlScrollProc};
constexpr UiAnswer ANSWERS[] = {WINDOWS};
constexpr UiSkin SKIN = {.margins = Rect{6, 3, 6, 3}, .back = BACK, .text = TEXT, .answers = ANSWERS};

class EditBox : public UiSkinOf<SKIN>
{
public:
    FrFlow PaintPart(FrPaintMsg& in);
    FrFlow Warn(CtlEditWarningMsg& in)
    {
        in.text = TEXT_CAPS_LOCK_IS_ON;
        in.skin = &UiCtlTipProc;
        return FrFlow::STOP;
    }

private:
    static std::optional<uint32_t> FindImeSign();
};

FrFlow EditBox::PaintPart(FrPaintMsg& in)
{
    switch (in.part)
    {
    case CTL_EDIT_CARET:
        CtlPaintColor(Frame(), in, CTL_COLOR_TEXT);
        return FrFlow::STOP;
    case CTL_EDIT_SELECTION:
        CtlPaintColor(Frame(), in, SELECTION_COLOR);
        return FrFlow::STOP;
    case CTL_EDIT_IME_SIGN:
        if (const std::optional<uint32_t> sign = FrHasKeyFocus(Frame()) ? FindImeSign() : std::nullopt)
            in.model = UiArtAdd(Frame(), ART_INPUT_METHODS, in.rect, in.layer, *sign);
        return FrFlow::STOP;
    default:
        return Paint(in);
    }
}

// The cell that stands for the present language and mode. Both come from the input method.
std::optional<uint32_t> EditBox::FindImeSign()
{
    enum : uint32_t
    {
        OFF = 0,
        FIRST_WITH_MODE = 2,
        SECOND_WITH_MODE = 3,
        NONE = 5
    };
    constexpr uint32_t SIGNS = 24, FIRST_SIGNS = 4, SECOND_SIGNS = 15;
    const EvtEditState input = EvtOsGetEditState();
    if (input.state == OFF || input.state == NONE)
        return {};
    const uint32_t mode = input.mode >> 16;
    uint32_t sign = input.mode ? input.state : 0;
    if (mode != 0 && input.state == FIRST_WITH_MODE)
        sign = mode + FIRST_SIGNS;
    else if (mode != 0 && input.state == SECOND_WITH_MODE)
        sign = mode + SECOND_SIGNS;
    if (sign >= SIGNS)
        return {};
    return sign;
}

constexpr FrRow<EditBox> EDIT_BOX_ROWS[] = {
    FrOn<FrPaintMsg, &EditBox::PaintPart>,
    FrOn<CtlEditWarningMsg, &EditBox::Warn>,
};

class Edit : public CtlInstance
{
public:
    void Create() { FrHandlerPush(Frame(), &UiCtlEditBoxProc); }
};
constexpr FrRow<Edit> EDIT_ROWS[] = {FrOn<FrCreateMsg, &Edit::Create>};

// --- The windows of input methods ---

class ImeWindow : public CtlInstance
{
public:
    void Create() { FrHandlerPush(Frame(), &UiCtlFrameArtProc, UI_CTL_FRAME_ART_PLAIN); }
    FrFlow Build() { return FrFlow::STOP; }
    FrFlow Paint(const FrPaintMsg& in) { return in.part == 0 ? FrFlow::STOP : FrFlow::GO_ON; }
};

constexpr CtlImeCandLookMsg CANDIDATES_LOOK = {{.next = &UiCtlArrowNextProc,
                                                .previous = &UiCtlArrowPrevProc,
                                                .row = &UiCtlImeCandItemProc,
                                                .bar = &UiCtlScrollProc,
                                                .page = &UiCtlImeCandTextProc,
                                                .gapBeforePrevious = 2,
                                                .gapBeforeBar = 3,
                                                .gapBeforePage = 6,
                                                .numberWidthLying = 16,
                                                .minimumWidth = 60,
                                                .numberWidthUpright = 24}};
class Candidates : public ImeWindow
{
public:
    FrFlow GetLook(CtlImeCandLookMsg& in)
    {
        in = CANDIDATES_LOOK;
        return FrFlow::STOP;
    }
};
constexpr FrRow<Candidates> CANDIDATES_ROWS[] = {
    FrOn<FrCreateMsg, &ImeWindow::Create>,
    FrOn<FrBuildMsg, &ImeWindow::Build>,
    FrOn<CtlImeCandLookMsg, &Candidates::GetLook>,
};

constexpr FrRow<ImeWindow> READING_ROWS[] = {
    FrOn<FrCreateMsg, &ImeWindow::Create>,
    FrOn<FrPaintMsg, &ImeWindow::Paint>,
};

class PageNumber : public CtlInstance
{
public:
    void Create() { FrSendMessage(Frame(), CtlTextEffectsMsg{FNT_EFFECT_WIDE | FNT_EFFECT_SHADOW}); }
};
constexpr FrRow<PageNumber> PAGE_NUMBER_ROWS[] = {FrOn<FrCreateMsg, &PageNumber::Create>};
}

constinit const FrClass UiCtlEditProc = {.rows = EDIT_ROWS, .base = &CtlEditProc};
constinit const FrClass UiCtlEditBoxProc = {.rows = EDIT_BOX_ROWS};
constinit const FrClass UiCtlImeCandProc = {.rows = CANDIDATES_ROWS, .base = &CtlImeCandProc};
constinit const FrClass UiCtlImeCandItemProc = {.base = &UiCtlSelectableProc};
constinit const FrClass UiCtlImeCandTextProc = {.rows = PAGE_NUMBER_ROWS, .base = &CtlTextProc};
constinit const FrClass UiCtlImeReadingProc = {.rows = READING_ROWS, .base = &CtlImeReadingProc};

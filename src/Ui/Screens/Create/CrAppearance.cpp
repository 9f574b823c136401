// The page on which face, hair and skin are chosen, each from small pictures of the character as it would be.

#include "Base/rtl/Math.h"
#include "Base/rtl/Random.h"
#include "Graphics/Core/GrFont.h"
#include "Text/Rules/CharData.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/Game/Shared/Doll/GmDoll.h"
#include "Ui/Game/Shared/Window/GmCtlSelection.h"
#include "Ui/GameControls/UiBackdrop.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Screens/Create/CharCreate.h"
#include "Ui/Screens/Create/CrContext.h"
#include "Ui/Screens/Create/CrLooks.h"

#include <algorithm>

namespace
{
constexpr float FADE_SECONDS = 0.5f, DIM = 0.6f;     // what isn't under the mouse can still be seen

CrBody Body()
{
    return {CrContextGetVariant(), CrContextGetSex(), CrContextGetProfession()};
}
uint32_t Chosen(uint32_t field)
{
    return CrAppearanceValueToIndex(field, CrContextGetAppearanceField(field), Body());
}

// --- One choice: the character as it would look with it ---

constexpr float CELL = 68, PITCH = 73, EDGE = 8;     // of a cell's side, from one to the next, and around all

struct CellParam
{
    uint32_t field = 0, choice = 0;
};
FR_MESSAGE(78, CrCellSelectMsg, bool isSelected;);
FR_MESSAGE(79, CrCellPlaceMsg, Vec2 corner;);     // the lower left one, as long as the cell has its usual size
FR_MESSAGE(80, CrCellRefreshMsg);

class Cell : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_param = in.Get<CellParam>();
        FrSetMouseMask(Frame(), FR_MOUSE_LEFT | FR_MOUSE_HOVER, FR_MOUSE_ALL & ~(FR_MOUSE_LEFT | FR_MOUSE_HOVER));
    }
    void Refresh()
    {
        uint32_t look = CrContextGetAppearance();
        const uint32_t value = CrAppearanceIndexToValue(m_param.field, m_param.choice, Body());
        for (const auto& [field, wanted] :
             {std::pair{m_param.field, value}, std::pair{uint32_t{APPEARANCE_BODY_SCALE}, ~0u}})
            look = (look & ~CharDataMakeField(field, ~0u)) | CharDataMakeField(field, wanted);
        FrSendMessage(Frame(), GmDollAppearanceMsg{look});
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 1;
        if (in.Has(LAYER))
            UiArtAdd(Frame(), ART_FACE_FRAME, UiArtGrow(in.rect, 2.5f), LAYER);
    }
    FrFlow Press()
    {
        UiPlaySound(UI_SOUND_CHOSEN);
        CrContextSetAppearanceField(m_param.field, m_param.choice);
        return FrFlow::STOP;
    }
    FrFlow Hover(const FrHoverMsg& in)
    {
        if (!m_isSelected)
            Grow(in.isOver);
        return FrFlow::STOP;
    }
    void Select(const CrCellSelectMsg& in)
    {
        if (std::exchange(m_isSelected, in.isSelected) != in.isSelected)
            Grow(in.isSelected);
    }
    void Place(const CrCellPlaceMsg& in)
    {
        m_corner = in.corner;
        Apply();
    }
    void Tick(const FrTickMsg& in)
    {
        constexpr float STILL = 0.05f;
        SmoothValueUpdate(m_extra, in.seconds);
        if (std::abs(m_extra.current - m_extra.target) < STILL)
        {
            m_extra.current = m_extra.target;
            FrMsgUnsubscribe<FrTickMsg>(*this);
        }
        Apply();
    }

private:
    void Grow(bool isLarge)
    {
        constexpr float MORE = 5.1f;     // on each side
        m_extra.target = isLarge ? MORE : 0;
        FrSetDrawOrder(Frame(), isLarge ? 2 : 1);
        FrMsgSubscribe<FrTickMsg>(*this);
    }
    void Apply()
    {
        const float by = m_extra.current;
        FrSetPlacement(Frame(), {m_corner.x - by, m_corner.y - by, m_corner.x + CELL + by, m_corner.y + CELL + by});
    }

    CellParam m_param;
    Vec2 m_corner;
    SmoothValue m_extra{0.075f, 0, 0, 0};
    bool m_isSelected = false;
};
constexpr FrRow<Cell> CELL_ROWS[] = {
    FrOn<FrCreateMsg, &Cell::Create>,   FrOn<CrCellRefreshMsg, &Cell::Refresh>, FrOn<FrBuildMsg, &Cell::Build>,
    FrOn<FrPressMsg, &Cell::Press>,     FrOn<FrHoverMsg, &Cell::Hover>,         FrOn<CrCellSelectMsg, &Cell::Select>,
    FrOn<CrCellPlaceMsg, &Cell::Place>, FrHearWhile<FrTickMsg, &Cell::Tick>,
};
constinit const FrClass CrAppearanceCellProc = {.rows = CELL_ROWS, .base = &GmDollProc};

// --- All choices of a field ---

enum : uint32_t
{
    BACK,
    LABEL,
    SELECTION,
    FIRST_CELL
};
constexpr uint32_t CELLS = 16, COLUMNS = 4;

struct PickerParam
{
    uint32_t field = 0;
    GmDollPreset view{};
    TextId label = TEXT_NONE;
};
FR_MESSAGE(64, CrPickerOpenMsg, bool isOpen;);

void DrawPickerBack(FrameId frame, const FrBuildMsg& in, uint32_t layer)
{
    UiArtAdd(frame, ART_SHELL_PANEL, in.rect, layer);
}
constinit const FrClass PickerBackProc = {.rows = UI_BACKDROP<&DrawPickerBack>};

class Picker : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void Open(const CrPickerOpenMsg& in);
    void Measure(FrMeasureMsg& in)
    {
        constexpr float LABEL_HEIGHT = 27, WIDTH = 308;
        in.needed = {WIDTH, static_cast<float>((Count() + COLUMNS - 1) / COLUMNS) * PITCH + LABEL_HEIGHT};
    }
    void Arrange(const FrLayoutMsg& in);
    void Fill();
    FrFlow PressKey(const FrKeyDownMsg& in);
    void ChangeField(const CrAppearanceChanged& in);
    void ChangeBody()
    {
        m_isStale = true;
        FrUpdateRect(Frame());
        FrInvalidateRect(Frame());
        Refresh();
    }
    void ChangeState()
    {
        if (IsHere())
            Open(CrPickerOpenMsg{m_isOpen});
    }

private:
    static bool IsHere() { return CrContextGetState() == CrState::APPEARANCE; }
    uint32_t Count() const { return std::min(CrAppearanceChoiceCount(m_param.field, Body()), CELLS); }
    void Refresh()
    {
        if (!IsHere())
            return;
        if (std::exchange(m_isStale, false))
        {
            m_filled = 0;
            FrTimerKill(Frame(), 0);
            Fill();
        }
        Mark();
    }
    void Mark();

    PickerParam m_param;
    bool m_isOpen = false, m_isStale = true;
    uint32_t m_filled = 0;     // cells that have their picture
};

void Picker::Create(const FrCreateMsg& in)
{
    constexpr uint32_t HIDDEN_PARTS = ~0xFu, CELL_STYLE = GM_DOLL_HALF_DETAIL | GM_DOLL_ONE_HEIGHT | GM_DOLL_CREATION;
    m_param = in.Get<PickerParam>();
    FrCreate(Frame(), {.id = LABEL, .proc = &CtlTextProc, .parameter = m_param.label});
    CtlTextSetLook(Child(LABEL), {TXT_HEADER_2, FNT_EFFECT_SHADOW, CTL_COLOR_LABEL});
    for (uint32_t i = 0; i < CELLS; ++i)
    {
        const FrameId cell = FrCreate(Frame(), {.id = FIRST_CELL + i,
                                                .proc = &CrAppearanceCellProc,
                                                .style = CELL_STYLE | FR_STYLE_HIDDEN,
                                                .parameter = CellParam{m_param.field, i}});
        FrSetDrawOrder(cell, 1);
        FrSendMessage(cell, GmDollFocusMsg{m_param.view, true});
        FrSendMessage(cell, GmDollHiddenPartsMsg{HIDDEN_PARTS});
        FrSendMessage(cell, GmDollMouseMsg{{false, false, GmDollPreset::NONE}});
        FrSendMessage(cell, GmDollHoldMsg{2.0f * static_cast<float>(RandomEffectNext()) /
                                          RANDOM_EFFECT_MAX});     // so that they don't move as one
    }
    FrCreate(Frame(), {.id = BACK, .proc = &PickerBackProc});
    FrSetDrawOrder(Child(BACK), -1);
    FrSetAlpha(Child(BACK), DIM);
    FrCreate(Frame(), {.id = SELECTION, .proc = &GmCtlSelectionProc});
    FrSendMessage(Child(SELECTION), GmSelectionChosenMsg{true});
    FrSetAlpha(Child(SELECTION), DIM);
}

void Picker::Open(const CrPickerOpenMsg& in)
{
    m_isOpen = in.isOpen;
    if (!IsHere())
        return;
    const uint32_t count = Count();
    for (uint32_t i = 0; i < CELLS; ++i)
        FrShow(Child(FIRST_CELL + i), i < count);
    for (const uint32_t child : {BACK, SELECTION})
        FrFade(Child(child), 0, m_isOpen ? DIM : 1, m_isOpen ? 1 : DIM, FADE_SECONDS);
    FrKeyUnbindAll(Frame());
    for (const uint32_t key : {KEY_DOWN, KEY_LEFT, KEY_RIGHT, KEY_UP})
        if (m_isOpen)
            FrKeyBind(Frame(), key, FR_KEY_ANY);
    Refresh();
}

void Picker::Arrange(const FrLayoutMsg& in)
{
    constexpr float TOP = 23;
    const float used = static_cast<float>(std::min(Count(), COLUMNS)) * PITCH - (PITCH - CELL) + 2 * EDGE;
    FrSetPlacement(Child(BACK), {0, 0, used, in.height - TOP});
    FrSetPlacement(Child(LABEL), {EDGE + 4, in.height - TOP, in.width - EDGE, in.height - 2});
    for (uint32_t i = 0; i < CELLS; ++i)
    {
        const float x = static_cast<float>(i % COLUMNS) * PITCH + EDGE;
        const float y = in.height - static_cast<float>(i / COLUMNS + 1) * PITCH - TOP;
        FrSendMessage(Child(FIRST_CELL + i), CrCellPlaceMsg{{x, y}});
    }
    Mark();
}

// One picture after the other, so that none of them holds up a frame.
void Picker::Fill()
{
    constexpr float PAUSE = 1 / 32.0f;
    if (m_filled >= Count())
        return;
    FrSendMessage(Child(FIRST_CELL + m_filled++), CrCellRefreshMsg{});
    FrTimerSet(Frame(), 0, PAUSE);
}

void Picker::Mark()
{
    constexpr float AROUND = 8.5f;
    const uint32_t chosen = Chosen(m_param.field), count = Count();
    for (uint32_t i = 0; i < CELLS; ++i)
        FrSendMessage(Child(FIRST_CELL + i), CrCellSelectMsg{i == chosen});
    FrShow(Child(SELECTION), chosen < count);
    const float x = static_cast<float>(chosen % COLUMNS) * PITCH + EDGE;
    const float y = FrGetSize(Frame()).height - static_cast<float>(chosen / COLUMNS + 1) * PITCH - 23;
    FrSetPlacement(Child(SELECTION), {x - AROUND, y - AROUND, x + CELL + AROUND, y + CELL + AROUND});
}

void Picker::ChangeField(const CrAppearanceChanged& in)
{
    if (in.field != m_param.field && in.field != APPEARANCE_BODY_SCALE)
        m_isStale = true;     // the choices look otherwise now
    Refresh();
}

FrFlow Picker::PressKey(const FrKeyDownMsg& in)
{
    const auto count = static_cast<int32_t>(Count());
    if (!m_isOpen || !count || in.key < KEY_DOWN || in.key > KEY_UP)
        return FrFlow::GO_ON;
    int32_t choice = static_cast<int32_t>(Chosen(m_param.field));
    constexpr auto WIDTH = static_cast<int32_t>(COLUMNS);
    switch (in.key)
    {
    case KEY_LEFT:
        choice = choice > 0 ? choice - 1 : count - 1;
        break;
    case KEY_RIGHT:
        choice = choice + 1 < count ? choice + 1 : 0;
        break;
    case KEY_DOWN:
        choice = choice + WIDTH < count ? choice + WIDTH : choice % WIDTH;
        break;
    default:
        choice -= WIDTH;
        if (choice < 0)
            choice += (count + WIDTH - 1) / WIDTH * WIDTH;
        if (choice >= count)
            choice -= WIDTH;
    }
    CrContextSetAppearanceField(m_param.field, static_cast<uint32_t>(std::clamp(choice, 0, count - 1)));
    return FrFlow::STOP;
}

constexpr FrRow<Picker> PICKER_ROWS[] = {
    FrOn<FrCreateMsg, &Picker::Create>,
    FrOn<CrPickerOpenMsg, &Picker::Open>,
    FrOn<FrMeasureMsg, &Picker::Measure>,
    FrOn<FrLayoutMsg, &Picker::Arrange>,
    FrOn<FrTimerMsg, &Picker::Fill>,
    FrOn<FrKeyDownMsg, &Picker::PressKey>,
    FrHear<CrAppearanceChanged, &Picker::ChangeField>,
    FrHear<CrSexChanged, &Picker::ChangeBody>,
    FrHear<CrProfessionChanged, &Picker::ChangeBody>,
    FrHear<CrStateChanged, &Picker::ChangeState>,
};
constinit const FrClass CrAppearancePickerProc = {.rows = PICKER_ROWS};

// --- The page ---

constexpr PickerParam PICKERS[] = {
    {APPEARANCE_HAIR_STYLE, GmDollPreset::HAIR, TEXT_HAIR_STYLE},
    {APPEARANCE_HAIR_COLOR, GmDollPreset::HAIR, TEXT_HAIR_COLOR},
    {APPEARANCE_FACE, GmDollPreset::HEAD_NEAR, TEXT_FACE},
    {APPEARANCE_SKIN_COLOR, GmDollPreset::HEAD, TEXT_SKIN_COLOR},
};

class AppearancePage : public CtlInstance
{
public:
    void Create()
    {
        FrSetMouseMask(Frame(), 0, FR_MOUSE_ALL);
        for (uint32_t i = 0; i < std::size(PICKERS); ++i)
            FrCreate(Frame(),
                     {.id = i, .proc = &CrAppearancePickerProc, .style = FR_STYLE_LAYS_OUT, .parameter = PICKERS[i]});
        Open(0);
    }
    void Hover(const FrHoverChangeMsg& in)
    {
        for (uint32_t i = 0; i < std::size(PICKERS); ++i)
            if (in.now != FrameId{} && FrIsAncestor(Child(i), in.now))
                return Open(i);
    }
    void Arrange(const FrLayoutMsg& in)
    {
        constexpr float SIDE = 20, TOP = 76, GAP = 24;
        for (const uint32_t first : {0u, 2u})
        {
            float y = in.height - TOP;
            for (const uint32_t i : {first, first + 1})
            {
                const FrArea size = FrMeasure(Child(i));
                const float x = first ? in.width - size.width - SIDE : SIDE;
                FrSetPlacement(Child(i), {x, y - size.height, x + size.width, y});
                y -= size.height + GAP;
            }
        }
    }

private:
    void Open(uint32_t picker)
    {
        if (std::exchange(m_open, picker) == picker)
            return;
        for (uint32_t i = 0; i < std::size(PICKERS); ++i)
            FrSendMessage(Child(i), CrPickerOpenMsg{i == picker});
    }

    uint32_t m_open = std::size(PICKERS);     // none yet
};
constexpr FrRow<AppearancePage> ROWS[] = {
    FrOn<FrCreateMsg, &AppearancePage::Create>,
    FrOn<FrLayoutMsg, &AppearancePage::Arrange>,
    FrHear<FrHoverChangeMsg, &AppearancePage::Hover>,
};
}

constinit const FrClass CrAppearancePageProc = {.rows = ROWS};

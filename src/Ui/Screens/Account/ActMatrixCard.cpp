#include "Ui/Screens/Account/ActMatrixCard.h"

#include "Base/rtl/Random.h"
#include "Messages/ServerResult.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Frame/FrFont.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiUrl.h"
#include "Ui/Screens/Account/ActCtlLogin.h"

#include <algorithm>
#include <array>
#include <numeric>

// --- The card, with the fields that the server asks for ---

namespace
{
constexpr uint32_t CELLS_IN_ROW = 10, VALUES_IN_ROW = 9, VALUES = VALUES_IN_ROW * VALUES_IN_ROW;

enum class CellKind : uint32_t
{
    PLAIN,
    LABEL,
    ASKED
};
struct CellParam
{
    CellKind kind = CellKind::PLAIN;
    char16_t sign = 0;
};

class Cell : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const auto& cell = in.Get<CellParam>();
        m_kind = cell.kind;
        const char16_t text[] = {cell.sign, 0};
        const FrameId label =
            FrCreate(Frame(), {.proc = &CtlTextProc, .style = CTL_TEXT_CENTRE | CTL_TEXT_MIDDLE | FR_STYLE_FILL});
        CtlTextSetTextMarked(label, text);
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t COLORS[] = {0, 0x7F0000FF, 0x7F00FF00};
        if (!in.Has(0))
            return;
        if (const uint32_t color = COLORS[static_cast<uint32_t>(m_kind)])
            FrContentAddModel(Frame(), FrModelColorMaterial(color), in.rect, 0);
        UiArtAdd(Frame(), ART_CODE_FIELD, in.rect, 1);
    }

private:
    CellKind m_kind = CellKind::PLAIN;
};
constexpr FrRow<Cell> CELL_ROWS[] = {FrOn<FrCreateMsg, &Cell::Create>, FrOn<FrBuildMsg, &Cell::Build>};
constinit const FrClass ActMatrixCellProc = {.rows = CELL_ROWS};

// The first row and column name the others: A to I, and 1 to 9.
class Grid : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        std::array<CellParam, CELLS_IN_ROW * CELLS_IN_ROW> cells;
        for (uint32_t i = 1; i < CELLS_IN_ROW; ++i)
        {
            cells[i] = {CellKind::LABEL, static_cast<char16_t>(u'A' + i - 1)};
            cells[i * CELLS_IN_ROW] = {CellKind::LABEL, static_cast<char16_t>(u'0' + i)};
        }
        char16_t order = u'1';
        for (const uint32_t value : in.Get<ActMatrixCardParam>().cells)
        {
            if (value < VALUES)
                cells[(value / VALUES_IN_ROW + 1) * CELLS_IN_ROW + value % VALUES_IN_ROW + 1] = {CellKind::ASKED,
                                                                                                 order};
            ++order;
        }
        for (uint32_t i = 0; i < cells.size(); ++i)
            FrCreate(Frame(), {.id = i, .proc = &ActMatrixCellProc, .parameter = cells[i]});
    }
    void Arrange(const FrLayoutMsg& in)
    {
        const float width = in.width / CELLS_IN_ROW, height = in.height / CELLS_IN_ROW;
        for (uint32_t i = 0; i < CELLS_IN_ROW * CELLS_IN_ROW; ++i)
        {
            const auto column = static_cast<float>(i % CELLS_IN_ROW), row = static_cast<float>(i / CELLS_IN_ROW);
            const float x = column * width, top = in.height - row * height;
            FrSetPlacement(Child(i), {x, top - height, x + width, top});
        }
    }
    FrFlow Measure(FrMeasureMsg& in)
    {
        constexpr float SIDE = 256;
        in.needed = {SIDE, SIDE};
        return FrFlow::STOP;
    }
};
constexpr FrRow<Grid> GRID_ROWS[] = {
    FrOn<FrCreateMsg, &Grid::Create>,
    FrOn<FrLayoutMsg, &Grid::Arrange>,
    FrOn<FrMeasureMsg, &Grid::Measure>,
};
constinit const FrClass ActMatrixGridProc = {.rows = GRID_ROWS};

// --- Digits to click, each time in other places: nobody learns the values from where the mouse was ---

FR_MESSAGE(6, KeypadDigit, uint32_t digit;);
FR_MESSAGE(7, KeypadClear);

constexpr uint32_t DIGITS = 10, CLEAR = 10, KEYPAD_COLUMNS = 3;
constexpr float KEY_SIDE = 32;

class Keypad : public CtlInstance
{
public:
    void Create()
    {
        for (uint32_t digit = 0; digit < DIGITS; ++digit)
        {
            const char16_t text[] = {static_cast<char16_t>(u'0' + digit), 0};
            CtlBtnSetPlainText(FrCreate(Frame(), {.id = digit, .proc = &UiCtlBtnProc, .style = CTL_BTN_ART}), text);
        }
        FrCreate(Frame(), {.id = CLEAR, .proc = &UiCtlBtnProc, .style = CTL_BTN_ART, .parameter = TEXT_CLEAR});
    }
    void Press(const FrNotifyMsg& in)
    {
        if (!in.As<CtlClicked>())
            return;
        if (in.child == CLEAR)
            FrNotifyParent(Frame(), KeypadClear{});
        else
            FrNotifyParent(Frame(), KeypadDigit{in.child});
    }
    void Arrange(const FrLayoutMsg& in)
    {
        std::array<uint32_t, DIGITS> places;
        std::iota(places.begin(), places.end(), 0);
        for (uint32_t& place : places)
            std::swap(place, places[RandomRange(0, DIGITS - 1)]);
        for (uint32_t digit = 0; digit < DIGITS; ++digit)
            Place(digit, places[digit], KEY_SIDE, in.height);
        Place(CLEAR, DIGITS, KEY_SIDE + Step(), in.height);
    }
    FrFlow Measure(FrMeasureMsg& in)
    {
        constexpr float ROWS = 4;
        const float gap = Step() - KEY_SIDE;
        in.needed = {KEYPAD_COLUMNS * Step() - gap, ROWS * Step() - gap};
        return FrFlow::STOP;
    }

private:
    float Step() const { return KEY_SIDE + FrGetFontHeight(Frame()) / 2; }
    void Place(uint32_t child, uint32_t place, float width, float height) const
    {
        const auto column = static_cast<float>(place % KEYPAD_COLUMNS),
                   row = static_cast<float>(place / KEYPAD_COLUMNS);
        const float x = column * Step(), top = height - row * Step();
        FrSetPlacement(Child(child), {x, top - KEY_SIDE, x + width, top});
    }
};
constexpr FrRow<Keypad> KEYPAD_ROWS[] = {
    FrOn<FrCreateMsg, &Keypad::Create>,
    FrOn<FrNotifyMsg, &Keypad::Press>,
    FrOn<FrLayoutMsg, &Keypad::Arrange>,
    FrOn<FrMeasureMsg, &Keypad::Measure>,
};
constinit const FrClass ActMatrixKeypadProc = {.rows = KEYPAD_ROWS};

// --- The dialog ---

enum : uint32_t
{
    TITLE,
    CANCEL,
    SEND,
    ENTRY,
    HELP,
    GRID,
    KEYPAD
};

constexpr FrChild CHILDREN[] = {
    {TITLE, nullptr, &CtlTextProc, FR_STYLE_LAYS_OUT, TEXT_SECURITY_CARD},
    {CANCEL, nullptr, &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_CANCEL | FR_STYLE_LAYS_OUT, TEXT_CANCEL},
    {SEND, nullptr, &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_DEFAULT | FR_STYLE_LAYS_OUT | FR_STYLE_DISABLED, TEXT_SEND},
    {ENTRY, nullptr, &UiCtlEditProc, CTL_EDIT_PASSWORD | FR_STYLE_LAYS_OUT},
    {HELP, nullptr, &CtlTextProc, FR_STYLE_LAYS_OUT, TEXT_SECURITY_CARD_HELP},
    {KEYPAD, nullptr, &ActMatrixKeypadProc, FR_STYLE_ARRANGED},
};

constexpr uint32_t ENTRY_SIZE = 10;     // that the server reads, with the end

class MatrixCard : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        FrCreateChildren(Frame(), CHILDREN);
        FrCreate(Frame(), {.id = GRID,
                           .proc = &ActMatrixGridProc,
                           .style = FR_STYLE_ARRANGED,
                           .parameter = in.Get<ActMatrixCardParam>()});
        CtlTextSetLook(Child(TITLE), {TXT_HEADER_2});
        FrSendMessage(Child(ENTRY), CtlEditLimitMsg{ENTRY_SIZE});
        FrSetKeyFocus(Child(ENTRY));
    }
    void Arrange(FrRoom& in);

    void Check() { FrEnable(Child(SEND), !Entry().empty()); }
    void Send()
    {
        char16_t text[ENTRY_SIZE];
        ActCopyText(Child(ENTRY), text);
        Clear();
        FrNotifyParent(Frame(), ActMatrixEntered{text});
        MemWipe(text, sizeof text);
    }
    void Cancel() { FrNotifyParent(Frame(), ActMatrixCancelled{}); }
    void AddDigit(const KeypadDigit& in)
    {
        if (Entry().size() + 1 < ENTRY_SIZE)
            Write(std::u16string(Entry()) + static_cast<char16_t>(u'0' + in.digit));
    }
    void Clear() { Write(u""); }

private:
    std::u16string_view Entry() const { return CtlEditGetText(Child(ENTRY)); }
    void Write(const std::u16string& text)
    {
        CtlEditSetText(Child(ENTRY), text.c_str());
        Check();
    }
};

// The card at the left; beside it the help, the digits and what was entered.
void MatrixCard::Arrange(FrRoom& in)
{
    constexpr float GAP = 12;
    constexpr MarginsConstraints COLUMN = {MARGINS_WIDTH, 150, 0};
    Margins room(in);
    room.Place(Child(TITLE), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_HEIGHT);
    room.Inset(MARGINS_TOP, GAP);
    room.Place(Child(GRID), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_WIDTH);
    room.Inset(MARGINS_LEFT, GAP);
    room.Place(Child(HELP), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_HEIGHT, COLUMN);
    room.Inset(MARGINS_TOP, GAP / 2);
    room.Place(Child(KEYPAD), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_HEIGHT);
    room.Inset(MARGINS_TOP, GAP);
    room.Place(Child(ENTRY), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_HEIGHT, COLUMN);
    room.Inset(MARGINS_TOP, GAP / 2);
    room.Place(Child(SEND), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_HEIGHT, COLUMN);
    room.Place(Child(CANCEL), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_HEIGHT, COLUMN);
}

constexpr FrRow<MatrixCard> ROWS[] = {
    FrOn<FrCreateMsg, &MatrixCard::Create>,
    FrOn<FrLayoutMsg, &MatrixCard::Arrange>,
    FrOn<FrMeasureMsg, &MatrixCard::Arrange>,
    FrFrom<CANCEL, CtlClicked, &MatrixCard::Cancel>,
    FrFrom<SEND, CtlClicked, &MatrixCard::Send>,
    FrFrom<ENTRY, CtlChanged, &MatrixCard::Check>,
    FrFrom<KEYPAD, KeypadDigit, &MatrixCard::AddDigit>,
    FrFrom<KEYPAD, KeypadClear, &MatrixCard::Clear>,
};

// --- A confirmation by mail ---

enum : uint32_t
{
    REASON,
    STOP
};

class SecondaryAuth : public CtlInstance
{
public:
    void Create()
    {
        constexpr FrChild PARTS[] = {
            {REASON, nullptr, &CtlTextMlProc, FR_STYLE_ARRANGED, TEXT_CONFIRM_LOG_IN},
            {STOP, nullptr, &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_CANCEL | FR_STYLE_LAYS_OUT, TEXT_CANCEL},
        };
        FrCreateChildren(Frame(), PARTS);
    }
    void Arrange(FrRoom& in)
    {
        constexpr MarginsConstraints WIDTH = {MARGINS_WIDTH, 360, 0}, BUTTON = {MARGINS_LEAST_WIDTH, 100, 0};
        constexpr float GAP = 12;
        Margins room(in);
        room.Place(Child(REASON), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_HEIGHT, WIDTH);
        room.Inset(MARGINS_TOP, GAP);
        room.Place(Child(STOP), MARGINS_TOP | MARGINS_RIGHT | MARGINS_CUT_HEIGHT, BUTTON);
    }
    void FollowLink() { UiOpenUrlById(UI_URL_ACCOUNT_SAFETY); }
    void Cancel()
    {
        FrEnable(Child(STOP), false);
        End();
    }
    void Hear(const FrAppMsg& in)
    {
        const auto* reply = GcEventAs<GcLoginReply>(in.event);
        if (reply && (reply->result == RESULT_SIGN_EXPIRED || reply->result == RESULT_SIGN_REFUSED))
            End();
    }

private:
    void End() { FrNotifyParent(Frame(), ActSecondaryAuthEnded{}); }
};
constexpr FrRow<SecondaryAuth> AUTH_ROWS[] = {
    FrOn<FrCreateMsg, &SecondaryAuth::Create>,        FrOn<FrLayoutMsg, &SecondaryAuth::Arrange>,
    FrOn<FrMeasureMsg, &SecondaryAuth::Arrange>,      FrFrom<REASON, CtlLinkClicked, &SecondaryAuth::FollowLink>,
    FrFrom<STOP, CtlClicked, &SecondaryAuth::Cancel>, FrHear<FrAppMsg, &SecondaryAuth::Hear>,
};
}

constinit const FrClass ActMatrixCardProc = {.rows = ROWS, .base = &CtlDefProc};
constinit const FrClass ActDlgSecondaryAuthProc = {.rows = AUTH_ROWS, .base = &CtlDefProc};

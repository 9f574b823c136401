#include "Ui/Screens/Options/DlgKey.h"

#include "Platform/Pref/PrApi.h"
#include "Text/ActionNames.h"
#include "Text/Const/ConstKey.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>
#include <array>

namespace
{
// --- The box that takes a key ---

class Capture : public CtlInstance
{
public:
    FrFlow Swallow() { return FrFlow::STOP; }

    // With a key in the box, these do what they always do.
    FrFlow Press(const FrKeyDownMsg& in)
    {
        const bool isTaken = m_key != DLG_NO_KEY;
        if (isTaken && (in.key == KEY_ESCAPE || in.key == KEY_ENTER || in.key == KEY_TAB))
            return FrFlow::GO_ON;
        if (in.key < KEY_UNKNOWN)
            Set(isTaken && in.key == KEY_BACKSPACE ? DLG_NO_KEY : in.key);
        return FrFlow::STOP;
    }
    void Clear()
    {
        m_key = DLG_NO_KEY;
        CtlEditSetText(Frame(), u"");
    }
    FrFlow ShowName(const FrTextMsg& in)
    {
        if (in.cookie != NAME)
            return FrFlow::GO_ON;
        if (m_key != DLG_NO_KEY)
            CtlEditSetText(Frame(), in.text);
        return FrFlow::STOP;
    }

    // Keys that do something anywhere come here all the same.
    void ChangeFocus(const FrFocusMsg& in)
    {
        constexpr uint32_t FUNCTION_KEYS = 12;
        const auto change = in.hasFocus ? FrKeyBind : FrKeyUnbind;
        change(Frame(), KEY_ESCAPE, FR_KEY_PRIORITY);
        const auto isTakenBefore = [](uint32_t action)
        { return action == ACTION_SCREENSHOT || action == ACTION_SHOW_ENGLISH; };
        for (uint32_t key = 0; key < KEY_CODES; ++key)
            if (!in.hasFocus || isTakenBefore(PrGetKeyMap()[key]))
                change(Frame(), key, FR_KEY_PRIORITY | FR_KEY_ANY);
        for (uint32_t i = 0; i < FUNCTION_KEYS; ++i)
            change(Frame(), KEY_F1 + i, FR_KEY_ANY);     // unless it is bound above
    }

private:
    static constexpr uint32_t NAME = 0x4B6579;     // a cookie of its own

    void Set(uint32_t key)
    {
        if (key == DLG_NO_KEY)
            Clear();
        else
        {
            m_key = key;
            FrTextRequest(Frame(), ConstKeyGetName(key), NAME);
        }
        FrNotifyParent(Frame(), DlgKeyCaptured{key});
    }

    uint32_t m_key = DLG_NO_KEY;
};
constexpr FrRow<Capture> CAPTURE_ROWS[] = {
    FrOn<FrCharMsg, &Capture::Swallow>,      FrOn<FrKeyDownMsg, &Capture::Press>,   FrOn<FrTextMsg, &Capture::ShowName>,
    FrOn<FrFocusMsg, &Capture::ChangeFocus>, FrOn<DlgKeyClearMsg, &Capture::Clear>,
};

// --- The page ---

enum : uint32_t
{
    HEADER,
    HELP,
    ACTIONS,
    DESCRIPTION,
    KEYS_LABEL,
    KEYS,
    CAPTURE_LABEL,
    CAPTURED,
    CAPTURE,
    ASSIGN,
    REMOVE,
    RESTORE,
    UNDO
};

constexpr uint32_t BUTTON = CTL_BTN_ART | FR_STYLE_LAYS_OUT;
constexpr FrChild CHILDREN[] = {
    {HEADER, nullptr, &CtlTextProc, FR_STYLE_LAYS_OUT, TEXT_KEYS},
    {HELP, nullptr, &CtlTextProc, FR_STYLE_LAYS_OUT, TEXT_KEYS_HELP},
    {ACTIONS, nullptr, &UiCtlViewProc, CTL_VIEW_BAR_RIGHT},
    {DESCRIPTION, nullptr, &CtlTextProc, FR_STYLE_LAYS_OUT},
    {CAPTURE, nullptr, &DlgKeyCaptureProc, FR_STYLE_LAYS_OUT},
    {CAPTURE_LABEL, nullptr, &CtlTextProc, FR_STYLE_LAYS_OUT, TEXT_NEW_KEY},
    {CAPTURED, nullptr, &CtlTextProc, FR_STYLE_LAYS_OUT},
    {KEYS_LABEL, nullptr, &CtlTextProc, FR_STYLE_LAYS_OUT, TEXT_KEYS_OF_ACTION},
    {KEYS, nullptr, &UiCtlListProc},
    {ASSIGN, nullptr, &UiCtlBtnProc, BUTTON | CTL_BTN_DEFAULT | FR_STYLE_DISABLED, TEXT_ASSIGN},
    {REMOVE, nullptr, &UiCtlBtnProc, BUTTON | FR_STYLE_DISABLED, TEXT_REMOVE_KEY},
    {RESTORE, nullptr, &UiCtlBtnProc, BUTTON, TEXT_RESTORE_DEFAULTS},
    {UNDO, nullptr, &UiCtlBtnProc, BUTTON | FR_STYLE_DISABLED, TEXT_UNDO_CHANGES},
};

class Page : public CtlInstance
{
public:
    void Create();
    void Turn(const FrShowMsg& in)
    {
        if (!in.isShown)
            return;
        Begin();
        ShowActionSoon();
    }

    void HearActions(const CtlFrameListNote& in)
    {
        if (in.item.As<CtlItemClicked>())     // also the one that was chosen already: the new key is pressed next
            FrSetKeyFocus(Child(CAPTURE));
        if (!in.item.As<CtlTextReady>())
            return;
        FrSendMessage(Child(ACTIONS), CtlFrameListSortItemMsg{in.item.child});
        ShowActionSoon();
    }
    void ShowAction() const
    {
        const FrameId actions = Child(ACTIONS);
        FrSendMessage(actions, CtlViewShowMsg{CtlFrameListGetItemRect(actions, m_action)});
    }
    void ChooseAction(const CtlFrameListSelected& in)
    {
        m_action = in.id;
        CtlTextSetText(Child(DESCRIPTION), ConstKeyGetActionDescription(m_action));
        ListKeys();
        ShowActionSoon();
    }
    void ChooseKey(const CtlListSelected& in) { FrEnable(Child(REMOVE), in.row >= 0); }
    void TakeKey(const DlgKeyCaptured& in)
    {
        m_captured = in.key;
        ShowCaptured();
    }
    void Leave()     // Escape closes the options next
    {
        ClearCaptured();
        ShowCaptured();
        FrSetKeyFocus({});
    }

    void Assign()
    {
        if (!ED_CHECK(m_captured < KEY_CODES))
            return;
        m_map[m_captured] = m_action;
        ClearCaptured();
        Store();
    }
    void Remove()
    {
        const int32_t row = CtlListGetSelected(Child(KEYS));
        if (!ED_CHECK(row >= 0))
            return;
        const uint32_t key = CtlListGetValue(Child(KEYS), row);
        m_map[key] = key;
        Store();
    }
    void Restore()
    {
        std::copy_n(ConstKeyGetDefaultMap(), KEY_CODES, m_map.begin());
        Store();
    }
    void Undo()
    {
        m_map = m_before;
        Store();
    }

    void Arrange(const FrLayoutMsg& in);

private:
    using Map = std::array<uint32_t, KEY_CODES>;

    void Begin();
    void ShowActionSoon() const     // when all stand in their places
    {
        FrTimerKill(Frame(), 0);
        FrTimerSet(Frame(), 0, 0);
    }
    void ListKeys();
    void ShowCaptured() const;
    void ClearCaptured()
    {
        m_captured = DLG_NO_KEY;
        FrSendMessage(Child(CAPTURE), DlgKeyClearMsg{});
    }
    void CheckButtons() const
    {
        FrEnable(Child(RESTORE), !std::ranges::equal(m_map, std::span(ConstKeyGetDefaultMap(), KEY_CODES)));
        FrEnable(Child(UNDO), m_map != m_before);
    }
    void Store()
    {
        PrSetKeyMap(KEY_CODES, m_map.data());
        ListKeys();
        CheckButtons();
    }

    Map m_map{}, m_before{};     // before: when the page was opened
    uint32_t m_action = KEY_ACTION_FIRST, m_captured = DLG_NO_KEY;
};

void Page::Create()
{
    FrCreateChildren(Frame(), CHILDREN);
    CtlTextSetLook(Child(HEADER), {TXT_HEADER_2});
    for (const uint32_t label : {HELP, CAPTURE_LABEL, CAPTURED, KEYS_LABEL})
        CtlTextSetLook(Child(label), {.color = CTL_COLOR_LABEL});

    const FrameId actions = Child(ACTIONS);
    CtlViewSetContent(actions, {&CtlFrameListSelectProc});
    FrSendMessage(actions, CtlFrameListOrderMsg{CtlTextSelectableCompareFrames});
    for (uint32_t action = KEY_ACTION_FIRST; action < KEY_ACTION_FIRST + KEY_ACTIONS; ++action)
        CtlFrameListAddItem(actions, {.id = action,
                                      .proc = &UiCtlSelectableProc,
                                      .style = CTL_TEXT_SELECTABLE_SINGLE_LINE,
                                      .parameter = ConstKeyGetName(action)});
    Begin();
    FrSendMessage(actions, CtlFrameListSelectMsg{KEY_ACTION_FIRST});
}

void Page::Begin()
{
    std::copy_n(PrGetKeyMap(), KEY_CODES, m_map.begin());
    m_before = m_map;
    ClearCaptured();
    ListKeys();
    CheckButtons();
}

void Page::ListKeys()
{
    CtlListClear(Child(KEYS));
    for (uint32_t key = 0; key < KEY_CODES; ++key)
        if (m_map[key] == m_action)
            CtlListAdd(Child(KEYS), {ConstKeyGetName(key)}, key);
    FrEnable(Child(REMOVE), false);
    ShowCaptured();
}

void Page::ShowCaptured() const
{
    const bool isKey = m_captured < KEY_UNKNOWN;
    FrEnable(Child(ASSIGN), isKey && m_map[m_captured] != m_action);
    if (!isKey)
        return CtlTextSetText(Child(CAPTURED), TEXT_EMPTY);
    const uint32_t action = m_map[m_captured];
    const CodedText name = action == m_captured ? CodedText(TEXT_BOUND_TO_NOTHING) : ConstKeyGetName(action);
    CtlTextSetText(Child(CAPTURED), {TEXT_BOUND_TO, Str1(name)});
}

void Page::Arrange(const FrLayoutMsg& in)
{
    constexpr float LEAST_SIDE = 162, BUTTON_WIDTH = 130;
    constexpr uint32_t ABOVE = MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT,
                       BELOW = MARGINS_BOTTOM | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT,
                       BUTTON_PLACE = MARGINS_BOTTOM | MARGINS_CENTRE | MARGINS_CUT_HEIGHT;
    if (in.width == 0 || in.height == 0)
        return;
    const float line = FrGetFontHeight(Frame()), gap = line / 2;
    FrRoom all = in;
    Margins room(all);
    room.Place(Child(HEADER), ABOVE);
    room.Inset(MARGINS_TOP, gap);

    float side = LEAST_SIDE;
    for (const uint32_t child : {KEYS_LABEL, CAPTURE_LABEL, RESTORE, UNDO})
        side = std::max(side, FrMeasure(Child(child)).width);
    Margins column = room;
    column.Inset(MARGINS_LEFT, column.Free().x1 - column.Free().x0 - side);
    column.Place(Child(KEYS_LABEL), ABOVE);
    const auto buttons = [&](uint32_t lower, uint32_t upper)
    {
        for (const uint32_t button : {lower, upper})
            column.Place(Child(button), BUTTON_PLACE, {MARGINS_LEAST_WIDTH, BUTTON_WIDTH, 0});
        column.Inset(MARGINS_BOTTOM, gap);
    };
    buttons(UNDO, RESTORE);
    buttons(REMOVE, ASSIGN);
    column.Place(Child(CAPTURED), BELOW, {MARGINS_HEIGHT, 0, 2.5f * line});
    column.Inset(MARGINS_BOTTOM, gap);
    column.Place(Child(CAPTURE), BELOW);
    column.Place(Child(CAPTURE_LABEL), BELOW);
    column.Inset(MARGINS_BOTTOM, gap);
    column.Place(Child(KEYS), MARGINS_FILL);

    room.Inset(MARGINS_RIGHT, side + gap);
    room.Place(Child(HELP), ABOVE);
    room.Inset(MARGINS_TOP, gap);
    room.Place(Child(DESCRIPTION), BELOW, {MARGINS_HEIGHT, 0, 4.5f * line});
    room.Inset(MARGINS_BOTTOM, line);
    room.Place(Child(ACTIONS), MARGINS_FILL);
}

constexpr FrRow<Page> ROWS[] = {
    FrOn<FrCreateMsg, &Page::Create>,
    FrOn<FrShowMsg, &Page::Turn>,
    FrOn<FrTimerMsg, &Page::ShowAction>,
    FrFrom<ACTIONS, CtlFrameListNote, &Page::HearActions>,
    FrFrom<ACTIONS, CtlFrameListSelected, &Page::ChooseAction>,
    FrFrom<KEYS, CtlListSelected, &Page::ChooseKey>,
    FrFrom<CAPTURE, DlgKeyCaptured, &Page::TakeKey>,
    FrFrom<CAPTURE, CtlEditEscaped, &Page::Leave>,
    FrFrom<ASSIGN, CtlClicked, &Page::Assign>,
    FrFrom<REMOVE, CtlClicked, &Page::Remove>,
    FrFrom<RESTORE, CtlClicked, &Page::Restore>,
    FrFrom<UNDO, CtlClicked, &Page::Undo>,
    FrOn<FrLayoutMsg, &Page::Arrange>,
};
}

constinit const FrClass DlgKeyCaptureProc = {.rows = CAPTURE_ROWS, .base = &UiCtlEditProc};
constinit const FrClass DlgKeyProc = {.rows = ROWS};

// The messages of the frame system, and how everybody sends messages, notifications and broadcasts.
//
// A record carries the question there and the answers back. Texts and parameters in it last only during the call: copy
// what stays. Calls with the id of a frame that has ended, or with none, do nothing. Game thread only.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrHandle.h"
#include "Platform/Os/OsInput.h"
#include "Text/TextApi.h"
#include "Ui/Frame/FrClass.h"

#include <span>
#include <utility>

struct EvtApp;
struct EvtFrame;

// What a frame is created with: nothing, a number, a coded text, or a record of the caller.
class FrParam
{
public:
    constexpr FrParam() = default;
    constexpr FrParam(CodedText text) : m_text(text) {}
    FrParam(TextId text) : m_text(text) {}
    template <uint32_t PLACEHOLDERS>
    FrParam(TextName<PLACEHOLDERS> text) : m_text(text)
    {
    }

    template <typename Number>
    requires std::is_integral_v<Number> || std::is_enum_v<Number>
    constexpr FrParam(Number number) : m_number(static_cast<uint32_t>(number)) {}
    template <typename Record>
    requires(std::is_aggregate_v<Record> && !std::is_array_v<Record>) constexpr FrParam(const Record& record)
        : m_type(&FR_TYPE<Record>), m_record(&record), m_size(std::is_trivially_copyable_v<Record> ? sizeof(Record) : 0)
    {
    }

    // 0, null or an empty record when it is something else.
    uint32_t Number() const { return m_number; }
    CodedText Text() const { return m_text; }
    template <typename Record>
    const Record& Get() const
    {
        static const Record NONE{};
        return m_type == &FR_TYPE<Record> ? *static_cast<const Record*>(m_record) : NONE;
    }

private:
    friend class FrKeptParam;

    uint32_t m_number = 0;
    CodedText m_text;
    const FrType* m_type = nullptr;
    const void* m_record = nullptr;
    size_t m_size = 0;     // of a record that can be copied byte by byte
};

// --- What several messages share ---

struct FrArea
{
    float width = 0, height = 0;

    bool operator==(const FrArea&) const = default;
};

struct FrMouse
{
    OsMouseButton button;     // of presses and releases
    float x, y;               // from the frame's lower left corner; -1 to 1 across a viewport
    uint32_t modifiers;       // a bit for each of the first key codes: Alt, Ctrl, Shift
    uint32_t held;            // a bit for each button whose press the frame got
    bool isDouble;
    bool isOver;                  // the mouse hasn't left the frame
    bool isTakenAway = false;     // of releases: nobody has let go, so nothing is clicked or chosen
};

struct FrKey
{
    uint32_t key;     // a KeyCode, or an action of the key map
    bool isRepeated;
    uint32_t modifiers;
    bool isBound = false;     // by the frame, which needs no focus for it
};

// What is dragged is a record of any type, too.
struct FrDrag : FrAnyMsg
{
    float x, y;
    uint32_t answer;     // what the target makes of it; 0 refuses
    uint32_t modifiers;
    bool isDouble;
};

// What a frame's children have. One handler can take both messages that begin with it: Margins places the children or
// adds up what they need, as isMeasured tells.
struct FrRoom : FrArea
{
    bool isMeasured = false;
    FrArea needed{};     // the answer when measuring; the form or the layout rules give what stays 0
};

// Where the mouse is on a frame. Those from CLOSE on lie outside the client area.
enum class FrZone : uint32_t
{
    NONE,
    CLIENT,
    CLOSE,
    OTHER,
    TOP_LEFT,
    TOP_RIGHT,
    BOTTOM_RIGHT,
    BOTTOM_LEFT,
    TOP,
    RIGHT,
    BOTTOM,
    LEFT,
    CAPTION     // moves the frame
};

struct FrHit : FrArea
{
    float x, y;
    FrZone zone;     // the answer
};

// One page of what an input method offers.
struct FrCandidates
{
    bool isVertical;
    uint32_t total;
    uint32_t firstLabel;
    int32_t selected;     // -1 none
    uint32_t pageStart;
    uint32_t pageSize;
    uint32_t count;              // on this page
    const char16_t* strings;     // one behind the other
};

struct FrClause
{
    uint32_t start, end;
    uint32_t attribute;     // the input method's own
};

// --- Messages to one frame ---

// Part 0 is the frame's own content, others belong to the classes that ask for them. Who paints answers the model.
FR_MESSAGE(1, FrPaintMsg, uint32_t part; uint32_t value; Rect rect; uint32_t layer; HGrModel model;);
FR_MESSAGE(2, FrActivateMsg, bool isActive;);
FR_MESSAGE(3, FrCharMsg, char16_t character; bool isRepeated; uint32_t modifiers;);
FR_MESSAGE(7, FrCloseMsg, bool veto;);

// Only the layers that the mask has a bit for are built.
FR_MESSAGE(
    8, FrBuildMsg, uint32_t mask; Rect rect; Rect outer; FrZone active; FrZone hovered;
    bool Has(uint32_t layer) const { return mask >> layer & 1; });

struct FrCreateMsg
{
    FR_MESSAGE_BODY(9, FrCreateMsg)
    FrParam parameter;

    uint32_t Number() const { return parameter.Number(); }
    CodedText Text() const { return parameter.Text(); }
    template <typename Record>
    const Record& Get() const
    {
        return parameter.Get<Record>();
    }
};

FR_MESSAGE(10, FrReadyMsg);                           // all its classes are there, and its parent knows
FR_MESSAGE(11, FrDestroyMsg);                         // the last one that a class gets
FR_MESSAGE(12, FrEnableMsg, uint32_t isEnabled;);     // as FrEnable was told

// Left, bottom, right, top. Answer keeps the classes below from writing their own over it: return what it returns.
FR_MESSAGE_LIKE(
    13, FrMarginsMsg, Rect, FrFlow Answer(const Rect& margins) {
        static_cast<Rect&>(*this) = margins;
        return FrFlow::STOP;
    });

FR_MESSAGE_LIKE(14, FrHitMsg, FrHit);         // in the client area
FR_MESSAGE_LIKE(15, FrEdgeHitMsg, FrHit);     // in the whole frame
FR_MESSAGE_LIKE(16, FrCandidatesMsg, FrCandidates);
FR_MESSAGE(17, FrCandidatesEndMsg);
FR_MESSAGE_LIKE(18, FrCandidatesOpenMsg, FrCandidates);
FR_MESSAGE(19, FrImeStateMsg, uint32_t language; uint32_t state;);
FR_MESSAGE(20, FrReadingEndMsg);
FR_MESSAGE(21, FrReadingMsg, bool isHorizontal; uint32_t count; int32_t selected; const char16_t* strings;);
FR_MESSAGE(22, FrSelectionMsg, uint32_t caret; uint32_t start; uint32_t end;);
FR_MESSAGE(23, FrCompositionMsg, uint32_t caret; uint32_t anchor; bool isComposing; bool isTargetMode;
           std::u16string_view text; std::span<const FrClause> clauses;);
FR_MESSAGE_LIKE(24, FrKeyDownMsg, FrKey);
FR_MESSAGE(25, FrFocusMsg, bool hasFocus;);
FR_MESSAGE_LIKE(26, FrKeyUpMsg, FrKey);
FR_MESSAGE(27, FrAlphaMsg, float alpha;);
FR_MESSAGE_LIKE(28, FrPressMsg, FrMouse);
FR_MESSAGE(29, FrHoverMsg, bool isOver;);
FR_MESSAGE_LIKE(30, FrDragEndMsg, FrDrag);
FR_MESSAGE_LIKE(31, FrDragMoveMsg, FrDrag);
FR_MESSAGE_LIKE(32, FrDropMsg, FrDrag);
FR_MESSAGE(33, FrDropTargetMsg, bool isTarget;);
FR_MESSAGE_LIKE(34, FrDragOverMsg, FrDrag);
FR_MESSAGE(35, FrZoneMsg, FrZone active; FrZone hovered; uint32_t changed; uint32_t modifiers;);
FR_MESSAGE_LIKE(36, FrMouseMoveMsg, FrMouse);
FR_MESSAGE_LIKE(37, FrMouseLookMsg, FrMouse);     // x and y are the movement, as parts of the window
FR_MESSAGE_LIKE(38, FrReleaseMsg, FrMouse);
FR_MESSAGE_LIKE(39, FrWheelMsg, FrMouse, int32_t delta;);     // above 0 away from the user

// What a child tells: As<CtlClicked>() is null when it is something else.
struct FrNotifyMsg : FrAnyMsg
{
    FR_MESSAGE_BODY(40, FrNotifyMsg)
    FrameId frame;
    uint32_t child;
};
// What the frame itself tells. When it is answered, the parent never hears of it.
FR_MESSAGE_LIKE(41, FrOwnNoteMsg, FrNotifyMsg, bool isAnswered;);

FR_MESSAGE(42, FrPlacedMsg, Rect rect; FrArea parent;);       // in the parent's client area
FR_MESSAGE(43, FrDrawMsg, float seconds; Rect viewport;);     // as parts of the screen
FR_MESSAGE(44, FrShowMsg, uint32_t isShown;);                 // as FrShow was told
FR_MESSAGE_LIKE(45, FrLayoutMsg, FrRoom, Rect outer;);        // the whole frame, from its client corner
struct FrMeasureMsg : FrRoom
{
    FR_MESSAGE_BODY(46, FrMeasureMsg)
    explicit constexpr FrMeasureMsg(FrArea limit) : FrRoom{limit, true} {}
};
FR_MESSAGE(47, FrFontMsg);
FR_MESSAGE(48, FrTextMsg, uint32_t cookie; const char16_t* text;);
FR_MESSAGE(49, FrTimerMsg, uint32_t timer; float seconds;);     // since it was set
FR_MESSAGE(50, FrMoveMsg);                                      // the user begins to move the frame
FR_MESSAGE(51, FrMoveEndMsg);
FR_MESSAGE(52, FrResizeMsg);
FR_MESSAGE(53, FrResizeEndMsg);

// --- Broadcasts ---

FR_MESSAGE(54, FrUpdateMsg, float seconds; float realSeconds; EvtFrame * frame;);     // once a frame
FR_MESSAGE(55, FrTickMsg, float seconds; float realSeconds;);
FR_MESSAGE(56, FrImeModeMsg, uint32_t before; uint32_t now;);
FR_MESSAGE(57, FrKeyMapMsg);
FR_MESSAGE(58, FrFontTableMsg, uint32_t table; uint32_t cookie;);     // texts are requested anew, with that cookie
FR_MESSAGE(59, FrHoverChangeMsg, FrameId now; FrameId before;);
FR_MESSAGE(60, FrAppMsg, const EvtApp* event;);     // GcEventAs gives the reply behind it
FR_MESSAGE(61, FrRenderMsg, float seconds;);        // the world is drawn, before the frames
FR_MESSAGE(62, FrRenderEndMsg);
FR_MESSAGE(63, FrScreenSizeMsg);

// --- Notifications of every frame ---

FR_MESSAGE(1, FrCloseNote, bool veto;);
FR_MESSAGE(2, FrCreatedNote);
FR_MESSAGE(3, FrDestroyedNote);
FR_MESSAGE(4, FrResizedNote);     // what it needs may have changed
FR_MESSAGE_LIKE(5, FrPressedNote, FrMouse);

// --- Sending ---

// What the templates below stand on.
void FrDispatch(FrameId frame, const FrType& type, void* record);
void FrDispatchNote(FrameId frame, const FrType& type, void* record);
void FrDispatchAll(const FrType& type, void* record);
void FrSubscribe(const CtlInstance& hearer, const FrType& type, bool on);

// A record that is made with FR_MESSAGE.
template <typename Record>
concept FrMessage = requires
{
    Record::CODE;
};
template <typename Record>
concept FrNameless = FrMessage<Record> && !std::is_reference_v<Record> && !std::is_const_v<Record>;

// To the classes of a frame, from the top one down. A record without a name comes back with its answers; one that has a
// name keeps them itself.
template <FrNameless Message>
Message FrSendMessage(FrameId frame, Message&& message)
{
    FrDispatch(frame, FR_TYPE<Message>, &message);
    return std::move(message);
}
template <FrMessage Message>
void FrSendMessage(FrameId frame, Message& message)
{
    FrDispatch(frame, FR_TYPE<Message>, &message);
}
// A constant one takes none.
template <FrMessage Message>
void FrSendMessage(FrameId frame, const Message& message)
{
    Message copy = message;
    FrDispatch(frame, FR_TYPE<Message>, &copy);
}
// Hands on what a FrRest row got.
inline void FrSendMessage(FrameId frame, const FrAnyMsg& any)
{
    FrDispatch(frame, *any.type, any.record);
}

// To the frame's own classes and, unless one of them answers it, to its parent's.
template <FrMessage Note>
Note FrNotifyParent(FrameId frame, Note note)
{
    FrDispatchNote(frame, FR_TYPE<Note>, &note);
    return note;
}
// Hands on a child's notification as the frame's own.
inline void FrNotifyParent(FrameId frame, const FrNotifyMsg& note)
{
    FrDispatchNote(frame, *note.type, note.record);
}

// To all who hear it: frame after frame, in the order in which they subscribed, and within a frame from the upper class
// down.
template <FrMessage Message>
Message FrBroadcast(Message message)
{
    FrDispatchAll(FR_TYPE<Message>, &message);
    return message;
}

// For FrHearWhile rows. Each class subscribes for itself; twice is once.
template <typename Message>
void FrMsgSubscribe(const CtlInstance& hearer)
{
    FrSubscribe(hearer, FR_TYPE<Message>, true);
}
template <typename Message>
void FrMsgUnsubscribe(const CtlInstance& hearer)
{
    FrSubscribe(hearer, FR_TYPE<Message>, false);
}

// Lets the classes below the running handler have its record now. They don't get it again.
void FrMsgDefault();

// The inside of the frame system: the record behind an id, and what its modules ask of one another.
//
// Each module has a part of the record, which it alone changes. Any message may end any frame: the record stays while
// somebody holds FrHold, and hasEnded tells. What outlives a call, such as who has the focus, is kept as a FrameId, and no
// frame gets such a role any more once it is being destroyed.
#pragma once

#include "Base/rtl/Hash.h"
#include "Base/rtl/List.h"
#include "Base/rtl/Profile.h"
#include "Ui/Frame/FrLoop.h"
#include "Ui/Frame/Frame.h"

#include <algorithm>
#include <limits>

struct FrFrame;
struct FrHandler;

enum FrStateFlags : uint32_t
{
    FR_STATE_SCROLLED = 0x1,     // has a child offset
    FR_STATE_OUTSIDE = 0x2,      // of what its parent shows
    FR_STATE_ALIVE = 0x4,        // all its classes are created
    FR_STATE_DESTROYING = 0x8,
    FR_STATE_DISABLED = 0x10,
    FR_STATE_FOCUSED = 0x20,
    FR_STATE_HOVERED = 0x40,
    FR_STATE_DROP_TARGET = 0x80,
    FR_STATE_HIDDEN = 0x200,
    FR_STATE_OWN_ALPHA = 0x400,
    FR_STATE_PLACED = 0x800,     // laid out since the last reset
    FR_STATE_NO_DRAW_MESSAGE = 0x1000,
    FR_STATE_LAYOUT_DIRTY = 0x2000,
    FR_STATE_INTERFACE = 0x4000,
    FR_STATE_MOVING = 0x8000,
    FR_STATE_RESIZING = 0x10000,
    FR_STATE_TRANSPARENT = 0x20000,
    FR_STATE_COVERED = 0x40000,
    FR_STATE_UNSEEN = FR_STATE_OUTSIDE | FR_STATE_HIDDEN | FR_STATE_TRANSPARENT     // any of these hides the frame
};

// --- The parts of the record ---

struct FrRelationPart
{
    ListLink bySibling, byDrawOrder, byWindow;
    HashLink byChildId, byName;

    FrFrame* parent = nullptr;     // stays when the frame has ended
    List<FrFrame, &FrRelationPart::bySibling> children;
    List<FrFrame, &FrRelationPart::byDrawOrder> drawnChildren;
    uint32_t childId = 0;
    uint32_t nameHash = 0;     // 0 without a name
    int32_t priority = 0;
};

struct FrRectPart
{
    ListLink byLayout;
    uint32_t layoutPass = 0, layoutsInPass = 0;     // the last one that the frame was in, and how often
    FrPlacementRecord placement = {FR_ANCHOR_DEFAULT, 0, 0, 0, 0};
    Rect outer, client;     // on the screen
    Rect clip, seen;        // where the frame can be seen, and where its children can
    FrArea minSize, maxSize;
    int32_t offsetX = 0, offsetY = 0;     // of its children
};

struct FrLayoutPart
{
    struct Rule
    {
        uint32_t child, flags, reference;
    };
    Array<Rule> rules;
};

struct FrFormPart
{
    int32_t formControl = -1;     // that places the frame
    int32_t form = -1;            // that places its children
};

struct FrTextPart
{
    uint32_t textStyle = 0;
};

struct FrContentPart
{
    ListLink byBuild;
    uint32_t dirtyLayers = 0xFFFFFFFF;
    Array<Owned<HGrModel>> layers[FR_LAYERS];
    uint32_t depth = 0;     // higher is drawn later; as of the last draw order
};

// What dims all that lies below a modal frame.
struct FrBackdrop
{
    ListLink byFade;
    float elapsed = 0;     // in seconds
    Owned<HGrModel> model;
};
struct FrFadePart
{
    struct Fade
    {
        uint32_t flags;     // FrFadeFlags
        float start, end;
        float seconds, elapsed;
    };
    ListLink byFade;
    float alpha = 1;
    Fade fade{};
    std::unique_ptr<FrBackdrop> backdrop;     // null for frames that aren't modal
};

struct FrCursorImage
{
    Owned<HGrTexture> texture;
    Owned<HGrMaterial> material;     // made when it is first needed
    ImgPoint hotSpot = {0, 0};
    bool isDirty = false;     // the device doesn't have it yet
};
struct FrCursorPart
{
    std::unique_ptr<FrCursorImage> cursor;     // null: the standard pointer
};

struct FrMousePart
{
    uint32_t mouseMask = FR_MOUSE_LEFT | FR_MOUSE_HOVER;
};

// A parameter that outlives the call, with a copy of its text or record.
class FrKeptParam
{
public:
    void Keep(const FrParam& parameter);
    FrParam Get() const { return m_parameter; }

private:
    FrParam m_parameter;
    Array<char16_t> m_text;
    Array<std::byte> m_record;
};

struct FrTipContent
{
    const FrClass* proc = nullptr;     // null: no tip, only a placement
    uint32_t style = 0;
    FrKeptParam parameter;
    uint32_t frameAnchor = FR_TIP_TOP | FR_TIP_RIGHT;
    uint32_t tipAnchor = FR_TIP_BOTTOM | FR_TIP_LEFT;
    Vec2 offset;
};
struct FrTipPart
{
    std::unique_ptr<FrTipContent> tip;
};

// It is being created until FR_STATE_ALIVE, and being destroyed from FR_STATE_DESTROYING until hasEnded. It may come to the
// second without the first.
struct FrFrame : FrRelationPart,
                 FrRectPart,
                 FrLayoutPart,
                 FrFormPart,
                 FrTextPart,
                 FrContentPart,
                 FrFadePart,
                 FrCursorPart,
                 FrMousePart,
                 FrTipPart
{
    FrameId id{};
    uint32_t style = 0;
    uint32_t state = FR_STATE_INTERFACE;
    uint32_t userValue = 0;
    bool hasEnded = false;     // its id is dead, and it stands in no list any more

    FrHandler* top = nullptr;     // its classes
    FrHandler* bottom = nullptr;
};

// --- The heart ---

// A class on a frame, with the object that handles its messages.
struct FrHandler
{
    // Left by the functions that stand beside them.
    enum class Stage : uint8_t
    {
        NEW,         // no object yet                                       CreateHandler
        CREATED,     // hears all that comes                                EndHandler
        ENDING,      // hears only its frame, and has its last message      EndHandler
        ENDED        // hears nothing; is freed with the last FrHold
    };

    FrHandler(FrFrame& itsFrame, const FrClass& itsProc, uint32_t itsFlags);
    ~FrHandler();
    static FrHandler* Of(const CtlInstance& object) { return object.m_handler; }

    void MakeObject();

    FrFrame& frame;
    const FrClass& proc;
    uint32_t flags;
    Stage stage = Stage::NEW;
    std::unique_ptr<CtlInstance> object;            // null when the class has no rows
    std::unique_ptr<struct FrHearer[]> hearers;     // for each broadcast that it has a row for
    uint32_t hearerCount = 0;

    // They stay when the class has left its frame: a message may be on its way down.
    FrHandler* above = nullptr;
    FrHandler* below = nullptr;
};

FrFrame* FrFind(FrameId id);     // null when it has ended
FrFrame* FrGetRoot();            // null before FrInit

// The root lives from one to the other, and game events come to the frames.
void FrCreateRoot();
void FrDestroyRoot();

// To one class alone. FrMsgDefault does nothing then.
void FrTellHandler(FrHandler& handler, const FrType& type, void* record);
void FrHearAll(FrHandler& handler);     // its FrHear rows
void FrHearNothing(FrHandler& handler);
// When no frame is left.
void FrForgetHearers();
void FrModelForgetColors();

// Builds with checks see to it that frames are sound, and that only their thread sends messages.
void FrValidateAll();
bool FrIsRightThread();

// Nothing that ends is freed while one of these stands. Everything that sends a message holds one.
class FrHold
{
public:
    FrHold() { ++s_holds; }
    FrHold(const FrHold&) = delete;
    FrHold& operator=(const FrHold&) = delete;
    ~FrHold()
    {
        if (s_holds == 1 && s_hasEnded)
            FreeEnded();
        --s_holds;
    }

    static void FreeLater(FrHandler& handler);
    static void FreeLater(FrFrame& frame);

private:
    static void FreeEnded();

    static inline uint32_t s_holds = 0;
    static inline bool s_hasEnded = false;
};

// Frames as they stand when the walk begins; those that end meanwhile are left out.
//
//     for (FrFrame& child : FrWalk(frame.children))
class FrWalk
{
public:
    enum Direction
    {
        FORWARD,
        BACKWARD
    };
    template <typename Frames>
    explicit FrWalk(const Frames& frames, Direction direction = FORWARD) : m_first(s_frames.Count())
    {
        for (auto&& frame : frames)
            if constexpr (std::is_pointer_v<std::remove_cvref_t<decltype(frame)>>)
                s_frames.Append(frame);
            else
                s_frames.Append(&frame);
        m_end = s_frames.Count();
        if (direction == BACKWARD)
            std::reverse(s_frames.begin() + m_first, s_frames.end());
    }
    ~FrWalk() { s_frames.Truncate(m_first); }

    class Iterator
    {
    public:
        Iterator(size_t at, size_t end) : m_at(at), m_end(end) { SkipEnded(); }
        FrFrame& operator*() const { return *s_frames[m_at]; }
        Iterator& operator++()
        {
            ++m_at;
            SkipEnded();
            return *this;
        }
        bool operator!=(std::nullptr_t) const { return m_at != m_end; }

    private:
        void SkipEnded()
        {
            while (m_at != m_end && s_frames[m_at]->hasEnded)
                ++m_at;
        }

        size_t m_at, m_end;
    };
    Iterator begin() const { return {m_first, m_end}; }
    std::nullptr_t end() const { return nullptr; }

private:
    static inline Array<FrFrame*> s_frames;     // of all walks that go on, one behind the other

    FrHold m_hold;
    size_t m_first, m_end = 0;
};

// What the modules hear of a frame's life. Those that may send messages do so last.
//
//   ...OnCreate    it exists, without classes                       no messages
//   ...OnReady     its classes are known, and created next
//   ...OnState     the bits `changed` of its state are others now
//   ...OnDestroy   it ends; its classes still hear what is sent
//   ...OnGone      it has ended: leave every list                   no messages but to others, in FrRectOnGone

// --- FrRelation ---

void FrRelationOnCreate(FrFrame& frame, FrFrame* parent, const char16_t* name);
void FrRelationOnReady(FrFrame& frame);
void FrRelationOnState(FrFrame& frame, uint32_t changed);
void FrRelationOnDestroy(FrFrame& frame);
void FrRelationOnGone(FrFrame& frame);

// Children of the root that stay in front of all other windows.
constexpr uint32_t FR_TIP_WINDOW = 0xFFFFFFFF, FR_DRAG_IMAGE = 0xFFFFFFFE;

FrFrame* FrFindChild(const FrFrame& parent, uint32_t id);
FrFrame* FrFindChildByName(const FrFrame& parent, uint32_t nameHash);     // as StrHashIW makes it
FrFrame* FrFindAbove(FrFrame* frame, uint32_t styles);     // itself, or the nearest one with any of them, or null

using FrWindows = List<FrFrame, &FrRelationPart::byWindow>;
const FrWindows& FrGetWindows();     // from back to front

// --- FrState ---

void FrStateOnReady(FrFrame& frame);
void FrStateChange(FrFrame& frame, uint32_t set, uint32_t clear = 0);
bool FrIsSeen(const FrFrame& frame);        // it and all above it
bool FrCanBeUsed(const FrFrame& frame);     // alive, not covered, and enabled with all above it up to its window

// --- FrRect, FrScreen, FrLayout, FrForm ---

constexpr FrArea FrAreaOf(const Rect& rect)
{
    return {rect.x1 - rect.x0, rect.y1 - rect.y0};
}
constexpr Vec2 FrCornerOf(const Rect& rect)
{
    return {rect.x0, rect.y0};
}

constexpr Rect FrRectFrom(Vec2 corner, const Rect& rect)
{
    return {rect.x0 - corner.x, rect.y0 - corner.y, rect.x1 - corner.x, rect.y1 - corner.y};
}

// A placement as the rectangle that it asks for in a parent of that size, and back.
Rect FrRectFromPlacement(const FrPlacementRecord& placement, FrArea parent);
FrPlacementRecord FrPlacementFromRect(const Rect& rect, uint32_t anchors, FrArea parent);

void FrRectOnCreate(FrFrame& frame);
void FrRectOnReady(FrFrame& frame);
void FrRectOnGone(FrFrame& frame);

void FrRectQueue(FrFrame& frame);
void FrRectResetAll();      // everything is laid out anew
void FrLayoutPending();     // the layout pass
FrZone FrRectHitTest(FrFrame& frame, Vec2 screenPoint);

// On the screen, in whole pixels.
Rect FrGetClipRect(const FrFrame& frame);     // where the frame itself can be seen
Rect FrGetSeenRect(const FrFrame& frame);     // where its children can be seen

Vec2 FrPointToNormalized(const FrFrame& frame, Vec2 point);
Vec2 FrPointToScreen(const FrFrame& frame, Vec2 point);
Vec2 FrPointFromScreen(const FrFrame& frame, Vec2 point);
void FrBeginDrawClient(const FrFrame& frame);     // transforms for what ends with its visible area
void FrBeginDrawClip(const FrFrame& frame);

// Whoever places or measures a child by what it needs does so again when that changes.
void FrLayoutHearOf(FrFrame& child, bool isMeasured);
void FrLayoutPlaceChildren(FrFrame& frame, FrArea area);
FrArea FrLayoutMeasure(FrFrame& frame, FrArea limit);

// 0 where no form tells. Sizes and positions are whole units, from the upper left corner.
FrArea FrFormGetDefSize(const FrFrame& frame);
FrArea FrFormGetMinSize(const FrFrame& frame);
FrArea FrFormGetSize(const FrFrame& frame, FrArea parent);
Vec2 FrFormGetPosition(const FrFrame& frame, Vec2 parentCorner, FrArea parent, FrArea size);
bool FrFormRead(HProfile profile);
void FrFormRelease();     // when there are no frames

// --- FrFont, FrText, FrLabel ---

struct FrFont
{
    Owned<HGrFont> handle;
    uint32_t effects = 0;
    uint32_t height = 0;     // in pixels
};
const FrFont& FrFontGet(uint32_t font);     // holds until table or text size change
const FrTextStyle& FrTextStyleGet(uint32_t index);
void FrFontRelease();

void FrTextOnGone(FrFrame& frame);
void FrLabelOnGone(FrFrame& frame);
void FrLabelDecodeAll();

// --- FrContent, FrFade, FrCache ---

void FrContentOnCreate(FrFrame& frame);
void FrContentOnState(FrFrame& frame, uint32_t changed);
void FrContentOnGone(FrFrame& frame);

void FrContentUpdate(float seconds);                          // builds what is dirty, and lets fades go on
void FrContentPlaceLayers(FrFrame& frame, uint32_t mask);     // when it has moved

// The layers in the order in which they are drawn, and whether they end with the frame's visible area or its parent's.
struct FrLayerGroup
{
    uint32_t first, end;
    bool isInside;
};
constexpr FrLayerGroup FR_LAYER_GROUPS[] = {{0, 4, false}, {4, 9, true}, {9, FR_LAYERS, false}};

void FrFadeOnReady(FrFrame& frame);
void FrFadeOnState(FrFrame& frame, uint32_t changed);
void FrFadeOnGone(FrFrame& frame);

void FrFadeUpdate(float seconds);
void FrFadeOnAdded(const FrFrame& frame, uint32_t layer, HGrModel model);     // to its content
void FrFadeBuildBackdrop(FrFrame& frame);
float FrAlphaEffective(const FrFrame& frame);     // with its ancestors' up to its window
HGrModel FrGetBackdrop(const FrFrame& frame);     // what dims all below a modal frame; null without one

void FrCacheOnState(FrFrame& frame, uint32_t changed);
void FrCacheOnGone(FrFrame& frame);

void FrCacheRender(float seconds);
uint32_t FrCacheGetDepth(const FrFrame& frame);
std::span<FrFrame* const> FrCacheGetHitList();     // in the order in which they are drawn
void FrCacheInvalidateOrder();
void FrCacheClearCommands();
void FrCacheRelease(Owned<HGrModel> model);     // ends it as soon as no picture needs it
void FrCacheOnShown();                          // the last picture is done

// --- FrCursor ---

void FrCursorOnGone(FrFrame& frame);

void FrCursorInit();
void FrCursorRelease();
void FrCursorSelect(const FrFrame* frame);     // null: the default one
void FrCursorSetDefault(FrCursor cursor);
void FrCursorApplyHardware();
void FrCursorDrawSoftware();
void FrCursorFollowMouse(Vec2 position);     // as parts of the window
Vec2 FrCursorGetPosition();                  // on the screen, as images that are dragged follow it

// --- FrMouse, FrDrag, FrNonclient, FrTip ---

void FrMouseOnReady(FrFrame& frame);
void FrMouseOnState(FrFrame& frame, uint32_t changed);
void FrMouseOnDestroy(FrFrame& frame);

void FrMouseEvent(EvtType type, const EvtMouse& event);
void FrMouseInvalidate();               // frames came, went or moved under the mouse
void FrMouseDeferredMove();             // once a frame, if they did
void FrMouseAdvance(float seconds);     // so much time has gone by; FrKeyAdvance, too
bool FrMouseCancelKey();                // Escape: ends a drag or a popup, if there is one

// Whoever presses something on and on answers no question that comes meanwhile, until he pauses.
struct FrPace
{
    float seconds = std::numeric_limits<float>::infinity();     // since the last press while no question was open

    bool GoesOn()
    {
        constexpr float MOMENT = 1, PAUSE = 0.5f;
        if (seconds >= MOMENT)
            return false;
        seconds = std::min(seconds, MOMENT - PAUSE);
        return true;
    }
};

// The uppermost frame at the mouse that takes all that the mask names; null without one.
struct FrMouseHit
{
    FrFrame* frame = nullptr;
    FrZone zone = FrZone::NONE;
};
FrMouseHit FrMouseFind(const EvtMouse& event, uint32_t wanted);
FrMouseHit FrMouseMeet(const EvtMouse& event, uint32_t wanted);      // finds it, too; a playback meets who was recorded
Vec2 FrMouseLocate(const FrFrame& frame, const EvtMouse& event);     // as the frame's messages tell it
EvtMouse FrMouseGetLast();
void FrMouseSetHover(FrFrame* frame);

// Hands a role on that one frame at most has, and tells both. The next one, which may be null, doesn't get it when it has
// ended by then, or when somebody else has the role.
template <typename Message>
void FrPassRole(FrameId& role, FrStateFlags state, FrFrame* next)
{
    if (FrFrame* before = FrFind(std::exchange(role, {})))
    {
        FrStateChange(*before, 0, state);
        FrSendMessage(before->id, Message{false});
    }
    if (!next || next->hasEnded || next->state & FR_STATE_DESTROYING || role != FrameId{})
        return;
    role = next->id;
    FrStateChange(*next, state);
    FrSendMessage(next->id, Message{true});
}

// While the mouse drags something its events come here. FrDragDrop answers whether a button has ended the drag.
bool FrDragIsOn();
void FrDragMove(const EvtMouse& event);
bool FrDragDrop(EvtType type, const EvtMouse& event);
void FrDragForget(const FrFrame& frame);
void FrDragMoveImage();

// The frame whose borders the mouse can use.
FrameId FrNcGetFrame();
void FrNcSetFrame(FrFrame* frame);
void FrNcPress(const EvtMouse& event, FrZone zone);
void FrNcMove(const EvtMouse& event, FrZone zone);
void FrNcRelease(const EvtMouse& event, FrZone zone);

struct FrZones
{
    FrZone active, hovered;
};
FrZones FrNcZonesOfFrame(const FrFrame& frame);

void FrTipShowFor(FrFrame* frame);
void FrTipOnPlace(const FrFrame& frame, bool isResized);
void FrTipOnDestroy(FrFrame& frame);

// --- FrKey, FrIme, FrTimer ---

void FrKeyOnReady(FrFrame& frame);
void FrKeyOnState(FrFrame& frame, uint32_t changed);
void FrKeyOnActivate(const FrFrame& window);
void FrKeyOnDestroy(FrFrame& frame);

void FrKeyEvent(const EvtInfo& info, const void* payload);     // keys and characters
void FrKeyAdvance(float seconds);
void FrKeyEndWriting();                                        // whoever clicks means what comes of it
FrFrame* FrKeyGetReceiver();                                   // the frame with the focus, if it may have keys now
void FrImeEvent(const EvtInfo& info, const void* payload);

void FrTimerOnGone(FrFrame& frame);
void FrTimerAdvance(float seconds);

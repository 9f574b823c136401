#include "Core/TestDevice.h"
#include "Frame/FrameFixture.h"
#include "Graphics/Core/GrModel.h"

#include <random>
#include <vector>

// Handlers that do anything in any message.
namespace
{
constexpr int MESSAGES = 1'000'000;
constexpr int DEEPEST = 8;     // deeds within deeds
constexpr size_t MOST_FRAMES = 100;

FR_MESSAGE(64, DeedMsg);
FR_MESSAGE(6, DeedNote);
GAME_EVENT(2, DeedEvent);
struct Cargo
{
    uint32_t weight = 7;
};

extern const FrClass DEED_CLASS;
extern const FrClass DEED_TOP_CLASS;

std::mt19937 s_random;
std::vector<FrameId> s_known;     // also those that have ended
int s_messages, s_depth, s_objects;

uint32_t Random(uint32_t count)
{
    return s_random() % count;
}
FrameId AnyFrame()
{
    return s_known.empty() ? FrameId{} : s_known[Random(static_cast<uint32_t>(s_known.size()))];
}

void SendMouse()
{
    constexpr EvtType TYPES[] = {EvtType::MOUSE_MOVE, EvtType::MOUSE_MOVE,        EvtType::MOUSE_DOWN,
                                 EvtType::MOUSE_UP,   EvtType::MOUSE_LEFT_WINDOW, EvtType::MOUSE_WHEEL};
    static uint32_t s_held = 0;
    const EvtType type = TYPES[Random(6)];
    const uint32_t button = Random(3);
    if (type == EvtType::MOUSE_DOWN)
        s_held |= 1u << button;
    if (type == EvtType::MOUSE_UP)
        s_held &= ~(1u << button);
    FrMouseEvent(type, {button, Random(2), static_cast<float>(Random(50)) / 100, static_cast<float>(Random(50)) / 100,
                        s_held, 0});
}

void SendKey()
{
    const EvtKey key = {KEY_A + Random(3), Random(3) ? 0 : OS_INPUT_REPEATED, Random(2)};
    const EvtChar character = {u'a', 0, 0, 0};
    const EvtType type = Random(2) ? EvtType::KEY_DOWN : EvtType::KEY_UP;
    FrKeyEvent({.type = type, .size = sizeof key}, &key);
    FrKeyEvent({.type = EvtType::CHARACTER, .size = sizeof character}, &character);
}

class Deeds : public CtlInstance
{
public:
    Deeds() { ++s_objects; }
    ~Deeds() override { --s_objects; }

    template <typename Message>
    FrFlow Hear(const Message& in)
    {
        ++s_messages;
        if constexpr (std::is_same_v<Message, FrCreateMsg>)
            EXPECT_EQ(m_stage++, 0);
        else
            EXPECT_EQ(m_stage, 1) << in.NAME;

        if (s_depth < DEEPEST)
        {
            ++s_depth;
            Act();
            --s_depth;
        }
        if constexpr (std::is_same_v<Message, FrDestroyMsg>)
            ++m_stage;
        return Random(4) ? FrFlow::GO_ON : FrFlow::STOP;
    }
    void Close(FrCloseMsg& in)
    {
        in.veto = Random(4) == 0;
        Hear(in);
    }
    void Own(FrOwnNoteMsg& in)
    {
        in.isAnswered = Random(4) == 0;
        Hear(in);
    }

    void Build(const FrBuildMsg& in)
    {
        for (uint32_t layer = 0; layer < FR_LAYERS; ++layer)
            if (in.Has(layer) && Random(3) == 0)
            {
                const Owned<HGrModel> model(GrModelClone(s_model.get()));
                const HGrModel models[] = {model.get()};
                FrContentAddModels(Frame(), models, layer);
            }
        Hear(in);
    }
    void HitEdge(FrEdgeHitMsg& in)
    {
        if (in.zone != FrZone::NONE && Random(2))
            in.zone = FrZone{Random(13)};
        Hear(in);
    }
    template <typename Message>
    void Drag(Message& in)
    {
        in.answer = Random(2);
        Hear(in);
        EXPECT_EQ(in.template As<Cargo>()->weight, 7);     // whatever happened to the drag
    }

    static inline Owned<HGrModel> s_model;

private:
    void Act();

    int m_stage = 0;     // created, ended
};

constexpr FrRow<Deeds> ROWS[] = {
    FrOn<FrCreateMsg, &Deeds::Hear<FrCreateMsg>>,
    FrOn<FrReadyMsg, &Deeds::Hear<FrReadyMsg>>,
    FrOn<FrDestroyMsg, &Deeds::Hear<FrDestroyMsg>>,
    FrOn<FrActivateMsg, &Deeds::Hear<FrActivateMsg>>,
    FrOn<FrShowMsg, &Deeds::Hear<FrShowMsg>>,
    FrOn<FrEnableMsg, &Deeds::Hear<FrEnableMsg>>,
    FrOn<FrNotifyMsg, &Deeds::Hear<FrNotifyMsg>>,
    FrOn<FrOwnNoteMsg, &Deeds::Own>,
    FrOn<FrCloseMsg, &Deeds::Close>,
    FrOn<FrMarginsMsg, &Deeds::Hear<FrMarginsMsg>>,
    FrOn<FrMeasureMsg, &Deeds::Hear<FrMeasureMsg>>,
    FrOn<FrLayoutMsg, &Deeds::Hear<FrLayoutMsg>>,
    FrOn<FrPlacedMsg, &Deeds::Hear<FrPlacedMsg>>,
    FrOn<FrPaintMsg, &Deeds::Hear<FrPaintMsg>>,
    FrOn<FrBuildMsg, &Deeds::Build>,
    FrOn<FrDrawMsg, &Deeds::Hear<FrDrawMsg>>,
    FrOn<FrAlphaMsg, &Deeds::Hear<FrAlphaMsg>>,
    FrOn<FrFocusMsg, &Deeds::Hear<FrFocusMsg>>,
    FrOn<FrKeyDownMsg, &Deeds::Hear<FrKeyDownMsg>>,
    FrOn<FrKeyUpMsg, &Deeds::Hear<FrKeyUpMsg>>,
    FrOn<FrCharMsg, &Deeds::Hear<FrCharMsg>>,
    FrOn<FrTimerMsg, &Deeds::Hear<FrTimerMsg>>,
    FrOn<FrHoverMsg, &Deeds::Hear<FrHoverMsg>>,
    FrOn<FrPressMsg, &Deeds::Hear<FrPressMsg>>,
    FrOn<FrMouseMoveMsg, &Deeds::Hear<FrMouseMoveMsg>>,
    FrOn<FrReleaseMsg, &Deeds::Hear<FrReleaseMsg>>,
    FrOn<FrEdgeHitMsg, &Deeds::HitEdge>,
    FrOn<FrZoneMsg, &Deeds::Hear<FrZoneMsg>>,
    FrOn<FrMoveMsg, &Deeds::Hear<FrMoveMsg>>,
    FrOn<FrResizeEndMsg, &Deeds::Hear<FrResizeEndMsg>>,
    FrOn<FrDropTargetMsg, &Deeds::Hear<FrDropTargetMsg>>,
    FrOn<FrDragOverMsg, &Deeds::Drag<FrDragOverMsg>>,
    FrOn<FrDragMoveMsg, &Deeds::Drag<FrDragMoveMsg>>,
    FrOn<FrDropMsg, &Deeds::Drag<FrDropMsg>>,
    FrOn<FrDragEndMsg, &Deeds::Drag<FrDragEndMsg>>,
    FrOn<DeedMsg, &Deeds::Hear<DeedMsg>>,
    FrHear<DeedEvent, &Deeds::Hear<DeedEvent>>,
    FrHearWhile<FrTickMsg, &Deeds::Hear<FrTickMsg>>,
};
constinit const FrClass DEED_CLASS = {.rows = ROWS};
constinit const FrClass DEED_TOP_CLASS = {.rows = ROWS, .base = &DEED_CLASS};

uint32_t CountClasses(FrameId frame)
{
    uint32_t count = 0;
    for (const FrHandler* handler = FrIsValid(frame) ? FrFind(frame)->top : nullptr; handler; handler = handler->below)
        ++count;
    return count;
}

constexpr uint32_t STYLES[] = {
    0, FR_STYLE_WINDOW, FR_STYLE_VIEWPORT, FR_STYLE_ARRANGED, FR_STYLE_POPUP | FR_STYLE_WINDOW, FR_STYLE_MODAL,
};

void Deeds::Act()
{
    const FrameId frame = Random(2) ? Frame() : AnyFrame();
    switch (Random(39))
    {
    case 0:
    case 1:
    case 2:
        if (s_known.size() < MOST_FRAMES)
            s_known.push_back(FrCreate(frame, {.id = Random(3),
                                               .proc = &DEED_TOP_CLASS,
                                               .style = STYLES[Random(static_cast<uint32_t>(std::size(STYLES)))]}));
        break;
    case 3:
        FrDestroy(frame);
        break;
    case 4:
        FrClose(frame);
        break;
    case 5:
        FrDestroyChildren(frame);
        break;
    case 6:
        FrShow(frame, Random(2));
        break;
    case 7:
        FrEnable(frame, Random(2));
        break;
    case 8:
        FrActivate(frame);
        break;
    case 9:
        FrSetDrawOrder(frame, static_cast<int32_t>(Random(3)));
        break;
    case 10:
        FrMoveInSiblings(frame, FrPlace{Random(2)},
                         FrGetRelative(FrGetParent(frame), Random(2) ? FrRelative::FIRST : FrRelative::LAST));
        break;
    case 11:
        FrHandlerPush(frame, Random(2) ? &DEED_CLASS : nullptr);
        break;
    case 12:
        if (FrHandlerHas(frame, &DEED_CLASS))
            FrHandlerReplace(frame, 0, &DEED_CLASS);
        break;
    case 13:
        if (const uint32_t classes = CountClasses(frame); classes > 2)
            FrHandlerPop(frame, classes - 1);
        break;
    case 14:
        FrMsgSubscribe<FrTickMsg>(*this);
        break;
    case 15:
        FrMsgUnsubscribe<FrTickMsg>(*this);
        break;
    case 16:
        FrMsgDefault();
        break;
    case 17:
        FrNotifyParent(frame, DeedNote{});
        break;
    case 18:
        FrSendMessage(frame, DeedMsg{});
        break;
    case 19:
        FrSetPosition(frame, {static_cast<float>(Random(500)), static_cast<float>(Random(500))});
        break;
    case 20:
        FrSetChildOffset(frame, {static_cast<float>(Random(3)), 0});
        break;
    case 21:
        FrUpdateRect(frame);
        break;
    case 22:
        if (FrIsValid(frame) && FrFind(frame)->rules.Count() < 3)
            FrLayoutAddRule(frame, Random(3), 1 << Random(12));
        break;
    case 23:
        FrSetPlacement(frame, {0, 0, static_cast<float>(Random(500)), static_cast<float>(Random(500))});
        FrSetMouseMask(frame, Random(64));
        break;
    case 24:
    case 25:
        SendMouse();
        break;
    case 26:
        FrDragBegin(frame, OsMouseButton{Random(3)}, FrDragMode{Random(2)}, Cargo{});
        break;
    case 27:
        if (FrIsValid(FrGetChild(FR_ROOT, FR_DRAG_IMAGE)))
            FrDragImageDestroy();
        else
            FrDragImageCreate(&DEED_CLASS, {}, {20, 20}, {});
        break;
    case 28:
        FrTipSet(frame, &DEED_CLASS);
        break;
    case 29:
        if (Random(2))
            FrTipClear(frame);
        else
            FrMouseCancelKey();
        break;
    case 30:
        FrSetKeyFocus(frame);
        break;
    case 31:
        FrInvalidateMask(frame, 1 << Random(FR_LAYERS));
        break;
    case 32:
        FrSetOwnAlpha(frame, Random(4) == 0);
        FrSetAlpha(frame, static_cast<float>(Random(5)) / 4);
        break;
    case 33:
        FrFade(frame, Random(8), static_cast<float>(Random(2)), static_cast<float>(Random(2)),
               static_cast<float>(Random(2)));
        break;
    case 34:
        FrKeyBind(frame, KEY_A + Random(3), 1 << Random(3));
        break;
    case 35:
        if (Random(2))
            FrKeyBindAny(frame);
        else
            FrKeyUnbindAll(frame);
        break;
    case 36:
        FrTimerSet(frame, Random(3), 0.1f);
        break;
    case 37:
        if (Random(2))
            FrTimerKill(frame, Random(3));
        else
            SendKey();
        break;
    default:
        if (Random(2))
            GamePost(DeedEvent{});
        else
            FrBroadcast(FrTickMsg{});
        break;
    }
}

size_t CountFrames(FrameId frame)
{
    size_t count = 1;
    for (const FrameId child : FrGetChildren(frame))
    {
        EXPECT_EQ(FrGetParent(child), frame);
        count += CountFrames(child);
    }
    return count;
}
}

TEST_F(FrameFixture, HandlersMayDoAnythingInAnyMessage)
{
    TestDevice device;
    device.layer.keepsPackets = false;
    uint32_t drawn = 0;
    device.layer.answer = [&](uint32_t, const DdiPacket& packet)
    {
        drawn += packet.op == DdiOp::DRAW_GEOSET;
        return DdiResult::OK;
    };
    Deeds::s_model = FrModelOutline({0, 0, 9, 9}, 0xFFFFFFFF);
    s_random.seed(7);
    for (s_messages = 0; s_messages < MESSAGES;)
    {
        std::erase_if(s_known, [](FrameId frame) { return !FrIsValid(frame); });
        if (s_known.size() < 10)
            s_known.push_back(FrCreate(FR_ROOT, {.proc = &DEED_TOP_CLASS}));
        FrSendMessage(AnyFrame(), DeedMsg{});
        SendMouse();
        SendKey();
        FrTimerAdvance(0.1f);
        FrLayoutPending();
        FrMouseDeferredMove();
        FrContentUpdate(0.1f);
        FrCacheRender(0.1f);
        GrDeviceEndFrame(device.device);
        FrValidateAll();
        EXPECT_TRUE(FrGetKeyFocus() == FrameId{} || FrHasKeyFocus(FrGetKeyFocus()));
        if (HasFailure())
            break;
    }
    std::erase_if(s_known, [](FrameId frame) { return !FrIsValid(frame); });
    EXPECT_GE(CountFrames(FR_ROOT), s_known.size());
    FrDestroyRoot();
    EXPECT_EQ(s_objects, 0);
    EXPECT_GT(drawn, 1000u);
    Deeds::s_model.reset();
}

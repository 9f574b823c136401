#include "Frame/FrameFixture.h"

#include <functional>

namespace
{
using FrMsg = FrameFixture;

FR_MESSAGE(64, MsgAsk, int answer;);
FR_MESSAGE(64, MsgSameNumber);
FR_MESSAGE(65, MsgUnknown, int answer;);
FR_MESSAGE(6, MsgDone, int answer;);
GAME_EVENT(1, MsgEvent, int answer;);

// A class whose behavior each test gives it, by the flags of its entry.
struct Spoken : CtlInstance
{
    FrFlow Say(const char* what) const
    {
        const std::string word = std::to_string(Flags()) + what;
        FrMsg::Note(word);
        if (s_deed)
            s_deed(*this, word);
        return word == s_stopped ? FrFlow::STOP : FrFlow::GO_ON;
    }
    FrFlow Ask(MsgAsk& in)
    {
        in.answer = in.answer * 10 + static_cast<int>(Flags());
        return Say("ask");
    }
    FrFlow Hear(const MsgEvent&) { return Say("event"); }

    static inline std::function<void(const Spoken&, const std::string&)> s_deed;
    static inline std::string s_stopped;
};

constexpr FrRow<Spoken> SPOKEN[] = {
    FrOn<MsgAsk, &Spoken::Ask>,
    FrHear<MsgEvent, &Spoken::Hear>,
};
constinit const FrClass SPOKEN_CLASS = {.rows = SPOKEN};

FrameId CreateSpoken(std::initializer_list<uint32_t> classes)
{
    const FrameId frame = FrCreate(FR_ROOT, {});
    for (const uint32_t flags : classes)
        FrHandlerPush(frame, &SPOKEN_CLASS, flags);
    return frame;
}

class FrMsgDeeds : public FrameFixture
{
    void TearDown() override
    {
        Spoken::s_deed = nullptr;
        Spoken::s_stopped.clear();
        FrameFixture::TearDown();
    }
};
}

// --- Down the classes ---

TEST_F(FrMsgDeeds, AMessageGoesDownUntilSomebodyStopsIt)
{
    const FrameId frame = CreateSpoken({1, 2, 3});
    EXPECT_EQ(FrSendMessage(frame, MsgAsk{}).answer, 321);
    Spoken::s_stopped = "2ask";
    EXPECT_EQ(FrSendMessage(frame, MsgAsk{}).answer, 32);
    FrSendMessage(frame, MsgSameNumber{});
    EXPECT_EQ(TakeTrace(), "3ask 2ask 1ask 3ask 2ask");
}

TEST_F(FrMsgDeeds, DefaultProcessingComesAtOnceAndOnlyOnce)
{
    const FrameId frame = CreateSpoken({1, 2, 3});
    Spoken::s_deed = [](const Spoken&, const std::string& word)
    {
        if (word == "3ask" || word == "3event")
        {
            FrMsgDefault();
            FrMsgDefault();
            FrMsg::Note("after");
        }
    };
    FrSendMessage(frame, MsgAsk{});
    EXPECT_EQ(TakeTrace(), "3ask 2ask 1ask after");
    FrBroadcast(MsgEvent{});
    EXPECT_EQ(TakeTrace(), "3event 2event 1event after");
}

TEST_F(FrMsgDeeds, ClassesThatComeOrGoDontDisturbAMessageOnItsWay)
{
    const FrameId frame = CreateSpoken({1, 2, 3});
    Spoken::s_deed = [&](const Spoken&, const std::string& word)
    {
        if (word != "3ask")
            return;
        FrHandlerPop(frame, 2);
        FrHandlerReplace(frame, 1, nullptr);
        FrHandlerPush(frame, &SPOKEN_CLASS, 4);
    };
    FrSendMessage(frame, MsgAsk{});
    EXPECT_EQ(TakeTrace(), "3ask 1ask");
    FrSendMessage(frame, MsgAsk{});
    EXPECT_EQ(TakeTrace(), "4ask 1ask");
}

TEST_F(FrMsg, EachRowTakesWhatItIsFor)
{
    struct Below : CtlInstance
    {
        void Measure(FrRoom& in) { in.needed = {10, 10}; }
    };
    static constexpr FrRow<Below> BELOW[] = {FrOn<FrMeasureMsg, &Below::Measure>};
    static constinit const FrClass BELOW_CLASS = {.rows = BELOW};
    struct All : CtlInstance
    {
        void Measure(FrRoom& in) { in.needed.width *= 2; }
        void First(const MsgDone&) { Note("first"); }
        void Any(const FrNotifyMsg& in) { Note("any" + std::to_string(in.child) + (in.As<MsgDone>() ? "done" : "")); }
        void Rest(const FrAnyMsg& in) { Note(std::string("rest ") + in.type->name); }
        void Ask() { Note("ask"); }
    };
    static constexpr FrRow<All> ROWS[] = {
        FrAfter<FrMeasureMsg, &All::Measure>,
        FrOn<FrNotifyMsg, &All::Any>,
        FrFrom<1, MsgDone, &All::First>,
        FrRest<&All::Rest>,
        FrOn<MsgAsk, &All::Ask>,
    };
    static constinit const FrClass ALL_CLASS = {.rows = ROWS, .base = &BELOW_CLASS};

    const FrameId frame = FrCreate(FR_ROOT, {.proc = &ALL_CLASS});
    EXPECT_EQ(FrSendMessage(frame, FrMeasureMsg({5, 5})).needed, (FrArea{20, 10}));

    const FrameId one = FrCreate(frame, {.id = 1});
    const FrameId two = FrCreate(frame, {.id = 2});
    TakeTrace();
    FrNotifyParent(one, MsgDone{});
    FrNotifyParent(two, MsgDone{});
    FrNotifyParent(one, FrResizedNote{});
    FrSendMessage(frame, MsgUnknown{});
    FrSendMessage(frame, MsgAsk{});
    FrSendMessage(frame, FrShowMsg{});
    EXPECT_EQ(TakeTrace(), "first any2done any1 rest MsgUnknown ask");
}

TEST_F(FrMsg, AnAnsweredNotificationStaysWithItsFrame)
{
    struct Teller : CtlInstance
    {
        void Own(FrOwnNoteMsg& in)
        {
            if (MsgDone* done = in.As<MsgDone>())
                in.isAnswered = ++done->answer == 1;
        }
    };
    static constexpr FrRow<Teller> TELLER[] = {FrOn<FrOwnNoteMsg, &Teller::Own>};
    static constinit const FrClass TELLER_CLASS = {.rows = TELLER};
    struct Parent : CtlInstance
    {
        void Done(MsgDone& in) { in.answer += 10; }
    };
    static constexpr FrRow<Parent> PARENT[] = {FrFrom<3, MsgDone, &Parent::Done>};
    static constinit const FrClass PARENT_CLASS = {.rows = PARENT};

    const FrameId child = FrCreate(FrCreate(FR_ROOT, {.proc = &PARENT_CLASS}), {.id = 3, .proc = &TELLER_CLASS});
    EXPECT_EQ(FrNotifyParent(child, MsgDone{0}).answer, 1);
    EXPECT_EQ(FrNotifyParent(child, MsgDone{1}).answer, 12);
    EXPECT_EQ(FrNotifyParent(FR_ROOT, MsgDone{5}).answer, 5);
}

// --- Broadcasts ---

TEST_F(FrMsgDeeds, EventsReachFramesInTheOrderInWhichTheySubscribed)
{
    CreateSpoken({1, 2});
    const FrameId second = CreateSpoken({3});
    CreateSpoken({4});
    FrHandlerPush(second, &SPOKEN_CLASS, 5);     // takes its frame's place
    Spoken::s_stopped = "2event";                // only within the frame
    GamePost(MsgEvent{});
    EXPECT_EQ(TakeTrace(), "2event 5event 3event 4event");
}

TEST_F(FrMsgDeeds, WhoEndsBeforeItsTurnHearsNothingAndWhoComesHearsTheNext)
{
    CreateSpoken({1});
    const FrameId ended = CreateSpoken({2});
    CreateSpoken({3});
    Spoken::s_deed = [&](const Spoken&, const std::string& word)
    {
        if (word != "1event" || !FrIsValid(ended))
            return;
        FrDestroy(ended);
        CreateSpoken({4});
    };
    FrBroadcast(MsgEvent{});
    EXPECT_EQ(TakeTrace(), "1event 3event");
    FrBroadcast(MsgEvent{});
    EXPECT_EQ(TakeTrace(), "1event 3event 4event");
}

TEST_F(FrMsgDeeds, AnEventInsideAnotherLeavesOutThoseWhoStillWait)
{
    CreateSpoken({1});
    CreateSpoken({2});
    CreateSpoken({3});
    int depth = 0;
    Spoken::s_deed = [&](const Spoken&, const std::string& word)
    {
        if (word != "2event" || depth++)
            return;
        CreateSpoken({4});
        FrBroadcast(MsgEvent{});
        FrMsg::Note("out");
    };
    FrBroadcast(MsgEvent{});
    EXPECT_EQ(TakeTrace(), "1event 2event 1event 2event 4event out 3event");
}

TEST_F(FrMsg, EachClassSubscribesForItself)
{
    struct Listener : CtlInstance
    {
        void Hear() { Note(std::to_string(Flags())); }
        void Ask(const MsgAsk& in)
        {
            if (in.answer / 10 == static_cast<int>(Flags()))
                in.answer % 10 ? FrMsgSubscribe<MsgEvent>(*this) : FrMsgUnsubscribe<MsgEvent>(*this);
        }
    };
    static constexpr FrRow<Listener> ROWS[] = {
        FrHearWhile<MsgEvent, &Listener::Hear>,
        FrOn<MsgAsk, &Listener::Ask>,
    };
    static constinit const FrClass LISTENER = {.rows = ROWS};

    const FrameId frame = FrCreate(FR_ROOT, {});
    for (const uint32_t flags : {1, 2, 3})
        FrHandlerPush(frame, &LISTENER, flags);
    const auto hears = [&](int change)
    {
        FrSendMessage(frame, MsgAsk{change});
        FrBroadcast(MsgEvent{});
        return TakeTrace();
    };
    EXPECT_EQ(hears(0), "");
    EXPECT_EQ(hears(21), "2");
    EXPECT_EQ(hears(21), "2");     // twice is once
    EXPECT_EQ(hears(11), "2 1");
    EXPECT_EQ(hears(31), "3 2 1");
    EXPECT_EQ(hears(30), "2 1");
    EXPECT_EQ(hears(10), "2");
    EXPECT_EQ(hears(20), "");
}

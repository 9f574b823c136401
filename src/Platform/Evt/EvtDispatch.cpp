// The way of one event: what it does to the context, into the recording, and to the handlers.
#include "Base/Error/Check.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Time.h"
#include "Platform/Evt/EvtInt.h"
#include "Platform/Evt/EvtOs.h"

#include <algorithm>
#include <bit>

namespace
{
template <typename T>
const T& As(const void* payload)
{
    return *static_cast<const T*>(payload);
}

void CallHandlers(EvtHandlerList& handlers, const EvtInfo& info, const void* payload)
{
    // Handlers may come and go while the list is walked, so a node of our own keeps the place in it. An event that is
    // handled within another of its type reaches only the handlers that the outer one has passed.
    EvtHandlerNode place{};
    for (EvtHandlerNode* next = handlers.First(); next && next->handler && !*info.consumed; next = handlers.Next(place))
    {
        handlers.InsertAfter(next, place);
        next->handler(info, payload);
    }
}

void ToHandlers(EvtContext& context, EvtType type, const void* payload, uint32_t size, bool replayed, bool live)
{
    if (type >= EvtType::HANDLED)
        return;
    bool consumed = false;
    EvtFrame* const frame = type == EvtType::FRAME ? &context.frame : nullptr;
    CallHandlers(context.handlers[static_cast<size_t>(type)], {type, size, replayed, live, &consumed, frame}, payload);
}

// What events mean for the context itself, before anybody else sees them.
void Follow(EvtContext& context, EvtType type, const void* payload)
{
    switch (type)
    {
    case EvtType::TICK:
        TimeAdvance(As<EvtNumber>(payload).value);
        context.time = TimeGetMs();
        break;
    case EvtType::FRAME:
        context.timers.Run(context.time);
        context.frame.check = 0;
        context.frame.interval = EVT_LONGEST_INTERVAL_MS;
        break;
    case EvtType::START:
    {
        const auto& start = As<EvtStart>(payload);
        TimeSetVirtual(start.time, start.fileTime);
        context.time = context.startTime = start.time;
        context.hasStarted = true;
        break;
    }
    case EvtType::QUIT:
        context.hasQuit = true;
        break;
    case EvtType::PLAYBACK_END:
        context.hasEndedPlayback = true;
        break;
    default:
        break;
    }
}

// --- Passwords in recordings ---

constexpr char16_t HIDDEN = u'x';
constexpr uint32_t HIDDEN_KEY = 'X';

bool TypesCharacter(const EvtKey& event)
{
    constexpr uint32_t COMMANDS = 1u << KEY_ALT | 1u << KEY_CTRL, DIGITS = 10, LETTERS = 26;
    constexpr uint32_t SIGNS[] = {KEY_APOSTROPHE,   KEY_BACKSLASH,   KEY_COMMA,         KEY_MINUS,       KEY_EQUALS,
                                  KEY_LEFT_BRACKET, KEY_PERIOD,      KEY_RIGHT_BRACKET, KEY_SEMICOLON,   KEY_SLASH,
                                  KEY_GRAVE,        KEY_SPACE,       KEY_PAD_ADD,       KEY_PAD_DECIMAL, KEY_PAD_DIVIDE,
                                  KEY_PAD_MULTIPLY, KEY_PAD_SUBTRACT};
    const uint32_t key = event.key, commands = event.modifiers & COMMANDS;
    return (commands == 0 || commands == COMMANDS) &&     // both write letters on many keyboards
           (key - KEY_0 < DIGITS || key - KEY_A < LETTERS || key - KEY_PAD_0 < DIGITS ||
            std::ranges::find(SIGNS, key) != std::end(SIGNS));
}

void HideKey(EvtContext& context, EvtKey& event, bool isDown)
{
    if (event.key >= KEY_CODES)
        return;
    const bool isHidden = isDown ? context.hidesTyped && TypesCharacter(event) : context.hiddenKeys[event.key];
    context.hiddenKeys[event.key] = isHidden && isDown;
    if (isHidden)
        event.key = HIDDEN_KEY;
}

bool Record(EvtContext& context, EvtType type, const void* payload, uint32_t size, bool live)
{
    if (type == EvtType::KEY_DOWN || type == EvtType::KEY_UP)
    {
        EvtKey event = As<EvtKey>(payload);
        HideKey(context, event, type == EvtType::KEY_DOWN);
        return context.recording->Append(type, &event, size, live);
    }
    if (type == EvtType::CHARACTER && context.hidesTyped)
    {
        EvtChar event = As<EvtChar>(payload);
        if (event.character >= u' ')
            event.character = HIDDEN;
        return context.recording->Append(type, &event, size, live);
    }
    return context.recording->Append(type, payload, size, live);
}
}

void EvtHideTyped(bool isHidden)
{
    if (EvtContext* context = EvtGetContext())
        context->hidesTyped = isHidden;
}

void EvtRecordNow(EvtContext& context, EvtType type, const void* payload, uint32_t size, bool live)
{
    if (!context.recording || Record(context, type, payload, size, live))
        return;
    LogPrint(LOG_FAILURE, "The game record has grown too long and is dropped: nothing is saved to '%S'",
             context.recordFile);
    context.recording.reset();
    context.recordFile[0] = 0;
}

void EvtDispatchNow(EvtContext& context, EvtType type, const void* payload, uint32_t size, bool replayed, bool live)
{
    // What is pressed during a playback isn't part of it.
    if (replayed || !context.isPlayback || context.hasEndedPlayback)
        EvtOsTrack(type, payload);
    // Before the timers of a frame run, so that what they ask stands behind it.
    EvtRecordNow(context, type, payload, size, live);
    Follow(context, type, payload);
    if (type == EvtType::CHECK)
        if (const auto recorded = std::bit_cast<uint64_t>(As<EvtPair>(payload)); recorded != context.frame.check)
            EvtTellOutOfStep(context, {recorded, context.frame.check}, live);
    ToHandlers(context, type, payload, size, replayed, live);
}

void EvtTellOutOfStep(EvtContext& context, const EvtOutOfStep& event, bool live)
{
    ToHandlers(context, EvtType::OUT_OF_STEP, &event, sizeof event, false, live);
}

// However much servers send, there are pictures, and the player is heard: application events wait for the next steps when
// they have taken too long, and what comes from the window passes them.
void EvtDispatchQueued(EvtContext& context)
{
    constexpr int32_t LONGEST_MS = 100;
    const TimeMs start = TimeGetRealMs();
    const auto dispatch = [&context](const EvtQueued& event)
    { EvtDispatchNow(context, event.Type(), event.Payload(), event.size, false, event.live); };

    EvtReader reader(context.live);
    while (const EvtQueued* event = reader.Next())
    {
        if (event->Type() == EvtType::APPLICATION && TimeDiff(TimeGetRealMs(), start) > LONGEST_MS)
        {
            reader.PutBack();
            return reader.TakeOthers(EvtType::APPLICATION, dispatch);
        }
        dispatch(*event);
    }
}

// ------------------------------------------------------------------------------------------------ handlers

void EvtRegisterHandler(EvtType type, EvtHandler handler, uint32_t priority)
{
    EvtContext* context = EvtGetContext();
    if (!ED_CHECK(context) || !ED_CHECK(type < EvtType::HANDLED) || !ED_CHECK(handler))
        return;
    EvtHandlerList& handlers = context->handlers[static_cast<size_t>(type)];
    EvtHandlerNode* before = handlers.First();
    while (before && (!before->handler || before->priority >= priority))
        before = handlers.Next(*before);
    auto* node = new EvtHandlerNode{{}, handler, priority};
    handlers.InsertBefore(before, *node);
}

void EvtUnregisterHandler(EvtType type, EvtHandler handler)
{
    EvtContext* context = EvtGetContext();
    if (!ED_CHECK(context) || !ED_CHECK(type < EvtType::HANDLED) || !ED_CHECK(handler))
        return;
    for (EvtHandlerNode& node : context->handlers[static_cast<size_t>(type)])
        if (node.handler == handler)
        {
            delete &node;
            return;
        }
}

void EvtFreeHandlers(EvtContext& context)
{
    for (EvtHandlerList& handlers : context.handlers)
        while (EvtHandlerNode* node = handlers.PopFirst())
            if (node->handler)
                delete node;
}

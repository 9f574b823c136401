#include "Ui/Frame/FrInt.h"

#include "Platform/Evt/EvtOs.h"
#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstKey.h"

#include <array>

namespace
{
constexpr uint32_t ANY_KEY = 0xFFFFFFFF;     // of bindings for all characters

struct Binding
{
    FrameId frame;
    uint32_t key;
    uint32_t flags;     // FrKeyBindFlags
};

struct Held
{
    bool isDown = false;
    FrameId frame{};          // who got the press
    uint32_t key = 0;         // as which key or action the press came
    bool isTaken = false;     // by another frame than the focus: it writes nothing
};

struct Modal
{
    FrameId frame;
    FrameId focusBefore;
};

struct
{
    FrameId focus{};
    Array<Binding> bindings;     // in the order in which they were made
    Array<Modal> modals;         // the topmost one last
    Held held[KEY_CODES];
    bool isWriting = false;      // what was pressed last has made a letter
    bool wasInField = false;     // the last letter that anybody took; the field may end before a question comes
    FrPace spaces;               // with Space one goes on fighting
    std::array<uint32_t, KEY_CODES> map = []
    {
        std::array<uint32_t, KEY_CODES> itself{};
        for (uint32_t key = 0; key < KEY_CODES; ++key)
            itself[key] = key;
        return itself;
    }();
} s_keys;

// --- Who gets a key ---

struct Target
{
    FrFrame* frame = nullptr;
    uint32_t key = 0;
    uint32_t flags = 0;
    bool isBound = false;     // else it has the focus
};

// The modal frame that has the keys, if there is one. Hidden ones have none: whoever watches a scene that hides a question
// could neither answer it nor get out.
FrameId FindModal()
{
    for (size_t i = s_keys.modals.Count(); i-- > 0;)
        if (const FrameId modal = s_keys.modals[i].frame; FrIsVisible(modal))
            return modal;
    return {};
}

bool CanReceive(const FrFrame* frame)
{
    if (!frame || !FrIsSeen(*frame) || !FrCanBeUsed(*frame))
        return false;
    if (frame->id == s_keys.focus)
        return true;
    const FrameId modal = FindModal();
    return modal == FrameId{} || FrIsAncestor(modal, frame->id);
}

// Bindings go before the focus when they say so, and always for F1 to F12.
bool IsBetter(const Target& candidate, const Target& current, uint32_t pressedKey)
{
    constexpr uint32_t FUNCTION_KEYS = 12;
    if (!CanReceive(candidate.frame))
        return false;
    if (!CanReceive(current.frame))
        return true;
    if (pressedKey - KEY_F1 < FUNCTION_KEYS && candidate.isBound != current.isBound)
        return candidate.isBound;
    const uint32_t differing = candidate.flags ^ current.flags;
    if (differing & FR_KEY_PRIORITY)
        return candidate.flags & FR_KEY_PRIORITY;
    if (current.frame->id == s_keys.focus || candidate.frame->id == s_keys.focus)
        return current.frame->id != s_keys.focus;
    if (differing & FR_KEY_ANY)
        return current.flags & FR_KEY_ANY;
    return FrCacheGetDepth(*candidate.frame) > FrCacheGetDepth(*current.frame);
}

// Exactly those that the binding names, besides the pressed key itself.
bool ModifiersMatch(uint32_t flags, uint32_t modifiers, uint32_t pressedKey)
{
    constexpr FrKeyBindFlags FLAGS[] = {FR_KEY_ALT, FR_KEY_CTRL, FR_KEY_SHIFT};     // by their key codes
    uint32_t wanted = 0;
    for (uint32_t key = 0; key < std::size(FLAGS); ++key)
        if (flags & FLAGS[key] || key == pressedKey)
            wanted |= 1u << key;
    return flags & FR_KEY_ANY || modifiers == wanted;
}

Target FindBinding(uint32_t key, uint32_t modifiers, uint32_t pressedKey)
{
    Target best;
    for (const Binding& binding : s_keys.bindings)
    {
        if (binding.key != key || (key != ANY_KEY && !ModifiersMatch(binding.flags, modifiers, pressedKey)))
            continue;
        const Target target = {FrFind(binding.frame), key, binding.flags, true};
        if (IsBetter(target, best, pressedKey))
            best = target;
    }
    return best;
}

Target FindTarget(const EvtKey& event)
{
    Target target = {FrFind(s_keys.focus), event.key};
    for (const uint32_t key : {event.key, s_keys.map[event.key]})
        if (const Target bound = FindBinding(key, event.modifiers, event.key); IsBetter(bound, target, event.key))
            target = bound;
        else if (bound.frame == target.frame)
            target.isBound = true;     // it keeps the focus' key, too
    return CanReceive(target.frame) ? target : Target();
}

// --- Events ---

// Whoever writes when a question comes by itself doesn't answer it by the end of that word or line, but by the next such key.
bool MeansWhatWasBefore(uint32_t key)
{
    const bool wasWriting = std::exchange(s_keys.isWriting, false);
    const bool isEnd = key == KEY_SPACE || key == KEY_ENTER || key == KEY_PAD_ENTER;
    if (s_keys.focus == FrameId{} && FindModal() != FrameId{})
        return (wasWriting && isEnd) || (key == KEY_SPACE && s_keys.spaces.GoesOn());
    if (key == KEY_SPACE)
        s_keys.spaces = {0};
    return false;
}

void Down(const EvtKey& event)
{
    if (event.key == KEY_ESCAPE && FrMouseCancelKey())
        return;
    Held& held = s_keys.held[event.key];
    const bool isRepeated = event.repeat;
    if (!isRepeated && std::exchange(held.isDown, true))
        return;
    const Target target = FindTarget(event);
    if (!target.frame || (!isRepeated && MeansWhatWasBefore(event.key)))
        return;
    if (!isRepeated)
    {
        held.frame = target.frame->id;
        held.key = target.key;
        held.isTaken = held.frame != s_keys.focus;
    }
    else if (target.frame->id != s_keys.focus && !(target.flags & FR_KEY_REPEATS))
        return;
    FrSendMessage(target.frame->id, FrKeyDownMsg{{target.key, isRepeated, event.modifiers, target.isBound}});
}

void Up(const EvtKey& event)
{
    const Held held = std::exchange(s_keys.held[event.key], {});
    FrSendMessage(held.frame, FrKeyUpMsg{{held.key, event.repeat != 0, event.modifiers}});
}

// The keys are still down, but the frame hears no more of them.
void ReleaseKeys(const FrFrame& frame)
{
    for (Held& held : s_keys.held)
        if (held.frame == frame.id)
        {
            held.frame = {};
            FrSendMessage(frame.id, FrKeyUpMsg{{held.key, false, 0}});
        }
}

// The focus gets only characters of keys that no binding has taken, and those that come without any key: from an input
// method, or what the system makes of several keys once they are up.
void Character(const EvtChar& event)
{
    const bool isTaken = std::ranges::any_of(s_keys.held, &Held::isTaken);
    if (isTaken || s_keys.focus != FrameId{})
        s_keys.wasInField = !isTaken;
    s_keys.isWriting = event.character > u' ' && s_keys.wasInField;
    const FrCharMsg message{event.character, event.repeat != 0, event.modifiers};
    if (const Target target = FindBinding(ANY_KEY, 0, ANY_KEY); target.frame)
    {
        if (!event.repeat || target.flags & FR_KEY_REPEATS)
            FrSendMessage(target.frame->id, message);
        return;
    }
    const FrFrame* focus = FrKeyGetReceiver();
    if (focus && (std::ranges::count(s_keys.held, focus->id, &Held::frame) ||
                  !std::ranges::count(s_keys.held, true, &Held::isDown)))
        FrSendMessage(focus->id, message);
}

// --- Modal frames ---

// The one that keeps the keys from the frame; null without one.
Modal* FindKeeper(FrameId frame)
{
    const auto keeper = std::ranges::find_if(
        s_keys.modals, [=](const Modal& modal)
        { return FrTestStyle(modal.frame, FR_STYLE_KEEPS_KEYS) && !FrIsAncestor(modal.frame, frame); });
    return keeper == s_keys.modals.end() ? nullptr : &*keeper;
}

// Whoever has got the focus outside of it meanwhile keeps it: an answer may have led to another screen.
void CloseModal(const FrFrame& frame)
{
    for (size_t i = 0; i < s_keys.modals.Count(); ++i)
        if (s_keys.modals[i].frame == frame.id)
        {
            const FrameId focus = s_keys.modals[i].focusBefore;
            s_keys.modals.Remove(i);
            if (i < s_keys.modals.Count())
                s_keys.modals[i].focusBefore = focus;     // the one above it still has the keys
            else if (s_keys.focus == FrameId{} || FrIsAncestor(frame.id, s_keys.focus))
                FrSetKeyFocus(focus);
            return;
        }
}

template <typename Accept>
void Unbind(Accept&& accept)
{
    Array<Binding>& bindings = s_keys.bindings;
    const auto removed = std::ranges::remove_if(bindings, accept);
    bindings.Truncate(bindings.Count() - removed.size());
}
}

void FrKeyEvent(const EvtInfo& info, const void* payload)
{
    const FrHold hold;
    if (info.type == EvtType::CHARACTER)
        return Character(*static_cast<const EvtChar*>(payload));
    const EvtKey& event = *static_cast<const EvtKey*>(payload);
    if (ED_CHECK(event.key < KEY_CODES))
        info.type == EvtType::KEY_DOWN ? Down(event) : Up(event);
}

void FrKeyAdvance(float seconds)
{
    s_keys.spaces.seconds += seconds;
}

void FrKeyEndWriting()
{
    s_keys.isWriting = false;
}

FrFrame* FrKeyGetReceiver()
{
    FrFrame* focus = FrFind(s_keys.focus);
    return CanReceive(focus) ? focus : nullptr;
}

// --- What the heart tells ---

void FrKeyOnReady(FrFrame& frame)
{
    if (!(frame.style & FR_STYLE_MODAL))
        return;
    if (Modal* keeper = FindKeeper(frame.id))     // it has them afterwards
        return s_keys.modals.Insert(keeper - s_keys.modals.begin(), {frame.id, std::exchange(keeper->focusBefore, {})});
    s_keys.modals.Append({frame.id, s_keys.focus});
    FrSetKeyFocus({});
}

void FrKeyOnState(FrFrame& frame, uint32_t changed)
{
    if (changed & FR_STATE_UNSEEN)
        if (const FrFrame* focus = FrFind(s_keys.focus); focus && !FrIsSeen(*focus))
            FrSetKeyFocus({});
    if (changed & frame.state & FR_STATE_DISABLED)
        ReleaseKeys(frame);
}

// A modal frame that comes in front of others has the keys, or they would be answered unseen.
void FrKeyOnActivate(const FrFrame& window)
{
    Array<Modal>& modals = s_keys.modals;
    Modal* const modal = std::ranges::find(modals, window.id, &Modal::frame);
    if (modal == modals.end() || modal + 1 == modals.end())
        return;
    const FrameId focusWithin = std::exchange(modal[1].focusBefore, modal->focusBefore);
    modals.Remove(modal - modals.begin());
    modals.Append({window.id, s_keys.focus});
    FrSetKeyFocus(FrIsVisible(focusWithin) ? focusWithin : FrameId{});
}

void FrKeyOnDestroy(FrFrame& frame)
{
    CloseModal(frame);
    if (s_keys.focus == frame.id)
        FrSetKeyFocus({});
    FrKeyUnbindAll(frame.id);
    ReleaseKeys(frame);
    if (!frame.parent)
        std::ranges::fill(s_keys.held, Held());
}

// --- For everybody ---

FrameId FrGetKeyFocus()
{
    return s_keys.focus;
}

bool FrSetKeyFocus(FrameId id)
{
    const FrHold hold;
    FrFrame* frame = FrFind(id);
    if (id != FrameId{} && (!frame || !FrIsSeen(*frame)))
        return false;
    if (Modal* keeper = frame ? FindKeeper(id) : nullptr)
        keeper->focusBefore = id;
    else if (id != s_keys.focus)
        FrPassRole<FrFocusMsg>(s_keys.focus, FR_STATE_FOCUSED, frame);
    return true;
}

// Labels may ask for any letter as their hot key, also for one that has no key.
void FrKeyBind(FrameId id, uint32_t key, uint32_t flags)
{
    const FrFrame* frame = FrFind(id);
    const bool exists = key < KEY_CODES || key - KEY_ACTION_FIRST < KEY_ACTIONS;
    if (!frame || frame->state & FR_STATE_DESTROYING || !exists)
        return;
    const auto isSameKey = [&](const Binding& binding) { return binding.frame == id && binding.key == key; };
    for (const Binding& binding : s_keys.bindings)
        if (isSameKey(binding) && (binding.flags == flags || binding.flags & FR_KEY_ANY))
            return;
    if (flags & FR_KEY_ANY)
        Unbind(isSameKey);
    s_keys.bindings.Append({id, key, flags});
}

void FrKeyUnbind(FrameId frame, uint32_t key, uint32_t flags)
{
    Unbind([&](const Binding& binding)
           { return binding.frame == frame && binding.key == key && binding.flags == flags; });
}

void FrKeyUnbindAll(FrameId frame)
{
    Unbind([&](const Binding& binding) { return binding.frame == frame; });
}

void FrKeyBindAny(FrameId id, uint32_t flags)
{
    FrKeyUnbindAny(id);
    if (const FrFrame* frame = FrFind(id); frame && !(frame->state & FR_STATE_DESTROYING))
        s_keys.bindings.Append({id, ANY_KEY, flags});
}

void FrKeyUnbindAny(FrameId frame)
{
    Unbind([&](const Binding& binding) { return binding.frame == frame && binding.key == ANY_KEY; });
}

bool FrIsKeyDown(uint32_t key)
{
    return ED_CHECK(key < KEY_CODES) && EvtOsIsKeyDown(key);
}

bool FrIsKeyToggled(uint32_t key)
{
    return ED_CHECK(key < KEY_CODES) && EvtIsKeyToggled(key);
}

// --- The key map ---

void FrKeyMapSet(FrKeyMap map)
{
    std::ranges::copy(map, s_keys.map.begin());
    FrBroadcast(FrKeyMapMsg{});
}

FrKeyMap FrKeyMapGet()
{
    return s_keys.map;
}

uint32_t FrKeyMapFind(uint32_t action, uint32_t from)
{
    while (from < KEY_CODES && s_keys.map[from] != action)
        ++from;
    return std::min<uint32_t>(from, KEY_CODES);
}

namespace
{
[[maybe_unused]] const bool s_isKnownBelow = []
{
    g_prServices.setKeyMap = [](uint32_t count, const uint32_t* keys)
    {
        if (ED_CHECK(count == KEY_CODES))
            FrKeyMapSet(FrKeyMap(keys, KEY_CODES));
    };
    return true;
}();
}

// Module contexts: the state that a module keeps for each running game, so that a live game and a replay never share.
//
// Each thread has a current record; a module reaches its state only through its slot there. Without a current
// record, a thread uses the default one. A record serves one thread at a time.
#pragma once

#include "Base/rtl/Types.h"

enum class PropSlot : uint32_t
{
    RANDOM = 0,
    CLOCK = 1,
    AGENTS = 2,
    EVENTS = 3,
    MAP = 5,
    TEXT = 6,
    FILE_CLIENT = 8,
    MESSAGES = 9,
    ACCOUNT = 10,
    CHARACTER = 11,
    CINEMATIC = 12,
    GADGET = 14,
    GUILD = 15,
    ITEM = 16,
    MISSION = 17,
    PARTY = 19,
    TRADE = 22
};
constexpr size_t PROP_SLOTS = 24;

enum PropFlags : uint32_t
{
    PROP_INTERACTIVE = 1,     // may create windows and draw
    PROP_EMPTY = 2            // the caller fills the slots itself
};

struct PropContext;

// Marks a thread that has no module state at all.
inline PropContext* const PROP_NO_CONTEXT = reinterpret_cast<PropContext*>(~uintptr_t(0));

// The calling thread's current record: null for the default one, or PROP_NO_CONTEXT.
PropContext* PropGetContext();
void PropSetContext(PropContext* context);

// Creates a record and, unless told otherwise, the state of every registered module, lowest slot first: a module
// may use the slots below its own while it is made.
PropContext* PropContextCreate(uint32_t flags);

// The same for the slots of the current record that are still empty.
void PropFillSlots();

// Destroys the states, highest slot first, and the record.
void PropContextDestroy(PropContext* context);

// Destroys the states of the default record, at the program's end.
void PropDestroyDefault();

// The slots of the calling thread's current record, for PropGetSlot alone: whatever a module does begins there.
extern constinit thread_local void** t_propSlots;

inline void* PropGetSlot(PropSlot slot)
{
    return t_propSlots[static_cast<size_t>(slot)];
}
void PropSetSlot(PropSlot slot, void* state);
bool PropIsInteractive();

template <typename State>
State* PropGet(PropSlot slot)
{
    return static_cast<State*>(PropGetSlot(slot));
}

using PropCreateProc = void* (*)();
using PropDestroyProc = void (*)(void* state);
void PropRegisterCreate(PropSlot slot, PropCreateProc create);
void PropRegisterDestroy(PropSlot slot, PropDestroyProc destroy);

// Registers a module before the program starts:  static const PropModule s_module(PropSlot::CLOCK, Create, Destroy);
struct PropModule
{
    PropModule(PropSlot slot, PropCreateProc create, PropDestroyProc destroy)
    {
        PropRegisterCreate(slot, create);
        PropRegisterDestroy(slot, destroy);
    }
};

#include "Base/rtl/Prop.h"

#include "Base/Error/Check.h"

#include <utility>

struct PropContext
{
    void* slots[PROP_SLOTS];
    bool isNonInteractive;
};

namespace
{
constinit PropCreateProc s_create[PROP_SLOTS] = {};
constinit PropDestroyProc s_destroy[PROP_SLOTS] = {};
constinit PropContext s_default = {};
constinit thread_local PropContext* t_current = nullptr;
constinit void* s_none[PROP_SLOTS] = {};     // nobody writes here

// The record that the calling thread uses; null on a thread without module state.
PropContext* Record()
{
    if (t_current == PROP_NO_CONTEXT)
        return nullptr;
    return t_current ? t_current : &s_default;
}

PropContext* Exchange(PropContext* context)
{
    PropContext* former = t_current;
    PropSetContext(context);
    return former;
}

void DestroySlots(PropContext& context)
{
    for (size_t slot = PROP_SLOTS; slot-- > 0;)
        if (void* state = context.slots[slot]; state && s_destroy[slot])
        {
            s_destroy[slot](state);
            context.slots[slot] = nullptr;
        }
}
}

constinit thread_local void** t_propSlots = s_default.slots;

PropContext* PropGetContext()
{
    return t_current;
}

void PropSetContext(PropContext* context)
{
    t_current = context;
    PropContext* record = Record();
    t_propSlots = record ? record->slots : s_none;
}

PropContext* PropContextCreate(uint32_t flags)
{
    auto* context = new PropContext{};
    context->isNonInteractive = !(flags & PROP_INTERACTIVE);

    PropContext* former = Exchange(context);
    if (!(flags & PROP_EMPTY))
        PropFillSlots();
    PropSetContext(former);
    return context;
}

void PropFillSlots()
{
    PropContext* context = Record();
    if (!ED_CHECK(context))
        return;
    for (size_t slot = 0; slot < PROP_SLOTS; ++slot)
        if (s_create[slot] && !context->slots[slot])
            context->slots[slot] = s_create[slot]();
}

void PropContextDestroy(PropContext* context)
{
    if (!ED_CHECK(context && context != &s_default && context != PROP_NO_CONTEXT))
        return;
    PropContext* former = Exchange(context);
    DestroySlots(*context);
    PropSetContext(former == context ? nullptr : former);
    delete context;
}

void PropDestroyDefault()
{
    if (ED_CHECK(Record() == &s_default))
        DestroySlots(s_default);
}

void PropSetSlot(PropSlot slot, void* state)
{
    if (PropContext* context = Record(); ED_CHECK(context))
        context->slots[static_cast<size_t>(slot)] = state;
}

bool PropIsInteractive()
{
    const PropContext* context = Record();
    return context && !context->isNonInteractive;
}

void PropRegisterCreate(PropSlot slot, PropCreateProc create)
{
    s_create[static_cast<size_t>(slot)] = create;
}

void PropRegisterDestroy(PropSlot slot, PropDestroyProc destroy)
{
    s_destroy[static_cast<size_t>(slot)] = destroy;
}

// One-shot timers of items: each fires with a key and a value of the caller's after a delay on the server's clock.
#pragma once

#include "Base/rtl/Array.h"
#include "Text/Rules/AgTimer.h"

class ItemTimer : public AgTimerNode
{
public:
    void Fire() final;
    void MoveTimes(TimeMs shift) final;

protected:
    // Each entry ends with exactly one of these; by then it is gone. Both may add and cancel entries.
    virtual void OnExpire(uint32_t key, uint32_t value) = 0;
    virtual void OnCancel(uint32_t key, uint32_t value) = 0;

private:
    friend void ItemTimerAdd(ItemTimer& timer, uint32_t key, TimeMs delay, uint32_t value);
    friend void ItemTimerCancel(ItemTimer& timer, uint32_t key);
    friend void ItemTimerDestroy(ItemTimer* timer);

    struct Entry
    {
        TimeMs due;
        uint32_t key;
        uint32_t value;
    };
    Entry Take(size_t index);

    Array<Entry> m_entries;     // in the order in which they fire; the queue knows the first one's time
};

// Without a delay the entry expires before this returns. Of equal times the newest fires first.
void ItemTimerAdd(ItemTimer& timer, uint32_t key, TimeMs delay, uint32_t value);
void ItemTimerCancel(ItemTimer& timer, uint32_t key);     // the next one with the key, if there is any

// Cancels every entry and deletes the timer.
void ItemTimerDestroy(ItemTimer* timer);

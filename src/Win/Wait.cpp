// Handles, waits, events and semaphores.
#include "Win/KernelInt.h"
#include "Win/Sleepers.h"
#include "Win/ThreadObject.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <ctime>
#include <linux/futex.h>
#include <span>
#include <sys/syscall.h>
#include <unistd.h>

constinit std::mutex g_kernelLock;

namespace
{
constexpr int64_t NS_PER_MS = 1'000'000;
constexpr int64_t NS_PER_SECOND = 1'000'000'000;
constexpr int64_t SHARED_POLL_NS = 5 * NS_PER_MS;

constinit thread_local DWORD t_lastError = 0;

// A handle is the slot's number plus one and, above it, how often the slot was used: an old handle finds nothing
// when its slot has a new object. All handles fit 32 bits, and their low two bits are clear.
constexpr uintptr_t SLOT_BITS = 18;
constexpr uintptr_t SLOT_MASK = (1 << SLOT_BITS) - 1;
constexpr uintptr_t USE_MASK = (1 << 12) - 1;

struct HandleSlot
{
    ObjectPtr object;
    uintptr_t uses = 0;
};

struct HandleTable
{
    std::vector<HandleSlot> slots;
    std::vector<size_t> unused;
};

// Never destroyed, since handles are used until the very end of the process.
HandleTable& Handles()
{
    static auto* const table = new HandleTable;
    return *table;
}

HandleSlot* SlotOf(HANDLE handle)
{
    const uintptr_t value = reinterpret_cast<uintptr_t>(handle);
    const uintptr_t number = (value >> 2) & SLOT_MASK;
    HandleTable& table = Handles();
    if (value >> 32 || value & 3 || number == 0 || number > table.slots.size())
        return nullptr;
    HandleSlot& slot = table.slots[number - 1];
    return slot.object && (slot.uses & USE_MASK) == value >> (SLOT_BITS + 2) ? &slot : nullptr;
}

class EventObject : public KernelObject
{
public:
    static constexpr ObjectKind KIND = ObjectKind::EVENT;

    EventObject(bool manualReset, bool initialState)
        : KernelObject(KIND), isSignalled(initialState), m_manualReset(manualReset)
    {
    }

    bool TryTake(ThreadObject&, DWORD&) override
    {
        const bool taken = isSignalled;
        if (!m_manualReset)
            isSignalled = false;
        return taken;
    }

    bool isSignalled;

private:
    const bool m_manualReset;
};

class SemaphoreObject : public KernelObject
{
public:
    static constexpr ObjectKind KIND = ObjectKind::SEMAPHORE;

    SemaphoreObject(LONG initialCount, LONG maximumCount)
        : KernelObject(KIND), count(initialCount), maximum(maximumCount)
    {
    }

    bool TryTake(ThreadObject&, DWORD&) override
    {
        if (count == 0)
            return false;
        --count;
        return true;
    }

    LONG count;
    const LONG maximum;
};
}

// One thread's wait, on that thread's stack. Whoever ends it takes it out of all lists first and touches it no more
// after it set the word.
struct Waiter
{
    ThreadObject& thread;
    std::span<const ObjectPtr> objects;
    DWORD result = 0;
    std::atomic<uint32_t> ended = 0;

    // Under the kernel lock: ends the wait when one of the objects is signalled.
    bool TryTakeAny()
    {
        for (size_t i = 0; i < objects.size(); ++i)
            if (TryTake(i))
                return true;
        return false;
    }

    bool TryTake(size_t index)
    {
        DWORD abandoned = 0;
        if (!objects[index]->TryTake(thread, abandoned))
            return false;
        result = static_cast<DWORD>(index) + abandoned;
        return true;
    }

    void Enlist()
    {
        for (const ObjectPtr& object : objects)
            object->waiters.push_back(this);
    }

    void Delist()
    {
        for (const ObjectPtr& object : objects)
            std::erase(object->waiters, this);
    }
};

DWORD GetLastError()
{
    return t_lastError;
}

void SetLastError(DWORD error)
{
    t_lastError = error;
}

int64_t MonotonicNs()
{
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    return now.tv_sec * NS_PER_SECOND + now.tv_nsec;
}

void FutexWait(std::atomic<uint32_t>& word, uint32_t value, int64_t deadline)
{
    const timespec until{deadline / NS_PER_SECOND, deadline % NS_PER_SECOND};
    syscall(SYS_futex, &word, FUTEX_WAIT_BITSET_PRIVATE, value, deadline < 0 ? nullptr : &until, nullptr,
            FUTEX_BITSET_MATCH_ANY);
}

void FutexWake(std::atomic<uint32_t>* word, int count)
{
    syscall(SYS_futex, word, FUTEX_WAKE_PRIVATE, count);
}

void WinSleepers::Wake(uint32_t most)
{
    if (!m_count)
        return;
    ++m_wakes;
    FutexWake(&m_wakes, static_cast<int>(most));
}

void WinSleepers::Sleep(uint32_t wakes)
{
    FutexWait(m_wakes, wakes, -1);
}

void WakeList::Add(std::atomic<uint32_t>* word)
{
    if (m_count == std::size(m_words))
        Flush();
    m_words[m_count++] = word;
}

// A woken word may be gone already, when its thread saw it set before it slept: the call then wakes nobody.
void WakeList::Flush()
{
    for (size_t i = 0; i < m_count; ++i)
        FutexWake(m_words[i], 1);
    m_count = 0;
}

bool KernelObject::TryTake(ThreadObject&, DWORD&)
{
    return false;
}

void EndWaits(KernelObject& object, WakeList& wakes)
{
    while (!object.waiters.empty())
    {
        Waiter& waiter = *object.waiters.front();
        size_t index = 0;
        while (waiter.objects[index].get() != &object)
            ++index;
        if (!waiter.TryTake(index))
            return;
        waiter.Delist();
        wakes.Add(&waiter.ended);
        waiter.ended.store(1, std::memory_order_release);
    }
}

HANDLE HandleAdd(ObjectPtr object)
{
    std::lock_guard guard(g_kernelLock);
    HandleTable& table = Handles();
    if (table.unused.empty())
    {
        if (table.slots.size() == SLOT_MASK)
        {
            SetLastError(ERROR_TOO_MANY_OPEN_FILES);
            return nullptr;
        }
        table.unused.push_back(table.slots.size());
        table.slots.emplace_back();
    }
    const size_t number = table.unused.back();
    table.unused.pop_back();
    HandleSlot& slot = table.slots[number];
    slot.object = std::move(object);
    ++slot.uses;
    return reinterpret_cast<HANDLE>((slot.uses & USE_MASK) << (SLOT_BITS + 2) | (number + 1) << 2);
}

ObjectPtr HandleFind(HANDLE handle)
{
    if (handle == GetCurrentThread())
        return CurrentThreadPtr();
    {
        std::lock_guard guard(g_kernelLock);
        if (const HandleSlot* slot = SlotOf(handle))
            return slot->object;
    }
    SetLastError(ERROR_INVALID_HANDLE);
    return nullptr;
}

BOOL CloseHandle(HANDLE handle)
{
    ObjectPtr object;     // its destructor runs without the lock
    {
        std::lock_guard guard(g_kernelLock);
        HandleSlot* slot = SlotOf(handle);
        if (!slot)
            return FailWith(ERROR_INVALID_HANDLE);
        object = std::move(slot->object);
        HandleTable& table = Handles();
        table.unused.push_back(static_cast<size_t>(slot - table.slots.data()));
    }
    return TRUE;
}

namespace
{
DWORD Wait(std::span<const ObjectPtr> objects, DWORD milliseconds)
{
    Waiter waiter{CurrentThreadObject(), objects};
    const bool shared = std::any_of(objects.begin(), objects.end(), [](const auto& o) { return o->IsShared(); });
    const int64_t deadline = milliseconds == INFINITE ? -1 : MonotonicNs() + milliseconds * NS_PER_MS;
    {
        std::lock_guard guard(g_kernelLock);
        if (waiter.TryTakeAny())
            return waiter.result;
        if (milliseconds == 0)
            return WAIT_TIMEOUT;
        waiter.Enlist();
    }
    while (!waiter.ended.load(std::memory_order_acquire))
    {
        int64_t until = deadline;
        if (shared)
        {
            const int64_t look = MonotonicNs() + SHARED_POLL_NS;
            until = deadline < 0 ? look : std::min(look, deadline);
        }
        FutexWait(waiter.ended, 0, until);

        const bool late = deadline >= 0 && MonotonicNs() >= deadline;
        if (!late && !shared)
            continue;
        std::lock_guard guard(g_kernelLock);
        if (waiter.ended.load(std::memory_order_acquire))
            break;
        const bool taken = shared && waiter.TryTakeAny();
        if (!taken && !late)
            continue;
        waiter.Delist();
        return taken ? waiter.result : WAIT_TIMEOUT;
    }
    return waiter.result;
}

DWORD WaitForHandles(std::span<const HANDLE> handles, std::span<ObjectPtr> objects, DWORD milliseconds)
{
    for (size_t i = 0; i < handles.size(); ++i)
    {
        objects[i] = HandleFind(handles[i]);
        if (!objects[i])
            return WAIT_FAILED;
        if (!objects[i]->IsWaitable())
        {
            SetLastError(ERROR_INVALID_HANDLE);
            return WAIT_FAILED;
        }
    }
    const DWORD result = Wait(objects, milliseconds);
    if (result != WAIT_TIMEOUT)
        objects[result % WAIT_ABANDONED_0]->AfterWait();
    return result;
}
}

DWORD WaitForSingleObject(HANDLE object, DWORD milliseconds)
{
    ObjectPtr found;
    return WaitForHandles({&object, 1}, {&found, 1}, milliseconds);
}

DWORD WaitForMultipleObjects(DWORD count, const HANDLE* objects, BOOL waitAll, DWORD milliseconds)
{
    if (count == 0 || count > MAXIMUM_WAIT_OBJECTS || (waitAll && count > 1))
    {
        SetLastError(ERROR_INVALID_PARAMETER);
        return WAIT_FAILED;
    }
    std::array<ObjectPtr, MAXIMUM_WAIT_OBJECTS> found;
    return WaitForHandles({objects, count}, std::span(found).first(count), milliseconds);
}

HANDLE CreateEventW(SECURITY_ATTRIBUTES*, BOOL manualReset, BOOL initialState, const WCHAR* name)
{
    if (name)
    {
        SetLastError(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    return HandleAdd(std::make_shared<EventObject>(manualReset, initialState));
}

BOOL SetEvent(HANDLE event)
{
    const auto object = HandleGet<EventObject>(event);
    if (!object)
        return FALSE;
    WakeList wakes;
    std::lock_guard guard(g_kernelLock);
    object->isSignalled = true;
    EndWaits(*object, wakes);
    return TRUE;
}

BOOL ResetEvent(HANDLE event)
{
    const auto object = HandleGet<EventObject>(event);
    if (!object)
        return FALSE;
    std::lock_guard guard(g_kernelLock);
    object->isSignalled = false;
    return TRUE;
}

HANDLE CreateSemaphoreW(SECURITY_ATTRIBUTES*, LONG initialCount, LONG maximumCount, const WCHAR* name)
{
    if (name || maximumCount <= 0 || initialCount < 0 || initialCount > maximumCount)
    {
        SetLastError(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    return HandleAdd(std::make_shared<SemaphoreObject>(initialCount, maximumCount));
}

BOOL ReleaseSemaphore(HANDLE semaphore, LONG count, LONG* previousCount)
{
    const auto object = HandleGet<SemaphoreObject>(semaphore);
    if (!object)
        return FALSE;
    WakeList wakes;
    std::lock_guard guard(g_kernelLock);
    if (count <= 0 || count > object->maximum - object->count)
        return FailWith(ERROR_INVALID_PARAMETER);
    if (previousCount)
        *previousCount = object->count;
    object->count += count;
    EndWaits(*object, wakes);
    return TRUE;
}

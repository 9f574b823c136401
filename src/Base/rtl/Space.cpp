#include "Base/rtl/Space.h"

#include "Base/rtl/Hash.h"
#include "Base/rtl/PriQ.h"

#include <mutex>

namespace
{
constexpr size_t MOST_KEPT = 0x10000;

struct Space
{
    void* buffer;
    size_t size;
    PriQLink bySize;     // linked while the buffer is free
    HashLink byBuffer;
};

struct Pool
{
    std::mutex lock;
    PriQ<Space, &Space::bySize, LargestFirst<&Space::size>> free;
    Hash<Space, &Space::byBuffer, &Space::buffer> all;
};

// Never destroyed: other modules may give buffers back while the program ends.
Pool& ThePool()
{
    static Pool& pool = *new Pool;
    return pool;
}

void Resize(Pool& pool, Space& space, size_t size)
{
    pool.all.Remove(space);
    if (!MemRealloc(space.buffer, size, MEM_IN_PLACE))
    {
        MemFree(space.buffer);     // its content is nobody's, so there is nothing to copy
        space.buffer = MemAlloc(size);
    }
    space.size = size;
    pool.all.Insert(space);
}

void Destroy(Space* space)
{
    MemFree(space->buffer);
    delete space;
}
}

void* SpaceAlloc(size_t size, bool zero)
{
    if (!ED_CHECK(size))
        return nullptr;

    Pool& pool = ThePool();
    void* buffer;
    {
        std::lock_guard guard(pool.lock);
        Space* space = size <= MOST_KEPT ? pool.free.Pop() : nullptr;
        if (!space)
        {
            space = new Space{MemAlloc(size), size};
            pool.all.Insert(*space);
        }
        else if (space->size < size)
            Resize(pool, *space, size);
        buffer = space->buffer;
    }
    if (zero)
        MemZero(buffer, size);
    return buffer;
}

void SpaceFree(void* buffer)
{
    Pool& pool = ThePool();
    std::lock_guard guard(pool.lock);
    Space* space = pool.all.Find(buffer);
    if (!ED_CHECK(space && !space->bySize.IsLinked()))
        return;
    if (space->size <= MOST_KEPT)
        pool.free.Insert(*space);
    else
        Destroy(space);
}

void SpaceShutdown()
{
    Pool& pool = ThePool();
    std::lock_guard guard(pool.lock);
    while (Space* space = pool.free.Pop())
        Destroy(space);
    ED_CHECK(pool.all.IsEmpty());
}

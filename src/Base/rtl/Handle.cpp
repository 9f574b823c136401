#include "Base/rtl/Handle.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Mem.h"
#include "Base/rtl/Str.h"
#include "Win/Lock.h"

#include <iterator>
#include <mutex>
#include <utility>

struct HandleRec
{
    HandleObject* object;
    const char* typeName;
    uint32_t accessKey;
    HandleCloseProc onClose;
    HandleDuplicateProc onDuplicate;
    HandleRec* nextFree;
};

namespace
{
constexpr uint32_t DEAD_KEY = 0xFFFFFFFF;
constexpr size_t RECORDS_PER_BLOCK = 256;

// Records that were closed go to one list while new handles come from the other, and the lists change places when
// that one is used up: so a stale handle fails for a while before its record names a new object. Blocks of records
// are kept for the whole run, because stale handles still look at them.
struct Records
{
    WinLock lock;
    HandleRec* closed = nullptr;
    HandleRec* ready = nullptr;
    uint32_t live = 0;
};
constinit Records s_records;

HandleRec* AddBlock(HandleRec* ready)
{
    auto* block = static_cast<HandleRec*>(MemAlloc(RECORDS_PER_BLOCK * sizeof(HandleRec), MEM_ZERO));
    for (size_t i = RECORDS_PER_BLOCK; i-- > 0;)
    {
        block[i].accessKey = DEAD_KEY;
        block[i].nextFree = std::exchange(ready, &block[i]);
    }
    return ready;
}

HandleRec* TakeRecord()
{
    std::lock_guard guard(s_records.lock);
    if (!s_records.ready)
        std::swap(s_records.ready, s_records.closed);
    if (!s_records.ready)
        s_records.ready = AddBlock(nullptr);
    ++s_records.live;
    return std::exchange(s_records.ready, s_records.ready->nextFree);
}

void GiveBackRecord(HandleRec* record)
{
    std::lock_guard guard(s_records.lock);
    if (!ED_CHECK(s_records.live))
        return;
    --s_records.live;
    record->nextFree = std::exchange(s_records.closed, record);
}
}

void HandleObject::Release()
{
    if (!ED_CHECK(m_references.load() > 0))
        return;
    if (m_references.fetch_sub(1) == 1)
        Destroy();
}

HandleObject::~HandleObject()
{
    ED_CHECK(m_references.load() == 0);
}

HandleRec* HandleCreateRec(HandleObject* object, const char* typeName, uint32_t accessKey, HandleCloseProc onClose,
                           HandleDuplicateProc onDuplicate)
{
    if (!ED_CHECK(object))
        return nullptr;
    object->AddRef();
    HandleRec* record = TakeRecord();
    *record = {object, typeName, accessKey, onClose, onDuplicate, nullptr};
    return record;
}

HandleObject* HandleGetRecObject(HandleRec* handle, uint32_t accessKey)
{
    if (!handle || !ED_CHECK(handle->object))
        return nullptr;
    if (handle->accessKey == accessKey || handle->accessKey == HANDLE_ANY_KEY || accessKey == HANDLE_ANY_KEY)
        return handle->object;

    char message[96];
    StrPrintfA(message, std::size(message), "accessKey (0x%x) != rec->accessKey (0x%x),  recObject (0x%llx)", accessKey,
               handle->accessKey, reinterpret_cast<uintptr_t>(handle->object));
    ED_FAIL(message);
    return nullptr;
}

HandleRec* HandleDuplicateRec(HandleRec* handle)
{
    if (!ED_CHECK(handle) || !ED_CHECK(handle->object))
        return nullptr;
    HandleRec* copy =
        HandleCreateRec(handle->object, handle->typeName, handle->accessKey, handle->onClose, handle->onDuplicate);
    if (handle->onDuplicate)
        handle->onDuplicate(handle, copy);
    return copy;
}

void HandleCloseRec(HandleRec* handle)
{
    if (!ED_CHECK(handle) || !ED_CHECK(handle->object))
        return;
    std::exchange(handle->object, nullptr)->Release();
    handle->accessKey = DEAD_KEY;
    if (handle->onClose)
        handle->onClose(handle);
    GiveBackRecord(handle);
}

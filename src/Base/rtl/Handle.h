// Typed handles: the opaque values through which one module hands its objects to others.
//
// A module names its handle type in its header, and only its own source knows the object:
//
//     using HProfile = HandleTo<struct Profile>*;
//
// Objects count their references. Every handle holds one; the object ends with the last. A handle that was closed
// stays dead for as long as its record isn't needed again, and using it is a failed check. Any thread may call.
#pragma once

#include "Base/rtl/Types.h"

#include <atomic>
#include <memory>
#include <type_traits>

template <typename Object>
struct HandleTo;     // never defined: a handle is only passed on

// The base of every object behind a handle.
class HandleObject
{
public:
    HandleObject() = default;
    HandleObject(const HandleObject&) = delete;
    HandleObject& operator=(const HandleObject&) = delete;

    void AddRef() { m_references.fetch_add(1, std::memory_order_relaxed); }
    void Release();

protected:
    virtual ~HandleObject();

    // Objects that were not made with new give their memory back here.
    virtual void Destroy() { delete this; }

private:
    std::atomic<uint32_t> m_references = 0;
};

// A key of up to four letters, which every look-up must present.
consteval uint32_t HandleKey(const char* letters)
{
    uint32_t key = 0;
    while (*letters)
        key = key << 8 | static_cast<uint8_t>(*letters++);
    return key;
}
constexpr uint32_t HANDLE_ANY_KEY = 0;

// What the typed forms below stand on.
struct HandleRec;
using HandleCloseProc = void (*)(HandleRec* handle);
using HandleDuplicateProc = void (*)(HandleRec* old, HandleRec* copy);
HandleRec* HandleCreateRec(HandleObject* object, const char* typeName, uint32_t accessKey, HandleCloseProc onClose,
                           HandleDuplicateProc onDuplicate);
HandleObject* HandleGetRecObject(HandleRec* handle, uint32_t accessKey);
HandleRec* HandleDuplicateRec(HandleRec* handle);
void HandleCloseRec(HandleRec* handle);

template <typename Object>
HandleRec* HandleToRec(HandleTo<Object>* handle)
{
    return reinterpret_cast<HandleRec*>(handle);
}

// A new handle, with a reference of its own to the object. The procedures, if any, are told when the handle is
// closed or duplicated.
template <typename Object>
HandleTo<Object>* HandleCreate(Object* object, const char* typeName, uint32_t accessKey = HANDLE_ANY_KEY,
                               HandleCloseProc onClose = nullptr, HandleDuplicateProc onDuplicate = nullptr)
{
    return reinterpret_cast<HandleTo<Object>*>(HandleCreateRec(object, typeName, accessKey, onClose, onDuplicate));
}

// The object behind a handle; null for a null handle. The key must be the one that the handle was created with,
// unless either is HANDLE_ANY_KEY.
template <typename Object>
Object* HandleGetObject(HandleTo<Object>* handle, uint32_t accessKey = HANDLE_ANY_KEY)
{
    return static_cast<Object*>(HandleGetRecObject(HandleToRec(handle), accessKey));
}

// A second handle to the same object.
template <typename Object>
HandleTo<Object>* HandleDuplicate(HandleTo<Object>* handle)
{
    return reinterpret_cast<HandleTo<Object>*>(HandleDuplicateRec(HandleToRec(handle)));
}

template <typename Object>
void HandleClose(HandleTo<Object>* handle)
{
    HandleCloseRec(HandleToRec(handle));
}

// The same, but a null handle is welcome.
template <typename Object>
void HandleCloseSafe(HandleTo<Object>* handle)
{
    if (handle)
        HandleClose(handle);
}

// A handle that closes itself:  const Owned<HProfile> profile(ProfileCreate());
struct HandleCloser
{
    template <typename Object>
    void operator()(HandleTo<Object>* handle) const
    {
        HandleClose(handle);
    }
};
template <typename Handle>
using Owned = std::unique_ptr<std::remove_pointer_t<Handle>, HandleCloser>;

// The root of every interface that counts its own references, and how results are told apart.
#pragma once

#include "Win/Types.h"

#include <atomic>
#include <memory>

struct IUnknown
{
    // Both answer the count that remains; at 0 the object is gone.
    virtual ULONG AddRef() = 0;
    virtual ULONG Release() = 0;

protected:
    ~IUnknown() = default;
};

constexpr bool SUCCEEDED(HRESULT result)
{
    return result >= 0;
}

constexpr bool FAILED(HRESULT result)
{
    return result < 0;
}

// A reference that is given back at the end:  const Com<IDirectSound8> directSound(created);
struct ComReleaser
{
    void operator()(auto* object) const { object->Release(); }
};
template <typename T>
using Com = std::unique_ptr<T, ComReleaser>;

// What implements interfaces: an object that begins with one reference and ends with the last.
template <typename... Interfaces>
class Counted : public Interfaces...
{
public:
    ULONG AddRef() override { return ++m_references; }
    ULONG Release() override
    {
        const ULONG left = --m_references;
        if (!left)
            delete this;
        return left;
    }

protected:
    Counted() = default;
    virtual ~Counted() = default;

private:
    std::atomic<ULONG> m_references = 1;
};

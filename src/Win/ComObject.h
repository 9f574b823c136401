// References to objects that count for themselves, and what such objects of ours are made of.
#pragma once

#include "Win/Unknown.h"

#include <atomic>
#include <memory>

// As people write them:  GuidOf("00000000-0000-0000-C000-000000000046")
consteval GUID GuidOf(const char (&text)[37])
{
    const auto number = [&text](int place, int digits)
    {
        uint64_t value = 0;
        for (; digits; ++place)
        {
            const char digit = text[place];
            if (digit == '-')
                continue;
            value = value << 4 | static_cast<uint64_t>(digit <= '9' ? digit - '0' : digit - 'A' + 10);
            --digits;
        }
        return value;
    };
    GUID guid = {static_cast<uint32_t>(number(0, 8)),
                 static_cast<uint16_t>(number(9, 4)),
                 static_cast<uint16_t>(number(14, 4)),
                 {}};
    const uint64_t rest = number(19, 16);
    for (int i = 0; i < 8; ++i)
        guid.Data4[i] = static_cast<uint8_t>(rest >> (56 - 8 * i));
    return guid;
}

// A reference that is given back at the end:  const Com<IDirectSound8> directSound(created);
struct ComReleaser
{
    void operator()(auto* object) const { object->Release(); }
};
template <typename T>
using Com = std::unique_ptr<T, ComReleaser>;

// What implements interfaces: an object that begins with one reference and ends with the last. It has no other interfaces
// to ask for; ComObject has.
template <typename... Interfaces>
class Counted : public Interfaces...
{
public:
    HRESULT QueryInterface(const GUID&, void** object) override
    {
        *object = nullptr;
        return E_NOINTERFACE;
    }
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

// Another interface of an object, or null.
template <typename Interface>
Com<Interface> ComQuery(IUnknown* object)
{
    void* found = nullptr;
    const bool has = object && SUCCEEDED(object->QueryInterface(INTERFACE_ID<Interface>, &found));
    return Com<Interface>(has ? static_cast<Interface*>(found) : nullptr);
}

// What objects of both sides are made of: they answer for the interfaces given and for nothing else.
template <typename First, typename... Others>
class ComObject : public Counted<First, Others...>
{
public:
    HRESULT QueryInterface(const GUID& interfaceId, void** object) override
    {
        *object = nullptr;
        if (interfaceId == INTERFACE_ID<IUnknown>)
            *object = static_cast<IUnknown*>(static_cast<First*>(this));
        Offer<First>(interfaceId, object);
        (Offer<Others>(interfaceId, object), ...);
        if (!*object)
            return E_NOINTERFACE;
        this->AddRef();
        return S_OK;
    }

private:
    template <typename Interface>
    void Offer(const GUID& interfaceId, void** object)
    {
        if (interfaceId == INTERFACE_ID<Interface>)
            *object = static_cast<Interface*>(this);
    }
};

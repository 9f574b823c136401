// Follows values that text services share with programs, such as whether an input method is open.
#pragma once

#include "Base/rtl/Array.h"
#include "Win/TextServices.h"

#include <functional>

class CtfCompartment final : public ComObject<ITfCompartmentEventSink>
{
public:
    using Changed = std::function<void(const GUID& compartment)>;
    explicit CtfCompartment(Changed changed) : m_changed(std::move(changed)) {}
    HRESULT OnChange(const GUID& id) override;

private:
    friend HRESULT CtfCompartmentAdvise(CtfCompartment&, ITfThreadMgr&, const GUID&, bool);
    friend HRESULT CtfCompartmentReadvise(CtfCompartment&, ITfThreadMgr&, const GUID&, bool);
    friend void CtfCompartmentUnadviseAll(CtfCompartment&);

    static constexpr DWORD NOT_ADVISED = ~0u;
    struct Entry
    {
        GUID id;
        Com<ITfCompartment> compartment;
        DWORD cookie = NOT_ADVISED;
    };
    HRESULT Advise(Entry& entry, ITfThreadMgr& threadMgr, bool isGlobal);
    static void Unadvise(Entry& entry);

    Changed m_changed;
    Array<Entry> m_entries = Array<Entry>(ArrayStep{10});
};

// A value belongs to the thread or, where it is global, to the whole desktop.
Com<CtfCompartment> CtfCompartmentCreate(CtfCompartment::Changed changed);
HRESULT CtfCompartmentAdvise(CtfCompartment& watcher, ITfThreadMgr& threadMgr, const GUID& id, bool isGlobal);
HRESULT CtfCompartmentReadvise(CtfCompartment& watcher, ITfThreadMgr& threadMgr, const GUID& id, bool isGlobal);
void CtfCompartmentUnadviseAll(CtfCompartment& watcher);
HRESULT CtfCompartmentGetValue(ITfThreadMgr& threadMgr, const GUID& id, bool isGlobal, int32_t* value);

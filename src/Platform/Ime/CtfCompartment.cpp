#include "Platform/Ime/CtfCompartment.h"

namespace
{
HRESULT Find(ITfThreadMgr& threadMgr, const GUID& id, bool isGlobal, Com<ITfCompartment>& compartment)
{
    Com<ITfCompartmentMgr> compartments;
    if (isGlobal)
    {
        ITfCompartmentMgr* found = nullptr;
        threadMgr.GetGlobalCompartment(&found);
        compartments.reset(found);
    }
    else
        compartments = ComQuery<ITfCompartmentMgr>(&threadMgr);
    if (!compartments)
        return E_FAIL;
    ITfCompartment* found = nullptr;
    const HRESULT result = compartments->GetCompartment(id, &found);
    compartment.reset(found);
    return found ? result : E_FAIL;
}
}

HRESULT CtfCompartment::OnChange(const GUID& id)
{
    m_changed(id);
    return S_OK;
}

HRESULT CtfCompartment::Advise(Entry& entry, ITfThreadMgr& threadMgr, bool isGlobal)
{
    HRESULT result = Find(threadMgr, entry.id, isGlobal, entry.compartment);
    if (FAILED(result))
        return result;
    const auto source = ComQuery<ITfSource>(entry.compartment.get());
    result = source ? source->AdviseSink(INTERFACE_ID<ITfCompartmentEventSink>, this, &entry.cookie) : E_NOINTERFACE;
    if (FAILED(result))
        entry = {entry.id, nullptr, NOT_ADVISED};
    return result;
}

void CtfCompartment::Unadvise(Entry& entry)
{
    if (entry.cookie != NOT_ADVISED)
        if (const auto source = ComQuery<ITfSource>(entry.compartment.get()))
            source->UnadviseSink(entry.cookie);
    entry = {entry.id, nullptr, NOT_ADVISED};
}

Com<CtfCompartment> CtfCompartmentCreate(CtfCompartment::Changed changed)
{
    return Com<CtfCompartment>(new CtfCompartment(std::move(changed)));
}

HRESULT CtfCompartmentAdvise(CtfCompartment& watcher, ITfThreadMgr& threadMgr, const GUID& id, bool isGlobal)
{
    CtfCompartment::Entry entry = {id, nullptr};
    const HRESULT result = watcher.Advise(entry, threadMgr, isGlobal);
    if (SUCCEEDED(result))
        watcher.m_entries.Add(std::move(entry));
    return result;
}

HRESULT CtfCompartmentReadvise(CtfCompartment& watcher, ITfThreadMgr& threadMgr, const GUID& id, bool isGlobal)
{
    for (CtfCompartment::Entry& entry : watcher.m_entries)
        if (entry.id == id)
        {
            CtfCompartment::Unadvise(entry);
            return watcher.Advise(entry, threadMgr, isGlobal);
        }
    return CtfCompartmentAdvise(watcher, threadMgr, id, isGlobal);
}

void CtfCompartmentUnadviseAll(CtfCompartment& watcher)
{
    for (CtfCompartment::Entry& entry : watcher.m_entries)
        CtfCompartment::Unadvise(entry);
    watcher.m_entries.Clear();
}

// Methods write what they like: whatever isn't a number is none.
HRESULT CtfCompartmentGetValue(ITfThreadMgr& threadMgr, const GUID& id, bool isGlobal, int32_t* value)
{
    Com<ITfCompartment> compartment;
    VARIANT found = {VT_EMPTY, {}};
    HRESULT result = Find(threadMgr, id, isGlobal, compartment);
    if (SUCCEEDED(result))
        result = compartment->GetValue(&found);
    if (SUCCEEDED(result) && found.vt != VT_I4)
        result = E_FAIL;
    if (SUCCEEDED(result))
        *value = found.lVal;
    return result;
}

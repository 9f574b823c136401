#include "Platform/Ime/CtfStore.h"

#include "Platform/Ime/CtfInt.h"
#include "Win/Clipboard.h"

#include <cstring>

namespace
{
struct Extent
{
    LONG start;
    LONG length;
};

// False for ranges that tell no place, or none that a text can have.
bool GetExtent(ITfRange* range, Extent* extent)
{
    const auto place = ComQuery<ITfRangeACP>(range);
    return place && SUCCEEDED(place->GetExtent(&extent->start, &extent->length)) && extent->start >= 0 &&
           extent->length >= 0;
}

Com<ITfRange> GetRange(ITfCompositionView* composition)
{
    ITfRange* range = nullptr;
    if (composition)
        composition->GetRange(&range);
    return Com<ITfRange>(range);
}

// What the text of a range is to the method, as clauses have it.
bool GetAttributeClass(ITfProperty& property, TfEditCookie cookie, ITfRange* range, uint32_t* attribute)
{
    VARIANT atom = {VT_EMPTY, {}};
    GUID id = {}, owner = {};
    ITfDisplayAttributeInfo* info = nullptr;
    if (FAILED(property.GetValue(cookie, range, &atom)) || atom.vt != VT_I4 || !g_ctf.categoryMgr ||
        FAILED(g_ctf.categoryMgr->GetGUID(static_cast<TfGuidAtom>(atom.lVal), &id)) || !g_ctf.displayAttributeMgr ||
        FAILED(g_ctf.displayAttributeMgr->GetDisplayAttributeInfo(id, &info, &owner)) || !info)
        return false;
    const Com<ITfDisplayAttributeInfo> holder(info);
    TF_DISPLAYATTRIBUTE look = {};
    if (FAILED(info->GetAttributeInfo(&look)))
        return false;
    *attribute = std::min<uint32_t>(look.bAttr, IME_OTHER_ATTRIBUTE);
    return true;
}

template <typename Use>
void ForEachRange(IEnumTfRanges& ranges, Use&& use)
{
    ITfRange* range = nullptr;
    ULONG fetched = 0;
    while (ranges.Next(1, &range, &fetched) == S_OK && fetched == 1 && range)
        use(Com<ITfRange>(std::exchange(range, nullptr)).get());
}

VARIANT Number(TfGuidAtom value)
{
    VARIANT number = {};
    number.vt = VT_I4;
    number.lVal = static_cast<LONG>(value);
    return number;
}

VARIANT No()
{
    VARIANT no = {};
    no.vt = VT_BOOL;
    return no;
}
}     // namespace

// ---------------------------------------------------------------------------------------- of the game

CoTextStoreACP::CoTextStoreACP(HWND window, TfGuidAtom noModeBias)
    : m_window(window), m_attributes{{
                            {GUID_PROP_MODEBIAS, Number(noModeBias), false},
                            {TSATTRID_Text_Orientation, Number(0), false},
                            {TSATTRID_Text_VerticalWriting, No(), false},
                        }}
{
    m_text.Add(u'\0');
}

void CoTextStoreACP::SetFieldText(std::u16string_view text)
{
    if (m_isLocked)
        return;
    Lock(TS_LF_READWRITE);
    m_text.Clear();
    m_text.Append(std::span<const char16_t>(text));
    m_text.Add(u'\0');
    m_start = Within(m_start);
    m_end = Within(m_end);
    m_caret = Within(m_caret);
    Unlock();
}

void CoTextStoreACP::SetFieldSelection(uint32_t caret, uint32_t oneEnd, uint32_t otherEnd)
{
    if (m_isLocked)
        return;
    const auto within = [this](uint32_t position)
    { return static_cast<LONG>(std::min(position, static_cast<uint32_t>(Length()))); };
    Lock(TS_LF_READWRITE);
    m_caret = within(caret);
    m_start = within(std::min(oneEnd, otherEnd));
    m_end = within(std::max(oneEnd, otherEnd));
    Unlock();
}

std::u16string_view CoTextStoreACP::Text(LONG start, LONG length) const
{
    start = Within(start);
    return {m_text.Data() + start, static_cast<size_t>(std::clamp(length, LONG{0}, Length() - start))};
}

// ---------------------------------------------------------------------------------------- sink and lock

HRESULT CoTextStoreACP::AdviseSink(const GUID& interfaceId, IUnknown* sink, DWORD mask)
{
    auto identity = ComQuery<IUnknown>(sink);
    if (identity && identity == m_sinkIdentity)
    {
        m_sinkMask = mask;
        return S_OK;
    }
    if (m_sink)
        return CONNECT_E_ADVISELIMIT;
    if (interfaceId != INTERFACE_ID<ITextStoreACPSink>)
        return E_INVALIDARG;
    m_sink = ComQuery<ITextStoreACPSink>(sink);
    if (!m_sink || !identity)
        return m_sink.reset(), E_INVALIDARG;
    m_sinkIdentity = std::move(identity);
    m_services = ComQuery<ITextStoreACPServices>(sink);
    m_sinkMask = mask;
    return S_OK;
}

HRESULT CoTextStoreACP::UnadviseSink(IUnknown* sink)
{
    const auto identity = ComQuery<IUnknown>(sink);
    if (!identity || identity != m_sinkIdentity)
        return CONNECT_E_NOCONNECTION;
    m_services.reset();
    m_sink.reset();
    m_sinkIdentity.reset();
    return S_OK;
}

HRESULT CoTextStoreACP::RequestLock(DWORD flags, HRESULT* result)
{
    if (!m_sink)
        return E_UNEXPECTED;
    if (!result)
        return E_INVALIDARG;
    if (!m_isLocked)
    {
        Lock(flags);
        const auto sink = ComQuery<ITextStoreACPSink>(m_sink.get());     // may be taken away meanwhile
        *result = sink->OnLockGranted(flags);
        Unlock();
        return S_OK;
    }
    if (flags & TS_LF_SYNC)
    {
        *result = TS_E_SYNCHRONOUS;
        return S_OK;
    }
    if ((flags & TS_LF_READWRITE) == TS_LF_READWRITE && (m_lockFlags & TS_LF_READWRITE) == TS_LF_READ)
    {
        m_isWriteWanted = true;
        *result = TS_S_ASYNC;
        return S_OK;
    }
    *result = E_FAIL;
    return E_FAIL;
}

void CoTextStoreACP::Lock(DWORD flags)
{
    m_isLocked = true;
    m_lockFlags = flags;
}

void CoTextStoreACP::Unlock()
{
    m_isLocked = false;
    m_lockFlags = 0;
    HRESULT result = S_OK;
    if (std::exchange(m_isWriteWanted, false))
        RequestLock(TS_LF_READWRITE, &result);
    if (std::exchange(m_hasNewText, false) && m_sink)
        m_sink->OnLayoutChange(TS_LC_CHANGE, 0);
}

HRESULT CoTextStoreACP::GetStatus(TS_STATUS* status)
{
    if (!status)
        return E_INVALIDARG;
    *status = {0, TS_SS_REGIONS};
    return S_OK;
}

// ---------------------------------------------------------------------------------------- selection and text

HRESULT CoTextStoreACP::QueryInsert(LONG start, LONG end, ULONG, LONG* newStart, LONG* newEnd)
{
    if (start < 0 || end < start || end > Length() || !newStart || !newEnd)
        return E_INVALIDARG;
    *newStart = start;
    *newEnd = end;
    return S_OK;
}

HRESULT CoTextStoreACP::GetSelection(ULONG index, ULONG count, TS_SELECTION_ACP* selections, ULONG* fetched)
{
    if (!selections || !fetched)
        return E_INVALIDARG;
    *fetched = 0;
    if (!CanRead())
        return TS_E_NOLOCK;
    if (!count)
        return S_OK;
    if (index != static_cast<ULONG>(TS_DEFAULT_SELECTION) && index > 1)
        return E_INVALIDARG;
    const TsActiveSelEnd active = m_isInterim ? TS_AE_NONE : m_caret == m_start ? TS_AE_START : TS_AE_END;
    selections[0] = {m_start, m_end, {active, m_isInterim}};
    *fetched = 1;
    return S_OK;
}

HRESULT CoTextStoreACP::SetSelection(ULONG count, const TS_SELECTION_ACP* selections)
{
    if (!selections || count != 1)
        return E_INVALIDARG;
    if (!m_isLocked)
        return TS_E_NOLOCK;
    m_start = Within(selections->acpStart);
    m_end = std::max(Within(selections->acpEnd), m_start);
    m_isInterim = selections->style.fInterimChar != 0;
    m_caret = selections->style.ase == TS_AE_START && !m_isInterim ? m_start : m_end;
    if (m_isComposing || !g_ctf.isEnabled || g_ctf.isShutDown)
        return S_OK;
    CtfPostRecord({OsInputKind::IME_SELECTION, m_caret, 0, static_cast<uint32_t>(m_start), static_cast<uint32_t>(m_end),
                   nullptr});
    return S_OK;
}

HRESULT CoTextStoreACP::GetText(LONG start, LONG end, WCHAR* text, ULONG size, ULONG* length, TS_RUNINFO* runs,
                                ULONG runSize, ULONG* runCount, LONG* next)
{
    if (!length || !runCount || !next)
        return E_INVALIDARG;
    if (!CanRead())
        return TS_E_NOLOCK;
    *length = 0;
    *runCount = 0;
    *next = start;
    if (start < 0 || start > Length())
        return TS_E_INVALIDPOS;
    if (start == Length())
        return S_OK;
    const std::u16string_view wanted = Text(start, (end < start ? Length() : end) - start);
    const bool copies = text && size;
    *length = static_cast<ULONG>(copies ? std::min<size_t>(wanted.size(), size) : wanted.size());
    if (copies)
        std::copy_n(wanted.data(), *length, text);
    if (runs && runSize)
    {
        runs[0] = {*length, TS_RT_PLAIN};
        *runCount = 1;
    }
    *next = start + static_cast<LONG>(*length);
    return S_OK;
}

HRESULT CoTextStoreACP::SetText(DWORD, LONG start, LONG end, const WCHAR* text, ULONG count, TS_TEXTCHANGE* change)
{
    if (!text && count)
        return E_INVALIDARG;
    if (!m_isLocked)
        return TS_E_NOLOCK;
    m_start = Within(start);
    m_end = std::max(Within(end), m_start);
    m_isInterim = false;
    return InsertTextAtSelection(TS_IAS_NOQUERY, text ? text : u"", count, nullptr, nullptr, change);
}

HRESULT CoTextStoreACP::GetFormattedText(LONG start, LONG end, IDataObject** data)
{
    if (!data)
        return E_INVALIDARG;
    *data = nullptr;
    if (!CanRead())
        return TS_E_NOLOCK;
    *data = new CtfDataOjb(Text(start, (end < 0 ? Length() : end) - start));
    return S_OK;
}

HRESULT CoTextStoreACP::QueryInsertEmbedded(const GUID*, const FORMATETC*, BOOL* isInsertable)
{
    if (!isInsertable)
        return E_INVALIDARG;
    *isInsertable = FALSE;
    return S_OK;
}

HRESULT CoTextStoreACP::InsertTextAtSelection(DWORD flags, const WCHAR* text, ULONG count, LONG* start, LONG* end,
                                              TS_TEXTCHANGE* change)
{
    const bool wantsNoRange = flags & TS_IAS_NOQUERY, onlyAsks = flags & TS_IAS_QUERYONLY;
    if ((wantsNoRange && (onlyAsks || !text)) || (!wantsNoRange && (!start || !end)) || (!onlyAsks && !text && count))
        return E_INVALIDARG;
    if (!m_isLocked)
        return TS_E_NOLOCK;
    const LONG newStart = m_start;
    if (!onlyAsks)
        Replace(text, count, change);
    if (!wantsNoRange)
    {
        *start = newStart;
        *end = m_end;
    }
    return S_OK;
}

void CoTextStoreACP::Replace(const WCHAR* text, ULONG count, TS_TEXTCHANGE* change)
{
    const LONG oldEnd = m_end;
    Array<char16_t> replaced(ArrayStep{256});
    replaced.Append(std::span<const char16_t>(Text(0, m_start)));
    if (count)
        replaced.Append(std::span<const char16_t>(text, count));
    replaced.Append(std::span<const char16_t>(Text(m_end, Length())));
    replaced.Add(u'\0');
    m_text = std::move(replaced);
    m_end = m_start + static_cast<LONG>(count);
    m_caret = Within(m_caret);
    m_hasNewText = true;
    if (change)
        *change = {m_start, oldEnd, m_end};
}

HRESULT CoTextStoreACP::GetEndACP(LONG* end)
{
    if (!m_isLocked)
        return TS_E_NOLOCK;
    if (!end)
        return E_INVALIDARG;
    *end = Length();
    return S_OK;
}

// ---------------------------------------------------------------------------------------- attributes of the text

HRESULT CoTextStoreACP::RequestSupportedAttrs(DWORD, ULONG count, const GUID* attributes)
{
    if (!attributes && count)
        return E_INVALIDARG;
    const std::span<const GUID> wanted(attributes, count);
    for (Attribute& attribute : m_attributes)
        attribute.isRequested = std::ranges::find(wanted, attribute.id) != wanted.end();
    return S_OK;
}

HRESULT CoTextStoreACP::RequestAttrsAtPosition(LONG position, ULONG count, const GUID* attributes, DWORD flags)
{
    return position < 0 || position > Length() ? TS_E_INVALIDPOS : RequestSupportedAttrs(flags, count, attributes);
}

HRESULT CoTextStoreACP::RetrieveRequestedAttrs(ULONG count, TS_ATTRVAL* values, ULONG* fetched)
{
    if (!fetched || (!values && count))
        return E_INVALIDARG;
    *fetched = 0;
    for (Attribute& attribute : m_attributes)
        if (std::exchange(attribute.isRequested, false) && *fetched < count)
            values[(*fetched)++] = {attribute.id, 0, attribute.value};
    return S_OK;
}

// ---------------------------------------------------------------------------------------- places on the screen

HRESULT CoTextStoreACP::GetActiveView(TsViewCookie* view)
{
    if (!view)
        return E_INVALIDARG;
    *view = 0;
    return S_OK;
}

HRESULT CoTextStoreACP::GetTextExt(TsViewCookie view, LONG, LONG, RECT* onScreen, BOOL* isClipped)
{
    if (!onScreen || !isClipped || view)
        return E_INVALIDARG;
    if (!m_window)
        return TS_E_NOLAYOUT;
    if (!CanRead())
        return TS_E_NOLOCK;
    RECT client;
    POINT corner = {};
    if (!GetClientRect(m_window, &client) || !ClientToScreen(m_window, &corner))
        return TS_E_NOLAYOUT;
    *isClipped = m_extent.left < client.left || m_extent.top < client.top || m_extent.right > client.right ||
                 m_extent.bottom > client.bottom;
    *onScreen = {m_extent.left + corner.x, m_extent.top + corner.y, m_extent.right + corner.x,
                 m_extent.bottom + corner.y};
    return S_OK;
}

HRESULT CoTextStoreACP::GetScreenExt(TsViewCookie view, RECT* onScreen)
{
    if (!onScreen)
        return E_INVALIDARG;
    *onScreen = {};
    if (view)
        return E_INVALIDARG;
    RECT client;
    POINT corner = {};
    if (!m_window || !GetClientRect(m_window, &client) || !ClientToScreen(m_window, &corner))
        return TS_E_NOLAYOUT;
    *onScreen = {corner.x, corner.y, client.right + corner.x, client.bottom + corner.y};
    return S_OK;
}

HRESULT CoTextStoreACP::GetWnd(TsViewCookie view, HWND* window)
{
    if (view || !window)
        return E_INVALIDARG;
    *window = m_window;
    return S_OK;
}

// ---------------------------------------------------------------------------------------- compositions

HRESULT CoTextStoreACP::OnStartComposition(ITfCompositionView*, BOOL* isAccepted)
{
    if (!std::exchange(m_isComposing, true))
    {
        m_hasClasses = false;
        m_isInterim = false;
    }
    if (isAccepted)
        *isAccepted = TRUE;
    return S_OK;
}

HRESULT CoTextStoreACP::OnUpdateComposition(ITfCompositionView* composition, ITfRange* newRange)
{
    const Com<ITfRange> oldRange = GetRange(composition);
    Extent before, now;
    if (!oldRange || !newRange || !GetExtent(newRange, &now))
        return S_OK;
    if (!GetExtent(oldRange.get(), &before))
        before = {-1, -1};
    now.start = Within(now.start);
    if (now.start > before.start && now.length < before.length)
        m_caret = std::max(m_caret, now.start);
    m_composition = Text(now.start, now.length).substr(0, IME_TEXT_SIZE - 1);
    m_compositionStart = now.start;
    m_compositionEnd = now.start + static_cast<LONG>(m_composition.size());
    return S_OK;
}

HRESULT CoTextStoreACP::OnEndComposition(ITfCompositionView* composition)
{
    Extent last;
    if (!GetExtent(GetRange(composition).get(), &last))
        last = {0, 0};
    if (last.length)
        m_caret = m_end;
    m_isComposing = false;
    m_composition.clear();
    m_hasClasses = false;
    m_isInterim = false;
    m_compositionStart = m_compositionEnd = Within(Within(last.start) + Within(last.length));
    return S_OK;
}

void CoTextStoreACP::RecordAttributes(ITfContext* context, TfEditCookie cookie, IEnumTfRanges& changed)
{
    ITfProperty* property = nullptr;
    if (FAILED(context->GetProperty(GUID_PROP_ATTRIBUTE, &property)) || !property)
        return;
    const Com<ITfProperty> holder(property);
    const auto record = [&](ITfRange* range)
    {
        Extent extent;
        uint32_t attribute = 0;
        if (!GetExtent(range, &extent) || !extent.length || extent.start > m_compositionEnd ||
            extent.length > m_compositionEnd - extent.start || !GetAttributeClass(*property, cookie, range, &attribute))
            return;
        const size_t start = std::min<size_t>(static_cast<size_t>(extent.start), m_classes.size());
        const size_t end = std::min<size_t>(start + static_cast<size_t>(extent.length), m_classes.size());
        std::fill(m_classes.begin() + start, m_classes.begin() + end, attribute);
        m_hasClasses = true;
    };
    ForEachRange(changed,
                 [&](ITfRange* range)
                 {
                     IEnumTfRanges* within = nullptr;
                     if (SUCCEEDED(property->EnumRanges(cookie, &within, range)) && within)
                         ForEachRange(*Com<IEnumTfRanges>(within), record);
                 });
}

// A clause is as long as places are the same to the method.
Array<ImeClause> CoTextStoreACP::GetClauses() const
{
    Array<ImeClause> clauses;
    if (!m_hasClasses)
        return clauses;
    const size_t end = std::min<size_t>(static_cast<size_t>(m_compositionEnd), m_classes.size());
    for (size_t i = static_cast<size_t>(m_compositionStart); i < end; ++i)
    {
        const uint32_t place = static_cast<uint32_t>(i);
        if (clauses.IsEmpty() || clauses.Last().attribute != m_classes[i])
            clauses.Add(ImeClause{place, place, m_classes[i]});
        clauses.Last().end = place + 1;
    }
    return clauses;
}

ImeCompositionRecord* CoTextStoreACP::MakeSnapshot() const
{
    return ImeTextMakeRecord({static_cast<uint32_t>(m_start), static_cast<uint32_t>(m_end),
                              static_cast<uint32_t>(m_caret), m_isComposing, m_isInterim},
                             m_text, GetClauses());
}

// ---------------------------------------------------------------------------------------- the data object

HRESULT CtfDataOjb::GetData(FORMATETC* format, STGMEDIUM* medium)
{
    if (!format || !medium || format->cfFormat != CF_UNICODETEXT)
        return E_INVALIDARG;
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE | GMEM_DDESHARE, (m_text.size() + 1) * sizeof(WCHAR));
    if (!block)
        return E_OUTOFMEMORY;
    medium->tymed = TYMED_HGLOBAL;
    medium->hGlobal = block;
    medium->pUnkForRelease = nullptr;
    FORMATETC own = {CF_UNICODETEXT, nullptr, DVASPECT_CONTENT, -1, TYMED_HGLOBAL};
    return GetDataHere(&own, medium);
}

HRESULT CtfDataOjb::GetDataHere(FORMATETC* format, STGMEDIUM* medium)
{
    if (!format || !medium)
        return E_INVALIDARG;
    if (format->cfFormat != CF_UNICODETEXT)
        return DV_E_FORMATETC;
    if (medium->tymed != TYMED_HGLOBAL)
        return DV_E_TYMED;
    const size_t bytes = (m_text.size() + 1) * sizeof(WCHAR);
    if (GlobalSize(medium->hGlobal) < bytes)
        return STG_E_MEDIUMFULL;
    void* const block = GlobalLock(medium->hGlobal);
    if (!block)
        return E_FAIL;
    std::memcpy(block, m_text.c_str(), bytes);
    GlobalUnlock(medium->hGlobal);
    return S_OK;
}

HRESULT CtfDataOjb::QueryGetData(FORMATETC* format)
{
    if (!format)
        return E_INVALIDARG;
    if (!(format->dwAspect & DVASPECT_CONTENT))
        return DV_E_DVASPECT;
    return format->cfFormat == CF_UNICODETEXT && format->tymed & TYMED_HGLOBAL ? S_OK : DV_E_TYMED;
}

HRESULT CtfDataOjb::GetCanonicalFormatEtc(FORMATETC*, FORMATETC* canonical)
{
    if (!canonical)
        return E_INVALIDARG;
    canonical->ptd = nullptr;
    return DATA_S_SAMEFORMATETC;
}

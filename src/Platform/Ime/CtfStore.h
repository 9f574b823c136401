// The store through which text services see the focused text field and edit it.
//
// It keeps a copy of the field's text. Whoever reads or changes that holds the lock; after each edit the whole text goes
// to the field as one record.
#pragma once

#include "Platform/Ime/ImeInt.h"
#include "Win/TextServices.h"

#include <array>

class CoTextStoreACP final : public ComObject<ITextStoreACP, ITfContextOwnerCompositionSink>
{
public:
    CoTextStoreACP(HWND window, TfGuidAtom noModeBias);

    // Of the game. The first two do nothing while the store is locked.
    void SetFieldText(std::u16string_view text);
    void SetFieldSelection(uint32_t caret, uint32_t oneEnd, uint32_t otherEnd);
    void SetExtent(const RECT& extent) { m_extent = extent; }
    void ForgetComposition() { m_isComposing = false; }

    // What an edit changed, as it is reported to the field.
    void RecordAttributes(ITfContext* context, TfEditCookie cookie, IEnumTfRanges& changed);
    ImeCompositionRecord* MakeSnapshot() const;

    // --- ITextStoreACP ---
    HRESULT AdviseSink(const GUID& interfaceId, IUnknown* sink, DWORD mask) override;
    HRESULT UnadviseSink(IUnknown* sink) override;
    HRESULT RequestLock(DWORD flags, HRESULT* result) override;
    HRESULT GetStatus(TS_STATUS* status) override;
    HRESULT QueryInsert(LONG start, LONG end, ULONG count, LONG* newStart, LONG* newEnd) override;
    HRESULT GetSelection(ULONG index, ULONG count, TS_SELECTION_ACP* selections, ULONG* fetched) override;
    HRESULT SetSelection(ULONG count, const TS_SELECTION_ACP* selections) override;
    HRESULT GetText(LONG start, LONG end, WCHAR* text, ULONG size, ULONG* length, TS_RUNINFO* runs, ULONG runSize,
                    ULONG* runCount, LONG* next) override;
    HRESULT SetText(DWORD flags, LONG start, LONG end, const WCHAR* text, ULONG count, TS_TEXTCHANGE* change) override;
    HRESULT GetFormattedText(LONG start, LONG end, IDataObject** data) override;
    HRESULT GetEmbedded(LONG, const GUID&, const GUID&, IUnknown**) override { return E_NOTIMPL; }
    HRESULT QueryInsertEmbedded(const GUID* service, const FORMATETC* format, BOOL* isInsertable) override;
    HRESULT InsertEmbedded(DWORD, LONG, LONG, IDataObject*, TS_TEXTCHANGE*) override { return E_NOTIMPL; }
    HRESULT InsertTextAtSelection(DWORD flags, const WCHAR* text, ULONG count, LONG* start, LONG* end,
                                  TS_TEXTCHANGE* change) override;
    HRESULT InsertEmbeddedAtSelection(DWORD, IDataObject*, LONG*, LONG*, TS_TEXTCHANGE*) override { return E_NOTIMPL; }
    HRESULT RequestSupportedAttrs(DWORD flags, ULONG count, const GUID* attributes) override;
    HRESULT RequestAttrsAtPosition(LONG position, ULONG count, const GUID* attributes, DWORD flags) override;
    HRESULT RequestAttrsTransitioningAtPosition(LONG, ULONG, const GUID*, DWORD) override { return E_NOTIMPL; }
    HRESULT FindNextAttrTransition(LONG, LONG, ULONG, const GUID*, DWORD, LONG*, BOOL*, LONG*) override
    {
        return E_NOTIMPL;
    }
    HRESULT RetrieveRequestedAttrs(ULONG count, TS_ATTRVAL* values, ULONG* fetched) override;
    HRESULT GetEndACP(LONG* end) override;
    HRESULT GetActiveView(TsViewCookie* view) override;
    HRESULT GetACPFromPoint(TsViewCookie, const POINT*, DWORD, LONG*) override { return E_NOTIMPL; }
    HRESULT GetTextExt(TsViewCookie view, LONG start, LONG end, RECT* onScreen, BOOL* isClipped) override;
    HRESULT GetScreenExt(TsViewCookie view, RECT* onScreen) override;
    HRESULT GetWnd(TsViewCookie view, HWND* window) override;

    // --- ITfContextOwnerCompositionSink ---
    HRESULT OnStartComposition(ITfCompositionView* composition, BOOL* isAccepted) override;
    HRESULT OnUpdateComposition(ITfCompositionView* composition, ITfRange* newRange) override;
    HRESULT OnEndComposition(ITfCompositionView* composition) override;

private:
    LONG Length() const { return static_cast<LONG>(m_text.Count()) - 1; }
    LONG Within(LONG position) const { return std::clamp(position, LONG{0}, Length()); }
    std::u16string_view Text(LONG start, LONG length) const;
    bool CanRead() const { return m_isLocked && m_lockFlags & TS_LF_READ; }
    void Lock(DWORD flags);
    void Unlock();
    void Replace(const WCHAR* text, ULONG count, TS_TEXTCHANGE* change);     // what is selected
    Array<ImeClause> GetClauses() const;

    const HWND m_window;

    Com<IUnknown> m_sinkIdentity;
    Com<ITextStoreACPSink> m_sink;
    Com<ITextStoreACPServices> m_services;
    DWORD m_sinkMask = 0;

    bool m_isLocked = false;
    DWORD m_lockFlags = 0;
    bool m_isWriteWanted = false;     // when the lock is given back
    bool m_hasNewText = false;        // since the lock was taken

    struct Attribute
    {
        GUID id;
        VARIANT value;
        bool isRequested;
    };
    std::array<Attribute, 3> m_attributes;

    bool m_isComposing = false;
    std::u16string m_composition;
    LONG m_compositionStart = 0;
    LONG m_compositionEnd = 0;

    // What each place of the text is to the input method. Further back nothing is known.
    std::array<uint32_t, 256> m_classes = {};
    bool m_hasClasses = false;     // of the current composition

    Array<char16_t> m_text = Array<char16_t>(ArrayStep{256});     // ends with a terminator
    LONG m_start = 0;                                             // of the selection, always within the text
    LONG m_end = 0;
    LONG m_caret = 0;
    bool m_isInterim = false;     // one character that is still being made
    RECT m_extent = {};           // of the field, in the window
};

// Hands a text over to whoever wants to paste it.
class CtfDataOjb final : public ComObject<IDataObject>
{
public:
    explicit CtfDataOjb(std::u16string_view text) : m_text(text) {}

    HRESULT GetData(FORMATETC* format, STGMEDIUM* medium) override;
    HRESULT GetDataHere(FORMATETC* format, STGMEDIUM* medium) override;
    HRESULT QueryGetData(FORMATETC* format) override;
    HRESULT GetCanonicalFormatEtc(FORMATETC* format, FORMATETC* canonical) override;
    HRESULT SetData(FORMATETC*, STGMEDIUM*, BOOL) override { return E_NOTIMPL; }
    HRESULT EnumFormatEtc(DWORD, IEnumFORMATETC**) override { return E_NOTIMPL; }
    HRESULT DAdvise(FORMATETC*, DWORD, IAdviseSink*, DWORD*) override { return E_NOTIMPL; }
    HRESULT DUnadvise(DWORD) override { return E_NOTIMPL; }
    HRESULT EnumDAdvise(IEnumSTATDATA**) override { return E_NOTIMPL; }

private:
    const std::u16string m_text;
};

// Text services: input methods that read and edit a program's text themselves, through a store that stands for it.
//
// The objects are the system's, found by their classes (Com.h). This system has none, so a program's start with them
// fails, and input methods are those of Imm.h; tests bring objects of their own. Everything happens on the thread that
// activated the thread manager. Positions count 16-bit units of the text.
#pragma once

#include "Win/Com.h"
#include "Win/System.h"
#include "Win/Unknown.h"
#include "Win/Window.h"

#include <string>

struct VARIANT
{
    WORD vt;
    union
    {
        LONG lVal;
        int16_t boolVal;
    };
};
constexpr WORD VT_EMPTY = 0;
constexpr WORD VT_I4 = 3;
constexpr WORD VT_BOOL = 11;

using TfClientId = DWORD;
using TfEditCookie = DWORD;
using TfGuidAtom = DWORD;

// ---------------------------------------------------------------------------------------- the text and its parts

struct ITfRange : IUnknown
{
};
struct ITfRangeACP : ITfRange
{
    virtual HRESULT GetExtent(LONG* start, LONG* length) = 0;
};
struct IEnumTfRanges : IUnknown
{
    virtual HRESULT Next(ULONG count, ITfRange** ranges, ULONG* fetched) = 0;     // S_FALSE when there were fewer
};
struct ITfProperty : IUnknown
{
    virtual HRESULT EnumRanges(TfEditCookie cookie, IEnumTfRanges** ranges, ITfRange* within) = 0;
    virtual HRESULT GetValue(TfEditCookie cookie, ITfRange* range, VARIANT* value) = 0;
};
struct ITfContext : IUnknown
{
    virtual HRESULT GetProperty(const GUID& property, ITfProperty** found) = 0;
};
struct ITfEditRecord : IUnknown
{
    virtual HRESULT GetTextAndPropertyUpdates(DWORD flags, const GUID** properties, ULONG count,
                                              IEnumTfRanges** changed) = 0;
};
struct ITfTextEditSink : IUnknown
{
    virtual HRESULT OnEndEdit(ITfContext* context, TfEditCookie cookie, ITfEditRecord* record) = 0;
};

struct ITfCompositionView : IUnknown
{
    virtual HRESULT GetRange(ITfRange** range) = 0;
};
struct ITfContextOwnerCompositionSink : IUnknown
{
    virtual HRESULT OnStartComposition(ITfCompositionView* composition, BOOL* isAccepted) = 0;
    virtual HRESULT OnUpdateComposition(ITfCompositionView* composition, ITfRange* newRange) = 0;     // may be null
    virtual HRESULT OnEndComposition(ITfCompositionView* composition) = 0;
};
struct ITfContextOwnerCompositionServices : IUnknown
{
    virtual HRESULT TerminateComposition(ITfCompositionView* composition) = 0;     // null for all
};

// ---------------------------------------------------------------------------------------- the text store

constexpr DWORD TS_LF_SYNC = 1;
constexpr DWORD TS_LF_READ = 2;
constexpr DWORD TS_LF_READWRITE = 6;
constexpr HRESULT TS_S_ASYNC = 0x00040300;
constexpr HRESULT TS_E_INVALIDPOS = static_cast<HRESULT>(0x80040200);
constexpr HRESULT TS_E_NOLOCK = static_cast<HRESULT>(0x80040201);
constexpr HRESULT TS_E_NOLAYOUT = static_cast<HRESULT>(0x80040206);
constexpr HRESULT TS_E_SYNCHRONOUS = static_cast<HRESULT>(0x80040208);
constexpr HRESULT CONNECT_E_NOCONNECTION = static_cast<HRESULT>(0x80040200);
constexpr HRESULT CONNECT_E_ADVISELIMIT = static_cast<HRESULT>(0x80040201);

struct TS_STATUS
{
    DWORD dwDynamicFlags;
    DWORD dwStaticFlags;
};
constexpr DWORD TS_SS_REGIONS = 2;

enum TsActiveSelEnd
{
    TS_AE_NONE,
    TS_AE_START,
    TS_AE_END
};
struct TS_SELECTION_ACP
{
    LONG acpStart;
    LONG acpEnd;
    struct
    {
        TsActiveSelEnd ase;
        BOOL fInterimChar;
    } style;
};
constexpr ULONG TS_DEFAULT_SELECTION = ~0u;

struct TS_RUNINFO
{
    ULONG uCount;
    DWORD type;
};
constexpr DWORD TS_RT_PLAIN = 0;

struct TS_TEXTCHANGE
{
    LONG acpStart;
    LONG acpOldEnd;
    LONG acpNewEnd;
};
constexpr DWORD TS_IAS_NOQUERY = 1;
constexpr DWORD TS_IAS_QUERYONLY = 2;

struct TS_ATTRVAL
{
    GUID idAttr;
    DWORD dwOverlapId;
    VARIANT varValue;
};
using TsViewCookie = DWORD;
constexpr DWORD TS_LC_CHANGE = 1;

struct ITextStoreACPSink : IUnknown
{
    virtual HRESULT OnLayoutChange(DWORD change, TsViewCookie view) = 0;
    virtual HRESULT OnLockGranted(DWORD flags) = 0;
};
struct ITextStoreACPServices : IUnknown
{
};

struct IDataObject;
struct ITextStoreACP : IUnknown
{
    virtual HRESULT AdviseSink(const GUID& interfaceId, IUnknown* sink, DWORD mask) = 0;
    virtual HRESULT UnadviseSink(IUnknown* sink) = 0;
    virtual HRESULT RequestLock(DWORD flags, HRESULT* result) = 0;
    virtual HRESULT GetStatus(TS_STATUS* status) = 0;
    virtual HRESULT QueryInsert(LONG start, LONG end, ULONG count, LONG* newStart, LONG* newEnd) = 0;
    virtual HRESULT GetSelection(ULONG index, ULONG count, TS_SELECTION_ACP* selections, ULONG* fetched) = 0;
    virtual HRESULT SetSelection(ULONG count, const TS_SELECTION_ACP* selections) = 0;
    virtual HRESULT GetText(LONG start, LONG end, WCHAR* text, ULONG size, ULONG* length, TS_RUNINFO* runs,
                            ULONG runSize, ULONG* runCount, LONG* next) = 0;
    virtual HRESULT SetText(DWORD flags, LONG start, LONG end, const WCHAR* text, ULONG count,
                            TS_TEXTCHANGE* change) = 0;
    virtual HRESULT GetFormattedText(LONG start, LONG end, IDataObject** data) = 0;
    virtual HRESULT GetEmbedded(LONG position, const GUID& service, const GUID& interfaceId, IUnknown** object) = 0;
    virtual HRESULT QueryInsertEmbedded(const GUID* service, const struct FORMATETC* format, BOOL* isInsertable) = 0;
    virtual HRESULT InsertEmbedded(DWORD flags, LONG start, LONG end, IDataObject* data, TS_TEXTCHANGE* change) = 0;
    virtual HRESULT InsertTextAtSelection(DWORD flags, const WCHAR* text, ULONG count, LONG* start, LONG* end,
                                          TS_TEXTCHANGE* change) = 0;
    virtual HRESULT InsertEmbeddedAtSelection(DWORD flags, IDataObject* data, LONG* start, LONG* end,
                                              TS_TEXTCHANGE* change) = 0;
    virtual HRESULT RequestSupportedAttrs(DWORD flags, ULONG count, const GUID* attributes) = 0;
    virtual HRESULT RequestAttrsAtPosition(LONG position, ULONG count, const GUID* attributes, DWORD flags) = 0;
    virtual HRESULT RequestAttrsTransitioningAtPosition(LONG position, ULONG count, const GUID* attributes,
                                                        DWORD flags) = 0;
    virtual HRESULT FindNextAttrTransition(LONG start, LONG halt, ULONG count, const GUID* attributes, DWORD flags,
                                           LONG* next, BOOL* isFound, LONG* offset) = 0;
    virtual HRESULT RetrieveRequestedAttrs(ULONG count, TS_ATTRVAL* values, ULONG* fetched) = 0;
    virtual HRESULT GetEndACP(LONG* end) = 0;
    virtual HRESULT GetActiveView(TsViewCookie* view) = 0;
    virtual HRESULT GetACPFromPoint(TsViewCookie view, const POINT* onScreen, DWORD flags, LONG* position) = 0;
    virtual HRESULT GetTextExt(TsViewCookie view, LONG start, LONG end, RECT* onScreen, BOOL* isClipped) = 0;
    virtual HRESULT GetScreenExt(TsViewCookie view, RECT* onScreen) = 0;
    virtual HRESULT GetWnd(TsViewCookie view, HWND* window) = 0;
};

// ---------------------------------------------------------------------------------------- data that is handed over

struct FORMATETC
{
    WORD cfFormat;
    void* ptd;     // the device that it was made for
    DWORD dwAspect;
    LONG lindex;
    DWORD tymed;
};
struct STGMEDIUM
{
    DWORD tymed;
    struct WinGlobal* hGlobal;
    IUnknown* pUnkForRelease;
};
constexpr DWORD DVASPECT_CONTENT = 1;
constexpr DWORD TYMED_HGLOBAL = 1;
constexpr HRESULT DATA_S_SAMEFORMATETC = 0x00040130;
constexpr HRESULT DV_E_TYMED = static_cast<HRESULT>(0x80040069);
constexpr HRESULT DV_E_FORMATETC = static_cast<HRESULT>(0x8004006A);
constexpr HRESULT DV_E_DVASPECT = static_cast<HRESULT>(0x8004006B);
constexpr HRESULT STG_E_MEDIUMFULL = static_cast<HRESULT>(0x80030070);

struct IAdviseSink;
struct IEnumFORMATETC;
struct IEnumSTATDATA;
struct IDataObject : IUnknown
{
    virtual HRESULT GetData(FORMATETC* format, STGMEDIUM* medium) = 0;         // a new block
    virtual HRESULT GetDataHere(FORMATETC* format, STGMEDIUM* medium) = 0;     // into the caller's
    virtual HRESULT QueryGetData(FORMATETC* format) = 0;
    virtual HRESULT GetCanonicalFormatEtc(FORMATETC* format, FORMATETC* canonical) = 0;
    virtual HRESULT SetData(FORMATETC* format, STGMEDIUM* medium, BOOL releases) = 0;
    virtual HRESULT EnumFormatEtc(DWORD direction, IEnumFORMATETC** formats) = 0;
    virtual HRESULT DAdvise(FORMATETC* format, DWORD flags, IAdviseSink* sink, DWORD* connection) = 0;
    virtual HRESULT DUnadvise(DWORD connection) = 0;
    virtual HRESULT EnumDAdvise(IEnumSTATDATA** connections) = 0;
};

// ---------------------------------------------------------------------------------------- the framework

struct ITfSource : IUnknown
{
    virtual HRESULT AdviseSink(const GUID& interfaceId, IUnknown* sink, DWORD* cookie) = 0;
    virtual HRESULT UnadviseSink(DWORD cookie) = 0;
};

struct ITfDocumentMgr : IUnknown
{
    // The context has a text store of its own when none is given.
    virtual HRESULT CreateContext(TfClientId client, DWORD flags, IUnknown* store, ITfContext** context,
                                  TfEditCookie* cookie) = 0;
    virtual HRESULT Push(ITfContext* context) = 0;
    virtual HRESULT Pop(DWORD flags) = 0;
};
constexpr DWORD TF_POPF_ALL = 1;

struct ITfThreadMgr : IUnknown
{
    virtual HRESULT CreateDocumentMgr(ITfDocumentMgr** document) = 0;
    virtual HRESULT SetFocus(ITfDocumentMgr* document) = 0;
    virtual HRESULT GetGlobalCompartment(struct ITfCompartmentMgr** compartments) = 0;
    virtual HRESULT Deactivate() = 0;
};
struct ITfThreadMgrEx : ITfThreadMgr
{
    virtual HRESULT ActivateEx(TfClientId* client, DWORD flags) = 0;
};
constexpr DWORD TF_TMAE_UIELEMENTENABLEDONLY = 4;     // only methods that leave what they show to the program

struct ITfKeystrokeMgr : IUnknown
{
    virtual HRESULT TestKeyDown(WPARAM key, LPARAM data, BOOL* isEaten) = 0;
    virtual HRESULT TestKeyUp(WPARAM key, LPARAM data, BOOL* isEaten) = 0;
    virtual HRESULT KeyDown(WPARAM key, LPARAM data, BOOL* isEaten) = 0;
    virtual HRESULT KeyUp(WPARAM key, LPARAM data, BOOL* isEaten) = 0;
};
struct ITfMessagePump : IUnknown
{
    virtual HRESULT PeekMessageW(MSG* message, HWND window, UINT first, UINT last, UINT remove, BOOL* result) = 0;
    virtual HRESULT GetMessageW(MSG* message, HWND window, UINT first, UINT last, BOOL* result) = 0;
};

struct ITfCategoryMgr : IUnknown
{
    virtual HRESULT RegisterGUID(const GUID& guid, TfGuidAtom* atom) = 0;
    virtual HRESULT GetGUID(TfGuidAtom atom, GUID* guid) = 0;
};
struct TF_DISPLAYATTRIBUTE
{
    DWORD crText;
    DWORD crBk;
    DWORD lsStyle;
    DWORD bAttr;     // TF_DA_ATTR_INFO: what the text is to the input method, as the attributes of Imm.h
};
struct ITfDisplayAttributeInfo : IUnknown
{
    virtual HRESULT GetAttributeInfo(TF_DISPLAYATTRIBUTE* attribute) = 0;
};
struct ITfDisplayAttributeMgr : IUnknown
{
    virtual HRESULT GetDisplayAttributeInfo(const GUID& guid, ITfDisplayAttributeInfo** info, GUID* owner) = 0;
};

struct ITfInputProcessorProfiles : IUnknown
{
    virtual HRESULT GetCurrentLanguage(LANGID* language) = 0;
};
struct ITfInputProcessorProfileActivationSink : IUnknown
{
    virtual HRESULT OnActivated(DWORD type, LANGID language, const GUID& processor, const GUID& category,
                                const GUID& profile, HKL layout, DWORD flags) = 0;
};
constexpr DWORD TF_PROFILETYPE_INPUTPROCESSOR = 1;
constexpr DWORD TF_IPSINK_FLAG_ACTIVE = 1;

// Values that methods and programs share.
struct ITfCompartment : IUnknown
{
    virtual HRESULT GetValue(VARIANT* value) = 0;
};
struct ITfCompartmentMgr : IUnknown
{
    virtual HRESULT GetCompartment(const GUID& id, ITfCompartment** compartment) = 0;
};
struct ITfCompartmentEventSink : IUnknown
{
    virtual HRESULT OnChange(const GUID& id) = 0;
};

// ---------------------------------------------------------------------------------------- what methods show

struct ITfUIElement : IUnknown
{
    virtual HRESULT GetGUID(GUID* kind) = 0;
};
struct ITfUIElementMgr : IUnknown
{
    virtual HRESULT GetUIElement(DWORD id, ITfUIElement** element) = 0;
};
struct ITfUIElementSink : IUnknown
{
    virtual HRESULT BeginUIElement(DWORD id, BOOL* shows) = 0;     // whether the method shows it by itself
    virtual HRESULT UpdateUIElement(DWORD id) = 0;
    virtual HRESULT EndUIElement(DWORD id) = 0;
};

struct ITfCandidateListUIElement : ITfUIElement
{
    virtual HRESULT GetUpdatedFlags(DWORD* flags) = 0;
    virtual HRESULT GetCount(UINT* count) = 0;
    virtual HRESULT GetSelection(UINT* selection) = 0;
    virtual HRESULT GetString(UINT index, BSTR* text) = 0;
    virtual HRESULT GetPageIndex(UINT* starts, UINT size, UINT* pages) = 0;     // where each page starts
    virtual HRESULT SetPageIndex(UINT* starts, UINT pages) = 0;
    virtual HRESULT GetCurrentPage(UINT* page) = 0;
};
constexpr DWORD TF_CLUIE_PAGEINDEX = 8;

struct ITfCandidateListUIElementBehavior : ITfCandidateListUIElement
{
    virtual HRESULT SetSelection(UINT candidate) = 0;
    virtual HRESULT Abort() = 0;
};
struct ITfReadingInformationUIElement : ITfUIElement
{
    virtual HRESULT GetString(BSTR* reading) = 0;
    virtual HRESULT GetErrorIndex(UINT* index) = 0;
    virtual HRESULT IsVerticalOrderPreferred(BOOL* isVertical) = 0;
};

// ---------------------------------------------------------------------------------------- identifiers

#define ID(name, text)                                                                                                 \
    template <>                                                                                                        \
    inline constexpr GUID INTERFACE_ID<name> = GuidOf(text)
ID(IDataObject, "0000010E-0000-0000-C000-000000000046");
ID(ITfThreadMgr, "AA80E801-2021-11D2-93E0-0060B067B86E");
ID(ITfThreadMgrEx, "3E90ADE3-7594-4CB0-BB58-69628F5F458C");
ID(ITfCategoryMgr, "C3ACEFB5-F69D-4905-938F-FCADCF4BE830");
ID(ITfKeystrokeMgr, "AA80E7F0-2021-11D2-93E0-0060B067B86E");
ID(ITfMessagePump, "8F1B8AD8-0B6B-4874-90C5-BD76011E8F7C");
ID(ITfDisplayAttributeMgr, "8DED7393-5DB1-475C-9E71-A39111B0FF67");
ID(ITfInputProcessorProfiles, "1F02B6C5-7842-4EE6-8A0B-9A24183A95CA");
ID(ITfSource, "4EA48A35-60AE-446F-8FD6-E6A8D82459F7");
ID(ITfUIElementMgr, "EA1EA135-19DF-11D7-A6D2-00065B84435C");
ID(ITfUIElementSink, "EA1EA136-19DF-11D7-A6D2-00065B84435C");
ID(ITfCandidateListUIElement, "EA1EA138-19DF-11D7-A6D2-00065B84435C");
ID(ITfReadingInformationUIElement, "EA1EA139-19DF-11D7-A6D2-00065B84435C");
ID(ITfCandidateListUIElementBehavior, "85FAD185-58CE-497A-9460-355366B64B9A");
ID(ITfInputProcessorProfileActivationSink, "71C6E74E-0F28-11D8-A82A-00065B84435C");
ID(ITfCompartmentMgr, "7DCF57AC-18AD-438B-824D-979BFFB74B7C");
ID(ITfCompartmentEventSink, "743ABD5F-F26D-48DF-8CC5-238492419B64");
ID(ITfTextEditSink, "8127D409-CCD3-4683-967A-B43D5B482BF7");
ID(ITextStoreACP, "28888FE3-C2A0-483A-A3EA-8CB1CE51FF3D");
ID(ITextStoreACPSink, "22D44C94-A419-4542-A272-AE26093ECECF");
ID(ITextStoreACPServices, "AA80E901-2021-11D2-93E0-0060B067B86E");
ID(ITfContextOwnerCompositionSink, "5F20AA40-B57A-4F34-96AB-3576F377CC79");
ID(ITfContextOwnerCompositionServices, "86462810-593B-4916-9764-19C08E9CE110");
ID(ITfRangeACP, "057A6296-029B-4154-B79A-0D461D4EA94C");
#undef ID

constexpr GUID CLSID_TF_ThreadMgr = GuidOf("529A9E6B-6587-4F23-AB9E-9C7D683E3C50");
constexpr GUID CLSID_TF_CategoryMgr = GuidOf("A4B544A1-438D-4B41-9325-869523E2D6C7");
constexpr GUID CLSID_TF_DisplayAttributeMgr = GuidOf("3CE74DE4-53D3-4D74-8B83-431B3828BA53");
constexpr GUID CLSID_TF_InputProcessorProfiles = GuidOf("33C53A50-F456-4884-B049-85FD643ECFED");

constexpr GUID GUID_TFCAT_TIP_KEYBOARD = GuidOf("34745C63-B2F0-4784-8B67-5E12C8701A31");
constexpr GUID GUID_PROP_ATTRIBUTE = GuidOf("34B45670-7526-11D2-A147-00105A2799B5");
constexpr GUID GUID_PROP_MODEBIAS = GuidOf("372E0716-974F-40AC-A088-08CDC92EBFBC");
constexpr GUID TSATTRID_Text_Orientation = GuidOf("6BAB707F-8785-4C39-8B52-96F878303FFB");
constexpr GUID TSATTRID_Text_VerticalWriting = GuidOf("6BBA8195-046F-4EA9-B311-97FD66C4274B");

constexpr GUID GUID_COMPARTMENT_KEYBOARD_OPENCLOSE = GuidOf("58273AAD-01BB-4164-95C6-755BA0B5162D");

#include "Platform/Ime/CtfInt.h"

#include <vector>

CtfState g_ctf;

namespace
{
const GUID OPEN_STATES[] = {GUID_COMPARTMENT_KEYBOARD_OPENCLOSE, COMPARTMENT_KOREAN_CONVERSION};

ImeKind KindOf(LANGID language)
{
    return ImeKindFromLayout(language);
}

// ---------------------------------------------------------------------------------------- sinks

// True when it hears from now on.
bool Advise(CtfState::Sink& sink, const GUID& interfaceId, IUnknown* source, IUnknown* object)
{
    sink.object.reset(object);
    sink.source = ComQuery<ITfSource>(source);
    if (sink.source && SUCCEEDED(sink.source->AdviseSink(interfaceId, object, &sink.cookie)))
        return true;
    sink.source.reset();
    return false;
}

void Unadvise(CtfState::Sink& sink)
{
    if (sink.source)
        sink.source->UnadviseSink(sink.cookie);
    sink = {};
}

// ---------------------------------------------------------------------------------------- whether a method is open

bool GetLanguage(LANGID* language)
{
    return g_ctf.profiles && SUCCEEDED(g_ctf.profiles->GetCurrentLanguage(language));
}

bool IsOpen(LANGID language)
{
    const bool isKorean = KindOf(language) == ImeKind::KOREAN;
    int32_t value = 0;
    if (!g_ctf.threadMgr || FAILED(CtfCompartmentGetValue(*g_ctf.threadMgr, OPEN_STATES[isKorean], false, &value)))
        return false;
    return isKorean ? value == 1 : value != 0;
}

void ReportState(LANGID language)
{
    constexpr int32_t FROM_TEXT_SERVICES = 1;
    if (g_ctf.isEnabled && !g_ctf.isShutDown)
        CtfPostRecord({OsInputKind::IME_STATE, FROM_TEXT_SERVICES, 0, IsOpen(language),
                       static_cast<uint32_t>(KindOf(language)), nullptr});
}

void OnCompartmentChanged(const GUID& compartment)
{
    LANGID language = 0;
    if (!GetLanguage(&language))
        return;
    if (KindOf(language) != ImeKind::KOREAN || compartment == COMPARTMENT_KOREAN_CONVERSION)
        ReportState(language);
}

class ProfileSink final : public ComObject<ITfInputProcessorProfileActivationSink>
{
public:
    HRESULT OnActivated(DWORD type, LANGID language, const GUID&, const GUID& category, const GUID& profile, HKL,
                        DWORD flags) override
    {
        if (!(flags & TF_IPSINK_FLAG_ACTIVE) || category != GUID_TFCAT_TIP_KEYBOARD || g_ctf.isShutDown)
            return S_OK;
        if (!(type & TF_PROFILETYPE_INPUTPROCESSOR))
        {
            ReportState(0);
            return S_OK;
        }
        ReportState(language);
        g_ctf.firstNumber = profile == PROFILE_NUMBERS_FROM_0 ? 0 : 1;
        if (g_ctf.compartments)
            for (const GUID& id : OPEN_STATES)
                CtfCompartmentReadvise(*g_ctf.compartments, *g_ctf.threadMgr, id, false);
        return S_OK;
    }
};

// ---------------------------------------------------------------------------------------- candidates and readings

Com<ITfUIElement> GetElement(DWORD id)
{
    const auto elements = ComQuery<ITfUIElementMgr>(g_ctf.threadMgr.get());
    ITfUIElement* element = nullptr;
    if (elements)
        elements->GetUIElement(id, &element);
    return Com<ITfUIElement>(element);
}

bool IsVertical(const GUID& kindOfList)
{
    LANGID language = 0;
    GetLanguage(&language);
    switch (KindOf(language))
    {
    case ImeKind::JAPANESE:
    case ImeKind::TRADITIONAL_CHINESE:
        return true;
    case ImeKind::SIMPLIFIED_CHINESE:
        return kindOfList != PROFILE_HORIZONTAL_CANDIDATES;
    default:
        return false;
    }
}

// Where each page starts. A method that tells more pages than it has candidates tells nothing.
std::vector<UINT> GetPages(ITfCandidateListUIElement& list, UINT count)
{
    UINT pages = 0;
    if (FAILED(list.GetPageIndex(nullptr, 0, &pages)) || pages > count)
        return {};
    std::vector<UINT> starts(pages);
    if (FAILED(list.GetPageIndex(starts.data(), pages, &pages)))
        return {};
    starts.resize(std::min<size_t>(pages, starts.size()));
    return starts;
}

// The game shows at most ten candidates at once, and nine where no method of ten is at work.
void Repaginate(ITfCandidateListUIElement& list)
{
    UINT count = 0;
    if (FAILED(list.GetCount(&count)))
        return;
    std::vector<UINT> starts = GetPages(list, count);
    starts.push_back(count);
    UINT size = IME_PAGE_SIZE - 1;
    for (size_t i = 0; i + 1 < starts.size() && starts[i] < count; ++i)
        if (starts[i + 1] > starts[i] && starts[i + 1] - starts[i] >= IME_PAGE_SIZE)
            size = IME_PAGE_SIZE;
    starts.clear();
    for (UINT start = 0; start < count; start += size)
        starts.push_back(start);
    list.SetPageIndex(starts.data(), static_cast<UINT>(starts.size()));
}

ImeCandidateRecord* MakeCandidates(ITfCandidateListUIElement& list)
{
    constexpr uint32_t SMALLEST_PAGE = 9;
    UINT count = 0, selected = 0, page = 0;
    list.GetCount(&count);
    const bool hasSelection = SUCCEEDED(list.GetSelection(&selected));
    const std::vector<UINT> starts = GetPages(list, count);
    if (FAILED(list.GetCurrentPage(&page)) || page >= starts.size())
        page = 0;
    const UINT start = starts.empty() ? 0 : std::min(starts[page], count);
    const UINT end = page + 1 < starts.size() ? std::min(starts[page + 1], count) : count;

    ImeCandidateRecord* record = ImeMakeCandidates();
    uint32_t written = 0;
    for (UINT i = start; i < end && record->count < IME_PAGE_SIZE; ++i, ++record->count)
    {
        BSTR text = nullptr;
        list.GetString(i, &text);
        written += ImeCopyCandidateString(record->texts + written, text ? text : u"");
        SysFreeString(text);
    }
    record->isVertical = g_ctf.isListVertical;
    record->total = count;
    record->firstNumber = g_ctf.firstNumber;
    record->selected = hasSelection ? static_cast<int32_t>(selected) : -1;
    record->first = start;
    record->pageSize = std::max(record->count, SMALLEST_PAGE);
    record->textBytes = written * static_cast<uint32_t>(sizeof(char16_t));
    return record;
}

ImeReadingRecord* MakeReading(ITfReadingInformationUIElement& reading)
{
    BSTR read = nullptr;
    BOOL isVertical = FALSE;
    UINT error = 0;
    reading.GetString(&read);
    const std::u16string text = read ? read : u"";
    SysFreeString(read);
    reading.IsVerticalOrderPreferred(&isVertical);
    if (FAILED(reading.GetErrorIndex(&error)) || error >= text.size())
        return ImeMakeReading(!isVertical, text, -1);
    return ImeMakeReading(!isVertical, text, static_cast<int32_t>(error));
}

// The game shows what methods have to show, unless it was told to leave that to them.
class ElementSink final : public ComObject<ITfUIElementSink>
{
public:
    HRESULT BeginUIElement(DWORD id, BOOL* shows) override
    {
        *shows = TRUE;
        if (g_ctf.usesSystemUi)
            return S_OK;
        const Com<ITfUIElement> element = GetElement(id);
        if (const auto list = ComQuery<ITfCandidateListUIElement>(element.get()))
        {
            *shows = FALSE;
            GUID kind = {};
            list->GetGUID(&kind);
            g_ctf.list = id;
            g_ctf.isListVertical = IsVertical(kind);
            ++g_ctf.openLists;
        }
        else if (ComQuery<ITfReadingInformationUIElement>(element.get()))
            *shows = FALSE;
        return S_OK;
    }

    HRESULT UpdateUIElement(DWORD id) override
    {
        if (g_ctf.usesSystemUi)
            return S_OK;
        const Com<ITfUIElement> element = GetElement(id);
        if (const auto list = ComQuery<ITfCandidateListUIElement>(element.get()))
        {
            g_ctf.list = id;
            DWORD changes = 0;
            if (SUCCEEDED(list->GetUpdatedFlags(&changes)) && changes & TF_CLUIE_PAGEINDEX)
                Repaginate(*list);
            const bool isFirst = !std::exchange(g_ctf.hasReportedList, true);
            CtfPost(isFirst ? IME_POST_CANDIDATES_OPENED : IME_POST_CANDIDATES_CHANGED, MakeCandidates(*list));
        }
        else if (const auto reading = ComQuery<ITfReadingInformationUIElement>(element.get()))
            CtfPost(IME_POST_READING, MakeReading(*reading));
        return S_OK;
    }

    HRESULT EndUIElement(DWORD id) override
    {
        if (g_ctf.usesSystemUi)
            return S_OK;
        const Com<ITfUIElement> element = GetElement(id);
        if (ComQuery<ITfCandidateListUIElement>(element.get()))
        {
            if (!g_ctf.openLists || --g_ctf.openLists)
                return S_OK;
            g_ctf.hasReportedList = false;
            CtfPost(IME_POST_CANDIDATES_CLOSED, nullptr);
        }
        else if (ComQuery<ITfReadingInformationUIElement>(element.get()))
            CtfPost(IME_POST_READING_CLOSED, nullptr);
        return S_OK;
    }
};

// ---------------------------------------------------------------------------------------- edits

class TextEditSink final : public ComObject<ITfTextEditSink>
{
public:
    explicit TextEditSink(CoTextStoreACP& store) : m_store(&store) { store.AddRef(); }

    HRESULT OnEndEdit(ITfContext* context, TfEditCookie cookie, ITfEditRecord* record) override
    {
        const GUID* properties[] = {&GUID_PROP_ATTRIBUTE};
        IEnumTfRanges* changed = nullptr;
        if (record && SUCCEEDED(record->GetTextAndPropertyUpdates(0, properties, 1, &changed)) && changed)
            m_store->RecordAttributes(context, cookie, *Com<IEnumTfRanges>(changed));
        if (!g_ctf.isShutDown)
            CtfPost(IME_POST_COMPOSITION, m_store->MakeSnapshot());
        return S_OK;
    }

private:
    const Com<CoTextStoreACP> m_store;
};

// ---------------------------------------------------------------------------------------- start

template <typename Interface>
bool Create(const GUID& classId, Com<Interface>& object)
{
    void* created = nullptr;
    if (SUCCEEDED(CoCreateInstance(classId, nullptr, CLSCTX_INPROC_SERVER, INTERFACE_ID<Interface>, &created)))
        object.reset(static_cast<Interface*>(created));
    return object != nullptr;
}

bool CreateDocument(Com<ITfDocumentMgr>& document)
{
    ITfDocumentMgr* created = nullptr;
    const HRESULT result = g_ctf.threadMgr->CreateDocumentMgr(&created);
    document.reset(created);
    return SUCCEEDED(result) && created;
}

void CreateContext()
{
    if (!g_ctf.gameDocument)
        return;
    ITfContext* context = nullptr;
    ITextStoreACP* const store = g_ctf.store.get();
    const HRESULT result = g_ctf.gameDocument->CreateContext(g_ctf.client, 0, store, &context, &g_ctf.editCookie);
    g_ctf.context.reset(context);
    if (SUCCEEDED(result) && context && SUCCEEDED(g_ctf.gameDocument->Push(context)))
        Advise(g_ctf.textEditSink, INTERFACE_ID<ITfTextEditSink>, context, new TextEditSink(*g_ctf.store));
}

void FocusDocument()
{
    if (g_ctf.threadMgr)
        g_ctf.threadMgr->SetFocus(g_ctf.isEnabled ? g_ctf.gameDocument.get() : g_ctf.emptyDocument.get());
}

// A key is passed on only when the method would take it.
using KeyCall = HRESULT (ITfKeystrokeMgr::*)(WPARAM, LPARAM, BOOL*);
bool PassKey(const MSG& key, KeyCall test, KeyCall pass)
{
    ITfKeystrokeMgr* const keys = g_ctf.keystrokeMgr.get();
    BOOL isEaten = FALSE;
    return keys && SUCCEEDED((keys->*test)(key.wParam, key.lParam, &isEaten)) && isEaten &&
           SUCCEEDED((keys->*pass)(key.wParam, key.lParam, &isEaten)) && isEaten;
}
}     // namespace

void CtfPost(UINT message, void* attached)
{
    OsInputPostEntry({g_ime.window, message, 0, 0, attached});
}

void CtfPostRecord(const OsInputRecord& record)
{
    CtfPost(IME_POST_RECORD, new (MemAlloc(sizeof(record))) OsInputRecord(record));
}

bool CtfInitialize()
{
    g_ctf.isShutDown = false;
    CoInitialize(nullptr);
    if (!Create(CLSID_TF_ThreadMgr, g_ctf.threadMgr) || !Create(CLSID_TF_CategoryMgr, g_ctf.categoryMgr))
        return false;
    g_ctf.keystrokeMgr = ComQuery<ITfKeystrokeMgr>(g_ctf.threadMgr.get());
    g_ctf.messagePump = ComQuery<ITfMessagePump>(g_ctf.threadMgr.get());
    if (!g_ctf.messagePump || !Create(CLSID_TF_DisplayAttributeMgr, g_ctf.displayAttributeMgr) ||
        !CreateDocument(g_ctf.emptyDocument))
        return false;
    CreateDocument(g_ctf.gameDocument);
    return Advise(g_ctf.elementSink, INTERFACE_ID<ITfUIElementSink>, g_ctf.threadMgr.get(), new ElementSink) &&
           Create(CLSID_TF_InputProcessorProfiles, g_ctf.profiles) &&
           Advise(g_ctf.profileSink, INTERFACE_ID<ITfInputProcessorProfileActivationSink>, g_ctf.threadMgr.get(),
                  new ProfileSink);
}

void CtfAttachWindow(HWND window)
{
    const auto threadMgr = ComQuery<ITfThreadMgrEx>(g_ctf.threadMgr.get());
    if (!threadMgr)
        return;
    threadMgr->ActivateEx(&g_ctf.client, TF_TMAE_UIELEMENTENABLEDONLY);
    TfGuidAtom noModeBias = 0;
    g_ctf.categoryMgr->RegisterGUID(GUID{}, &noModeBias);
    g_ctf.store.reset(new CoTextStoreACP(window, noModeBias));
    CreateContext();
    g_ctf.compartments = CtfCompartmentCreate(OnCompartmentChanged);
    for (const GUID& id : OPEN_STATES)
        CtfCompartmentAdvise(*g_ctf.compartments, *g_ctf.threadMgr, id, false);
}

void CtfShutdown()
{
    if (std::exchange(g_ctf.isShutDown, true))
        return;
    Unadvise(g_ctf.textEditSink);
    g_ctf.context.reset();
    g_ctf.store.reset();
    g_ctf.displayAttributeMgr.reset();
    g_ctf.emptyDocument.reset();
    if (g_ctf.gameDocument)
        g_ctf.gameDocument->Pop(TF_POPF_ALL);
    g_ctf.gameDocument.reset();
    g_ctf.messagePump.reset();
    g_ctf.keystrokeMgr.reset();
    g_ctf.categoryMgr.reset();
    Unadvise(g_ctf.elementSink);
    Unadvise(g_ctf.profileSink);
    if (g_ctf.compartments)
        CtfCompartmentUnadviseAll(*g_ctf.compartments);
    g_ctf.compartments.reset();
    g_ctf.profiles.reset();
    if (g_ctf.threadMgr)
        g_ctf.threadMgr->Deactivate();
    g_ctf = {};
    CoUninitialize();
}

// ---------------------------------------------------------------------------------------- focus

void CtfEnable()
{
    g_ctf.isEnabled = true;
    FocusDocument();
    LANGID language = 0;
    if (GetLanguage(&language))
        ReportState(language);
}

void CtfDisable()
{
    g_ctf.isEnabled = false;
    FocusDocument();
}

void CtfFocusDocument()
{
    FocusDocument();
}

// ---------------------------------------------------------------------------------------- commands

bool CtfSelectCandidate(uint32_t candidate)
{
    if (!g_ctf.hasReportedList)
        return true;
    const auto list = ComQuery<ITfCandidateListUIElementBehavior>(GetElement(g_ctf.list).get());
    return list && SUCCEEDED(list->SetSelection(candidate));
}

void CtfAbortCandidates()
{
    if (const auto list = ComQuery<ITfCandidateListUIElementBehavior>(GetElement(g_ctf.list).get()))
        list->Abort();
}

void CtfSetSystemUi(bool gameDraws)
{
    if (g_ctf.usesSystemUi != gameDraws)
        return;
    CtfTerminateComposition();
    g_ctf.usesSystemUi = !gameDraws;
}

void CtfTerminateComposition()
{
    if (g_ctf.store)
        g_ctf.store->ForgetComposition();
    if (const auto services = ComQuery<ITfContextOwnerCompositionServices>(g_ctf.context.get()))
        services->TerminateComposition(nullptr);
}

// ---------------------------------------------------------------------------------------- the message loop

bool CtfPumpPeek(MSG* message, BOOL* result)
{
    return g_ctf.messagePump && g_ctf.messagePump->PeekMessageW(message, 0, 0, 0, PM_NOREMOVE, result) == S_OK;
}

bool CtfPumpGet(MSG* message, BOOL* result)
{
    return g_ctf.messagePump && g_ctf.messagePump->GetMessageW(message, 0, 0, 0, result) == S_OK;
}

bool CtfKeyDown(const MSG& message)
{
    return PassKey(message, &ITfKeystrokeMgr::TestKeyDown, &ITfKeystrokeMgr::KeyDown);
}

bool CtfKeyUp(const MSG& message)
{
    return PassKey(message, &ITfKeystrokeMgr::TestKeyUp, &ITfKeystrokeMgr::KeyUp);
}

// ---------------------------------------------------------------------------------------- the focused text field

void CtfSetText(const char16_t* text, uint32_t count)
{
    if (g_ctf.store)
        g_ctf.store->SetFieldText({text, count - 1});
}

void CtfSetSelection(uint32_t caret, uint32_t oneEnd, uint32_t otherEnd)
{
    if (g_ctf.store)
        g_ctf.store->SetFieldSelection(caret, oneEnd, otherEnd);
}

void CtfSetTextExtent(const RECT& extent)
{
    if (g_ctf.store)
        g_ctf.store->SetExtent(extent);
}

// The system's text services as a test plays them: their objects, and an input method that edits the text of whoever
// started them.
#pragma once

#include "Win/TextServices.h"

#include <functional>
#include <map>
#include <vector>

class TextFramework
{
public:
    // From now on the system has them. The start can fail at its n-th step.
    explicit TextFramework(int failingStep = 0) : m_failingStep(failingStep)
    {
        s_current = this;
        WinProvideClass(CLSID_TF_ThreadMgr,
                        []() -> void* { return s_current->Give<ITfThreadMgr>(new Manager(*s_current)); });
        WinProvideClass(CLSID_TF_CategoryMgr,
                        []() -> void* { return s_current->Give<ITfCategoryMgr>(new Categories); });
        WinProvideClass(CLSID_TF_DisplayAttributeMgr,
                        []() -> void* { return s_current->Give<ITfDisplayAttributeMgr>(new Attributes); });
        WinProvideClass(CLSID_TF_InputProcessorProfiles,
                        []() -> void* { return s_current->Give<ITfInputProcessorProfiles>(new Profiles(*s_current)); });
    }
    ~TextFramework()
    {
        for (const GUID& id :
             {CLSID_TF_ThreadMgr, CLSID_TF_CategoryMgr, CLSID_TF_DisplayAttributeMgr, CLSID_TF_InputProcessorProfiles})
            WinProvideClass(id, nullptr);
        EXPECT_EQ(m_objects, 0) << "objects of the framework that nobody gave back";
    }

    LANGID language = 0x0411;
    std::function<bool(WPARAM key, bool down)> takesKey = [](WPARAM, bool) { return false; };
    bool hasFocus = false;     // the document with the text

    // --- Text: what runs in a session holds the lock, and the program hears of the edit afterwards.

    using Session = std::function<void(ITextStoreACP& store)>;
    HRESULT Lock(DWORD flags, Session session)
    {
        m_sessions.push_back(std::move(session));
        HRESULT result = E_FAIL;
        const HRESULT asked = m_store->RequestLock(flags, &result);
        return FAILED(asked) ? asked : result;
    }

    void DropSessions() { m_sessions.clear(); }
    ITextStoreACP& Store() { return *m_store; }

    // A part of the text with the class of its display attribute.
    struct Marked
    {
        LONG start, length;
        uint32_t look;
    };
    void Edit(Session session, std::vector<Marked> marks = {})
    {
        Lock(TS_LF_READWRITE | TS_LF_SYNC, std::move(session));
        m_marks = std::move(marks);
        const Com<ITfEditRecord> record(new EditRecord(*this));
        m_context->Tell<ITfTextEditSink>([&](auto& sink) { sink.OnEndEdit(m_context, COOKIE, record.get()); });
    }

    // The text takes the place of the last composition or, at the start, of the selection.
    void Compose(const std::u16string& text, std::vector<Marked> marks = {})
    {
        const auto owner = ComQuery<ITfContextOwnerCompositionSink>(m_store.get());
        const Com<ITfCompositionView> view(new View(*this));
        Edit(
            [&](ITextStoreACP& store)
            {
                if (!std::exchange(m_isComposing, true))
                {
                    TS_SELECTION_ACP selection = {};
                    ULONG fetched = 0;
                    store.GetSelection(TS_DEFAULT_SELECTION, 1, &selection, &fetched);
                    m_composed = {selection.acpStart, selection.acpEnd - selection.acpStart, 0};
                    BOOL isAccepted = FALSE;
                    owner->OnStartComposition(view.get(), &isAccepted);
                    EXPECT_TRUE(isAccepted);
                }
                const LONG length = static_cast<LONG>(text.size()), end = m_composed.start + length;
                TS_TEXTCHANGE change = {};
                store.SetText(0, m_composed.start, m_composed.start + m_composed.length, text.data(),
                              static_cast<ULONG>(length), &change);
                EXPECT_EQ(change.acpNewEnd, end);
                const Com<ITfRange> range(new Range({m_composed.start, length, 0}));
                owner->OnUpdateComposition(view.get(), range.get());
                m_composed.length = length;
                const TS_SELECTION_ACP caret = {end, end, {TS_AE_END, FALSE}};
                store.SetSelection(1, &caret);
            },
            std::move(marks));
    }
    void EndComposition()
    {
        if (!std::exchange(m_isComposing, false))
            return;
        const Com<ITfCompositionView> view(new View(*this));
        Edit([&](ITextStoreACP& store)
             { ComQuery<ITfContextOwnerCompositionSink>(&store)->OnEndComposition(view.get()); });
    }

    // --- What the method shows, and how it stands

    class List final : public ComObject<ITfCandidateListUIElementBehavior>
    {
    public:
        std::vector<std::u16string> texts;
        std::vector<UINT> pages = {0};
        UINT selected = 0, page = 0;
        DWORD changes = 0;
        bool isAborted = false;

        HRESULT QueryInterface(const GUID& interfaceId, void** object) override
        {
            return ComObject::QueryInterface(interfaceId == INTERFACE_ID<ITfCandidateListUIElement>
                                                 ? INTERFACE_ID<ITfCandidateListUIElementBehavior>
                                                 : interfaceId,
                                             object);
        }
        HRESULT GetGUID(GUID* kind) override { return *kind = {}, S_OK; }
        HRESULT GetUpdatedFlags(DWORD* flags) override { return *flags = changes, S_OK; }
        HRESULT GetCount(UINT* count) override { return *count = static_cast<UINT>(texts.size()), S_OK; }
        HRESULT GetSelection(UINT* selection) override { return *selection = selected, S_OK; }
        HRESULT GetString(UINT index, BSTR* text) override
        {
            return *text = SysAllocString(texts.at(index).c_str()), S_OK;
        }
        HRESULT GetCurrentPage(UINT* current) override { return *current = page, S_OK; }
        HRESULT GetPageIndex(UINT* starts, UINT size, UINT* count) override
        {
            std::copy_n(pages.data(), std::min<size_t>(size, pages.size()), starts);
            *count = static_cast<UINT>(pages.size());
            return S_OK;
        }
        HRESULT SetPageIndex(UINT* starts, UINT count) override { return pages.assign(starts, starts + count), S_OK; }
        HRESULT SetSelection(UINT candidate) override { return selected = candidate, S_OK; }
        HRESULT Abort() override { return isAborted = true, S_OK; }
    };
    class Reading final : public ComObject<ITfReadingInformationUIElement>
    {
    public:
        HRESULT GetGUID(GUID* kind) override { return *kind = {}, S_OK; }
        HRESULT GetString(BSTR* reading) override { return *reading = SysAllocString(u"shi"), S_OK; }
        HRESULT GetErrorIndex(UINT* index) override { return *index = 1, S_OK; }
        HRESULT IsVerticalOrderPreferred(BOOL* isVertical) override { return *isVertical = TRUE, S_OK; }
    };

    // Answers whether the method shows the element by itself.
    bool Show(DWORD id, ITfUIElement& element)
    {
        element.AddRef();
        m_elements[id].reset(&element);
        BOOL shows = TRUE;
        m_manager->Tell<ITfUIElementSink>([&](auto& sink) { sink.BeginUIElement(id, &shows); });
        return shows;
    }
    void Update(DWORD id)
    {
        m_manager->Tell<ITfUIElementSink>([&](auto& sink) { sink.UpdateUIElement(id); });
    }
    void Hide(DWORD id)
    {
        m_manager->Tell<ITfUIElementSink>([&](auto& sink) { sink.EndUIElement(id); });
        m_elements.erase(id);
    }
    void Activate(const GUID& profile, DWORD type = TF_PROFILETYPE_INPUTPROCESSOR)
    {
        m_manager->Tell<ITfInputProcessorProfileActivationSink>(
            [&](auto& sink)
            { sink.OnActivated(type, language, {}, GUID_TFCAT_TIP_KEYBOARD, profile, 0, TF_IPSINK_FLAG_ACTIVE); });
    }
    void SetCompartment(const GUID& id, VARIANT value)
    {
        const auto found = std::ranges::find(m_values, id, &Value::id);
        if (found == m_values.end())
            m_values.push_back({id, value});
        else
            found->value = value;
        for (Compartment* const compartment : std::vector(m_compartments))
            if (compartment->id == id)
                compartment->Tell<ITfCompartmentEventSink>([&](auto& sink) { sink.OnChange(id); });
    }

private:
    static constexpr TfEditCookie COOKIE = 7;

    // The calls that may fail at the start answer through here.
    template <typename Interface>
    Interface* Give(auto* made)
    {
        if (++m_step != m_failingStep)
            return made;
        made->Release();
        return nullptr;
    }

    template <typename... Interfaces>
    class Source : public ComObject<Interfaces..., ITfSource>
    {
    public:
        HRESULT AdviseSink(const GUID& interfaceId, IUnknown* sink, DWORD* cookie) override
        {
            if (++s_current->m_step == s_current->m_failingStep)
                return E_FAIL;
            sink->AddRef();
            *cookie = ++m_lastCookie;
            m_sinks[*cookie] = {interfaceId, Com<IUnknown>(sink)};
            return S_OK;
        }
        HRESULT UnadviseSink(DWORD cookie) override { return m_sinks.erase(cookie) ? S_OK : CONNECT_E_NOCONNECTION; }

        template <typename Sink>
        void Tell(auto&& use)
        {
            std::vector<Com<Sink>> hearers;     // may change while they hear
            for (const auto& [cookie, sink] : m_sinks)
                if (sink.first == INTERFACE_ID<Sink>)
                    hearers.push_back(ComQuery<Sink>(sink.second.get()));
            for (const Com<Sink>& hearer : hearers)
                use(*hearer);
        }

    protected:
        Source() { ++s_current->m_objects; }
        ~Source() { --s_current->m_objects; }

    private:
        std::map<DWORD, std::pair<GUID, Com<IUnknown>>> m_sinks;
        DWORD m_lastCookie = 0;
    };

    class Range final : public ComObject<ITfRangeACP>
    {
    public:
        explicit Range(Marked marked) : m_marked(marked) {}
        HRESULT GetExtent(LONG* start, LONG* length) override
        {
            *start = m_marked.start;
            *length = m_marked.length;
            return S_OK;
        }
        uint32_t Look() const { return m_marked.look; }

    private:
        const Marked m_marked;
    };
    class Ranges final : public Counted<IEnumTfRanges>
    {
    public:
        explicit Ranges(std::vector<Marked> marks) : m_marks(std::move(marks)) {}
        HRESULT Next(ULONG, ITfRange** ranges, ULONG* fetched) override
        {
            *fetched = m_next < m_marks.size();
            if (*fetched)
                *ranges = new Range(m_marks[m_next++]);
            return *fetched ? S_OK : S_FALSE;
        }

    private:
        const std::vector<Marked> m_marks;
        size_t m_next = 0;
    };
    // Attributes are named by atoms, those by ids, and those have a look: here all are its number.
    class Property final : public Counted<ITfProperty>
    {
    public:
        explicit Property(TextFramework& framework) : m_framework(framework) {}
        HRESULT EnumRanges(TfEditCookie, IEnumTfRanges** ranges, ITfRange*) override
        {
            *ranges = new Ranges(m_framework.m_marks);
            return S_OK;
        }
        HRESULT GetValue(TfEditCookie, ITfRange* range, VARIANT* value) override
        {
            *value = {VT_I4, {static_cast<LONG>(static_cast<Range*>(range)->Look())}};
            return S_OK;
        }

    private:
        TextFramework& m_framework;
    };
    class Categories final : public Counted<ITfCategoryMgr>
    {
        HRESULT RegisterGUID(const GUID& guid, TfGuidAtom* atom) override { return *atom = guid.Data1, S_OK; }
        HRESULT GetGUID(TfGuidAtom atom, GUID* guid) override { return *guid = {atom, 0, 0, {}}, S_OK; }
    };
    class Info final : public Counted<ITfDisplayAttributeInfo>
    {
    public:
        explicit Info(uint32_t look) : m_look(look) {}
        HRESULT GetAttributeInfo(TF_DISPLAYATTRIBUTE* attribute) override
        {
            return *attribute = {0, 0, 0, m_look}, S_OK;
        }

    private:
        const uint32_t m_look;
    };
    class Attributes final : public Counted<ITfDisplayAttributeMgr>
    {
        HRESULT GetDisplayAttributeInfo(const GUID& guid, ITfDisplayAttributeInfo** info, GUID*) override
        {
            *info = new Info(guid.Data1);
            return S_OK;
        }
    };
    class EditRecord final : public Counted<ITfEditRecord>
    {
    public:
        explicit EditRecord(TextFramework& framework) : m_framework(framework) {}
        HRESULT GetTextAndPropertyUpdates(DWORD, const GUID**, ULONG, IEnumTfRanges** changed) override
        {
            *changed = new Ranges(m_framework.m_marks.empty() ? std::vector<Marked>{} : std::vector<Marked>{{}});
            return S_OK;
        }

    private:
        TextFramework& m_framework;
    };
    class View final : public Counted<ITfCompositionView>
    {
    public:
        explicit View(TextFramework& framework) : m_framework(framework) {}
        HRESULT GetRange(ITfRange** range) override { return *range = new Range(m_framework.m_composed), S_OK; }

    private:
        TextFramework& m_framework;
    };
    class Profiles final : public Counted<ITfInputProcessorProfiles>
    {
    public:
        explicit Profiles(TextFramework& framework) : m_framework(framework) {}
        HRESULT GetCurrentLanguage(LANGID* current) override { return *current = m_framework.language, S_OK; }

    private:
        TextFramework& m_framework;
    };

    class StoreSink final : public ComObject<ITextStoreACPSink>
    {
    public:
        explicit StoreSink(TextFramework& framework) : m_framework(framework) {}
        HRESULT OnLayoutChange(DWORD, TsViewCookie) override { return S_OK; }
        HRESULT OnLockGranted(DWORD) override
        {
            const Session session = std::move(m_framework.m_sessions.front());
            m_framework.m_sessions.erase(m_framework.m_sessions.begin());
            session(*m_framework.m_store);
            return S_OK;
        }

    private:
        TextFramework& m_framework;
    };
    class Context final : public Source<ITfContext, ITfContextOwnerCompositionServices>
    {
    public:
        explicit Context(TextFramework& framework) : m_framework(framework) { m_framework.m_context = this; }
        HRESULT GetProperty(const GUID& property, ITfProperty** found) override
        {
            EXPECT_EQ(property, GUID_PROP_ATTRIBUTE);
            *found = new Property(m_framework);
            return S_OK;
        }
        HRESULT TerminateComposition(ITfCompositionView*) override { return m_framework.EndComposition(), S_OK; }

    private:
        TextFramework& m_framework;
    };
    class Document final : public Counted<ITfDocumentMgr>
    {
    public:
        explicit Document(TextFramework& framework) : m_framework(framework) {}
        HRESULT CreateContext(TfClientId, DWORD, IUnknown* store, ITfContext** context, TfEditCookie* cookie) override
        {
            m_framework.m_store = ComQuery<ITextStoreACP>(store);
            *context = new Context(m_framework);
            *cookie = COOKIE;
            return S_OK;
        }
        HRESULT Push(ITfContext*) override
        {
            m_framework.m_storeSink.reset(new StoreSink(m_framework));
            return m_framework.m_store->AdviseSink(INTERFACE_ID<ITextStoreACPSink>, m_framework.m_storeSink.get(), 0);
        }
        HRESULT Pop(DWORD) override
        {
            if (const Com<ITextStoreACP> store = std::move(m_framework.m_store))
            {
                EXPECT_EQ(store->UnadviseSink(m_framework.m_storeSink.get()), S_OK);
            }
            return S_OK;
        }

    private:
        TextFramework& m_framework;
    };
    class Compartment final : public Source<ITfCompartment>
    {
    public:
        Compartment(TextFramework& framework, const GUID& ofId) : id(ofId), m_framework(framework)
        {
            m_framework.m_compartments.push_back(this);
        }
        ~Compartment() { std::erase(m_framework.m_compartments, this); }
        HRESULT GetValue(VARIANT* value) override
        {
            *value = {VT_EMPTY, {}};
            for (const Value& known : m_framework.m_values)
                if (known.id == id)
                    *value = known.value;
            return S_OK;
        }
        const GUID id;

    private:
        TextFramework& m_framework;
    };
    class Manager final
        : public Source<ITfThreadMgrEx, ITfKeystrokeMgr, ITfMessagePump, ITfUIElementMgr, ITfCompartmentMgr>
    {
    public:
        explicit Manager(TextFramework& framework) : m_framework(framework) { m_framework.m_manager = this; }
        HRESULT CreateDocumentMgr(ITfDocumentMgr** document) override
        {
            *document = m_framework.Give<ITfDocumentMgr>(new Document(m_framework));
            m_last = *document;
            return *document ? S_OK : E_FAIL;
        }
        HRESULT SetFocus(ITfDocumentMgr* document) override { return m_framework.hasFocus = document == m_last, S_OK; }
        HRESULT GetGlobalCompartment(ITfCompartmentMgr**) override { return E_NOTIMPL; }
        HRESULT ActivateEx(TfClientId* client, DWORD) override { return *client = 3, S_OK; }
        HRESULT Deactivate() override { return S_OK; }
        HRESULT TestKeyDown(WPARAM key, LPARAM, BOOL* isEaten) override { return Take(key, true, isEaten); }
        HRESULT TestKeyUp(WPARAM key, LPARAM, BOOL* isEaten) override { return Take(key, false, isEaten); }
        HRESULT KeyDown(WPARAM key, LPARAM, BOOL* isEaten) override { return Take(key, true, isEaten); }
        HRESULT KeyUp(WPARAM key, LPARAM, BOOL* isEaten) override { return Take(key, false, isEaten); }
        HRESULT PeekMessageW(MSG* message, HWND window, UINT first, UINT last, UINT remove, BOOL* result) override
        {
            return *result = PeekMessage(message, window, first, last, remove), S_OK;
        }
        HRESULT GetMessageW(MSG* message, HWND window, UINT first, UINT last, BOOL* result) override
        {
            return *result = GetMessage(message, window, first, last), S_OK;
        }
        HRESULT GetUIElement(DWORD id, ITfUIElement** element) override
        {
            const auto found = m_framework.m_elements.find(id);
            if (found == m_framework.m_elements.end())
                return E_INVALIDARG;
            found->second->AddRef();
            *element = found->second.get();
            return S_OK;
        }
        HRESULT GetCompartment(const GUID& id, ITfCompartment** compartment) override
        {
            *compartment = new Compartment(m_framework, id);
            return S_OK;
        }

    private:
        HRESULT Take(WPARAM key, bool down, BOOL* isEaten)
        {
            *isEaten = m_framework.takesKey(key, down);
            return S_OK;
        }
        TextFramework& m_framework;
        ITfDocumentMgr* m_last = nullptr;
    };

    static inline TextFramework* s_current = nullptr;
    const int m_failingStep;
    int m_step = 0;
    int m_objects = 0;

    Manager* m_manager = nullptr;     // these two live as long as the program holds them
    Context* m_context = nullptr;
    Com<ITextStoreACP> m_store;
    Com<StoreSink> m_storeSink;
    std::vector<Session> m_sessions;
    bool m_isComposing = false;
    Marked m_composed = {};
    std::vector<Marked> m_marks;
    std::map<DWORD, Com<ITfUIElement>> m_elements;
    struct Value
    {
        GUID id;
        VARIANT value;
    };
    std::vector<Value> m_values;
    std::vector<Compartment*> m_compartments;
};

#include "Platform/Ime/CtfInt.h"
#include "Platform/Ime/ImeWindow.h"
#include "Platform/Ime/TextFramework.h"
#include "Win/Clipboard.h"

namespace
{
using enum OsInputKind;

constexpr uintptr_t JAPANESE_METHOD = 0xE0010411;     // of the older kind, which text services don't serve
constexpr uintptr_t PLAIN_JAPANESE = 0x04110411;

class TextServices : public ImeWindow
{
protected:
    void SetUp() override
    {
        ImeWindow::SetUp();
        Open();
        ASSERT_TRUE(g_ime.usesFramework);
    }
    void Change(uintptr_t layout)
    {
        PostMessage(window, WM_INPUTLANGCHANGE, 0, static_cast<LPARAM>(layout));
        Hear();
    }
    void ExpectClauses(const std::vector<ImeClause>& wanted)
    {
        const auto& clauses = Last(IME_COMPOSITION)->clauses;
        ASSERT_EQ(clauses.size(), wanted.size());
        for (size_t i = 0; i < wanted.size(); ++i)
            EXPECT_EQ(std::memcmp(&clauses[i], &wanted[i], sizeof(ImeClause)), 0) << i;
    }
    std::u16string Read(LONG start, LONG end)
    {
        WCHAR text[400] = u"";
        ULONG length = 0, runs = 0;
        LONG next = 0;
        TS_RUNINFO run = {};
        framework.Lock(TS_LF_READ, [&](ITextStoreACP& store)
                       { result = store.GetText(start, end, text, std::size(text), &length, &run, 1, &runs, &next); });
        EXPECT_TRUE(result != S_OK || next == start + static_cast<LONG>(length));
        return {text, length};
    }

    TextFramework framework;
    HRESULT result = S_OK;
};
}     // namespace

TEST_F(TextServices, AMethodComposesInTheFocusedField)
{
    EXPECT_FALSE(framework.hasFocus);
    Enter(u"01234##end", 5);
    EXPECT_TRUE(framework.hasFocus);
    ImeSetSelection(5, 7, 5);

    framework.Compose(u"abcd", {{5, 2, 1}, {7, 2, 0}, {8, 2, 3}});     // the last one lies beyond the composition
    Hear();
    EXPECT_EQ(Last(IME_COMPOSITION)->text, u"01234abcdend");
    EXPECT_EQ(Last(IME_COMPOSITION)->words, (std::vector<uint32_t>{9, 9, 9, 1, 0, 2, 26, 24}));
    ExpectClauses({{5, 7, 1}, {7, 9, 0}});
    EXPECT_FALSE(Last(IME_SELECTION));

    framework.Compose(u"xy", {{5, 2, 77}});
    Hear();
    EXPECT_EQ(Last(IME_COMPOSITION)->text, u"01234xyend");
    ExpectClauses({{5, 7, IME_OTHER_ATTRIBUTE}});

    ImeCompleteComposition(window);
    Hear();
    EXPECT_EQ(Last(IME_COMPOSITION)->words, (std::vector<uint32_t>{7, 7, 7, 0, 0, 0, 22, 0}));

    // Afterwards it may move the caret, and the field hears of that alone.
    framework.Lock(TS_LF_READWRITE,
                   [](ITextStoreACP& store)
                   {
                       const TS_SELECTION_ACP selection = {2, 900, {TS_AE_START, FALSE}};
                       EXPECT_EQ(store.SetSelection(1, &selection), S_OK);
                   });
    Hear();
    ASSERT_TRUE(Last(IME_SELECTION));
    EXPECT_EQ(Last(IME_SELECTION)->x, 2);
    EXPECT_EQ(Last(IME_SELECTION)->first, 2u);
    EXPECT_EQ(Last(IME_SELECTION)->second, 10u);

    ImeDisable(window);
    EXPECT_FALSE(framework.hasFocus);
}

TEST_F(TextServices, LongCompositionsStayWithinWhatIsKept)
{
    const std::u16string before(200, u'-'), composed(300, u'x');
    Enter(before, 200);
    framework.Compose(composed, {{200, 40, 1}, {240, 100, 2}});
    Hear();
    EXPECT_EQ(Last(IME_COMPOSITION)->text, before + composed);
    ExpectClauses({{200, 240, 1}, {240, 256, 2}});
    framework.Compose(u"", {});
    Hear();
    EXPECT_EQ(Last(IME_COMPOSITION)->text, before);
    ExpectClauses({});
}

TEST_F(TextServices, LocksWithinLocksWaitOrAreRefused)
{
    const struct
    {
        DWORD held, asked;
        HRESULT wanted;
        bool runs;
    } cases[] = {
        {TS_LF_READ, TS_LF_READ | TS_LF_SYNC, TS_E_SYNCHRONOUS, false},
        {TS_LF_READWRITE, TS_LF_READWRITE | TS_LF_SYNC, TS_E_SYNCHRONOUS, false},
        {TS_LF_READ, TS_LF_READWRITE, TS_S_ASYNC, true},
        {TS_LF_READWRITE, TS_LF_READWRITE, E_FAIL, false},
        {TS_LF_READ, TS_LF_READ, E_FAIL, false},
    };
    Enter(u"ab", 0);
    for (const auto& each : cases)
    {
        bool hasRun = false, isInner = true;
        framework.Lock(each.held,
                       [&](ITextStoreACP& store)
                       {
                           EXPECT_EQ(framework.Lock(each.asked,
                                                    [&](ITextStoreACP&)
                                                    {
                                                        hasRun = true;
                                                        EXPECT_FALSE(isInner);
                                                    }),
                                     each.wanted);
                           LONG end = 0;
                           EXPECT_EQ(store.GetEndACP(&end), S_OK);
                           EXPECT_EQ(end, 2);
                           ImeSetFocusedText(u"lost", 5);     // not while the method looks at it
                           isInner = false;
                       });
        EXPECT_EQ(hasRun, each.runs) << each.held << ' ' << each.asked;
        if (!each.runs)
            framework.DropSessions();
    }
    LONG end = 0;
    EXPECT_EQ(framework.Store().GetEndACP(&end), TS_E_NOLOCK);
}

TEST_F(TextServices, PlacesOutsideTheTextAreRefusedOrCut)
{
    Enter(u"abcd", 0);
    const struct
    {
        LONG start, end;
        HRESULT result;
        std::u16string text;
    } reads[] = {
        {0, -1, S_OK, u"abcd"}, {1, 3, S_OK, u"bc"},           {2, 2'000'000'000, S_OK, u"cd"},
        {4, -1, S_OK, u""},     {5, -1, TS_E_INVALIDPOS, u""}, {-1, 2, TS_E_INVALIDPOS, u""},
    };
    for (const auto& each : reads)
    {
        EXPECT_EQ(Read(each.start, each.end), each.text) << each.start;
        EXPECT_EQ(result, each.result) << each.start;
    }
    LONG start = 0, end = 0;
    EXPECT_EQ(framework.Store().QueryInsert(1, 4, 9, &start, &end), S_OK);
    EXPECT_EQ(framework.Store().QueryInsert(1, 5, 9, &start, &end), E_INVALIDARG);
    EXPECT_EQ(framework.Store().QueryInsert(3, 2, 9, &start, &end), E_INVALIDARG);

    framework.Edit(
        [](ITextStoreACP& store)
        {
            TS_TEXTCHANGE change = {};
            EXPECT_EQ(store.SetText(0, 3, -9, u"!", 1, &change), S_OK);
            EXPECT_EQ(change.acpStart, 3);
            EXPECT_EQ(store.SetText(0, 0, 2, nullptr, 0, &change), S_OK);
            EXPECT_EQ(store.SetText(0, 900, 901, u"?", 1, &change), S_OK);
            EXPECT_EQ(change.acpStart, 3);
        });
    EXPECT_EQ(Read(0, -1), u"c!d?");
}

TEST_F(TextServices, TheStoreTellsWhereTheTextStandsAndHandsItOver)
{
    Enter(u"copied", 0);
    ImeSetTextExtent(10, 20, 110, 40);
    framework.Lock(TS_LF_READ,
                   [](ITextStoreACP& store)
                   {
                       RECT field = {}, client = {};
                       BOOL isClipped = TRUE;
                       EXPECT_EQ(store.GetTextExt(0, 0, 3, &field, &isClipped), S_OK);
                       EXPECT_EQ(store.GetScreenExt(0, &client), S_OK);
                       EXPECT_FALSE(isClipped);
                       EXPECT_EQ(field.left, client.left + 10);
                       EXPECT_EQ(field.bottom, client.top + 40);
                       EXPECT_EQ(client.right - client.left, 640);

                       const GUID wanted[] = {TSATTRID_Text_VerticalWriting, GUID_PROP_ATTRIBUTE, GUID_PROP_MODEBIAS};
                       TS_ATTRVAL values[4] = {};
                       ULONG count = 0;
                       EXPECT_EQ(store.RequestSupportedAttrs(0, 3, wanted), S_OK);
                       EXPECT_EQ(store.RetrieveRequestedAttrs(4, values, &count), S_OK);
                       EXPECT_EQ(count, 2u);
                       EXPECT_EQ(values[0].idAttr, GUID_PROP_MODEBIAS);
                       EXPECT_EQ(values[1].varValue.vt, VT_BOOL);

                       IDataObject* data = nullptr;
                       EXPECT_EQ(store.GetFormattedText(2, -1, &data), S_OK);
                       const Com<IDataObject> holder(data);
                       FORMATETC format = {CF_UNICODETEXT, nullptr, DVASPECT_CONTENT, -1, TYMED_HGLOBAL};
                       STGMEDIUM medium = {}, small = {TYMED_HGLOBAL, GlobalAlloc(GMEM_MOVEABLE, 4), nullptr};
                       EXPECT_EQ(data->QueryGetData(&format), S_OK);
                       EXPECT_EQ(data->GetData(&format, &medium), S_OK);
                       EXPECT_EQ(std::u16string(static_cast<const char16_t*>(GlobalLock(medium.hGlobal))), u"pied");
                       EXPECT_EQ(data->GetDataHere(&format, &small), STG_E_MEDIUMFULL);
                       GlobalFree(medium.hGlobal);
                       GlobalFree(small.hGlobal);
                   });
}

TEST_F(TextServices, TheGameShowsCandidatesAndReadings)
{
    constexpr DWORD LIST = 4, READING = 9;
    Enter(u"", 0);
    const Com<TextFramework::List> list(new TextFramework::List);
    list->texts.assign(25, u"word and more");
    list->pages = {0, 5, 10, 15, 20};
    list->changes = TF_CLUIE_PAGEINDEX;
    list->selected = 19;
    list->page = 2;
    EXPECT_FALSE(framework.Show(LIST, *list));
    ImeSelectCandidate(window, 0, 3);     // nothing is seen yet
    EXPECT_EQ(list->selected, 19u);

    framework.Update(LIST);
    Hear();
    EXPECT_EQ(list->pages, (std::vector<UINT>{0, 9, 18}));
    ASSERT_TRUE(Last(IME_CANDIDATES_OPENED));
    EXPECT_EQ(Last(IME_CANDIDATES_OPENED)->words, (std::vector<uint32_t>{1, 25, 1, 19, 18, 9, 7, 70}));
    EXPECT_EQ(Last(IME_CANDIDATES_OPENED)->text.substr(0, 5), std::u16string(u"word\0", 5));

    list->changes = 0;
    list->pages = {0, 3'000'000'000};     // of a method that errs
    list->page = 1;
    framework.Activate(PROFILE_NUMBERS_FROM_0);
    framework.Update(LIST);
    Hear();
    EXPECT_EQ(Last(IME_CANDIDATES_CHANGED)->words, (std::vector<uint32_t>{1, 25, 0, 19, 25, 9, 0, 0}));

    // A reading in between doesn't take the list's place.
    const Com<TextFramework::Reading> reading(new TextFramework::Reading);
    EXPECT_FALSE(framework.Show(READING, *reading));
    framework.Update(READING);
    Hear();
    EXPECT_EQ(Last(IME_READING)->words, (std::vector<uint32_t>{0, 3, 1, 12}));
    framework.Hide(READING);
    ImeSelectCandidate(window, 0, 3);
    EXPECT_EQ(list->selected, 3u);
    ImeCloseCandidates(window, 0);
    EXPECT_TRUE(list->isAborted);
    framework.Hide(LIST);
    Hear();
    EXPECT_TRUE(Last(IME_READING_CLOSED) && Last(IME_CANDIDATES_CLOSED));
    EXPECT_TRUE(CtfSelectCandidate(1));

    // The method shows its own when the game asks for that.
    heard.clear();
    ImeSetSystemUi(false);
    EXPECT_TRUE(framework.Show(LIST, *list));
    framework.Update(LIST);
    framework.Hide(LIST);
    Hear();
    EXPECT_FALSE(Last(IME_CANDIDATES_OPENED) || Last(IME_CANDIDATES_CLOSED));
}

TEST_F(TextServices, TheStateOfAMethodFollowsItsLanguage)
{
    constexpr VARIANT OPEN = {VT_I4, {1}}, NO_NUMBER = {VT_BOOL, {1}};
    const struct
    {
        LANGID language;
        GUID compartment;
        VARIANT value;
        bool isTold, isOpen;
    } cases[] = {
        {0x0411, GUID_COMPARTMENT_KEYBOARD_OPENCLOSE, OPEN, true, true},
        {0x0411, GUID_COMPARTMENT_KEYBOARD_OPENCLOSE, NO_NUMBER, true, false},
        {0x0412, GUID_COMPARTMENT_KEYBOARD_OPENCLOSE, OPEN, false, false},
        {0x0412, COMPARTMENT_KOREAN_CONVERSION, OPEN, true, true},
        {0x0804, GUID_COMPARTMENT_KEYBOARD_OPENCLOSE, OPEN, true, true},
    };
    Enter(u"", 0);
    for (const auto& each : cases)
    {
        Hear();
        heard.clear();
        framework.language = each.language;
        framework.SetCompartment(each.compartment, each.value);
        Hear();
        ASSERT_EQ(Last(IME_STATE) != nullptr, each.isTold) << each.language;
        if (!each.isTold)
            continue;
        EXPECT_EQ(Last(IME_STATE)->first, each.isOpen) << each.language;
        EXPECT_EQ(Last(IME_STATE)->second, static_cast<uint32_t>(ImeKindFromLayout(each.language)));
        EXPECT_EQ(Last(IME_STATE)->x, 1);
    }
    ImeDisable(window);
    heard.clear();
    framework.SetCompartment(GUID_COMPARTMENT_KEYBOARD_OPENCLOSE, OPEN);
    Hear();
    EXPECT_FALSE(Last(IME_STATE));
}

TEST_F(TextServices, KeysThatAMethodTakesAreNotTyped)
{
    Enter(u"", 0);
    framework.takesKey = [](WPARAM key, bool) { return key == 'A'; };
    Type(0x1E, u"");
    Type(0x10, u"");
    Hear();
    ASSERT_TRUE(Last(OsInputKind::KEY_DOWN));
    for (const Heard& each : heard)
        EXPECT_TRUE((each.kind != OsInputKind::KEY_DOWN && each.kind != OsInputKind::KEY_UP) || each.first == 'Q')
            << each.first;
}

// At few pictures a second as well.
TEST_F(TextServices, AHeldKeyEndsOnceItIsLetGoOf)
{
    WinInject::Layout(reinterpret_cast<HKL>(PLAIN_JAPANESE));
    Hear();
    for (int i = 0; i < 30; ++i)
        WinInject::Key(window, 0x11, true);
    WinInject::Key(window, 0x11, false);
    Hear();
    EXPECT_TRUE(Last(OsInputKind::KEY_UP));
    WinInject::Layout(nullptr);
}

// Text services serve plain layouts, older methods serve their own, and the text field keeps its input.
TEST_F(TextServices, LayoutsChangeBetweenBothKinds)
{
    Enter(u"", 0);
    Change(JAPANESE_METHOD);
    EXPECT_FALSE(g_ime.usesFramework);
    EXPECT_TRUE(g_ime.context);
    EXPECT_EQ(ImmGetContext(window), g_ime.context);
    Change(PLAIN_JAPANESE);
    EXPECT_TRUE(g_ime.usesFramework);
    EXPECT_FALSE(g_ime.context);
    EXPECT_TRUE(framework.hasFocus);
}

// Whatever they lack, one can type, and the system gets everything back.
TEST_F(ImeWindow, TextServicesThatFailAtAnyStepAreDoneWithout)
{
    constexpr int GAME_DOCUMENT = 5, LAST_REQUIRED = 8, STEPS = 12;
    for (int step = 1; step <= STEPS; ++step)
    {
        TextFramework framework(step);
        Open();
        EXPECT_EQ(g_ime.usesFramework, step == GAME_DOCUMENT || step > LAST_REQUIRED) << step;
        Enter(u"", 0);
        Type(0x1E, u"a");
        Hear();
        EXPECT_EQ(Typed(), u"a") << step;
        heard.clear();
        TearDown();
    }
}

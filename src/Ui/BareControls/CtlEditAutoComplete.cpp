#include "Ui/BareControls/CtlEditAutoComplete.h"

#include "Base/rtl/Hash.h"
#include "Ui/BareControls/CtlFrameList.h"
#include "Ui/BareControls/CtlPopup.h"
#include "Ui/BareControls/CtlTextSelectable.h"
#include "Ui/BareControls/CtlView.h"

namespace
{
constexpr uint32_t POPUP = 4;     // a child; the text box has those before it

struct Word
{
    TextBuffer text;
    uint32_t id;     // of its item in the open list
    bool isOdd;      // in which of the last two lists of words it was
    HashLink byText;

    const char16_t* Text() const { return text.Data(); }
};

class AutoComplete : public CtlInstance
{
public:
    ~AutoComplete() override
    {
        while (Word* word = m_words.First())
            delete word;
    }

    FrFlow KeyDown(const FrKeyDownMsg& in)
    {
        if (in.key != KEY_DOWN && in.key != KEY_UP)
            return FrFlow::GO_ON;
        Step(in.key == KEY_DOWN);
        return FrFlow::STOP;
    }
    void Focus(const FrFocusMsg& in)
    {
        if (!in.hasFocus)
            Close();
        else if (OffersAll())
            Open();
    }
    void HearOwn(const FrOwnNoteMsg& in)
    {
        if (in.As<CtlChanged>())
            Filter();
    }
    void HearItem(const CtlFrameListNote& in);
    void Layout(const FrLayoutMsg& in)
    {
        if (!IsOpen())
            return;
        const CtlEditAutoCompleteLook look = GetLook();
        CtlPlacePopup(Frame(), Child(POPUP), in.outer, {look.inset, look.extraWidth, look.gapBelow, look.gapAbove},
                      look.height);
    }
    FrFlow SetWords(const CtlEditWordsMsg& in);

private:
    bool IsOpen() const { return Child(POPUP) != FrameId{}; }
    bool OffersAll() const { return FrTestStyle(Frame(), CTL_EDIT_OFFERS_ALL); }
    CtlEditAutoCompleteLook GetLook() const
    {
        return FrSendMessage(Frame(),
                             CtlEditAutoCompleteLookMsg{{&CtlTextSelectableProc, &CtlViewProc, 0, 0, 0, 0, 100}});
    }

    void Open();
    void Close() { FrDestroy(Child(POPUP)); }
    void AddItem(const Word& word, const FrClass* proc) const;
    void ShowItem(uint32_t id, std::u16string_view typed) const;
    void ShowPopup() const;

    void Filter();
    void Complete(std::u16string_view typed);
    void Step(bool isForward);
    void Take(const char16_t* text, size_t kept);

    // The popup hands to its list what it doesn't know itself.
    template <FrNameless Message>
    Message Ask(Message&& message) const
    {
        return FrSendMessage(Child(POPUP), std::move(message));
    }

    Hash<Word, &Word::byText, &Word::Text, HashByTextIW> m_words;
    uint32_t m_nextId = 0;
    bool m_isOdd = false;
    bool m_isFilling = false;     // the open list, which is put in order at the end
    std::u16string m_typed;       // without what was added to it
};

// --- The words ---

FrFlow AutoComplete::SetWords(const CtlEditWordsMsg& in)
{
    const CtlEditAutoCompleteLook look = GetLook();
    m_isOdd = !m_isOdd;
    for (const char16_t* text : in.words)
    {
        if (!text || !*text)
            continue;
        if (Word* known = m_words.Find(text))
        {
            known->isOdd = m_isOdd;
            continue;
        }
        Word* word = new Word{.id = m_nextId++, .isOdd = m_isOdd};
        word->text.Append(std::span(text, StrLenW(text) + 1));
        m_words.Insert(*word);
        if (IsOpen())
            AddItem(*word, look.entry);
    }
    for (Word& word : m_words)
    {
        if (word.isOdd == m_isOdd)
            continue;
        if (IsOpen())
            Ask(CtlFrameListRemoveMsg{word.id});
        delete &word;
    }
    ShowPopup();
    return FrFlow::STOP;
}

// --- The open list ---

void AutoComplete::Open()
{
    if (IsOpen())
        return;
    const CtlEditAutoCompleteLook look = GetLook();
    const FrameId popup =
        FrCreate(Frame(), {.id = POPUP,
                           .proc = look.popup,
                           .style = CTL_VIEW_BAR_RIGHT | FR_STYLE_WINDOW | FR_STYLE_POPUP | FR_STYLE_LAYS_OUT,
                           .parameter = CtlViewContent{&CtlFrameListSelectProc}});
    FrSetDrawOrder(popup, -1);
    m_isFilling = true;
    for (const Word& word : m_words)
        AddItem(word, look.entry);
    m_isFilling = false;
    Ask(CtlFrameListOrderMsg{CtlTextSelectableCompareFrames});
    const std::u16string_view typed = CtlEditGetText(Frame());
    for (const Word& word : m_words)
        ShowItem(word.id, typed);
    ShowPopup();
}

// It is hidden until its text is there.
void AutoComplete::AddItem(const Word& word, const FrClass* proc) const
{
    constexpr uint32_t STYLE =
        CTL_TEXT_SELECTABLE_ON_RELEASE | CTL_TEXT_SELECTABLE_SINGLE_LINE | CTL_TEXT_SELECTABLE_BY_HOVER;
    CtlFrameListAddItem(
        Child(POPUP),
        {.id = word.id, .proc = proc, .style = STYLE | FR_STYLE_HIDDEN, .parameter = CodedText(word.Text())});
}

void AutoComplete::ShowItem(uint32_t id, std::u16string_view typed) const
{
    const char16_t* text = CtlTextSelectableGetText(CtlFrameListGetItem(Child(POPUP), id));
    if (*text)
        Ask(CtlFrameListShowMsg{id, StrCompareIW(text, typed.data(), typed.size()) == 0});
}

// Only the edges of an empty one would be seen.
void AutoComplete::ShowPopup() const
{
    if (!IsOpen())
        return;
    FrShow(Child(POPUP), Ask(CtlFrameListFindShownMsg{{FrRelative::FIRST, 0}}).item != FrameId{});
    FrInvalidateRect(Frame());
}

void AutoComplete::HearItem(const CtlFrameListNote& in)
{
    if (in.item.As<CtlItemClicked>())
    {
        Take(CtlTextSelectableGetText(in.item.frame), 0);
        Close();
        FrNotifyParent(Frame(), CtlEditWordClicked{});
    }
    else if (const auto* ready = in.item.As<CtlTextReady>(); ready && !m_isFilling)
    {
        Ask(CtlFrameListSortItemMsg{in.item.child});
        ShowItem(in.item.child, CtlEditGetText(Frame()));
        ShowPopup();
    }
}

// --- What is typed ---

// The part behind the characters that are kept is selected.
void AutoComplete::Take(const char16_t* text, size_t kept)
{
    const std::u16string copy = text;     // the item may end
    CtlEditSetText(Frame(), copy.c_str());
    const size_t length = CtlEditGetText(Frame()).size();
    FrSendMessage(Frame(),
                  CtlEditSelectMsg{static_cast<uint32_t>(length), static_cast<uint32_t>(std::min(kept, length))});
}

void AutoComplete::Filter()
{
    const CtlEditGetTextMsg edit = FrSendMessage(Frame(), CtlEditGetTextMsg{});
    const std::u16string typed(edit.text);
    // What is composed counts as typed once it is done: a word that is added to it would end it.
    const std::u16string before = edit.isComposing ? typed : std::exchange(m_typed, typed);
    if (typed.empty() && !OffersAll())
        return Close();
    if (!FrHasKeyFocus(Frame()))
        return;
    if (IsOpen())
    {
        for (const Word& word : m_words)
            ShowItem(word.id, typed);
        ShowPopup();
    }
    else
        Open();
    if (typed.size() > before.size())
        Complete(typed);
    else
        Ask(CtlFrameListDeselectMsg{});
}

void AutoComplete::Complete(std::u16string_view typed)
{
    const FrameId first = Ask(CtlFrameListFindShownMsg{{FrRelative::FIRST, 0}}).item;
    const char16_t* text = CtlTextSelectableGetText(first);
    if (StrLenW(text) >= typed.size())
        Take(text, typed.size());
}

// To the next or the last suggestion, around over what was typed.
void AutoComplete::Step(bool isForward)
{
    if (!IsOpen())
        return;
    const CtlFrameListSelection selection = CtlFrameListGetSelection(Child(POPUP));
    FrRelative where = isForward ? FrRelative::FIRST : FrRelative::LAST;
    if (selection.isSelected)
        where = isForward ? FrRelative::NEXT : FrRelative::PREVIOUS;
    const auto next = Ask(CtlFrameListFindShownMsg{{where, selection.id}});
    if (next.item != FrameId{})
    {
        Ask(CtlFrameListSelectMsg{next.id});
        CtlEditSetText(Frame(), CtlTextSelectableGetText(next.item));
        Ask(CtlViewShowMsg{CtlFrameListGetItemRect(Child(POPUP), next.id)});
    }
    else if (selection.isSelected)
    {
        Ask(CtlFrameListDeselectMsg{});
        CtlEditSetText(Frame(), m_typed.c_str());
    }
}

constexpr FrRow<AutoComplete> ROWS[] = {
    FrOn<FrKeyDownMsg, &AutoComplete::KeyDown>, FrOn<FrFocusMsg, &AutoComplete::Focus>,
    FrOn<FrOwnNoteMsg, &AutoComplete::HearOwn>, FrFrom<POPUP, CtlFrameListNote, &AutoComplete::HearItem>,
    FrOn<FrLayoutMsg, &AutoComplete::Layout>,   FrOn<CtlEditWordsMsg, &AutoComplete::SetWords>,
};
}

constinit const FrClass CtlEditAutoCompleteProc = {.rows = ROWS, .base = &CtlEditProc};

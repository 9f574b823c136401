#include "Board.h"

#include "Ui/BareControls/CtlEditAutoComplete.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
constexpr TextId WORDS[] = {TEXT_HOURS,   TEXT_PAGE_NEWS,      TEXT_SAMPLE, TEXT_PAGE_EVENTS,
                            TEXT_FRIENDS, TEXT_USER_AGREEMENT, TEXT_ACCEPT, TEXT_OPTIONS_KEYS};

// --- Frame lists ---

template <const FrClass& PROC>
FrameId AddItems(FrameId list, uint32_t style = 0)
{
    FrameId item{};
    for (uint32_t i = 0; i < std::size(WORDS); ++i)
        item = CtlFrameListAddItem(list, {.id = i, .proc = &PROC, .style = style, .parameter = WORDS[i]});
    return item;
}

template <const FrClass& PROC>
void BuildFrameLists(Board& board)
{
    board.Row(u"As wide as there is room, as wide as needed, sorted, with numbers");
    const FrameId wide = board.Add(CtlFrameListSelectProc, {180, 0}, CTL_FRAME_LIST_FIRST);
    AddItems<PROC>(wide);
    const FrameId narrow = board.Add(CtlFrameListSelectProc, {}, CTL_FRAME_LIST_NARROW);
    FrEnable(AddItems<PROC>(narrow), 0);
    const FrameId sorted = board.Add(CtlFrameListSelectProc, {180, 0}, 0);
    AddItems<PROC>(sorted, CTL_TEXT_SELECTABLE_SINGLE_LINE);
    const FrameId numbered = board.Add(CtlFrameListSelectProc, {180, 0}, 0);
    AddItems<PROC>(numbered, CTL_TEXT_SELECTABLE_SINGLE_LINE);
    for (uint32_t i = 0; i < std::size(WORDS); ++i)
        CtlTextSelectableSetNumber(CtlFrameListGetItem(numbered, i), static_cast<int32_t>(i * i), 24);

    board.Play(
        [=](User& user)
        {
            FrSendMessage(sorted, CtlFrameListOrderMsg{CtlTextSelectableCompareFrames});     // the texts are there
            user.Click(CtlFrameListGetItem(sorted, 2));
            user.Click(CtlFrameListGetItem(numbered, 3));
            user.Move(CtlFrameListGetItem(wide, 4));
        });
}
const BoardEntry s_plainLists("frame-lists-plain", BuildFrameLists<CtlTextSelectableProc>);
const BoardEntry s_lists("frame-lists", BuildFrameLists<UiCtlSelectableProc>);

// --- Pages ---

template <const FrClass& PROC>
void BuildPages(Board& board)
{
    const auto add = [&](FrArea size, uint32_t style, uint32_t count)
    {
        const FrameId pages = board.Add(PROC, size, style);
        for (uint32_t i = 0; i < count; ++i)
            CtlPageAdd(pages, WORDS[i], {.id = i, .proc = &CtlTextProc, .parameter = TEXT_SAMPLE});
        return pages;
    };
    board.Row(u"Tabs that have room, that have too little, and in rows");
    const FrameId pages = add({420, 120}, 0, 3);
    add({180, 120}, 0, 4);
    add({300, 140}, CTL_PAGE_ROWS, 7);

    board.Row(u"A single page with and without its tab; one that can't be chosen");
    add({200, 80}, 0, 1);
    add({200, 80}, CTL_PAGE_NO_SINGLE_TAB, 1);
    FrSendMessage(add({240, 80}, 0, 2), CtlPageDisableMsg{1});

    board.Play(
        [=](User& user)
        {
            user.Click(FrGetChild(pages, ~1u));
            user.Move(FrGetChild(pages, ~2u));
        });
}
const BoardEntry s_plainPages("pages-plain", BuildPages<CtlPageProc>);
const BoardEntry s_pages("pages", BuildPages<UiCtlPageProc>);

// --- Drop lists ---

template <const FrClass& PROC>
void BuildDropLists(Board& board)
{
    const auto add = [&](FrArea size, uint32_t style)
    {
        const FrameId list = board.Add(PROC, size, style);
        for (const TextId word : WORDS)
            CtlDropListAddItem(list, word);
        CtlDropListAddItemB(list, TEXT_CANCEL);
        return list;
    };
    board.Row(u"As wide as needed, narrow, disabled, and empty");
    CtlDropListChoose(add({}, 0), 1);
    CtlDropListChoose(add({120, 0}, 0), 5);
    CtlDropListChoose(add({160, 0}, FR_STYLE_DISABLED), 2);
    board.Add(PROC, {160, 0});
    board.Row(u"Open, with a row that can't be chosen");
    const FrameId list = add({220, 0}, FR_STYLE_TAB_STOP);
    CtlDropListChoose(list, 3);

    board.Play(
        [=](User& user)
        {
            user.Click(list);
            user.Key(KEY_DOWN);
        });
    // Where there is no room below.
    board.Play("above",
               [=](User& user)
               {
                   FrSetPositionFromTop(list, {300, FrGetScreenSize().height - 60});
                   user.Key(KEY_ENTER);
                   user.Click(list);
               });
}
const BoardEntry s_plainDropLists("drop-lists-plain", BuildDropLists<CtlDropListProc>);
const BoardEntry s_dropLists("drop-lists", BuildDropLists<UiCtlDropListProc>);

// --- Words that are offered ---

template <const FrClass& PROC>
void BuildWords(Board& board)
{
    board.Row(u"Words that begin like the typed ones");
    const FrameId edit = board.Add(PROC, {200, 24});
    std::vector<std::u16string> names;
    for (const char16_t* name : {u"Mira Vale", u"Miro of the Lake", u"Milan", u"Owl 2", u"Owl 10"})
        names.emplace_back(CodedText(TEXT_STRING, Lit1(name)));
    std::vector<const char16_t*> words;
    for (const std::u16string& name : names)
        words.push_back(name.c_str());
    FrSendMessage(edit, CtlEditWordsMsg{words});
    board.Play(
        [=](User& user)
        {
            user.Click(edit);
            user.Type(u"mi");
        });
    board.Play("chosen", [](User& user) { user.Key(KEY_DOWN); });
}
const BoardEntry s_plainWords("word-lists-plain", BuildWords<CtlEditAutoCompleteProc>);
const BoardEntry s_words("word-lists", BuildWords<UiCtlAutoCompleteSkinProc>);
}

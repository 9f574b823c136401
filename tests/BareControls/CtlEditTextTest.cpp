#include "Ui/BareControls/CtlEditText.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace
{
constexpr uint32_t LINES = CTL_EDIT_LINES, SINGLE = CTL_EDIT_SINGLE_SPACES | CTL_EDIT_LETTERS;

// The text with | for the caret and ^ for the anchor, if that is elsewhere.
std::u16string Show(const CtlEditText& edit)
{
    std::u16string text = edit.Text();
    if (edit.Anchor() > edit.Caret())
        text.insert(edit.Anchor(), u"^");
    text.insert(edit.Caret(), u"|");
    if (edit.Anchor() < edit.Caret())
        text.insert(edit.Anchor(), u"^");
    return text;
}

CtlEditText Make(std::u16string text, uint32_t style = 0)
{
    const size_t caret = text.find(u'|');
    text.erase(caret, 1);
    size_t anchor = text.find(u'^');
    if (anchor != text.npos)
        text.erase(anchor, 1);
    CtlEditText edit(style);
    edit.SetText(text);
    anchor = anchor == text.npos ? caret : anchor;
    edit.Select(static_cast<uint32_t>(caret - (anchor < caret)), static_cast<uint32_t>(anchor));
    return edit;
}
}

TEST(CtlEditText, TheStyleDecidesWhatIsTaken)
{
    const struct
    {
        uint32_t style;
        const char16_t* typed;
        const char16_t* text;
    } CASES[] = {
        {0, u"a\tb\nc\x7F", u"a b c "},
        {LINES, u"a\tb\nc", u"a b\nc"},
        {LINES | CTL_EDIT_NO_LINE_FEEDS, u"a b\nc", u"a bc"},
        {CTL_EDIT_LOWER, u"RainÄ", u"rainÄ"},
        {CTL_EDIT_UPPER, u"Rain", u"RAIN"},
        {CTL_EDIT_CAPITALS, u"old MILL road", u"Old Mill Road"},
        {SINGLE, u"  old  mill7 ", u"old mill "},
        {CTL_EDIT_NO_SPACES, u" old\tmill 7", u"oldmill7"},
        {CTL_EDIT_DIGITS, u"a1 b2", u"12"},
        {CTL_EDIT_LETTERS, u"é1 水b", u"é水b"},
        {CTL_EDIT_LETTERS | CTL_EDIT_DIGITS, u"é1 b!", u"é1b"},
    };
    for (const auto& [style, typed, text] : CASES)
    {
        CtlEditText keys(style), paste(style), whole(style);
        for (const char16_t* character = typed; *character; ++character)
            keys.Type(*character);
        paste.Paste(typed);
        whole.SetText(typed);
        EXPECT_EQ(keys.Text(), text);
        EXPECT_EQ(paste.Text(), text);
        EXPECT_EQ(whole.Text(), text);
        EXPECT_EQ(paste.Caret(), paste.Length());
    }
}

TEST(CtlEditText, SpacesAreSingleAroundWhateverChanges)
{
    CtlEditText edit = Make(u"old ^mill| road", SINGLE);
    edit.Type(u'x');
    EXPECT_EQ(Show(edit), u"old x| road");
    edit.EraseBack();
    EXPECT_EQ(Show(edit), u"old| road");
    edit.Type(u' ');
    EXPECT_EQ(Show(edit), u"old| road") << "there is one behind it";
    edit.Move(CtlEditMove::END, false);
    edit.Type(u' ');
    EXPECT_EQ(Show(edit), u"old road |");
    EXPECT_EQ(edit.Value(), u"old road") << "another word may follow, or not";
}

TEST(CtlEditText, NothingGoesBeyondTheLimit)
{
    CtlEditText edit = Make(u"valley|");
    edit.SetLimit(5);
    EXPECT_EQ(Show(edit), u"vall|");
    edit.Type(u'x');
    EXPECT_EQ(Show(edit), u"vall|");
    edit.Select(1, 3);
    edit.Paste(u"oices");
    EXPECT_EQ(Show(edit), u"voi|l") << "what is selected makes room";
    edit.SetText(u"valley");
    EXPECT_EQ(Show(edit), u"vall|");
    edit.SetLimit(1);
    edit.Type(u'x');
    EXPECT_EQ(Show(edit), u"|");
}

TEST(CtlEditText, TheCaretMovesByWords)
{
    constexpr auto LEFT = CtlEditMove::WORD_LEFT, RIGHT = CtlEditMove::WORD_RIGHT;
    const struct
    {
        const char16_t* before;
        CtlEditMove move;
        bool selects;
        const char16_t* after;
    } CASES[] = {
        {u"old  mi|ll", LEFT, false, u"old  |mill"},
        {u"old  |mill", LEFT, false, u"|old  mill"},
        {u"|old", LEFT, false, u"|old"},
        {u"|old  mill", RIGHT, false, u"old  |mill"},
        {u"old  m|ill", RIGHT, true, u"old  m^ill|"},
        {u"old|", RIGHT, false, u"old|"},
    };
    for (const auto& [before, move, selects, after] : CASES)
    {
        CtlEditText edit = Make(before);
        edit.Move(move, selects);
        EXPECT_EQ(Show(edit), after);
    }
    CtlEditText edit = Make(u"old mi|ll road");
    edit.SelectWord();
    EXPECT_EQ(Show(edit), u"old ^mill |road");
}

// While an input method composes, the text is its affair. What it leaves behind obeys the rules, and takes no room from
// what was there before.
TEST(CtlEditText, ACompositionIsJudgedWhenItIsDone)
{
    CtlEditText edit = Make(u"ab|cd", CTL_EDIT_LETTERS);
    edit.SetLimit(6);
    edit.Compose(u"ab1!xyzcd", 7, 2, true);
    EXPECT_EQ(Show(edit), u"ab^1!xyz|cd");
    edit.Compose(u"ab1!xyzcd", 7, 7, false);
    EXPECT_EQ(Show(edit), u"abx|cd");

    edit.Compose(u"ab1!xyzcd", 2, 7, true);
    edit.EndComposing();
    EXPECT_EQ(Show(edit), u"abx|cd") << "wherever the caret stood in it";

    edit.Compose(u"ab", 0xFFFFFFFF, 9, true);
    EXPECT_EQ(Show(edit), u"ab|");
    edit.Compose(u"ab789", 5, 2, true);
    edit.EndComposing();
    EXPECT_EQ(Show(edit), u"ab|");
    edit.Compose(u"ab789", 5, 2, true);
    edit.SetText(u"c7");
    EXPECT_EQ(Show(edit), u"c|") << "it is over with a new text";
}

namespace
{
// The same as three pieces, of which the middle one is selected.
struct Plain
{
    std::u16string before, selected, after;
    bool isCaretFirst = false;
    uint32_t style, limit;

    std::u16string Text() const { return before + selected + after; }
    void Filter()
    {
        const std::u16string all = Text() + u'\0';
        size_t place = 0;
        char16_t last = 0;
        for (std::u16string* piece : {&before, &selected, &after})
        {
            std::u16string kept;
            for (size_t i = 0; i < piece->size(); ++i, ++place)
                if (const char16_t character = CtlEditFilterChar(all[place], last, all[place + 1], style))
                    kept += last = character;
            *piece = kept;
        }
    }
    void Write(const std::u16string& text)
    {
        before += text;
        selected.clear();
        Filter();
    }
    size_t Room() const { return limit - 1 - before.size() - after.size(); }
    void Place(size_t caret, size_t anchor)
    {
        const std::u16string all = Text();
        isCaretFirst = caret < anchor;
        const size_t first = std::min(caret, anchor), last = std::max(caret, anchor);
        before = all.substr(0, first);
        selected = all.substr(first, last - first);
        after = all.substr(last);
    }
    size_t Caret() const { return before.size() + (isCaretFirst ? 0 : selected.size()); }
    size_t Anchor() const { return before.size() + (isCaretFirst ? selected.size() : 0); }
};
}

TEST(CtlEditText, AgreesWithAPlainModelAfterEachOfManyKeys)
{
    constexpr uint32_t STYLES[] = {0,
                                   LINES,
                                   SINGLE,
                                   CTL_EDIT_SINGLE_SPACES | CTL_EDIT_DIGITS | CTL_EDIT_UPPER | LINES,
                                   CTL_EDIT_CAPITALS,
                                   CTL_EDIT_LOWER | CTL_EDIT_NO_SPACES,
                                   CTL_EDIT_DIGITS};
    constexpr std::u16string_view CHARACTERS = u"abCD 12  \n\té水!";
    constexpr uint32_t STEPS = 100'000, LIMIT = 24;
    std::mt19937 random(1);
    const auto below = [&](size_t end) { return static_cast<uint32_t>(random() % end); };
    for (const uint32_t style : STYLES)
    {
        CtlEditText edit(style);
        edit.SetLimit(LIMIT);
        Plain plain{.style = style, .limit = LIMIT};
        for (uint32_t step = 0; step < STEPS / std::size(STYLES); ++step)
        {
            const size_t length = plain.Text().size(), caret = plain.Caret();
            const bool selects = below(2), hasSelection = !plain.selected.empty();
            const auto go = [&](size_t to) { plain.Place(to, selects ? plain.Anchor() : to); };
            switch (below(9))
            {
            case 0:
            case 1:
            {
                const char16_t character = CHARACTERS[below(CHARACTERS.size())];
                if (edit.Accept(character))
                    plain.Write({character});
                edit.Type(character);
                break;
            }
            case 2:
            {
                std::u16string text;
                for (uint32_t i = below(9); i; --i)
                    text += CHARACTERS[below(CHARACTERS.size())];
                plain.Write(text.substr(0, plain.Room()));
                edit.Paste(text);
                break;
            }
            case 3:
                if (!hasSelection && !plain.before.empty())
                    plain.before.pop_back();
                plain.Write({});
                edit.EraseBack();
                break;
            case 4:
                if (!hasSelection)
                    plain.after.erase(0, 1);
                plain.Write({});
                edit.EraseAhead();
                break;
            case 5:
                go(hasSelection && !selects ? plain.before.size() : caret - (caret > 0));
                edit.Move(CtlEditMove::LEFT, selects);
                break;
            case 6:
                go(hasSelection && !selects ? length - plain.after.size() : std::min(caret + 1, length));
                edit.Move(CtlEditMove::RIGHT, selects);
                break;
            case 7:
                go(below(2) ? length : 0);
                edit.Move(plain.Caret() ? CtlEditMove::END : CtlEditMove::START, selects);
                break;
            default:
            {
                const uint32_t place = below(length + 1);
                go(place);
                edit.MoveTo(place, selects);
            }
            }
            ASSERT_EQ(edit.Text(), plain.Text()) << "style " << style << ", step " << step;
            ASSERT_EQ(edit.Caret(), plain.Caret());
            ASSERT_EQ(edit.Anchor(), plain.Anchor());
            ASSERT_LT(edit.Length(), LIMIT);
        }
    }
}

#include "Text/Const/ConstFilterChat.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Array.h"
#include "Base/rtl/Str.h"

#include <array>
#include <string_view>

namespace
{
constexpr uint32_t LEVELS = 3;
constexpr size_t LONGEST_WORD = 16;

// Which finds of a word count.
enum Action : uint8_t
{
    ACTION_NONE,
    ACTION_UNBROKEN,     // without a space in it
    ACTION_ANY,
    ACTION_WORD_START,     // unbroken, at a word's start
    ACTION_WHOLE_WORD
};
struct ConstFilterWord
{
    const char16_t* word;
    uint32_t actions[LEVELS];     // at each level
};
#include "Tables/FilterWord.inc"

constexpr char16_t NormalizeLatin(char16_t c)
{
    if (c >= u'A' && c <= u'Z')
        return c + (u'a' - u'A');
    const bool isSign =
        (c >= 0x20 && c <= 0x2F) || (c >= 0x3A && c <= 0x40) || (c >= 0x5B && c <= 0x60) || (c >= 0x7B && c <= 0xBF);
    return isSign ? u' ' : c;
}

constexpr uint32_t LATIN = 256;
constexpr auto LATIN_NORMALIZED = []
{
    std::array<uint8_t, LATIN> table{};
    for (uint32_t c = 0; c < LATIN; ++c)
        table[c] = static_cast<uint8_t>(NormalizeLatin(static_cast<char16_t>(c)));
    return table;
}();

// What half-width katakana stand for, as distances from the first hiragana.
constexpr char16_t HIRAGANA = 0x3041;
constexpr uint8_t HALF_WIDTH[58] = {81, 0,  2,  4,  6,  8,  66, 68, 70, 34, 91, 1,  3,  5,  7,  9,  10, 12, 14, 16,
                                    18, 20, 22, 24, 26, 28, 30, 32, 34, 37, 39, 41, 42, 43, 44, 45, 46, 49, 52, 55,
                                    58, 61, 62, 63, 64, 65, 67, 69, 71, 72, 73, 74, 75, 76, 78, 82, 90, 91};

constexpr char16_t NormalizeWide(char16_t c)
{
    if (c >= 0xFF01 && c <= 0xFF5E)
        return LATIN_NORMALIZED[c - 0xFEE0];
    if ((c >= 0x3000 && c <= 0x301F) || (c >= 0x2010 && c <= 0x2670) || (c >= 0xFF61 && c <= 0xFF65))
        return u' ';
    if (c >= 0x30A1 && c <= 0x30F6)
        return c - 0x60;
    if (c >= 0xFF66 && c <= 0xFF9F)
        return HIRAGANA + HALF_WIDTH[c - 0xFF66];
    return c;
}

constexpr char16_t Normalize(char16_t c)
{
    return c < LATIN ? LATIN_NORMALIZED[c] : NormalizeWide(c);
}

// The words as a tree: a node for each character, its children side by side in rising order.
struct Node
{
    char16_t character;
    uint16_t firstChild;
    uint16_t childCount;
    uint8_t actions[LEVELS];     // of the word that ends here
    uint32_t follows;            // a bit for the lowest five bits of each child's character
};

// Most characters that follow can be ruled out without a search.
constexpr bool MayFollow(uint32_t follows, char16_t character)
{
    return follows >> (character & 31) & 1;
}

constexpr size_t MOST_NODES = []
{
    size_t characters = 0;
    for (const ConstFilterWord& word : FILTER_WORD)
        characters += std::u16string_view(word.word).size();
    return characters;
}();

struct Tree
{
    Node nodes[MOST_NODES]{};
    uint16_t count = 0;
    uint16_t rootCount = 0;
    uint16_t latinRoots[LATIN]{};       // 1 + the node where words with that character begin
    uint32_t latinFollows[LATIN]{};     // what may follow it there, a space among others
};

constexpr Tree BuildTree()
{
    std::array<const ConstFilterWord*, std::size(FILTER_WORD)> words{};
    for (size_t i = 0; i < words.size(); ++i)
        words[i] = &FILTER_WORD[i];
    std::ranges::sort(words, {}, [](const ConstFilterWord* word) { return std::u16string_view(word->word); });

    // The words that share a node's beginning.
    struct Range
    {
        size_t first, last;
        size_t depth;
    };
    std::array<Range, MOST_NODES> ranges{};
    Tree tree;
    const auto addChildren = [&](Range range)
    {
        const uint16_t before = tree.count;
        for (size_t i = range.first; i < range.last; ++i)
        {
            const std::u16string_view text = words[i]->word;
            if (text.size() <= range.depth)
                continue;
            if (tree.count == before || tree.nodes[tree.count - 1].character != text[range.depth])
            {
                ranges[tree.count] = {i, i, range.depth + 1};
                tree.nodes[tree.count++].character = text[range.depth];
            }
            ranges[tree.count - 1].last = i + 1;
            if (text.size() == range.depth + 1)
                std::ranges::copy(words[i]->actions, tree.nodes[tree.count - 1].actions);
        }
        return static_cast<uint16_t>(tree.count - before);
    };
    tree.rootCount = addChildren({0, words.size(), 0});
    for (uint16_t i = 0; i < tree.count; ++i)
    {
        tree.nodes[i].firstChild = tree.count;
        tree.nodes[i].childCount = addChildren(ranges[i]);
        for (uint16_t child = tree.nodes[i].firstChild; child < tree.count; ++child)
            tree.nodes[i].follows |= 1u << (tree.nodes[child].character & 31);
    }
    for (uint16_t i = 0; i < tree.rootCount; ++i)
        if (const Node& root = tree.nodes[i]; root.character < LATIN)
        {
            tree.latinRoots[root.character] = static_cast<uint16_t>(i + 1);
            const bool isWord = std::ranges::any_of(root.actions, [](uint8_t action) { return action != ACTION_NONE; });
            tree.latinFollows[root.character] = isWord ? ~0u : root.follows | 1u << (u' ' & 31);
        }
    return tree;
}
constexpr Tree TREE = BuildTree();

constexpr bool WordsCanBeFound()
{
    for (const ConstFilterWord& word : FILTER_WORD)
    {
        const std::u16string_view text = word.word;
        if (text.empty() || text.size() > LONGEST_WORD)
            return false;
        for (const char16_t c : text)
            if (c == u' ' || Normalize(c) != c)
                return false;
    }
    return true;
}
static_assert(WordsCanBeFound(), "A word of the chat filter must be normalized");

const Node* FindNode(const Node* nodes, uint32_t count, char16_t character)
{
    const Node* end = nodes + count;
    const Node* node =
        std::lower_bound(nodes, end, character, [](const Node& a, char16_t b) { return a.character < b; });
    return node != end && node->character == character ? node : nullptr;
}

// The node where a word may begin with these two characters.
const Node* FindRoot(char16_t character, char16_t next)
{
    if (character < LATIN)
        return MayFollow(TREE.latinFollows[character], next) ? &TREE.nodes[TREE.latinRoots[character] - 1] : nullptr;
    return FindNode(TREE.nodes, TREE.rootCount, character);
}

// The end of the longest word that begins with the character of the node, or null.
const char16_t* FindWordEnd(const Node* node, const char16_t* at, bool isWordStart, uint32_t level)
{
    const char16_t* end = nullptr;
    bool isBroken = false;
    for (;;)
    {
        ++at;
        const uint8_t action = node->actions[level];
        const bool endsWord = !*at || *at == u' ';
        if (action == ACTION_ANY ||
            (!isBroken && (action == ACTION_UNBROKEN || (action == ACTION_WORD_START && isWordStart) ||
                           (action == ACTION_WHOLE_WORD && isWordStart && endsWord))))
            end = at;
        for (; *at == u' '; ++at)
            isBroken = true;
        if (!MayFollow(node->follows, *at))
            return end;
        node = FindNode(&TREE.nodes[node->firstChild], node->childCount, *at);
        if (!node)
            return end;
    }
}
}

void ConstFilterChatApply(char16_t* line, uint32_t level)
{
    if (!ED_CHECK(line) || level < 1 || level > LEVELS)
        return;

    // Chat lines are short; only others need memory.
    char16_t shortCopy[256];
    Array<char16_t> longCopy;
    char16_t* copy = shortCopy;
    const size_t length = StrLenW(line);
    if (length >= std::size(shortCopy))
    {
        longCopy.Resize(length + 1);
        copy = longCopy.Data();
    }
    ConstFilterChatNormalize(copy, line);

    bool isWordStart = true;
    for (const char16_t* at = copy; *at; ++at)
    {
        if (const Node* root = FindRoot(*at, at[1]))
            if (const char16_t* end = FindWordEnd(root, at, isWordStart, level - 1))
                for (const char16_t* hidden = at; hidden < end; ++hidden)
                    if (*hidden != u' ')
                        line[hidden - copy] = u'-';
        isWordStart = *at == u' ';
    }
}

void ConstFilterChatNormalize(char16_t* destination, const char16_t* line)
{
    for (; *line; ++line)
        *destination++ = Normalize(*line);
    *destination = 0;
}

#include "Base/rtl/File.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Profile.h"
#include "Base/rtl/Str.h"
#include "Client/Chat/CtChat.h"
#include "Net/Client/GcAuthCmd.h"
#include "Text/Const/ConstFilterChat.h"

#include <algorithm>
#include <optional>

namespace
{
constexpr FileId WORDS_FILE{10};     // the authentication server sends it

// In lower case and in order. Read once, when they are first needed after the file has come.
std::optional<std::vector<std::u16string>> s_words;

std::u16string ToLower(std::u16string text)
{
    StrLowerW(text.data(), text.size() + 1);
    return text;
}

std::vector<std::u16string> ReadWords()
{
    constexpr size_t LONGEST = 122;     // as a whole line that somebody writes
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(WORDS_FILE, name);
    const Owned<HProfile> profile(ProfileCreate());
    if (!ProfileLoad(profile.get(), name))
    {
        LogPrint(LOG_INFO, "Failed to load message of the day file.");
        return {};
    }
    std::vector<std::u16string> words;
    const Owned<HProfKeyEnum> keys(ProfileKeyEnumCreate(profile.get(), u"ChatFilter"));
    while (const char16_t* key = ProfileKeyEnumNext(keys.get()))
        if (const std::u16string word = ToLower(key); !word.empty() && word.size() <= LONGEST)
            words.push_back(word);
    std::ranges::sort(words);
    return words;
}

// Each where it is first found, and of those that begin there the longest. All are looked for together: there can be thousands,
// and a line of as many letters.
void HideWords(char16_t* text, const std::vector<std::u16string>& words)
{
    const std::u16string line = ToLower(text);
    std::vector<bool> isHidden(words.size());
    const auto indexOf = [&words](const std::u16string& word) { return static_cast<size_t>(&word - words.data()); };
    for (size_t at = 0; at < line.size(); ++at)
    {
        const std::u16string* found = nullptr;
        std::ranges::subrange left(words);     // that begin as the line goes on from here; the shortest is the first
        for (size_t letter = 0; at + letter < line.size() && !left.empty(); ++letter)
        {
            left = std::ranges::equal_range(left, line[at + letter], {},
                                            [letter](const std::u16string& word) { return word[letter]; });
            if (!left.empty() && left.front().size() == letter + 1 && !isHidden[indexOf(left.front())])
                found = &left.front();
        }
        if (!found)
            continue;
        isHidden[indexOf(*found)] = true;
        std::fill_n(text + at, found->size(), u'-');
        at += found->size() - 1;
    }
}
}

void CtFilterText(char16_t* text, uint32_t level)
{
    if (!ED_CHECK(text) || !level)
        return;
    ConstFilterChatApply(text, level);
    if (!s_words)
    {
        if (GcAuthGetDataPending())
            return;
        s_words = ReadWords();
    }
    HideWords(text, *s_words);
}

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

// Read once, when they are first needed after the file has come.
std::optional<std::vector<std::u16string>> s_words;

std::vector<std::u16string> ReadWords()
{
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
    while (const char16_t* word = ProfileKeyEnumNext(keys.get()))
        if (*word)
            words.emplace_back(word);
    return words;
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
    for (const std::u16string& word : *s_words)
        if (const char16_t* found = StrFindIW(text, word.c_str()))
            std::fill_n(text + (found - text), word.size(), u'-');
}

#include "Base/rtl/Prop.h"
#include "Fuzz/Fuzz.h"
#include "Text/TextInt.h"

// The bytes are a string file: each of its texts can be shown, whatever is in it, and with any key.
void FuzzOne(std::span<const uint8_t> input)
{
    constexpr uint32_t STRINGS = 8;
    static constexpr const char16_t* NO_FILE[] = {u"C:\\none"};
    PropContext* const context = PropContextCreate(PROP_EMPTY);
    PropSetContext(context);
    auto* texts = new TextContext;
    PropSetSlot(PropSlot::TEXT, texts);
    TextSetLoadCallback(nullptr, STRINGS);
    TextSetGroupFiles(0, NO_FILE);

    int calls = 0;
    const auto decode = [&](uint32_t text, const char16_t* key)
    {
        const std::u16string coded = std::u16string(TextEncodeString(TextId{text})) + key;
        TextDecodeStart(
            coded.c_str(), [](uintptr_t param, const char16_t*) { ++*reinterpret_cast<int*>(param); },
            reinterpret_cast<uintptr_t>(&calls));
    };
    for (uint32_t text = 0; text < STRINGS; ++text)
        decode(text, u"");
    TextCacheStoreFile(texts->cache, texts->cache.groups[0].files[0], input);
    TextUpdate(0);
    for (uint32_t text = 0; text < STRINGS; ++text)
        decode(text, u"\x8101\x100\x107name\x1");
    if (calls != 2 * STRINGS)
        std::abort();
    PropSetContext(nullptr);
    PropContextDestroy(context);
}

// A text service with one text: TextId{0}.
#pragma once

#include "../../tools/texts/TextRecordWriter.h"
#include "Base/rtl/Prop.h"
#include "Text/TextInt.h"

inline void BenchSetText(std::u16string_view text)
{
    static constexpr const char16_t* NO_FILE[] = {u"C:\\none"};
    PropSetSlot(PropSlot::TEXT, new TextContext);
    TextSetLoadCallback(nullptr, 1);
    TextSetGroupFiles(LANGUAGE_ENGLISH, NO_FILE);
    const std::string file = TextWriteRecord(text);
    TextCache& cache = PropGet<TextContext>(PropSlot::TEXT)->cache;
    TextCacheStoreFile(cache, cache.groups[LANGUAGE_ENGLISH].files[0],
                       {reinterpret_cast<const uint8_t*>(file.data()), file.size()});
}

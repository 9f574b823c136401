// A text service of the test's own, current while the object lives, and texts for it.
#pragma once

#include "../../tools/texts/TextRecordWriter.h"
#include "Base/rtl/Prop.h"
#include "Text/TextInt.h"

#include <gtest/gtest.h>

class TextTest : public testing::Test
{
protected:
    TextTest()
    {
        PropSetContext(m_context);
        PropSetSlot(PropSlot::TEXT, new TextContext);
    }
    ~TextTest() override
    {
        PropSetContext(nullptr);
        PropContextDestroy(m_context);
    }

    static constexpr uint32_t STRINGS = 64;     // in a file

    // One of the test's own texts, coded.
    static CodedText Coded(uint32_t text, TextParams params = {}) { return TextEncodeString(TextId{text}, params); }

    static TextContext& Context() { return *PropGet<TextContext>(PropSlot::TEXT); }

    // Gives the language a file that can't be read, and these texts, from number 0 on, as if it had been; without any it is
    // still to come.
    static void SetTexts(uint32_t language, std::initializer_list<std::u16string_view> texts)
    {
        static constexpr const char16_t* NO_FILE[] = {u"C:\\none"};
        std::string file;
        for (const std::u16string_view text : texts)
            file += TextWriteRecord(text);
        for (size_t i = texts.size(); i < STRINGS; ++i)
            file += TextWriteRecord(u"");
        TextSetLoadCallback(nullptr, STRINGS);
        TextSetGroupFiles(language, NO_FILE);
        if (texts.size())
            StoreFile(language, file);
    }

    static void StoreFile(uint32_t language, std::string_view file)
    {
        TextCacheStoreFile(Context().cache, Context().cache.groups[language].files[0],
                           {reinterpret_cast<const uint8_t*>(file.data()), file.size()});
    }

private:
    PropContext* m_context = PropContextCreate(PROP_EMPTY | PROP_INTERACTIVE);
};

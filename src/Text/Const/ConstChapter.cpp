#include "Text/Const/ConstChapter.h"

#include "Text/Const/ConstTable.h"

namespace
{
struct ConstChapter
{
    TextId shortText;
    TextId text;
    TextId name;
};
#include "Tables/Chapter.inc"
static_assert(std::size(CHAPTER) == CHAPTER_COUNT);
}

TextId ConstChapterGetShortText(uint32_t chapter)
{
    return ConstRow(CHAPTER, chapter).shortText;
}

TextId ConstChapterGetText(uint32_t chapter)
{
    return ConstRow(CHAPTER, chapter).text;
}

TextId ConstChapterGetName(uint32_t chapter)
{
    return ConstRow(CHAPTER, chapter).name;
}

#include "Text/TextInt.h"

namespace
{
constexpr uint32_t MOST_IDLE_BUFFERS = 16;
}

Array<char16_t>& TextTakeScratch(TextContext& context)
{
    TextScratch* scratch = context.scratchFree.PopFirst();
    if (scratch)
        --context.scratchFreeCount;
    else
        scratch = new TextScratch;
    context.scratchInUse.Append(*scratch);
    scratch->words.Clear();
    return scratch->words;
}

void TextReleaseScratch()
{
    TextContext* context = TextGetContext();
    if (!context)
        return;
    while (TextScratch* scratch = context->scratchInUse.PopFirst())
        if (context->scratchFreeCount < MOST_IDLE_BUFFERS)
        {
            context->scratchFree.Append(*scratch);
            ++context->scratchFreeCount;
        }
        else
            delete scratch;
}

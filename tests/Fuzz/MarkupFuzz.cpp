#include "BareControls/PlainRuler.h"
#include "Fuzz/Fuzz.h"
#include "Ui/BareControls/CtlMarkupTag.h"

#include <string>

namespace
{
constexpr uint32_t IMAGES = 2;

// How many letters stand outside of the tags.
size_t CountLetters(std::u16string_view text)
{
    return static_cast<size_t>(std::ranges::count_if(text, [](char16_t character) { return character > u' '; }));
}
size_t CountAllLetters(const char16_t* text)
{
    size_t letters = 0;
    while (*text)
    {
        std::u16string_view plain(text);
        if (*text == u'<')
        {
            CtlMarkupTag tag;
            text = CtlMarkupReadTag(text, tag);
            if (tag.kind != CtlMarkupTagKind::QUOTE)
                continue;
            plain = std::u16string_view(text).substr(0, tag.Number(CtlMarkupTag::VALUE, 0xFFFFFFFF));
        }
        else
            plain = plain.substr(0, plain.find(u'<'));
        letters += CountLetters(plain);
        text += plain.size();
    }
    return letters;
}

bool Overlap(const Rect& a, const Rect& b)
{
    constexpr float TOLERANCE = 0.1f;
    return std::min(a.x1, b.x1) - std::max(a.x0, b.x0) > TOLERANCE &&
           std::min(a.y1, b.y1) - std::max(a.y0, b.y0) > TOLERANCE;
}
}

// The first byte is a width, the others are a marked-up text: all of it is shown, and nothing over anything else.
void FuzzOne(std::span<const uint8_t> input)
{
    if (input.empty())
        return;
    const float width = PlainRuler::WIDTH * static_cast<float>(input[0] / 4 + 1);
    std::u16string text(input.begin() + 1, input.end());
    std::erase(text, u'\0');

    PlainRuler ruler;
    CtlMarkupLayout layout;
    constexpr CtlMarkupBullet BULLET = {{16, 16}, {0, 0}, {16, 16}, {0, 3}};
    CtlMarkup({.text = text.c_str(), .rect = {0, -FR_TEXT_ANY_HEIGHT, width, 0}, .images = IMAGES, .bullet = &BULLET},
              ruler, layout);

    constexpr float PRECISE = 1e5f;     // below very high pictures lines can't be told apart any more
    if (layout.extents.y0 < -PRECISE)
        return;

    size_t letters = 0;
    const char16_t* last = text.c_str();
    for (const CtlMarkupRun& run : layout.runs)
    {
        if (run.text.data() < last)
            std::abort();
        last = run.text.data() + run.text.size();
        letters += CountLetters(run.text);
        for (const CtlMarkupRun* before = layout.runs.begin(); before != &run; ++before)
            if (Overlap(before->rect, run.rect))
                std::abort();
    }
    if (letters != CountAllLetters(text.c_str()))
        std::abort();
}

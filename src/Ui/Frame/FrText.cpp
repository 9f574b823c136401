#include "Graphics/Image/Font/FntConv.h"
#include "Ui/Frame/FrInt.h"
#include "Ui/Frame/FrLine.h"

namespace
{
// Of these a text has one at most: the first that it asks for.
constexpr uint32_t EDGE_EFFECTS[] = {FNT_EFFECT_WIDE, FNT_EFFECT_OUTLINE, FNT_EFFECT_GLOW, FNT_EFFECT_SHADOW};

uint32_t LeaveOneEdgeEffect(uint32_t effects)
{
    bool isFound = false;
    for (const uint32_t effect : EDGE_EFFECTS)
        if (isFound)
            effects &= ~effect;
        else
            isFound = effects & effect;
    return effects;
}

// What a text is drawn with.
struct Look
{
    const FrFont& font;
    float height;     // of a line
    uint32_t effects;
    uint32_t color;
};

Look FindLook(const FrFrame& frame, const FrTextLayoutRequest& request)
{
    const FrTextStyle& style = FrTextStyleGet(request.style == FR_TEXT_STYLE_OWN ? frame.textStyle : request.style);
    const FrFont& font = FrFontGet(style.font);
    return {font, static_cast<float>(font.height) * FrGetPixelSize(),
            LeaveOneEdgeEffect(request.effects | style.effects | font.effects),
            request.color >> 24 ? request.color : style.color};
}

class FontRuler final : public FrRuler
{
public:
    explicit FontRuler(const Look& look) : m_look(look) {}

    GrFontExtent Measure(std::u16string_view text, float maxWidth) override
    {
        return GrFontMeasure(m_look.font.handle.get(), text, maxWidth, m_look.height, m_look.effects, &s_widths);
    }
    float WidthOf(size_t count) const override { return s_widths.Of(count); }

private:
    static inline GrFontWidths& s_widths = *new GrFontWidths;     // keeps its room from text to text

    const Look& m_look;
};

// Kept from call to call, so that laying out again needs no new memory.
Array<FrTextLine>& GetLineBuffer()
{
    static Array<FrTextLine>& lines = *new Array<FrTextLine>;
    lines.Clear();
    return lines;
}
}

FrTextLayoutOut FrTextLayout(FrameId id, const FrTextLayoutRequest& request, Array<Owned<HGrModel>>* models,
                             Array<FrTextLine>* lines)
{
    const FrFrame* frame = FrFind(id);
    if (!frame)
        return {};
    const Look look = FindLook(*frame, request);
    if (!ED_CHECK(look.height > 0))
        return {};

    FontRuler ruler(look);
    Array<FrTextLine>& made = lines ? *lines : GetLineBuffer();
    const size_t first = made.Count();
    FrLinesMake(request.text.substr(0, request.text.find(u'\0')),
                {request.rect, request.flags, look.height, FrGetPixelSize(), request.pen}, ruler, made);

    FrTextLayoutOut out = {{request.rect.x0, request.rect.y1, request.rect.x0, request.rect.y1}, 0};
    for (size_t i = first; i < made.Count(); ++i)
    {
        const FrTextLine& line = made[i];
        const Rect& box = line.box;
        out.consumed += line.consumed;
        out.extents = i == first ? box
                                 : Rect{std::min(out.extents.x0, box.x0), std::min(out.extents.y0, box.y0),
                                        std::max(out.extents.x1, box.x1), std::max(out.extents.y1, box.y1)};
        if (!models)
            continue;
        // The model begins with a free column, which stands before the box: else the text would reach out of it.
        const Rect drawn = {box.x0 - FrGetPixelSize(), box.y0, box.x1, box.y1};
        models->Append(Owned<HGrModel>(GrFontBuildModel(look.font.handle.get(), {line.text, line.count}, look.height,
                                                        {drawn.x0, drawn.y0}, drawn, look.color, look.effects)));
    }
    return out;
}

FrArea FrTextMeasure(FrameId frame, const FrTextLayoutRequest& request, Array<FrTextLine>* lines)
{
    const Rect extents = FrTextLayout(frame, request, nullptr, lines).extents;
    return {extents.x1 - extents.x0, extents.y1 - extents.y0};
}

float FrTextMeasureWidths(FrameId id, const FrTextLayoutRequest& request, GrFontWidths& widths)
{
    widths.columns.Clear();
    widths.columns.Resize(request.text.size(), 0);
    const FrFrame* frame = FrFind(id);
    if (!frame)
        return 0;
    const Look look = FindLook(*frame, request);
    return GrFontMeasure(look.font.handle.get(), request.text, GR_FONT_ANY_WIDTH, look.height, look.effects, &widths)
        .width;
}

// --- Requests ---

namespace
{
struct Request
{
    FrameId frame;
    uint32_t cookie;
    HashLink byKey;

    static uint64_t MakeKey(FrameId frame, uint32_t cookie) { return uint64_t{uint32_t(frame)} << 32 | cookie; }
    uint64_t Key() const { return MakeKey(frame, cookie); }
};
using Requests = Hash<Request, &Request::byKey, &Request::Key>;
Requests& GetRequests()
{
    static Requests& requests = *new Requests;
    return requests;
}

void Deliver(uintptr_t param, const char16_t* text)
{
    const std::unique_ptr<Request> request(reinterpret_cast<Request*>(param));
    request->byKey.Unlink();
    FrSendMessage(request->frame, FrTextMsg{request->cookie, text});
}

void Cancel(Request* request)
{
    TextDecodeCancel(Deliver, reinterpret_cast<uintptr_t>(request));
    delete request;
}
}

void FrTextRequest(FrameId frame, CodedText text, uint32_t cookie)
{
    if (!FrIsValid(frame) || !ED_CHECK(text != nullptr))
        return;
    if (Request* last = GetRequests().Find(Request::MakeKey(frame, cookie)))
        Cancel(last);
    Request* request = new Request{frame, cookie, {}};
    GetRequests().Insert(*request);
    TextDecodeStart(text, Deliver, reinterpret_cast<uintptr_t>(request));
}

void FrTextOnGone(FrFrame& frame)
{
    for (Request& request : GetRequests())
        if (request.frame == frame.id)
            Cancel(&request);
}

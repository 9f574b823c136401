// What somebody says, in a bubble over the head. It goes when it has been read.
#include "Ui/Game/Tag/AtBubble.h"

#include "Base/rtl/TypedText.h"
#include "Client/Chat/CtChat.h"
#include "Events/ChatEvents.h"
#include "Events/ShellEvents.h"
#include "Platform/Pref/PrApi.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlLabel.h"
#include "Ui/Game/Shared/Agent/GmApi.h"
#include "Ui/Game/Tag/AtTag.h"
#include "Ui/GameControls/UiArt.h"

#include <algorithm>
#include <cmath>
#include <string>

namespace
{
// [Name;123] was a link in the chat: only what it says is shown. What doesn't look like one ends the search.
void ShortenLinks(std::u16string& text)
{
    for (size_t open = text.find(u'['); open != text.npos; open = text.find(u'[', open))
    {
        const size_t middle = text.find(u';', open), end = middle == text.npos ? middle : text.find(u']', middle);
        if (end == text.npos || middle == open + 1 || end == middle + 1 || text.find(u']', open) < middle)
            return;
        text.erase(middle, end - middle);
        open = middle + 1;
    }
}

void RemoveParagraphs(std::u16string& text)
{
    constexpr std::u16string_view MARK = u"<p>";
    for (size_t at = text.find(u'<'); at != text.npos && text.compare(at, MARK.size(), MARK) == 0;
         at = text.find(u'<', at))
        text.erase(at, MARK.size());
}

size_t s_bubbles = 0;

class AtMonolog : public AtTag
{
public:
    AtMonolog() { ++s_bubbles; }
    ~AtMonolog() override { --s_bubbles; }

    void Create(const FrCreateMsg& in)
    {
        const Bubble& said = in.Get<Bubble>();
        m_agent = said.agent;
        m_anchor = AtAnchor::HEAD;
        m_isShort = said.isShort;
        m_hasTime = said.milliseconds;
        if (m_hasTime)
            FrTimerSet(Frame(), 0, static_cast<float>(said.milliseconds) / 1000);
        FrIgnoreMouse(Frame());
        m_text.SetCoded(Frame(), CodedText(said.text));
    }

    void Decode(const FrTextMsg& in)
    {
        if (!m_text.OnDecoded(in))
            return;
        Write();
        if (!m_hasTime)
            FrTimerSet(Frame(), 0, GmTextGetReadSeconds(m_shown));
    }
    void Write()
    {
        constexpr size_t SHORT = 31;
        constexpr std::u16string_view DOTS = u"...";
        m_shown = TypedGetPlain(m_text.Shown());
        AtMonologSimplify(m_shown);
        CtFilterText(m_shown.data(), PrGetChatFilterLevel());
        m_shown.resize(std::char_traits<char16_t>::length(m_shown.c_str()));
        if (m_isShort && m_shown.size() > SHORT)
            m_shown.replace(SHORT - DOTS.size(), m_shown.npos, DOTS);
        FrUpdateRect(Frame());
        FrInvalidate(Frame());
    }
    void Fade() { FrFade(Frame(), FR_FADE_DESTROY, 1, 0, 1); }

    // --- Its place: the tail points at the agent ---
    void GetMargins(FrMarginsMsg& in) { static_cast<Rect&>(in) = {BORDER, TAIL, BORDER, BORDER}; }
    void Measure(FrMeasureMsg& in)
    {
        constexpr float WIDEST = 256;
        if (m_shown.empty())
            return;
        const float width = in.width > 0 ? std::min(in.width, WIDEST) : WIDEST;
        const FrArea size = FrTextMeasure(Frame(), {.text = m_shown, .rect = {0, 0, width, FR_TEXT_ANY_HEIGHT}});
        in.needed = {size.width + 2, size.height + 2};
    }
    bool HasSize() const override { return FrGetSize(Frame()).width > 2 * BORDER; }
    Rect Place(const Vec2& anchor) override
    {
        const FrArea size = FrGetSize(Frame());
        return {anchor.x - size.width / 2, anchor.y, anchor.x + size.width / 2, anchor.y + size.height};
    }
    void Placed(const Vec2& anchor) override
    {
        const float left = std::round(anchor.x - FrGetMetrics(Frame()).position.x) - TAIL_WIDTH / 2;
        if (std::exchange(m_tail, left) != left)
            FrInvalidateMask(Frame(), 1 << TAIL_LAYER);
    }

    // --- How it looks ---
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(0))
            AddBubble(in.outer);
        if (in.Has(TAIL_LAYER))
            AddTail(in.outer);
        if (in.Has(FR_LAYER_TEXT))
            FrContentAddText(Frame(), {.text = m_shown, .rect = in.rect, .color = 0xFFFFFFFF});
    }

private:
    static constexpr float BORDER = 4, TAIL = 10, TAIL_WIDTH = 8;
    static constexpr uint32_t TAIL_LAYER = 1;

    // Its borders keep their size; the lowest rows of the picture have only the tail, which goes where the agent is.
    void AddBubble(const Rect& rect)
    {
        constexpr uint32_t X[] = {0, 4, 60, 64}, Y[] = {0, 4, 50, 54};
        const float bottom = rect.y0 + TAIL;
        const float x[] = {rect.x0, rect.x0 + BORDER, rect.x1 - BORDER, rect.x1};
        const float y[] = {rect.y1, rect.y1 - BORDER, bottom + BORDER, bottom};
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < 3; ++column)
                FrContentAddTexture(Frame(), ART_BUBBLE, {x[column], y[row + 1], x[column + 1], y[row]},
                                    {X[column], Y[row], X[column + 1], Y[row + 1]}, 0);
    }
    void AddTail(const Rect& rect)
    {
        constexpr ImgRect TEXELS = {28, 53, 36, 64};
        const float left =
            rect.x0 + std::clamp(m_tail, BORDER, std::max(rect.x1 - rect.x0 - TAIL_WIDTH - BORDER, BORDER));
        FrContentAddTexture(Frame(), ART_BUBBLE, {left, rect.y0, left + TAIL_WIDTH, rect.y0 + TAIL + 1}, TEXELS,
                            TAIL_LAYER);
    }

    CtlLabel m_text;
    std::u16string m_shown;
    bool m_isShort = false, m_hasTime = false;
    float m_tail = 0;     // from its left edge
};

constexpr FrRow<AtMonolog> ROWS[] = {
    FrOn<FrCreateMsg, &AtMonolog::Create>,
    FrOn<FrTextMsg, &AtMonolog::Decode>,
    FrHear<FilterChanged, &AtMonolog::Write>,
    FrOn<FrTimerMsg, &AtMonolog::Fade>,
    // its place and look
    FrOn<FrMarginsMsg, &AtMonolog::GetMargins>,
    FrOn<FrMeasureMsg, &AtMonolog::Measure>,
    FrOn<FrBuildMsg, &AtMonolog::Build>,
};
}

constinit const FrClass AtMonologProc = {.rows = ROWS, .style = FR_STYLE_HIDDEN};

bool AtHasRoomForBubbles(size_t count)
{
    constexpr size_t MOST_BUBBLES = 500;
    return s_bubbles + count <= MOST_BUBBLES;
}

void AtMonologSimplify(std::u16string& text)
{
    ShortenLinks(text);
    RemoveParagraphs(text);
}

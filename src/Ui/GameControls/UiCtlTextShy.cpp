#include "Ui/GameControls/UiCtlTextShy.h"

namespace
{
constexpr float FAINT = 0.2f, FULL = 1;
constexpr uint32_t NOBODY = 0xFFFFFFFF;

class TextShy : public CtlInstance
{
public:
    void Hover(const FrHoverChangeMsg& in)
    {
        const FrameId watched = GetSibling(m_watched);
        Change(FrIsAncestor(watched, in.before), FrIsAncestor(watched, in.now));
    }
    void Watch(const UiCtlTextShyWatchMsg& in)
    {
        const uint32_t before = std::exchange(m_watched, in.child);
        const FrameId hovered = FrGetHoverFrame();
        Change(FrIsAncestor(GetSibling(before), hovered), FrIsAncestor(GetSibling(in.child), hovered));
    }

private:
    FrameId GetSibling(uint32_t child) const { return FrGetChild(FrGetParent(Frame()), child); }
    void Change(bool wasOver, bool isOver) const
    {
        constexpr float IN_SECONDS = 0.6f, OUT_SECONDS = 0.2f;
        if (isOver && !wasOver)
            FrFade(Frame(), 0, FULL, FAINT, OUT_SECONDS);
        else if (wasOver && !isOver)
            FrFade(Frame(), 0, FAINT, FULL, IN_SECONDS);
    }

    uint32_t m_watched = NOBODY;
};

constexpr FrRow<TextShy> ROWS[] = {
    FrHear<FrHoverChangeMsg, &TextShy::Hover>,
    FrOn<UiCtlTextShyWatchMsg, &TextShy::Watch>,
};
}

constinit const FrClass UiCtlTextShyProc = {.rows = ROWS, .base = &CtlTextProc};

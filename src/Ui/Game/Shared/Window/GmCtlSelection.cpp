#include "Ui/Game/Shared/Window/GmCtlSelection.h"

#include "Ui/GameControls/UiArt.h"

namespace
{
class Selection : public CtlInstance
{
public:
    void Create() { FrIgnoreMouse(Frame()); }
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(0))
            UiArtDrawHighlight(Frame(), in.rect, 0, m_isChosen, m_isOver);
    }
    void SetOver(const GmSelectionHoverMsg& in) { Set(m_isOver, in.isOver); }
    void SetChosen(const GmSelectionChosenMsg& in) { Set(m_isChosen, in.isChosen); }

private:
    void Set(bool& state, bool isOn)
    {
        if (std::exchange(state, isOn) != isOn)
            FrInvalidate(Frame());
    }

    bool m_isOver = false, m_isChosen = false;
};

constexpr FrRow<Selection> ROWS[] = {
    FrOn<FrCreateMsg, &Selection::Create>,
    FrOn<FrBuildMsg, &Selection::Build>,
    FrOn<GmSelectionHoverMsg, &Selection::SetOver>,
    FrOn<GmSelectionChosenMsg, &Selection::SetChosen>,
};
}

constinit const FrClass GmCtlSelectionProc = {.rows = ROWS};

#include "Ui/ArtNames.h"
#include "Ui/Game/Book/BkArt.h"
#include "Ui/Game/Book/BkBook.h"
#include "Ui/Game/Book/BkViews.h"
#include "Ui/Game/Shared/Window/GmCell.h"

namespace
{
constexpr FrArea SIZE = {400, 500};

class ViewSheet : public CtlInstance
{
public:
    void Create()
    {
        constexpr float ABOVE = 80, BESIDE = 30;
        const FrameId close = FrCreate(Frame(), {.id = CLOSE, .proc = &BkTurnButtonProc, .style = BK_BUTTON_FORWARD});
        FrSetPlacement(close, {391, 450, 455, 486});
        FrSetPlacement(BkArtAddBody(Frame(), TEXT), {BESIDE, ABOVE, SIZE.width - BESIDE, SIZE.height - ABOVE});
        Refresh();
    }
    void Refresh() { BkArtSetBody(Child(TEXT), BkGetTexts(1).body); }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 0;
        if (in.Has(LAYER))
            FrContentAddTexture(Frame(), ART_BOOK_SHEET, in.rect, {0, 0, 400, 500}, LAYER);
    }
    void Measure(FrMeasureMsg& in) { in.needed = SIZE; }
    void Close() { FrNotifyParent(Frame(), BkCloseWanted{}); }

    enum : uint32_t
    {
        CLOSE,
        TEXT
    };
};
constexpr FrRow<ViewSheet> ROWS[] = {
    FrOn<FrCreateMsg, &ViewSheet::Create>,
    FrOn<BkRefreshMsg, &ViewSheet::Refresh>,
    FrOn<FrBuildMsg, &ViewSheet::Build>,
    FrOn<FrMeasureMsg, &ViewSheet::Measure>,
    FrFrom<ViewSheet::CLOSE, CtlClicked, &ViewSheet::Close>,
};
}

constinit const FrClass BkViewSheetProc = {.rows = ROWS};

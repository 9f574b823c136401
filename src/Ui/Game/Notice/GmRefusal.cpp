#include "Ui/Game/Notice/GmRefusal.h"

#include "Graphics/Image/Font/FntConv.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlText.h"

namespace
{
class GmRefusal : public CtlInstance
{
public:
    void Create()
    {
        constexpr uint32_t LARGE = 8, RED = 0xFFFC423B;
        CtlTextSetLook(Frame(), {LARGE, FNT_EFFECT_OUTLINE, RED});
    }
    void Decode() { FrInvalidateMask(Frame(), 1 << BACK_LAYER); }

    // As wide as the words.
    void Build(const FrBuildMsg& in)
    {
        constexpr float MARGIN = 12;
        if (!in.Has(BACK_LAYER) || !*CtlTextGetText(Frame()))
            return;
        const FrArea text = FrMeasure(Frame(), {in.rect.x1 - in.rect.x0, in.rect.y1 - in.rect.y0});
        const float x = (in.rect.x0 + in.rect.x1 - text.width) / 2, y = (in.rect.y0 + in.rect.y1 - text.height) / 2;
        UiArtAdd(Frame(), ART_TIP, UiArtGrow({x, y, x + text.width, y + text.height}, MARGIN), BACK_LAYER);
    }

private:
    static constexpr uint32_t BACK_LAYER = 0;
};

constexpr FrRow<GmRefusal> ROWS[] = {
    FrOn<FrCreateMsg, &GmRefusal::Create>,
    FrOn<FrTextMsg, &GmRefusal::Decode>,
    FrOn<FrBuildMsg, &GmRefusal::Build>,
};
}

constinit const FrClass GmRefusalProc = {.rows = ROWS, .base = &CtlTextProc};

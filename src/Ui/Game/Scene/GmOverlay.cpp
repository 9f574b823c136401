#include "Ui/Game/Scene/GmOverlay.h"

#include "Events/AgentEvents.h"

namespace
{
class Overlay : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_color = in.Get<DamageFlash>().color;
        FrIgnoreMouse(Frame());
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 8;
        if (in.Has(LAYER))
            FrContentAddRect(Frame(), in.rect, m_color, LAYER);
    }

private:
    uint32_t m_color = 0;
};
constexpr FrRow<Overlay> ROWS[] = {FrOn<FrCreateMsg, &Overlay::Create>, FrOn<FrBuildMsg, &Overlay::Build>};
}

constinit const FrClass GmOverlayProc = {.rows = ROWS, .style = FR_STYLE_FILL};

void GmOverlayFlash(FrameId view, uint32_t id, const DamageFlash& flash)
{
    constexpr float STRENGTH = 0.5f, SECONDS = 0.25f;
    FrDestroy(FrGetChild(view, id));
    const FrameId overlay = FrCreate(view, {.id = id, .proc = &GmOverlayProc, .parameter = flash});
    FrSetDrawOrder(overlay, 1);
    FrFade(overlay, FR_FADE_JUMP | FR_FADE_DESTROY, STRENGTH, 0, SECONDS);
}

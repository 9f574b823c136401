// Not built yet.
#include "Ui/Game/Controls/GmCtlSkImage.h"

constinit const FrClass GmCtlSkImageProc{};

Owned<HGrModel> GmCtlSkImageBuildQuad(const Rect&, HGrMaterial, const GmQuadRegion&)
{
    return nullptr;
}

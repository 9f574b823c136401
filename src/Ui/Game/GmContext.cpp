// Not built yet.
#include "Ui/Game/GmContext.h"

GmContext& GmContextGet()
{
    static GmContext s_context;
    return s_context;
}

void GmContextCreate()
{
}
void GmContextIdentityChanged()
{
}
void GmContextDestroy()
{
}

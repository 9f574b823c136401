#include "Ui/Shell/UiContext.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Time.h"
#include "Ui/Shell/UiDistrict.h"

#include <optional>

namespace
{
std::optional<UiContext> s_context;

void Call(void (*service)())
{
    if (service)
        service();
}

void StartPlayTime()
{
    s_context->playStart = s_context->lastPlayTimeNotice = TimeGetMinutes();
}
}

void UiContextCreate()
{
    if (!ED_CHECK(!s_context))
        return;
    s_context.emplace();
    StartPlayTime();
    UiDistrictCountsCreate();
    Call(g_uiContextServices.create);
}

void UiContextDestroy()
{
    if (!s_context)
        return;
    UiDistrictCountsDestroy();
    Call(g_uiContextServices.destroy);
    s_context.reset();
}

UiContext& UiContextGet()
{
    if (!ED_CHECK(s_context))
        s_context.emplace();
    return *s_context;
}

void UiContextSetDistrict(const GcBlock& district)
{
    if (UiContextGet().district == district)
        return;
    UiDistrictCountsClear();
    Call(g_uiContextServices.identityChanged);
    s_context->district = district;
    StartPlayTime();
}

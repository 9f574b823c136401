#include "Ui/Game/Shared/Window/GmContext.h"

#include "Base/Error/Check.h"
#include "Ui/Game/Shared/Window/GmHelpGuideHistory.h"
#include "Ui/Shell/UiContext.h"

#include <optional>

namespace
{
std::optional<GmContext> s_context;

[[maybe_unused]] const bool s_isKnownBelow = []
{
    g_uiContextServices = {GmContextCreate, GmContextIdentityChanged, GmContextDestroy};
    return true;
}();

std::vector<void (*)()>& Forgetting()
{
    static std::vector<void (*)()> procs;
    return procs;
}

void ForgetAll()
{
    for (void (*const forget)() : Forgetting())
        forget();
}
}

GmContext& GmContextGet()
{
    if (!ED_CHECK(s_context))
        s_context.emplace();
    return *s_context;
}

GmForgets::GmForgets(void (*forget)())
{
    Forgetting().push_back(forget);
}

void GmContextCreate()
{
    if (ED_CHECK(!s_context))
        s_context.emplace();
    GmHelpGuideHistoryCreate();
}

void GmContextIdentityChanged()
{
    ForgetAll();
    GmContextGet() = {};
    GmHelpGuideHistoryClear();
}

void GmContextDestroy()
{
    ForgetAll();
    s_context.reset();
    GmHelpGuideHistoryDestroy();
}

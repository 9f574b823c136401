#include "Ui/Game/Shared/Window/GmContext.h"

#include "Base/Error/Check.h"
#include "Ui/Game/Chat/GmPerson.h"
#include "Ui/Game/Menu/GmHelpGuide.h"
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
}

GmContext& GmContextGet()
{
    if (!ED_CHECK(s_context))
        s_context.emplace();
    return *s_context;
}

void GmContextCreate()
{
    if (!ED_CHECK(!s_context))
        return;
    s_context.emplace();
    GmHelpGuideHistoryCreate();
}

void GmContextIdentityChanged()
{
    GmPersonClear();
    GmContextGet() = {};
    GmHelpGuideHistoryClear();
}

void GmContextDestroy()
{
    GmPersonClear();
    s_context.reset();
    GmHelpGuideHistoryDestroy();
}

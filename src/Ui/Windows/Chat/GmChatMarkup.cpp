// Not built yet.
#include "Ui/Windows/Chat/GmChatMarkup.h"

std::vector<GmChatLink> GmChatMarkupRewrite(std::u16string&, const GmChatMarkupLine&)
{
    return {};
}

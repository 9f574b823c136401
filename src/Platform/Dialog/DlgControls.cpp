// Not built yet.
#include "Platform/Dialog/DlgControls.h"

DlgControl DlgFill(const RECT&, uint32_t)
{
    return {};
}

DlgControl DlgFrame(const RECT&, uint32_t)
{
    return {};
}

DlgControl DlgPattern(const RECT&, std::initializer_list<uint32_t>)
{
    return {};
}

DlgControl DlgPicture(const RECT&, const DlgImage&)
{
    return {};
}

DlgControl DlgShade(const RECT&, const DlgImage&)
{
    return {};
}

DlgControl DlgText(uint32_t, const RECT&, uint32_t, uint32_t, const char*)
{
    return {};
}

DlgControl DlgButton(uint32_t, const RECT&, uint32_t, const char*, uint32_t)
{
    return {};
}

DlgControl DlgLink(uint32_t, const RECT&, uint32_t, uint32_t, const char*)
{
    return {};
}

DlgControl DlgChoice(uint32_t, const RECT&, uint32_t, uint32_t, uint32_t, const char*)
{
    return {};
}

DlgControl DlgBar(uint32_t, const RECT&, uint32_t)
{
    return {};
}

DlgControl DlgPercentBar(uint32_t, const RECT&, uint32_t, uint32_t)
{
    return {};
}

DlgControl DlgShine(uint32_t, const RECT&, uint32_t, uint32_t, uint32_t)
{
    return {};
}

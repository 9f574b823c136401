// For whoever wants only the pieces of a text, not their places.
#pragma once

#include "Ui/BareControls/CtlMarkup.h"

class CtlMarkupNoRuler final : public CtlMarkupRuler
{
public:
    float LineHeight(uint32_t) override { return 1; }
    FrTextLayoutOut Layout(const FrTextLayoutRequest& text, Array<FrTextLine>& lines) override
    {
        const auto count = static_cast<uint32_t>(text.text.size());
        lines.Append({text.text.data(), count, count, {}});
        return {{}, count};
    }
    bool HasFile(FileId) override { return true; }
};

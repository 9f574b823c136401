#include "Text/Const/ConstAccount.h"

#include "Text/Const/ConstTable.h"

namespace
{
struct ConstPromo
{
    TextId headline;
    uint32_t count;
    TextId offer;
};

// What a kind of promotion has of its own; none of it is 0.
struct ConstPromoKind
{
    uint32_t kind;
    TextId frame;
    TextId title;
    TextId title2;
    TextId headline;
    TextId offer;
    uint32_t extra;
};
#include "Tables/AccountFeature.inc"
#include "Tables/Promo.inc"
#include "Tables/PromoKind.inc"
static_assert(std::size(ACCOUNT_FEATURE) == ACCOUNT_FEATURE_KINDS && std::size(PROMO) == PROMO_ROWS);

// The last row is that of every other kind.
const ConstPromoKind& PromoKind(uint32_t kind)
{
    const auto row = std::ranges::find(PROMO_KIND, kind, &ConstPromoKind::kind);
    return row == std::end(PROMO_KIND) ? *std::prev(row) : *row;
}
}

TextId ConstAccountGetFeatureText(uint32_t featureKind)
{
    return ConstRow(ACCOUNT_FEATURE, featureKind);
}

TextId ConstAccountGetPromoFrame(uint32_t kind)
{
    return PromoKind(kind).frame;
}

TextId ConstAccountGetPromoTitle(uint32_t kind)
{
    return PromoKind(kind).title;
}

TextId ConstAccountGetPromoTitle2(uint32_t kind)
{
    return PromoKind(kind).title2;
}

TextId ConstAccountGetPromoHeadline(uint32_t row, uint32_t kind)
{
    const TextId own = PromoKind(kind).headline;
    return own != TextId{} ? own : ConstRow(PROMO, row).headline;
}

TextId ConstAccountGetPromoOffer(uint32_t row, uint32_t kind)
{
    const TextId rows = ConstRow(PROMO, row).offer;
    const TextId own = PromoKind(kind).offer;
    return own != TextId{} ? own : rows;
}

uint32_t ConstAccountGetPromoCount(uint32_t row)
{
    return ConstRow(PROMO, row).count;
}

uint32_t ConstAccountGetPromoExtra(uint32_t kind)
{
    return PromoKind(kind).extra;
}

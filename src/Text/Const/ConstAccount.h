// Texts about what an account includes, and about promotions. A kind is a number from the server.
#pragma once

#include "Text/TextApi.h"

constexpr uint32_t ACCOUNT_FEATURE_KINDS = 131;
constexpr uint32_t PROMO_ROWS = 10;

TextId ConstAccountGetFeatureText(uint32_t featureKind);     // TEXT_NONE for features that aren't told

TextId ConstAccountGetPromoFrame(uint32_t kind);     // holds the count, the headline and the offer
TextId ConstAccountGetPromoTitle(uint32_t kind);
TextId ConstAccountGetPromoTitle2(uint32_t kind);
TextId ConstAccountGetPromoHeadline(uint32_t row, uint32_t kind);
TextId ConstAccountGetPromoOffer(uint32_t row, uint32_t kind);
uint32_t ConstAccountGetPromoCount(uint32_t row);
uint32_t ConstAccountGetPromoExtra(uint32_t kind);     // a number to show; 0 for none

#include "Ui/Screens/Character/UiStoreOffer.h"

#include "Graphics/Core/GrFont.h"
#include "Messages/AccountFeature.h"
#include "Net/Client/GcApi.h"
#include "Text/Const/ConstStore.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>
#include <optional>

namespace
{
// --- What an account is offered: the first row that fits it. What is 0 is no condition. ---

struct Limit
{
    uint32_t feature = 0;
    uint32_t count = 0;     // with so many the account has enough
};
struct Offer
{
    uint32_t entry;                                 // of the store
    uint64_t needsContent = 0, needsAccess = 0;     // any bit
    uint64_t lacksContent = 0, lacksAccess = 0;     // any bit
    uint32_t needsFeature = 0;
    std::array<Limit, 4> limits = {};
};
constexpr uint32_t NO_OFFER = 100;
constexpr uint64_t FIRST = 0x1, SECOND = 0x2, THIRD = 0x4;     // the chapters, in the content

template <size_t COUNT>
constexpr void AddForEach(std::array<Offer, COUNT>& offers, size_t& next, Offer offer)
{
    for (const uint64_t chapter : {FIRST, SECOND, THIRD})
    {
        offer.needsContent = chapter;
        offers[next++] = offer;
    }
}
constexpr auto OFFERS = []
{
    std::array<Offer, 35> offers{};
    size_t next = 0;
    offers[next++] = {.entry = 31, .lacksContent = FIRST, .lacksAccess = 0x3F80};
    offers[next++] = {.entry = 14, .lacksContent = THIRD};
    offers[next++] = {.entry = 7, .lacksContent = SECOND};
    AddForEach(offers, next, {.entry = 17, .lacksAccess = 0x20000});
    AddForEach(offers, next, {.entry = 87, .limits = {{{FEATURE_LANTERN_ROBES, 2}}}});
    AddForEach(offers, next, {.entry = 61, .limits = {{{FEATURE_STORM_MANTLES, 2}}}});
    AddForEach(offers, next, {.entry = 58, .limits = {{{FEATURE_LANTERN_ROBES, 2}}}});
    AddForEach(offers, next, {.entry = 62, .limits = {{{FEATURE_STORM_CAPS, 1}}}});
    AddForEach(offers, next, {.entry = 19, .limits = {{{FEATURE_CHARACTER_SLOTS, 5}}}});
    AddForEach(offers, next, {.entry = 56, .lacksAccess = 0x200000000});
    AddForEach(
        offers, next,
        {.entry = 49,
         .limits = {
             {{FEATURE_NEW_COSTUMES, 1}, {FEATURE_COSTUMES_1, 1}, {FEATURE_COSTUMES_2, 1}, {FEATURE_COSTUMES_3, 1}}}});
    constexpr Offer COSTUMES[] = {
        {.entry = 50, .needsContent = FIRST, .limits = {{{FEATURE_NEW_COSTUMES_1, 1}, {FEATURE_COSTUMES_1, 1}}}},
        {.entry = 51, .needsContent = SECOND, .limits = {{{FEATURE_NEW_COSTUMES_2, 1}, {FEATURE_COSTUMES_2, 1}}}},
        {.entry = 52, .needsContent = THIRD, .limits = {{{FEATURE_NEW_COSTUMES_3, 1}, {FEATURE_COSTUMES_3, 1}}}},
        {.entry = 53, .needsAccess = 0x20000, .limits = {{{FEATURE_NEW_COSTUMES_4, 1}}}},
    };
    for (const Offer& costume : COSTUMES)
    {
        offers[next++] = costume;
        offers[next++] = {.entry = costume.entry, .needsFeature = FEATURE_ALL_COSTUMES, .limits = costume.limits};
    }
    return offers;
}();

bool Fits(const Offer& offer)
{
    const uint64_t content = GcGetAccountContentFlags(false), access = GcGetAccountAccessFlags(false);
    const auto has = [](uint64_t wanted, uint64_t mask) { return !wanted || wanted & mask; };
    return has(offer.needsContent, content) && has(offer.needsAccess, access) && has(offer.lacksContent, ~content) &&
           has(offer.lacksAccess, ~access) && (!offer.needsFeature || GcGetAccountFeatureCount(offer.needsFeature)) &&
           std::ranges::none_of(offer.limits, [](const Limit& limit)
                                { return limit.feature && GcGetAccountFeatureCount(limit.feature) >= limit.count; });
}
uint32_t UiStoreOfferChoose()
{
    const auto offer = std::ranges::find_if(OFFERS, Fits);
    return offer == OFFERS.end() ? NO_OFFER : offer->entry;
}

// --- How it looks ---

enum class Order : uint8_t     // of the two texts
{
    LINE_LAST,          // both above the button
    LINE_FIRST_TOP,     // from the top down
    HEADLINE_TOP
};
struct Shape
{
    UiArt art;
    ImgRect part;     // of the picture; the panel is as large
    Order order = Order::LINE_LAST;
    Rect edges = {7.5f, 15, 7.5f, 15};     // around the texts and the button
};
constexpr ImgRect Middle(uint32_t inset)
{
    return {inset, 0, 256 - inset, 256};
}
constexpr ImgRect CUT = Middle(48);
constexpr Shape ANY = {ART_OFFER_ANY, Middle(20)}, WIDE = {ART_OFFER_WIDE, Middle(6)},
                LARGE = {ART_OFFER_LARGE, {249, 0, 512, 392}, Order::HEADLINE_TOP, {20, 125, 15, 15}};

struct Look
{
    uint32_t first, last;     // entries of the store
    TextId headline;
    TextId line;     // or TEXT_EMPTY
    Shape shape = ANY;
};
constexpr Look LOOKS[] = {
    {7, 7, TEXT_OFFER_NEW, TEXT_EMPTY, {ART_OFFER_LAND, CUT, Order::LINE_FIRST_TOP}},
    {14, 14, TEXT_OFFER_NEW, TEXT_EMPTY, {ART_OFFER_COAST, CUT, Order::LINE_FIRST_TOP}},
    {17, 17, TEXT_OFFER_MAGE_SKILLS, TEXT_EMPTY, {ART_OFFER_SKILLS, CUT, Order::LINE_FIRST_TOP}},
    {19, 19, TEXT_OFFER_STORM_ROBE, TEXT_OFFER_BE_SEEN, {ART_OFFER_ROBE, CUT, Order::LINE_FIRST_TOP}},
    {31, 31, TEXT_OFFER_PET_NAME, TEXT_EMPTY, {ART_OFFER_PET, CUT, Order::LINE_FIRST_TOP}},
    {49, 53, TEXT_OFFER_COSTUMES, TEXT_OFFER_COSTUME_LINE, {ART_OFFER_DRESS, CUT, Order::HEADLINE_TOP}},
    {56, 56, TEXT_OFFER_LANTERN_BOOTS, TEXT_OFFER_BOOTS_LINE, {ART_OFFER_BOOTS, CUT, Order::LINE_FIRST_TOP}},
    {58, 58, TEXT_OFFER_LANTERN_ROBE, TEXT_OFFER_COSTUME_LINE},
    {61, 61, TEXT_OFFER_STORM_MANTLE, TEXT_OFFER_COSTUME_LINE},
    {62, 62, TEXT_OFFER_STORM_CAP, TEXT_OFFER_COSTUME_LINE},
    {64, 66, TEXT_OFFER_MERCENARIES, TEXT_OFFER_MERCENARIES_LINE},
    {68, 69, TEXT_OFFER_COLLECTION, TEXT_EMPTY, WIDE},
    {71, 72, TEXT_OFFER_GIFT, TEXT_EMPTY, WIDE},
    {87, 87, TEXT_OFFER_BE_SEEN, TEXT_OFFER_OCCASION_LINE, WIDE},
    {90, 91, TEXT_OFFER_NEW_IN_STORE, TEXT_EMPTY, WIDE},
    {93, 94, TEXT_OFFER_NEW_IN_STORE_2, TEXT_EMPTY},
    {0, NO_OFFER, TEXT_DISCOVER_MORE, TEXT_EMPTY},
};
const Look& LookOf(uint32_t entry)
{
    return *std::ranges::find_if(LOOKS, [=](const Look& look) { return entry >= look.first && entry <= look.last; });
}

// What the server wants to be shown instead; of its flags the first one here counts.
struct Campaign
{
    uint32_t flag;
    TextId headline, line;
    uint32_t entry = 0;            // whose shape it takes; else it is wide
    uint64_t unlessAccess = 0;     // for those who lack it
};
constexpr uint32_t SHOWS_NEWS = 0x4;
constexpr Campaign CAMPAIGNS[] = {
    {SHOWS_NEWS, TEXT_STORE, TEXT_SEE_STORE_NEWS},
    {0x20, TEXT_OFFER_GIFT, TEXT_EMPTY},
    {0x8, TEXT_OFFER_NEW_COSTUMES, TEXT_EMPTY},
    {0x40, TEXT_OFFER_FESTIVE_COSTUMES, TEXT_EMPTY},
    {0x40000, TEXT_OFFER_NEW_IN_STORE_2, TEXT_EMPTY},
    {0x100, TEXT_OFFER_NEXT_CHAPTER, TEXT_EMPTY, 0, 0x20000},
    {0x80, TEXT_OFFER_ALL_CHAPTERS, TEXT_EMPTY},
    {0x80000, TEXT_OFFER_NEW_IN_STORE_3, TEXT_EMPTY},
    {0x100, TEXT_OFFER_NEXT_CHAPTER, TEXT_EMPTY},
    {0x200, TEXT_OFFER_WHOLE_STORY, TEXT_EMPTY},
    {0x800, TEXT_OFFER_OCCASION_LINE, TEXT_OFFER_COSTUMES_2, 87},
    {0x1000, TEXT_EMPTY, TEXT_OFFER_COSTUMES_2, 68},
    {0x2000, TEXT_OFFER_FOR_A_WHILE, TEXT_OFFER_COSTUMES_2, 61},
    {0x1C000, TEXT_OFFER_FOR_A_WHILE_2, TEXT_OFFER_SEASONS},
    {0x20000, TEXT_OFFER_NEW_IN_STORE, TEXT_EMPTY},
};
const Campaign* FindCampaign(uint32_t flags)
{
    const uint64_t access = GcGetAccountAccessFlags(false);
    const auto campaign = std::ranges::find_if(CAMPAIGNS, [&](const Campaign& one)
                                               { return flags & one.flag && !(access & one.unlessAccess); });
    return campaign == std::end(CAMPAIGNS) ? nullptr : &*campaign;
}

// --- The panel ---

enum : uint32_t
{
    BUTTON,
    HEADLINE,
    LINE
};

class UiStoreOffer : public CtlInstance
{
public:
    void Create();
    void SetFlags(const UiStoreOfferFlagsMsg& in);
    void Build(const FrBuildMsg& in);
    void Press() { FrNotifyParent(Frame(), CtlClicked{}); }
    void Arrange(FrRoom& in);

private:
    void ShowTexts(CodedText headline, CodedText line)
    {
        CtlTextSetText(Child(HEADLINE), headline);
        CtlTextSetText(Child(LINE), line);
    }

    uint32_t m_entry = NO_OFFER;
    Shape m_shape = ANY;
    std::optional<uint32_t> m_flags;     // nothing is shown until the server has sent them
};

void UiStoreOffer::Create()
{
    constexpr uint32_t STYLE = FR_STYLE_ARRANGED | CTL_TEXT_CENTRE;
    m_entry = UiStoreOfferChoose();
    FrCreate(Frame(), {.id = HEADLINE, .proc = &CtlTextProc, .style = STYLE});
    FrCreate(Frame(), {.id = LINE, .proc = &CtlTextProc, .style = STYLE});
    FrCreate(Frame(), {.id = BUTTON,
                       .proc = &UiCtlBtnProc,
                       .style = CTL_BTN_ART | CTL_BTN_WIDER | FR_STYLE_LAYS_OUT,
                       .parameter = TEXT_MORE});
    constexpr uint32_t SWAPPED = 87, GOLD = 0xFFEBD7A0;
    const bool isSwapped = m_entry == SWAPPED;
    CtlTextSetLook(Child(isSwapped ? LINE : HEADLINE), {TXT_CINECAPTION, FNT_EFFECT_SHADOW, GOLD});
    CtlTextSetLook(Child(isSwapped ? HEADLINE : LINE), {TXT_HEADER_1, FNT_EFFECT_SHADOW});
    const Look& look = LookOf(m_entry);
    m_shape = look.shape;
    if (look.headline == TEXT_OFFER_NEW)
        ShowTexts({TEXT_OFFER_NEW, Str1(ConstStoreGet(m_entry).name)}, look.line);
    else
        ShowTexts(look.headline, look.line);
}

void UiStoreOffer::SetFlags(const UiStoreOfferFlagsMsg& in)
{
    m_flags = in.flags;
    const Campaign* campaign = FindCampaign(in.flags);
    if (campaign)
        ShowTexts(campaign->headline, campaign->line);
    if (campaign && campaign->entry)
        m_entry = campaign->entry;
    m_shape = !campaign || campaign->entry ? LookOf(m_entry).shape : campaign->flag == SHOWS_NEWS ? LARGE : WIDE;
    FrInvalidate(Frame());
    FrUpdateRect(Frame());
}

void UiStoreOffer::Build(const FrBuildMsg& in)
{
    constexpr uint32_t LAYER = 1;
    if (m_flags && in.Has(LAYER))
        FrContentAddTexture(Frame(), m_shape.art, in.rect, m_shape.part, LAYER);
}

void UiStoreOffer::Arrange(FrRoom& in)
{
    if (in.isMeasured)
    {
        const ImgRect& part = m_shape.part;
        in.needed = {static_cast<float>(part.x1 - part.x0), static_cast<float>(part.y1 - part.y0)};
        return;
    }
    Margins room(in);
    room.Inset(MARGINS_LEFT, m_shape.edges.x0);
    room.Inset(MARGINS_BOTTOM, m_shape.edges.y0);
    room.Inset(MARGINS_RIGHT, m_shape.edges.x1);
    room.Inset(MARGINS_TOP, m_shape.edges.y1);
    room.Place(Child(BUTTON), MARGINS_BOTTOM | MARGINS_CENTRE | MARGINS_CUT_HEIGHT);
    room.Inset(MARGINS_BOTTOM, FrGetFontHeight(Frame()) / 2);
    const bool isAbove = m_shape.order != Order::LINE_LAST, isHeadlineFirst = m_shape.order == Order::HEADLINE_TOP;
    for (const uint32_t child : {isHeadlineFirst ? HEADLINE : LINE, isHeadlineFirst ? LINE : HEADLINE})
        room.Place(Child(child), (isAbove ? MARGINS_TOP : MARGINS_BOTTOM) | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT);
}

constexpr FrRow<UiStoreOffer> ROWS[] = {
    FrOn<FrCreateMsg, &UiStoreOffer::Create>,         FrOn<UiStoreOfferFlagsMsg, &UiStoreOffer::SetFlags>,
    FrOn<FrBuildMsg, &UiStoreOffer::Build>,           FrOn<FrPressMsg, &UiStoreOffer::Press>,
    FrFrom<BUTTON, CtlClicked, &UiStoreOffer::Press>, FrOn<FrLayoutMsg, &UiStoreOffer::Arrange>,
    FrOn<FrMeasureMsg, &UiStoreOffer::Arrange>,
};
}

constinit const FrClass UiStoreOfferProc = {.rows = ROWS};

#include "CompositeFiles.h"
#include "Graphics/Core/grint.h"
#include "Text/Const/ConstCostume.h"
#include "Text/Const/ConstItemColor.h"

#include <thread>

namespace
{
const std::set<uint32_t> NAKED = {BODY_CHEST, BODY_FEET, BODY_HANDS, BODY_LEGS, BODY_FACE, BODY_HAIR};

std::set<uint32_t> With(std::set<uint32_t> parts, std::initializer_list<uint32_t> more, uint32_t less = 0)
{
    parts.insert(more);
    parts.erase(less);
    return parts;
}
}

class CpsPlayer : public CompositeFiles
{
protected:
    std::set<uint32_t> Wear(uint32_t compositeId)
    {
        CompositePlayerSetItem(m_knight.get(), compositeId, 0, 1);
        CompositeProcessPending();
        return Shown(m_knight.get());
    }
    // An item of the game server in a slot.
    std::set<uint32_t> Equip(uint32_t slot, uint32_t item, const ModelItem& data = {})
    {
        s_items[ItemId{item}] = data;
        CompositeSetSlotItem(m_knight.get(), slot, ItemId{item});
        CompositeProcessPending();
        return Shown(m_knight.get());
    }

    const Owned<HCompositePlayer> m_knight = MakeKnight();
};

TEST_F(CpsPlayer, ClothesReplaceTheBodyBelowOrLieOverIt)
{
    EXPECT_EQ(Shown(m_knight.get()), NAKED);
    EXPECT_EQ(Wear(ITEM_CHEST), With(NAKED, {ITEM_CHEST}, BODY_CHEST));
    EXPECT_EQ(Wear(ITEM_OVER_CHEST), With(NAKED, {ITEM_OVER_CHEST}));
    EXPECT_EQ(Wear(ITEM_PAINTED), NAKED);
    for (const uint32_t refused :
         {uint32_t{ITEM_UNRELEASED}, uint32_t{ITEM_OF_OTHERS}, uint32_t{BODY_SKELETON}, 60000u})
        EXPECT_EQ(Wear(refused), NAKED) << refused;
    Wear(ITEM_CHEST);
    CompositePlayerClearItems(m_knight.get());
    CompositeProcessPending();
    EXPECT_EQ(Shown(m_knight.get()), NAKED);
}

TEST_F(CpsPlayer, HeadgearOfEitherKindIsTakenOff)
{
    constexpr uint32_t HEAD = 4;
    EXPECT_EQ(Equip(HEAD, 7, {ITEM_HAT, 16, 0, 0, ITEM_COMPOSITE}), With(NAKED, {ITEM_HAT}, BODY_HAIR));
    EXPECT_EQ(CompositeGetSlotItem(m_knight.get(), HEAD), ItemId{7});
    EXPECT_EQ(Equip(HEAD, 8, {ITEM_MASK, 16, 0, 0, ITEM_COMPOSITE}), With(NAKED, {ITEM_MASK}));
    EXPECT_EQ(Equip(HEAD, 0), NAKED);
}

TEST_F(CpsPlayer, LooksChangeButNotBodies)
{
    const uint32_t knight = CharDataMakeField(APPEARANCE_PROFESSION, KNIGHT);
    float scale = 0;
    EXPECT_FALSE(CompositePlayerSetAppearance(m_knight.get(), knight | CharDataMakeField(APPEARANCE_SEX, 1)));
    EXPECT_TRUE(
        CompositePlayerSetAppearance(m_knight.get(), knight | CharDataMakeField(APPEARANCE_BODY_SCALE, 7), &scale));
    EXPECT_NEAR(scale, 1.13f, 1e-5f);     // knights are 1.05 high, and 0.08 up or down
    CompositePlayerSetAppearance(m_knight.get(), knight | CharDataMakeField(APPEARANCE_BODY_SCALE, 8), &scale);
    EXPECT_NEAR(scale, 0.97f, 1e-5f);
    CompositePlayerSetAppearance(m_knight.get(), knight | CharDataMakeField(APPEARANCE_HAIR_COLOR, 2));
    CompositeProcessPending();
    EXPECT_EQ(Shown(m_knight.get()), NAKED);

    const auto items = CompositePlayerGetItems(m_knight.get());
    ASSERT_TRUE(items);
    EXPECT_EQ(items->appearance, knight | CharDataMakeField(APPEARANCE_HAIR_COLOR, 2));
    EXPECT_FALSE(CompositePlayerGetItems(nullptr)) << "nobody is the current one";
}

// Servers send the looks of other players: somebody else stands in for what can't be built.
TEST_F(CpsPlayer, WhatTheArchiveLacksIsReplaced)
{
    for (const uint32_t appearance : {0u, CharDataMakeField(APPEARANCE_SEX, 1), ~0u})
        EXPECT_EQ(Shown(MakeKnight(appearance).get()), NAKED) << appearance;
}

TEST_F(CpsPlayer, CostumesCoverWhatIsWorn)
{
    // The chest of the first costume, which this archive lacks: what lies below is hidden by nothing then.
    constexpr uint32_t CHEST = 2, COSTUME = 7;
    const ModelItem coat = {ITEM_CHEST, 7, 0, 0, ITEM_COMPOSITE};
    EXPECT_EQ(Equip(CHEST, 7, coat), With(NAKED, {ITEM_CHEST}, BODY_CHEST));
    EXPECT_EQ(Equip(COSTUME, 8, {ConstCostumeGetFile(1, 0, 0), 44, 0, 0, ITEM_COMPOSITE}), NAKED);
    EXPECT_EQ(CompositePlayerGetItems(m_knight.get())->compositeIds[0], ConstCostumeGetFile(1, 3, KNIGHT - 1));
    EXPECT_EQ(Equip(COSTUME, 0), With(NAKED, {ITEM_CHEST}, BODY_CHEST));

    // One without a colour has none for its pieces either.
    Equip(COSTUME, 10, {ConstCostumeGetFile(1, 0, 0), 44, 0, ITEM_COLOR_NEUTRAL, ITEM_COMPOSITE});
    EXPECT_EQ(CompositePlayerGetItems(m_knight.get())->colors[0], 0u);
    Equip(COSTUME, 0);

    const uint32_t hiding = ConstCostumeGetFile(15, 0, 0);
    EXPECT_EQ(Equip(COSTUME, 9, {hiding, 44, 0, 0, ITEM_COMPOSITE}),
              (std::set<uint32_t>{BODY_CHEST, BODY_FEET, BODY_HANDS, BODY_LEGS}));
    EXPECT_EQ(Equip(COSTUME, 0), With(NAKED, {ITEM_CHEST}, BODY_CHEST));
}

TEST_F(CpsPlayer, TriedDyesStayWhenAnItemIsToldAnew)
{
    constexpr uint32_t CHEST = 2, DYE = 5;
    Equip(CHEST, 7, {ITEM_CHEST, 7, 0, 0, ITEM_COMPOSITE});
    CompositeSetSlotItem(m_knight.get(), CHEST, ItemId{7}, DYE);
    CompositeRefreshItem(ItemId{7});
    EXPECT_EQ(CompositePlayerGetItems(m_knight.get())->colors[0], DYE);
    CompositeSetSlotItem(m_knight.get(), CHEST, ItemId{7});
    EXPECT_EQ(CompositePlayerGetItems(m_knight.get())->colors[0], 0u);
}

TEST_F(CpsPlayer, WhoeverChangesClothesStaysInSight)
{
    const Owned<HModel> model(CompositeGetModel(m_knight.get()));
    const auto isDrawn = [&]
    {
        std::vector<HGrModel> drawn;
        ModelAnimate(model.get(), &drawn, 0);
        return !drawn.empty();
    };
    ASSERT_TRUE(isDrawn());
    WriteTexture(CLOTH, {64, 64}, 255);
    Wear(ITEM_CHEST);
    EXPECT_TRUE(isDrawn());
}

TEST_F(CpsPlayer, HandsHoldWhatTheServerSays)
{
    constexpr uint32_t WEAPON = 0;
    constexpr uint8_t BLADE = 27, TWIN_KNIVES = 32;
    const uint32_t model = IdNumber(GeometryOf(ITEM_CHEST));
    Equip(WEAPON, 7, {model, BLADE, 0, ITEM_COLOR_NEUTRAL, 0});
    const Owned<HModel> blade(CompositeGetSlotModel(m_knight.get(), WEAPON));
    ASSERT_TRUE(blade);
    const Owned<HModel> owner(CompositeGetModel(m_knight.get()));
    const auto countHeld = [&] { return MdlGetInstance(owner.get())->childCount; };
    EXPECT_EQ(countHeld(), 1u);

    // The same again changes nothing; a new dye makes it anew.
    Equip(WEAPON, 7, {model, BLADE, 0, ITEM_COLOR_NEUTRAL, 0});
    EXPECT_EQ(HandleGetObject(Owned<HModel>(CompositeGetSlotModel(m_knight.get(), WEAPON)).get()),
              HandleGetObject(blade.get()));
    CompositeRefreshItem(ItemId{7});
    CompositeProcessPending();
    EXPECT_NE(HandleGetObject(Owned<HModel>(CompositeGetSlotModel(m_knight.get(), WEAPON)).get()),
              HandleGetObject(blade.get()));

    Equip(WEAPON, 8, {model, TWIN_KNIVES, 0, ITEM_COLOR_NEUTRAL, 0});
    EXPECT_EQ(countHeld(), 2u);
    Equip(WEAPON, 9, {1234567, BLADE, 0, ITEM_COLOR_NEUTRAL, 0});     // a file that isn't there yet
    EXPECT_EQ(countHeld(), 0u);
    CompositeProcessPending();
    EXPECT_EQ(countHeld(), 0u);
    WriteModel(FileId{1234567}, Triangle(1));
    CompositeProcessPending();
    EXPECT_EQ(countHeld(), 1u);
    Equip(WEAPON, 0);
    EXPECT_FALSE(CompositeGetSlotModel(m_knight.get(), WEAPON));
}

TEST_F(CpsPlayer, AWeaponStaysUntilTheNextOneCanBeSeen)
{
    constexpr uint32_t WEAPON = 0;
    constexpr struct
    {
        FileId file, texture;
        uint8_t type;     // the second one is for the other hand
    } WEAPONS[] = {{FileId{1234567}, CLOTH, 27}, {FileId{1234568}, CAPE_CLOTH, 5}};
    const Owned<HModel> owner(CompositeGetModel(m_knight.get()));
    const auto countSeen = [&]
    {
        size_t seen = 0;
        for (const MdlLinkLocation& location : MdlGetInstance(owner.get())->locations)
            seen += static_cast<size_t>(std::ranges::count_if(location.children, [](const auto& child)
                                                              { return ModelMaterialsReady(*child); }));
        return seen;
    };
    const auto arrives = [&](FileId file)
    {
        const Owned<HModel> held(CompositeGetSlotModel(m_knight.get(), WEAPON));
        return held && ModelGetFileName(held.get()).id == file && countSeen() > 0;
    };
    for (uint32_t i = 0; i < std::size(WEAPONS); ++i)
    {
        constexpr uint32_t FRAMES = 10000;
        const auto& weapon = WEAPONS[i];
        char16_t texture[FILE_ID_NAME_SIZE];
        FileIdToNameNoStream(weapon.texture, texture);
        WriteTexture(weapon.texture, {512, 512}, 255);     // takes longer than a frame
        WriteModel(weapon.file, Triangle(1, texture));
        Equip(WEAPON, 7 + i, {IdNumber(weapon.file), weapon.type, 0, ITEM_COLOR_NEUTRAL, 0});
        for (uint32_t frame = 0; frame < FRAMES && !arrives(weapon.file); ++frame)
        {
            ASSERT_GE(countSeen(), i) << "in frame " << frame;
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            GrTextureFrameUpdate();
            CompositeProcessPending();
        }
        EXPECT_TRUE(arrives(weapon.file));
    }
}

// Servers and windows change one slot after the other, in either order, and both may want the same hand for a moment.
TEST_F(CpsPlayer, ChangedWeaponsShowInAnyOrder)
{
    constexpr uint32_t MAIN = 0, OFF = 1;
    constexpr uint8_t BOW = 5, ORB = 12, ROD = 22, TWIN_KNIVES = 32;
    const auto put = [this](uint32_t slot, uint8_t type) {
        Equip(slot, type, {type ? IdNumber(GeometryOf(ITEM_CHEST)) : 0, type, 0, ITEM_COLOR_NEUTRAL, 0});
    };
    const auto isHeld = [this](uint32_t slot)
    { return Owned<HModel>(CompositeGetSlotModel(m_knight.get(), slot)) != nullptr; };
    const Owned<HModel> owner(CompositeGetModel(m_knight.get()));
    for (const uint8_t other : {BOW, TWIN_KNIVES})
        for (const uint32_t first : {MAIN, OFF})
        {
            const uint32_t second = 1 - first;
            put(first, first == MAIN ? ROD : ORB);
            put(second, second == MAIN ? ROD : ORB);
            EXPECT_TRUE(isHeld(MAIN) && isHeld(OFF)) << +other << first;
            put(first, first == MAIN ? other : uint8_t{0});
            put(second, second == MAIN ? other : uint8_t{0});
            EXPECT_TRUE(isHeld(MAIN) && !isHeld(OFF)) << +other << first;
            EXPECT_EQ(MdlGetInstance(owner.get())->childCount, other == BOW ? 1u : 2u) << first;
        }

    // What had to make room for both knives comes back.
    put(OFF, ORB);
    put(MAIN, TWIN_KNIVES);
    put(MAIN, ROD);
    EXPECT_TRUE(isHeld(MAIN) && isHeld(OFF));
}

TEST_F(CpsPlayer, TheCurrentOneLivesOn)
{
    CompositePlayerSetCurrent(m_knight.get());
    CompositePlayerSetCurrent(m_knight.get());
    CompositePlayerSetItem(nullptr, ITEM_CHEST, 0, 1);
    CompositeProcessPending();
    EXPECT_EQ(Shown(m_knight.get()), With(NAKED, {ITEM_CHEST}, BODY_CHEST));
    EXPECT_EQ(CompositeGetItemGeometry(ITEM_CHEST), GeometryOf(ITEM_CHEST));
    EXPECT_EQ(CompositeGetItemGeometry(BODY_CHEST), FILE_ID_NONE);
    CompositePlayerSetCurrent(nullptr);
}

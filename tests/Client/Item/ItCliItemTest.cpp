#include "Client/Item/ItemRun.h"
#include "Support/CheckRecorder.h"
#include "Text/Const/ConstItemPvp.h"

namespace
{
constexpr ItemId THING{13}, OTHER_THING{14};
constexpr uint32_t UPGRADE = 8;
constexpr uint32_t ALL_OPTIONS = 0xFF;

constexpr uint32_t Modifier(uint32_t id, uint32_t value)
{
    return id << 20 | value;
}

using ItCliItemRun = ItemRun;

std::u16string Description(ItemId item, uint32_t options)
{
    const CodedText text = ItCliItemGetDescription(item, options);
    return text ? std::u16string(text) : u"";
}
}

TEST_F(ItCliItemRun, WhoIsDescribedAgainKeepsItsPlace)
{
    CreateIn(THING, BACKPACK, 2);
    Receive(In::ItemQuantity{.item = THING, .quantity = 9});
    Events();
    Receive(In::ItemCreate{.data = Data(THING, SWORD)});
    EXPECT_EQ(Events(), "ItemChanged");
    EXPECT_EQ(ItCliItemGetBagIndex(THING), 0u);
    EXPECT_EQ(ItCliItemGetQuantity(THING), 1u);

    // Anew is another one.
    Receive(In::ItemCreateAnew{.data = Data(THING, SWORD)});
    EXPECT_EQ(Events(), "ItemLeft");
    EXPECT_FALSE(ItCliItemIsPlaced(THING));
}

TEST_F(ItCliItemRun, NamesFollowWhatChanges)
{
    constexpr uint32_t COUNTED = 3, SINGLE = 1;
    Create(THING, 11, 0, 5);
    const std::u16string five(ItCliItemGetName(THING));
    const std::u16string single(ItCliItemGetName(THING, SINGLE));
    EXPECT_NE(five, single);
    EXPECT_EQ(std::u16string(ItCliItemGetName(THING, COUNTED, 5)), five);
    Receive(In::ItemQuantity{.item = THING, .quantity = 6});
    EXPECT_NE(std::u16string(ItCliItemGetName(THING)), five);
    EXPECT_EQ(std::u16string(ItCliItemGetNames(THING, ALL_OPTIONS & ~2u, 0).name), single);
    EXPECT_EQ(std::u16string(ItCliItemGetName(ItemId{999})), std::u16string(CodedText(TEXT_EMPTY)));
}

TEST_F(ItCliItemRun, NotesStandBelowTheDescription)
{
    constexpr uint32_t INSCRIPTION = 0x4, MARKER = 0x10;
    Create(THING, SWORD, ITEM_FIXED);
    const std::u16string plain = Description(THING, 0);
    EXPECT_EQ(Description(THING, INSCRIPTION), plain);
    Receive(In::ItemInscription{.item = THING, .text = u"For Mira"});
    EXPECT_TRUE(ItCliItemHasInscription(THING));
    EXPECT_TRUE(Description(THING, INSCRIPTION).ends_with(CodedText{TEXT_QUOTED, Lit1(u"For Mira")}));
    EXPECT_TRUE(Description(THING, MARKER).ends_with(CodedText(TEXT_ITEM_NOT_MOVED)));
    EXPECT_EQ(Description(THING, 0), plain);
}

TEST_F(ItCliItemRun, ModifiersHaveShortAndLongValues)
{
    Create(THING, UPGRADE, 0, 1, 0, {Modifier(603, 0x1FF), Modifier(648, 0x23456)});
    EXPECT_EQ(ItCliUpgradeGetTargetType(THING), 1u);
    EXPECT_EQ(ItCliItemGetModifierLong(THING, 603, 0), 0x1FFu);
    EXPECT_EQ(ItCliItemGetBookPages(THING), 0x23456u);
    EXPECT_EQ(ItCliItemGetModifier(THING, 5, 42), 42u);
}

// Few modifiers lie elsewhere than many, and an item is described again with another number of them.
TEST_F(ItCliItemRun, EachModifierIsFoundHoweverManyThereAre)
{
    const std::u16string name = Coded(TEXT_GUILD);
    In::ItemCreateInFull in{.data = Data(THING, SWORD), .details = {.quantity = 1, .name = name.c_str()}};
    for (const uint32_t count : {1u, 8u, 9u, 64u, 3u, 0u})
    {
        std::vector<uint32_t> modifiers;
        for (uint32_t i = 0; i < count; ++i)
            modifiers.push_back(Modifier(600 + i, i << 8));
        in.details.modifiers.Assign(modifiers);
        Receive(in);
        for (uint32_t i = 0; i < 64; ++i)
            ASSERT_EQ(ItCliItemGetModifier(THING, 600 + i, 99), i < count ? i : 99) << i << " of " << count;
    }
}

TEST_F(ItCliItemRun, UpgradesFitWhatTheyAreFor)
{
    Create(THING, SWORD);
    const auto fits = [&](uint32_t type, uint32_t flags, uint32_t target, ProfessionId profession)
    {
        Create(OTHER_THING, type, flags, 1, 0, {Modifier(603, SHIELD << 8), Modifier(603, target << 8)});
        Receive(In::ItemProfession{.item = OTHER_THING, .profession = profession});
        return ItCliItemUpgradeFits(THING, OTHER_THING);
    };
    EXPECT_TRUE(fits(UPGRADE, ITEM_UPGRADE_SUFFIX, SWORD, ITEM_PROFESSION_NONE));
    EXPECT_FALSE(fits(UPGRADE, ITEM_UPGRADE_SUFFIX, SWORD, ProfessionId{3}));
    EXPECT_FALSE(fits(UPGRADE, ITEM_UPGRADE_SUFFIX, SHIELD, ITEM_PROFESSION_NONE));
    EXPECT_FALSE(fits(SWORD, ITEM_UPGRADE_SUFFIX, SWORD, ITEM_PROFESSION_NONE));
}

// "Club Handle of Warding" and "Club Handle of Shelter", also where the servers send no modifiers.
TEST_F(ItCliItemRun, ImprovementsAreNamedAfterWhatTheyDo)
{
    constexpr uint32_t HANDLE = 3, OTHER = 4;
    const auto name = [](uint32_t row, std::span<const uint32_t> modifiers)
    { return std::u16string(ItCliPvpUnlockGetName(row, 0, modifiers).name); };
    EXPECT_EQ(name(HANDLE, ConstItemPvpGetUnlock(HANDLE).modifiers), name(HANDLE, {}));
    EXPECT_NE(name(HANDLE, {}), name(OTHER, {}));
}

// "Salt and patience" alone doesn't tell what was unlocked, also where the servers send no modifiers.
TEST_F(ItCliItemRun, InscriptionsAreNamedAsSuch)
{
    constexpr uint32_t HANDLE = 3, INSCRIPTION = 58;
    const auto isInscription = [](uint32_t row, std::span<const uint32_t> modifiers)
    { return std::u16string(ItCliPvpUnlockGetName(row, 0, modifiers).name).starts_with(Coded(TEXT_INSCRIPTION)); };
    EXPECT_TRUE(isInscription(INSCRIPTION, ConstItemPvpGetUnlock(INSCRIPTION).modifiers));
    EXPECT_TRUE(isInscription(INSCRIPTION, {}));
    EXPECT_FALSE(isInscription(HANDLE, {}));
}

TEST_F(ItCliItemRun, BooksHaveTextsOnTheirPages)
{
    constexpr uint32_t BOOK = 4, BOOKS = 33;
    Create(THING, 43, 0, 1, 0, {Modifier(647, BOOK)});
    EXPECT_FALSE(ItCliItemGetBookText(THING, 2));
    const std::u16string text = Coded(TEXT_GUILD);
    Receive(In::BookTexts{.row = BOOK, .column = 2, .texts = {text.c_str(), u"", u"", u""}});
    Receive(In::BookTexts{.row = BOOKS, .column = 2, .texts = {text.c_str(), u"", u"", u""}});
    Receive(In::BookTexts{.row = ~0u, .column = ~0u, .texts = {u"", u"", u"", u""}});
    const std::optional<ItCliPage> page = ItCliItemGetBookText(THING, 2);
    ASSERT_TRUE(page);
    EXPECT_EQ(std::u16string(page->text), text);
    EXPECT_FALSE(page->clue);
    Create(OTHER_THING);
    EXPECT_FALSE(ItCliItemGetBookText(OTHER_THING, 2));
}

TEST_F(ItCliItemRun, WhoseItIsEndsWithItsTime)
{
    Create(THING);
    const AgMade made = ItCliAgentCreate(OTHER, IdNumber(THING));
    made.proc({.kind = AgNoticeKind::CREATED, .agent = OTHER, .type = AgentType::ITEM, .record = made.record});
    const ItCliItem& item = *ItCliFind(THING);
    EXPECT_EQ(item.ground, OTHER);

    Receive(In::ItemAssign{.item = THING, .agent = OWN, .seconds = 2});
    m_serverClock.Advance(m_serverClock.Now() + 1500);
    Receive(In::ItemAssign{.item = THING, .agent = OTHER, .seconds = 2});     // from now on
    m_serverClock.Advance(m_serverClock.Now() + 1500);
    EXPECT_TRUE(item.isAssigned);
    m_serverClock.Advance(m_serverClock.Now() + 500);
    EXPECT_FALSE(item.isAssigned);
    Receive(In::ItemAssign{.item = THING, .agent = OWN, .seconds = 0});
    EXPECT_FALSE(item.isAssigned);

    // The item may end before its agent.
    Receive(In::ItemAssign{.item = THING, .agent = OWN, .seconds = 2});
    Receive(In::ItemReplace{.oldItem = THING});
    m_serverClock.Advance(m_serverClock.Now() + 3000);
    made.proc({.kind = AgNoticeKind::REMOVED, .agent = OTHER, .type = AgentType::ITEM, .record = made.record});
}

TEST_F(ItCliItemRun, ListsOfTheMarketAreTakenOverWhole)
{
    for (const uint32_t item : {1u, 2u, 1u})
        Receive(In::MarketEntry{.item = ItemId{item}});
    EXPECT_EQ(Events(), "");
    Receive(In::MarketCommit{.slot = 3});
    EXPECT_EQ(Events<MarketChanged>().back().count, 3u);
    Create(ItemId{1});
    Receive(In::ItemCreateAnew{.data = Data(ItemId{1}, SWORD)});
    EXPECT_EQ(Events<MarketChanged>().back().count, 2u);
    Receive(In::MarketCommit{.slot = 3});
    EXPECT_EQ(Events<MarketChanged>().back().count, 0u);
    Receive(In::MarketCommit{.slot = 6});
    EXPECT_TRUE(Events<MarketChanged>().empty());
}

TEST_F(ItCliItemRun, FilesAreAnnouncedToWhoWantsToKnow)
{
    Create(THING);
    Receive(In::ItemFile{.item = THING, .file = FileId{5001}});
    ItCliEnableFileNotify();
    Receive(In::ItemFile{.item = THING, .file = FileId{5001}});     // known
    Receive(In::ItemFile{.item = THING, .file = FileId{5002}});
    ItCliFilesArrived();
    ItCliFilesArrived();
    EXPECT_EQ(Events<ItemFilesArrived>().size(), 1u);
}

TEST_F(ItCliItemRun, AResetLeavesNothing)
{
    CreateIn(THING, BACKPACK, 0);
    ItCliReset();
    EXPECT_FALSE(ItCliItemExists(THING));
    EXPECT_FALSE(ItCliHasOwnInventory());
    EXPECT_EQ(ItCliOwnBagGetId(0), ContainerId{});
}

// --- Requests ---

TEST_F(ItCliItemRun, ItemsAreMovedToWhereThereIsRoom)
{
    CreateIn(THING, BACKPACK, 0);
    EXPECT_FALSE(ItCliRequestMove(THING, 0, 0)) << "it is there";
    EXPECT_FALSE(ItCliRequestMove(THING, 3, 0)) << "no such bag";
    EXPECT_FALSE(ItCliRequestMoveCount(THING, 2, 0, 1)) << "there is one";
    EXPECT_FALSE(ItCliRequestMove(ItemId{999}, 0, 1));
    EXPECT_FALSE(IsAnythingSent());
    EXPECT_TRUE(ItCliRequestMove(THING, BAG_ANY, 4));
    EXPECT_EQ(Sent<Out::ItemMove>().container, BACKPACK);
    for (uint32_t slot = 1; slot < BACKPACK_SLOTS; ++slot)
        CreateIn(ItemId{20 + slot}, BACKPACK, slot);
    EXPECT_FALSE(ItCliRequestMove(THING, BAG_ANY, 4));
}

TEST_F(ItCliItemRun, RequestsNameWhatIsThere)
{
    constexpr uint32_t BAG = 3;
    Create(THING, BAG);
    ItCliRequestBagEquip(THING, 2);
    EXPECT_EQ(Sent<Out::BagEquip>().positionPlusOne, 3u);
    ItCliRequestBookPage(THING, 5, BAG_ANY, 0);
    EXPECT_EQ(Sent<Out::BookRemovePage>().container, ContainerId{});
    ItCliRequestBookPage(THING, 5, 3, 0);
    ItCliRequestBagMove(THING, 0, 0);
    ItCliItemUseOn(THING, ItemId{999});
    ItCliRequestDye(THING, std::array{THING, ItemId{999}});
    ItCliItemSalvageStart(OTHER, THING, THING);
    EXPECT_FALSE(IsAnythingSent());

    CheckRecorder checks;
    ItCliRequestPvpItem(OWN, {.row = 340});
    ItCliRequestEquipColor(9, 0);
    EXPECT_EQ(checks.Take(), 2u);
    EXPECT_FALSE(IsAnythingSent());
}

#include "Client/Account/AcctCliInt.h"
#include "Client/ClientFiles.h"
#include "Text/Const/ConstItemPvp.h"
#include "Text/TextNames.h"
#include "Win/File.h"

#include <filesystem>
#include <sys/resource.h>

namespace
{
using AcctCli = ClientRun;

// Without an archive, whose writing a full disk would end.
class AcctCliTemplates : TestRoot, public ClientRun
{
protected:
    static std::vector<std::u16string> List(const char16_t* folder)
    {
        std::vector<std::u16string> names;
        for (uint32_t id = 0; (id = AcctCliTemplateNext(SKILLS, folder, id));)
            names.emplace_back(AcctCliTemplateGetName(id));
        std::ranges::sort(names);
        return names;
    }
    static uint32_t Find(const char16_t* name)
    {
        uint32_t id = 0;
        while ((id = AcctCliTemplateNext(SKILLS, u"", id)) && std::u16string(AcctCliTemplateGetName(id)) != name)
            ;
        return id;
    }
    static void WriteFile(const std::u16string& name, const std::string& bytes)
    {
        const std::u16string path = AcctCliTemplateGetFolderPath(SKILLS) + u'\\' + name;
        const Owned<HFile> file(FileOpen(path.c_str(), FILE_ACCESS_WRITE));
        EXPECT_TRUE(FileWrite(file.get(), bytes.data(), bytes.size())) << bytes;
    }

    static constexpr AcctTemplateKind SKILLS = AcctTemplateKind::SKILLS;
    static constexpr AcctSkillTemplate BUILD = {.primary = ProfessionId{3}}, OTHER = {.primary = ProfessionId{4}};
};
}

TEST_F(AcctCli, KnowsWhatIsUnlocked)
{
    Receive(In::AccountFeature{.feature = 100, .count = 5, .used = 2});
    Receive(In::AccountFeature{.feature = 3, .count = 1, .used = 4});
    Receive(In::AccountFeature{.feature = 131, .count = 9});
    EXPECT_EQ(AcctCliFeatureGetAvailable(100), 3u);
    EXPECT_EQ(AcctCliFeatureGetAvailable(3), 0u);
    EXPECT_EQ(AcctCliFeatureGetCount(131), 0u);

    Receive(In::SkillUnlocked{.skill = SkillId{70}, .quiet = 1});
    Receive(In::SkillUnlocked{.skill = SkillId{5000}});
    Receive(In::HeroUnlocked{.hero = HeroId{7}});
    EXPECT_EQ(Events(), "FeatureChanged FeatureChanged HeroUnlocked");
    EXPECT_TRUE(AcctCliGetSkillUnlocks().Test(70));
    In::UnlockedSkills all{.bits = {128, {}}};
    std::ranges::fill(all.bits.items, ~0u);
    Receive(all);
    EXPECT_TRUE(AcctCliGetSkillUnlocks().Test(SKILL_COUNT - 1));
    EXPECT_FALSE(AcctCliGetSkillUnlocks().Test(SKILL_COUNT));

    AcctCliReset();
    EXPECT_EQ(AcctCliFeatureGetCount(100), 0u);
    EXPECT_TRUE(AcctCliGetSkillUnlocks().Test(70));
}

TEST_F(AcctCli, AListOfItemsCountsWhenItIsWhole)
{
    Receive(In::PvpItemUnlocked{.pvpItem = 4, .words = {1, {5}}});
    EXPECT_EQ(Events(), "PvpItemUnlocked");
    for (const uint32_t item : {30u, 20u})
        Receive(In::UnlockedPvpItem{.pvpItem = item});
    Receive(In::UnlockedPvpItem{.pvpItem = PVP_UNLOCKS});
    EXPECT_TRUE(AcctCliGetPvpItemUnlocks().Test(4));
    EXPECT_FALSE(AcctCliUnlocksReceived());
    Receive(In::UnlockedPvpItemsEnd{});
    EXPECT_FALSE(AcctCliGetPvpItemUnlocks().Test(4));

    // They came in no order.
    for (const uint32_t item : {20u, 30u, 30u})
        Receive(In::PvpItemLocked{.pvpItem = item});
    EXPECT_EQ(Events(), "UnlockedPvpItemsReplaced PvpItemLocked PvpItemLocked");
    EXPECT_TRUE(AcctCliGetPvpItemUnlocks().Words().IsEmpty());
}

TEST_F(AcctCliTemplates, AreFilesInFolders)
{
    using enum AcctTemplateResult;
    EXPECT_EQ(AcctCliTemplateSaveSkill(u"  ..Fire?", BUILD), DONE);
    EXPECT_EQ(AcctCliTemplateSaveSkill(u"Arena\\Ice", BUILD), DONE);
    EXPECT_EQ(AcctCliTemplateSaveSkill(u"Old\\Arena\\Frost", BUILD), DONE);
    EXPECT_EQ(AcctCliTemplateSaveSkill(u"..\\..\\\\out", BUILD), DONE) << "it stays inside";
    EXPECT_EQ(AcctCliTemplateSaveSkill(u" .. ", BUILD), NO_NAME);
    EXPECT_EQ(AcctCliTemplateSaveSkill(std::u16string(84, u'火').c_str(), BUILD), NO_NAME) << "no disk here takes it";
    EXPECT_EQ(AcctCliTemplateSaveSkill(u"fire", OTHER), DONE);
    EXPECT_EQ(Events(), "TemplateCreated TemplateCreated TemplateCreated TemplateCreated TemplateSaved");

    // The same when they are read from the disk.
    AcctCliTemplateUnload(SKILLS);
    EXPECT_EQ(List(u""), std::vector<std::u16string>());
    WriteFile(u"note.txt", "Owwwwwwwwwww");
    AcctCliTemplateLoad(SKILLS);
    EXPECT_EQ(List(u""), (std::vector<std::u16string>{u"Fire", u"note", u"out"}));
    EXPECT_EQ(List(u"Arena\\"), std::vector<std::u16string>{u"Ice"});
    const uint32_t folder = AcctCliTemplateNextFolder(SKILLS, u"Old\\", 0);
    EXPECT_EQ(std::u16string(AcctCliTemplateGetFolderName(folder)), u"Old\\Arena");

    AcctSkillTemplate read;
    EXPECT_EQ(AcctCliTemplateGetSkill(Find(u"Fire"), read), DONE);
    EXPECT_EQ(read, OTHER);
    EXPECT_EQ(AcctCliTemplateGetSkill(Find(u"note"), read), INVALID);
}

TEST_F(AcctCliTemplates, KeepTheirContentUnderAnotherName)
{
    using enum AcctTemplateResult;
    AcctCliTemplateSaveSkill(u"Fire", BUILD);
    AcctCliTemplateSaveSkill(u"Ice", OTHER);
    AcctCliTemplateUnload(SKILLS);
    AcctCliTemplateLoad(SKILLS);
    EXPECT_EQ(AcctCliTemplateRename(Find(u"Fire"), u"Ice"), FILE_ERROR);
    EXPECT_EQ(AcctCliTemplateRename(Find(u"Fire"), u"fire"), DONE) << "which is the same file";
    EXPECT_EQ(List(u""), (std::vector<std::u16string>{u"Ice", u"fire"}));
    EXPECT_EQ(AcctCliTemplateRename(Find(u"fire"), u"Hot\\Lava"), DONE) << "nobody has opened it yet";
    EXPECT_EQ(AcctCliTemplateDelete(Find(u"Ice")), DONE);
    EXPECT_EQ(List(u""), std::vector<std::u16string>());

    EXPECT_NE(AcctCliTemplateNextFolder(SKILLS, u"", 0), 0u) << "its folder is listed, too";

    AcctSkillTemplate read;
    EXPECT_EQ(AcctCliTemplateGetSkill(AcctCliTemplateNext(SKILLS, u"Hot\\", 0), read), DONE);
    EXPECT_EQ(read, BUILD);
}

// A window that is open keeps its choice when another one reads them again.
TEST_F(AcctCliTemplates, FilesThatComeLaterAreFound)
{
    AcctCliTemplateSaveSkill(u"Fire", BUILD);
    AcctCliTemplateLoad(SKILLS);
    const uint32_t fire = Find(u"Fire");
    WriteFile(u"Air.txt", "Owwwwwwwwwww");
    AcctCliTemplateLoad(SKILLS);
    EXPECT_EQ(List(u""), (std::vector<std::u16string>{u"Air", u"Fire"}));
    EXPECT_EQ(Find(u"Fire"), fire);
}

// Players pass them on under names that nobody can type here.
TEST_F(AcctCliTemplates, FilesOfOthersKeepTheirNames)
{
    using enum AcctTemplateResult;
    AcctCliTemplateSaveSkill(u"Fire", BUILD);
    AcctCliTemplateUnload(SKILLS);
    const std::u16string folder = AcctCliTemplateGetFolderPath(SKILLS);
    ASSERT_TRUE(MoveFileW((folder + u"\\Fire.txt").c_str(), (folder + u"\\Fire 2.0.txt").c_str()));
    AcctCliTemplateLoad(SKILLS);
    EXPECT_EQ(List(u""), std::vector<std::u16string>{u"Fire 2.0"});

    AcctSkillTemplate read;
    EXPECT_EQ(AcctCliTemplateGetSkill(Find(u"Fire 2.0"), read), DONE);
    EXPECT_EQ(read, BUILD);
    EXPECT_EQ(AcctCliTemplateSaveSkill(u"Fire 2.0", OTHER), DONE);
    EXPECT_EQ(List(u""), std::vector<std::u16string>{u"Fire 2.0"}) << "saved over";
    EXPECT_EQ(AcctCliTemplateRename(Find(u"Fire 2.0"), u"Fire"), DONE);
    EXPECT_EQ(List(u""), std::vector<std::u16string>{u"Fire"});

    AcctCliTemplateUnload(SKILLS);
    WriteFile(u"FIRE.txt", "Owwwwwwwwwww");
    AcctCliTemplateLoad(SKILLS);
    EXPECT_NE(AcctCliTemplateGetSkill(AcctCliTemplateNext(SKILLS, u"", 0), read), FILE_ERROR)
        << "though there is another one of that name, but for the case";
}

// Reading one could take a minute, and all memory.
TEST_F(AcctCliTemplates, LargeFilesAreNone)
{
    using enum AcctTemplateResult;
    AcctCliTemplateSaveSkill(u"Fire", BUILD);
    AcctCliTemplateUnload(SKILLS);
    const std::u16string path = AcctCliTemplateGetFolderPath(SKILLS) + u"\\Fire.txt";
    std::filesystem::resize_file(WinPathToHost(path.c_str()), 3 << 20);
    AcctCliTemplateLoad(SKILLS);
    AcctSkillTemplate read;
    EXPECT_EQ(AcctCliTemplateGetSkill(Find(u"Fire"), read), FILE_ERROR);
}

TEST_F(AcctCliTemplates, AFullDiskTakesNoneAndLeavesNoPart)
{
    using enum AcctTemplateResult;
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit full{0, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    EXPECT_EQ(AcctCliTemplateSaveSkill(u"Fire", BUILD), FILE_ERROR);
    setrlimit(RLIMIT_FSIZE, &before);
    AcctCliTemplateLoad(SKILLS);
    EXPECT_EQ(List(u""), std::vector<std::u16string>());
    EXPECT_EQ(AcctCliTemplateSaveSkill(u"Fire", BUILD), DONE);
}

TEST_F(AcctCliTemplates, CodesTellWhatTheyAre)
{
    EXPECT_EQ(AcctCliTemplateClassifyCode(u"OwAAAAAAAAAAAAAA"), SKILLS);
    EXPECT_EQ(AcctCliTemplateClassifyCode(u"hello"), AcctTemplateKind::NONE);
}

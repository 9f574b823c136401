// Sounds that models bring themselves.
#include "AgentView/AvSound.h"
#include "Model/ModelSounds.h"
#include "Model/SavedModels.h"
#include "Sound/DeviceRecorder.h"
#include "Sound/SoundFile.h"
#include "Sound/SoundSystem.h"

namespace
{
class ModelSounds : public SavedModels
{
protected:
    ModelSounds() { SndSetDevice(&m_speaker); }

    // A beast whose blows sound, and otherwise on wood.
    Owned<HModel> MakeBeast()
    {
        constexpr uint32_t HIT = 0x371374D6, HIT_WOOD = SndNameCode("hitwood");
        m_root.Write("usual", SilentFile(100));
        m_root.Write("wood", SilentFile(100));
        SkeletonFile skeleton;
        for (const uint32_t name : {HIT, HIT_WOOD})
            skeleton.Add(MDL_SECTION_SEQUENCES, BytesOf(MdlFileSequence{0, name, 0, MDL_SECOND, 0, 0, 0, 0}));
        skeleton.Add(MDL_SECTION_SOUNDS, BytesOf(uint32_t{1}, uint32_t{2}));     // two sounds: first their sequences
        skeleton.Add(MDL_SECTION_SOUNDS, BytesOf(MdlFileSound{0, 0, 0, {}}, MdlFileSound{0, 1, 0, {}}));
        ChunkedFile file(skeleton);
        file.Add(MDL_SOUNDS, NamesChunk({u"C:\\usual", u"C:\\wood"}));
        m_root.Write("beast", file.Save());
        return Create(u"C:\\beast");
    }

    DeviceRecorder m_speaker;
    SoundSystem m_system{MainSoundDevice::MUTE};
};
}

TEST_F(ModelSounds, BlowsSoundByWhatIsHit)
{
    const Owned<HModel> beast = MakeBeast();
    const std::pair<AvMaterial, uint32_t> strikes[] = {
        {MATERIAL_WOOD, 1}, {MATERIAL_FUR, 2}, {MATERIAL_WOOD, 2}, {MATERIAL_METAL, 2}};
    for (const auto& [material, filesSoFar] : strikes)
    {
        AvSoundPlayHit(beast.get(), {.weaponClass = 0, .materials = material, .position = {}});
        ASSERT_TRUE(m_system.Until([&] { return !m_speaker.Playing().empty(); })) << material;
        EXPECT_EQ(m_speaker.decoded, filesSoFar) << material;
        SndStopAll();
        m_system.Step();
    }
}

TEST_F(ModelSounds, AHumEndsWithItsCreature)
{
    m_root.Write("hum", SilentFile(100));
    SkeletonFile skeleton;
    skeleton.Add(MDL_SECTION_SOUNDS, BytesOf(uint32_t{UINT32_MAX}, MdlFileSound{0, 0, 0, {}}));     // of no sequence
    ChunkedFile file(skeleton);
    file.Add(MDL_SOUNDS, NamesChunk({u"C:\\hum"}));
    m_root.Write("storm", file.Save());
    const Owned<HModel> storm = Create(u"C:\\storm");
    const auto hums = [&]
    {
        m_system.Step(100);     // the listener counts only now and then
        return !m_speaker.Playing().empty();
    };
    ASSERT_TRUE(m_system.Until(hums));
    ModelSetAmbientSounds(storm.get(), false);
    m_system.Play(1000);
    EXPECT_FALSE(hums());
    ModelSetAmbientSounds(storm.get(), true);
    EXPECT_TRUE(m_system.Until(hums));
}

// At three frames a second a cry would be over before its first step.
TEST_F(ModelSounds, AreHeardThoughTheMovementEndsWithinAFrame)
{
    constexpr float LONG_FRAME = 0.4f;
    const Owned<HModel> beast = MakeBeast();
    ModelPlaySequenceBlend(beast.get(), 1, {.duration = 0.25f, .fadeIn = 0.05f, .fadeOut = 0.2f, .weight = 0.5f});
    ModelAnimate(beast.get(), nullptr, LONG_FRAME);
    EXPECT_TRUE(m_system.Until([&] { return !m_speaker.Playing().empty(); }));
}

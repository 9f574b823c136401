#include "ModelScene.h"

namespace
{
// Capes behind those who stand, walk and run, from all sides. Every other one wears nothing over the shirt.
class Capes : public Characters
{
public:
    Capes() : Characters({0, -470, -150}, {0, 0, -46})
    {
        constexpr EmblemDesign EMBLEM = {0x8B, 0x4B, 0x0B, 0, 1, 1, 0};
        constexpr struct
        {
            uint32_t profession;
            uint32_t movement;
            float speed;
            Vec3 forward;
        } ROWS[] = {{1, 0, 0, {0, 1, 0}},
                    {2, WALK, 100, {0.5f, 0.866f, 0}},
                    {3, WALK, 100, {-1, 0, 0}},
                    {4, RUN, 288, {1, 0, 0}},
                    {5, RUN, 288, {0.5f, 0.866f, 0}},
                    {6, 0, 0, {-0.6f, 0.8f, 0}},
                    {7, ATTACK, 0, {0.5f, 0.866f, 0}},
                    {8, DYING, 0, {1, 0, 0}}};
        float x = -165;
        for (const auto& row : ROWS)
        {
            const Vec3 place = {x, 0, 0};
            const uint32_t sex = row.profession % 2, dye = sex ? 0 : row.profession + 1;
            const HCompositePlayer composite =
                AddCharacter({row.profession, sex, row.profession, dye}, place, row.forward, row.movement);
            CompositePlayerSetEmblem(composite, EMBLEM, 0);
            m_walkers.push_back({Owned<HModel>(CompositeGetModel(composite)), place, row.forward, row.speed});
            x += 47;
        }
    }
    void Draw(HGrDevice device, float seconds) override
    {
        // After three seconds, when the picture is taken, they are where they began, and halt.
        constexpr float SHOWN = 3;
        m_seconds = std::min(m_seconds + seconds, SHOWN);
        for (const Walker& walker : m_walkers)
            ModelSetPosition(walker.model.get(), walker.from + walker.forward * (walker.speed * (m_seconds - SHOWN)),
                             walker.forward);
        Characters::Draw(device, seconds);
    }

private:
    struct Walker
    {
        Owned<HModel> model;
        Vec3 from;
        Vec3 forward;
        float speed;
    };
    std::vector<Walker> m_walkers;
    float m_seconds = 0;
};

// Those who speak, from a closed mouth to a wide open one.
class Speakers : public Characters
{
public:
    Speakers() : Characters({0, -150, -68}, {0, 0, -61})
    {
        constexpr ModelSequenceId TALKS{0x339EC012};
        constexpr Look LOOKS[] = {{1, 0, 0, 0}, {1, 0, 2, 0}, {2, 1, 3, 0}};
        for (uint32_t i = 0; i < 9; ++i)
        {
            const HCompositePlayer composite =
                AddCharacter(LOOKS[i / 3], {-44 + 11 * static_cast<float>(i), 0, 0}, {0.15f, -0.99f, 0});
            const Owned<HModel> model(CompositeGetModel(composite));
            ModelPlayDeformer(model.get(), TALKS, 1, MODEL_PLAY_ONCE | MODEL_PLAY_FROZEN);
            ModelSetDeformerPhase(model.get(), TALKS, 0.07f * static_cast<float>(i % 3));     // as loud as voices are
        }
    }
};

// A storm of its own: bolts, what trails behind its stones, and eyes that glow while it is angry.
class Storm : public Country
{
public:
    Storm() : Country({0, -350, -110}, {0, 0, -34}, EVENING)
    {
        constexpr FileId STORMLING{420120};
        Add(STORMLING, {-110, 0, 0}, {0.3f, -0.95f, 0});
        Add(STORMLING, {-40, 20, 0}, TO_EYE, SequenceOf(READY));
        Add(STORMLING, {30, 0, 0}, {0.8f, -0.6f, 0}, SequenceOf(ATTACK));
        Add(STORMLING, {100, 10, 0}, {-0.8f, -0.6f, 0}, SequenceOf(RUN));
    }
};

// What light a lantern gives to whoever carries it, and a lamp to those who stand around it; and a chest that is open.
class Lights : public Country
{
public:
    Lights() : Country({0, -380, -120}, {0, 0, -40}, EVENING)
    {
        constexpr FileId LAMPLIGHTER{420080}, LAMP{420460}, PERSON{420000}, SMITH{420040}, CHEST{420480};
        constexpr ModelSequenceId OPEN{904310313};
        Add(LAMPLIGHTER, {-95, -30, 0}, {0.4f, -0.92f, 0}, SequenceOf(WALK));
        Add(PERSON, {-45, 0, 0}, {-0.6f, -0.8f, 0});
        Add(LAMP, {50, 10, 0});
        Add(SMITH, {15, -10, 0}, {0.5f, -0.87f, 0});
        Add(CHEST, {110, -40, 0}, {-0.3f, -0.95f, 0});
        ModelPlaySequence(Add(CHEST, {65, -70, 0}, {-0.2f, -0.98f, 0}), OPEN, MODEL_PLAY_AT_ONCE | MODEL_PLAY_ONCE);
    }
};

// Water that falls, and calm water, which has one surface in all things, also while they fade.
class Fountains : public Country
{
public:
    Fountains() : Country({0, -450, -200}, {0, 0, -62})
    {
        constexpr FileId FOUNTAIN{420282}, TROUGH{420284}, WELL{420240}, PERSON{420000};
        Add(FOUNTAIN, {0, 0, 0});
        Add(TROUGH, {-150, -50, 0}, {0.3f, -0.95f, 0});
        Add(WELL, {165, 40, 0}, {0.4f, -0.92f, 0});
        Add(PERSON, {105, -70, 0}, {-0.8f, 0.6f, 0});
        ModelSetOpacity(Add(TROUGH, {-165, 110, 0}, {0.3f, -0.95f, 0}), 128);
    }
};

const SceneEntry s_fountains("fountains", MakeSceneOfArchive<Fountains>, PEOPLE_SIZE);
const SceneEntry s_storm("storm", MakeSceneOfArchive<Storm>, PEOPLE_SIZE);
const SceneEntry s_lights("lanterns", MakeSceneOfArchive<Lights>, PEOPLE_SIZE);
const SceneEntry s_capes("capes", MakeSceneOfArchive<Capes>, PEOPLE_SIZE);
const SceneEntry s_speakers("speakers", MakeSceneOfArchive<Speakers>, PEOPLE_SIZE);
}

#include "ModelScene.h"

#include "Text/Const/ConstItem.h"

namespace
{
constexpr FileId PERSON{420000}, FARMER{420030}, SMITH{420040}, SCHOLAR{420050}, GUARD{420060}, TRAVELLER{420070};
constexpr FileId WOLF{420100}, BEAR{420110}, HOUSE{420200}, TREE{420300}, PINE{420310}, BUSH{420320}, BIRCH{420330},
    REEDS{420340}, ROCK{420410}, WALL{420420}, FENCE{420430}, TOWER{420440}, BRIDGE{420450}, JETTY{420458},
    LAMP{420460}, TENT{420470}, CHEST{420480}, GRASS{420490}, FLOWERS{420495}, FOUNTAIN{420282};
constexpr uint32_t FIRST_WEAPON = 420500;

// Who lives in the valley, and what they live beside.
class People : public Country
{
public:
    People() : Country({0, -500, -130}, {0, 0, -80})
    {
        constexpr int PHASES = 5;
        for (int i = 0; i < PHASES; ++i)
            Add(PERSON, {-165.0f + 46 * static_cast<float>(i), 40, 0}, {0.9f, -0.45f, 0}, SequenceOf(WALK),
                0.95f * static_cast<float>(i) / PHASES);
        Add(FARMER, {-125, -95, 0}, {0.25f, -1, 0});
        Add(SCHOLAR, {-80, -100, 0}, {0.1f, -1, 0});
        Add(SMITH, {-35, -95, 0}, {-0.1f, -1, 0});
        Add(GUARD, {10, -100, 0}, TO_EYE, SequenceOf(READY));
        Add(TRAVELLER, {55, -95, 0}, {-0.5f, -0.8f, 0}, SequenceOf(RUN), 0.2f);
        Add(WOLF, {110, -85, 0}, {-0.6f, -0.8f, 0});
        Add(BEAR, {130, 30, 0}, {-0.8f, -0.6f, 0}, SequenceOf(WALK), 0.2f);
        Add(HOUSE, {-190, 520, 0}, {-0.35f, -1, 0});
        Add(TREE, {260, 560, 0});
    }
};

// What a person and a wolf can do besides, each in five phases from the left to the right.
class Moves : public Country
{
public:
    Moves() : Country({0, -900, -560}, {0, 10, -20})
    {
        constexpr struct
        {
            uint32_t movement;
            float personSeconds;
            float wolfSeconds;
        } ROWS[] = {{DYING, 1.6f, 1.3f}, {RELEASE, 0.7f, 0}, {ATTACK, 0.9f, 0.8f}, {RUN, 0.64f, 0.5f}};
        float y = -180;
        for (const auto& row : ROWS)
        {
            for (int i = 0; i < 5; ++i)
            {
                const float part = static_cast<float>(i) / 5 + 0.1f, x = 52 * static_cast<float>(i);
                Add(PERSON, {x - 265, y, 0}, {0.85f, -0.5f, 0}, SequenceOf(row.movement), part * row.personSeconds);
                if (row.wolfSeconds > 0)
                    Add(WOLF, {x * 1.2f + 10, y, 0}, {0.6f, -0.8f, 0}, SequenceOf(row.movement),
                        part * row.wolfSeconds);
            }
            y += 130;
        }
    }
};

// What people show each other, each at its height. Behind: what the professions have of their own.
class Gestures : public Country
{
public:
    Gestures() : Country({0, -560, -230}, {0, 20, -26})
    {
        constexpr struct
        {
            uint32_t sequence;
            float seconds;
        } GESTURES[] = {{0x77617665, 0.65f}, {0x626F7773, 1},    {0x63686565, 0.6f}, {0x636C6170, 0.9f},
                        {0x6C617567, 1.2f},  {0x706F696E, 0.9f}, {0x73687275, 0.7f}, {0x73697473, 0},
                        {0x6B6E6565, 0},     {0x3730E013, 0.9f}, {0x3730E023, 1.2f}, {0x4EF90442, 1.2f},
                        {0x352AB742, 1},     {0x3730E015, 1.8f}, {0xD18C4B39, 0.5f}, {0xD18C4B39, 0.9f},
                        {0xD18C4B39, 1.3f},  {0x64616E63, 0.5f}};
        for (uint32_t i = 0; i < std::size(GESTURES); ++i)
            Add(i % 2 ? PERSON : SCHOLAR, {-162 + 41 * static_cast<float>(i % 9), i < 9 ? -60.0f : 90.0f, 0},
                {0.35f, -1, 0}, ModelSequenceId{GESTURES[i].sequence}, GESTURES[i].seconds);
    }
    void Draw(HGrDevice device, float) override { Country::Draw(device, 0); }
};

class Places : public Country
{
public:
    Places() : Country({0, -900, -330}, {0, 100, -60})
    {
        Add(TOWER, {-420, 420, 0}, {0.3f, -1, 0});
        Add(HOUSE, {-80, 380, 0}, {-0.3f, -1, 0});
        Add(TREE, {210, 420, 0});
        Add(PINE, {400, 460, 0});
        Add(PINE, {520, 300, 0}, {0.5f, 0.8f, 0});
        Add(BIRCH, {80, 520, 0});
        Add(BUSH, {130, 300, 0});
        Add(REEDS, {-190, -60, -24});
        Add(REEDS, {-160, -80, -24}, {1, 0, 0});
        Add(TENT, {330, 120, 0}, {-0.3f, -1, 0});
        Add(BRIDGE, {-290, -60, 0}, {0.1f, 1, 0});
        Add(JETTY, {-300, -170, 0}, {0.2f, 1, 0});
        for (int i = 0; i < 3; ++i)
            Add(WALL, {-20 + 122 * static_cast<float>(i), 10, 0});
        for (int i = 0; i < 3; ++i)
            Add(FENCE, {60 + 118 * static_cast<float>(i), -190, 0});
        Add(ROCK, {-120, -250, 0});
        Add(LAMP, {-40, -160, 0});
        Add(CHEST, {20, -260, 0}, TO_EYE);
        Add(PERSON, {-10, -200, 0}, TO_EYE);
        for (int i = 0; i < 60; ++i)
            Add(i % 3 ? GRASS : FLOWERS,
                {static_cast<float>(i * 137 % 700) - 350, static_cast<float>(i * 71 % 260) - 380, 0},
                {static_cast<float>(i % 5) - 2, 1, 0});
    }
};

// Each thing, and beside it the picture that stands for it far away.
class Impostors : public Country
{
public:
    Impostors() : Country({0, -1250, -420}, {0, 0, -110})
    {
        constexpr struct
        {
            FileId file;
            float x, y, width;
        } THINGS[] = {{PERSON, -330, -420, 60}, {SCHOLAR, -170, -420, 60}, {WOLF, -10, -420, 60},
                      {BEAR, 130, -420, 70},    {ROCK, 270, -420, 90},     {PINE, -420, 250, 170},
                      {TREE, 0, 250, 230},      {HOUSE, 400, 420, 300},    {FOUNTAIN, -150, -100, 260}};
        ModelImpostorsCreate();
        for (const auto& [file, x, y, width] : THINGS)
        {
            Add(file, {x, y, 0}, TO_EYE);
            const Vec3 place = {x + width, y, 0};
            const HModel far = Place(ModelCreate(file, place, MODEL_READY_AT_ONCE), place, TO_EYE, STAND, 0);
            ModelSetImpostorDistance(far, 1);
        }
    }
    ~Impostors() override { ModelImpostorsRelease(); }
};

// What those see who make content: how large textures are and how much there is to draw, then all that no player sees.
class Displays : public Country
{
public:
    Displays() : Country({0, -640, -200}, {0, 0, -50})
    {
        using enum ModelDiagnosticDisplay;
        constexpr struct
        {
            FileId file;
            ModelDiagnosticDisplay display;
        } THINGS[] = {{ROCK, OBSTACLES}, {CHEST, WALLS},     {ROCK, WALLS_AND_OBSTACLES},
                      {CHEST, OUTLINE},  {PERSON, NORMALS},  {PERSON, SKIN},
                      {WOLF, BODY},      {GUARD, SELECTION}, {SMITH, MARKERS}};
        float x = -220;
        for (const ModelMaterialDisplay display :
             {ModelMaterialDisplay::TEXTURE_LEVELS, ModelMaterialDisplay::COMPLEXITY})
            ModelSetMaterialDisplay(Add(PERSON, {x += 80, -170, 0}, TO_EYE), display);
        for (const auto& [file, display] : THINGS)
        {
            const bool isFar = display <= OUTLINE;
            x = display == OBSTACLES ? -260 : display == NORMALS ? -60 : x;
            ModelSetDiagnosticDisplay(Add(file, {x += isFar ? 110 : 70, isFar ? 60.0f : -170.0f, 0}, TO_EYE), display);
        }
    }
};

// Weapons as large as they are, held up.
class Weapons : public Country
{
public:
    Weapons() : Country({0, -620, -150}, {0, 0, -150})
    {
        for (uint32_t i = 0; i < 11; ++i)
        {
            const FileId file{FIRST_WEAPON + (i < 10 ? 10 * i : 95)};
            Add(file, {-165.0f + 110 * static_cast<float>(i % 4), 0, -60 - 90 * static_cast<float>(i / 4)},
                {1, -0.25f, 0});
        }
    }
};

// ---- Characters that the client puts together -----------------------------------------------------------------------------

// All professions, men in front of women, in the colours that they begin with.
class Professions : public Characters
{
public:
    Professions() : Characters({0, -585, -150}, {0, 0, -52})
    {
        constexpr uint32_t DYES[] = {0, 6, 3, 8, 13, 4, 5, 10, 7, 2, 12};
        for (uint32_t profession = 1; profession <= 10; ++profession)
            for (const uint32_t sex : {0u, 1u})
                AddCharacter({profession, sex, profession + sex, DYES[profession]},
                             {-170 + 37 * static_cast<float>(profession - 1) + 18 * static_cast<float>(sex),
                              sex ? 60.0f : -40.0f, 0},
                             {0.1f, -1, 0});
    }
};

// Faces, hair and their colours from near by, in what everybody wears below all clothes.
class Faces : public Characters
{
public:
    Faces() : Characters({0, -215, -82}, {0, 0, -60})
    {
        for (uint32_t i = 0; i < 6; ++i)
            AddCharacter({i % 2 ? 5u : 1u, i % 2, i, 0}, {-62 + 25 * static_cast<float>(i), 0, 0},
                         {0.25f * static_cast<float>(i % 3) - 0.2f, -1, 0});
    }
};

// A cape with an emblem, headgear, things in both hands, and effects.
class Equipment : public Characters
{
public:
    Equipment() : Characters({0, -480, -125}, {0, 0, -46})
    {
        g_modelServices.getItem = [](ItemId item) { return ITEMS[IdNumber(item) % std::size(ITEMS)]; };
        constexpr EmblemDesign EMBLEM = {0x8B, 0x4B, 0x0B, 0, 1, 1, 0};
        for (uint32_t i = 0; i < 7; ++i)
        {
            const uint32_t profession = 1 + i;
            const HCompositePlayer composite =
                AddCharacter({profession, i % 2, i, 2 + i}, {-130 + 44 * static_cast<float>(i), 0, 0},
                             {0.3f, i == 1 ? 1.0f : -1.0f, 0}, i % 3 ? READY : CAST);
            CompositeSetSlotItem(composite, 0, ItemId{1 + 2 * i});
            CompositeSetSlotItem(composite, 1, ItemId{2 + 2 * i});
            if (i % 2)
                CompositePlayerSetItem(composite, 4005 + 10 * profession, 2 + i, 1);
            if (i < 2)
                CompositePlayerSetEmblem(composite, EMBLEM, 0);
            const Owned<HModel> model(CompositeGetModel(composite));
            if (constexpr uint32_t EFFECTS_OF[] = {0, 0, 0, 5, 3, 8, 10}; EFFECTS_OF[i])
                ModelEffectAdd(model.get(), EFFECTS_OF[i]);
        }
    }
    ~Equipment() override { g_modelServices.getItem = nullptr; }

private:
    static constexpr uint16_t PLAIN = 57400;
    static constexpr ModelItem ITEMS[] = {{},
                                          {420500, 27, 0, PLAIN, 0},
                                          {420590, 24, 0, PLAIN, 0},
                                          {420530, 5, 0, PLAIN, 0},
                                          {},
                                          {420540, 22, 0, PLAIN, 0},
                                          {420595, 12, 0, PLAIN, 0},
                                          {420560, 35, 0, PLAIN, 0},
                                          {},
                                          {420550, 26, 0, PLAIN, 0},
                                          {},
                                          {420520, 15, 0, PLAIN, 0},
                                          {},
                                          {420580, 32, 0, PLAIN, 0},
                                          {}};
};

// What shows itself around characters: blows, healing, a new level, steps, water. Each at three moments.
class Effects : public Country
{
public:
    Effects() : Country({0, -420, -260}, {0, 10, -10})
    {
        constexpr struct
        {
            uint32_t file;
            float seconds;
        } EFFECTS[] = {{424920, 0.5f},  {424922, 1.1f}, {424924, 0.9f}, {424926, 1.8f},
                       {424940, 0.55f}, {424942, 0.8f}, {424944, 2.4f}, {424946, 1.6f}};
        for (uint32_t i = 0; i < std::size(EFFECTS); ++i)
            for (uint32_t phase = 0; phase < 3; ++phase)
                Add(FileId{EFFECTS[i].file},
                    {-155 + 44 * static_cast<float>(i), -60 + 65 * static_cast<float>(phase), -8}, TO_EYE, STAND,
                    EFFECTS[i].seconds * (0.2f + 0.25f * static_cast<float>(phase)));
    }
    void Draw(HGrDevice device, float) override { Country::Draw(device, 0); }
};

const SceneEntry s_effects("sparks", MakeSceneOfArchive<Effects>, PEOPLE_SIZE);
const SceneEntry s_people("people", MakeSceneOfArchive<People>, PEOPLE_SIZE);
const SceneEntry s_moves("moves", MakeSceneOfArchive<Moves>, PEOPLE_SIZE);
const SceneEntry s_gestures("gestures", MakeSceneOfArchive<Gestures>, PEOPLE_SIZE);
const SceneEntry s_places("places", MakeSceneOfArchive<Places>, PEOPLE_SIZE);
const SceneEntry s_impostors("impostors", MakeSceneOfArchive<Impostors>, PEOPLE_SIZE);
const SceneEntry s_displays("displays", MakeSceneOfArchive<Displays>, PEOPLE_SIZE);
const SceneEntry s_weapons("weapons", MakeSceneOfArchive<Weapons>, PEOPLE_SIZE);
const SceneEntry s_professions("professions", MakeSceneOfArchive<Professions>, PEOPLE_SIZE);
const SceneEntry s_faces("faces", MakeSceneOfArchive<Faces>, PEOPLE_SIZE);
const SceneEntry s_equipment("equipment", MakeSceneOfArchive<Equipment>, PEOPLE_SIZE);
}

// The shapes of what skills look like, each in another element, on a meadow.
#include "ModelScene.h"

namespace
{
class Shapes : public Country
{
public:
    Shapes() : Country({0, -800, -520}, {0, -35, 0})
    {
        constexpr uint32_t FIRST = 435000, FAMILIES = 23, STEP = 20, ELEMENTS = 13, COLUMNS = 6;
        constexpr FileId PERSON{420000};
        for (uint32_t i = 0; i < FAMILIES; ++i)
        {
            const Vec3 place = {-255 + 102 * static_cast<float>(i % COLUMNS),
                                -190 + 130 * static_cast<float>(i / COLUMNS), 0};
            Add(PERSON, place, TO_EYE);
            Add(FileId{FIRST + STEP * i + i % ELEMENTS}, place, TO_EYE);
        }
    }
};

const SceneEntry s_shapes("spell-shapes", MakeSceneOfArchive<Shapes>, {1200, 800});
}

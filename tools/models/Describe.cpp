#include "Describe.h"

#include <cstdio>
#include <stdexcept>

namespace
{
constexpr const char* AXIS_NAMES[AXES] = {"x", "y", "z", "right", "on", "up"};
constexpr bool TURNS_ROUND[AXES] = {false, true, true, true, false, false};     // in a mirror

[[noreturn]] void Refuse(const std::string& what)
{
    throw std::runtime_error(what);
}

Vec3 Mirrored(const Vec3& v)
{
    return {-v.x, v.y, v.z};
}

std::string MirroredName(const std::string& name)
{
    const bool isLeft = name.ends_with(".l");
    return isLeft || name.ends_with(".r") ? name.substr(0, name.size() - 1) + (isLeft ? "r" : "l") : name;
}

class Reader
{
public:
    Reader(const Palette& palette, std::vector<Description>& models) : m_palette(palette), m_models(models) {}

    void ReadLine(const std::string& line)
    {
        m_words = std::istringstream(line.substr(0, line.find('#')));
        std::string word;
        if (!(m_words >> word))
            return;
        if (word == "model")
        {
            Description& model = m_models.emplace_back();
            model.name = Word();
            model.id = Number();
            Expect("radius");
            model.radius = Value();
            Expect("height");
            model.height = Value();
            return;
        }
        if (m_models.empty())
            Refuse("no model yet");
        if (word.ends_with('%'))
            return ReadKeys(word);
        static constexpr struct
        {
            const char* name;
            void (Reader::*read)();
        } KINDS[] = {{"bone", &Reader::ReadBone}, {"point", &Reader::ReadPoint}, {"tube", &Reader::ReadTube},
                     {"ball", &Reader::ReadBall}, {"box", &Reader::ReadBox},     {"paint", &Reader::ReadPaint},
                     {"move", &Reader::ReadMove}};
        for (const auto& kind : KINDS)
            if (word == kind.name)
                return (this->*kind.read)();
        Refuse("unknown word " + word);
    }

    // Adds the mirror images, and sorts: whatever hangs on a bone stands right behind it.
    void FinishBones()
    {
        std::vector<Bone>& bones = Model().bones;
        const size_t count = bones.size();
        for (size_t i = 0; i < count; ++i)
            if (const Bone bone = bones[i]; bone.name.ends_with(".l"))
            {
                const int parent = bone.parent < 0 ? -1 : BoneNumber(MirroredName(bones[size_t(bone.parent)].name));
                bones.push_back({MirroredName(bone.name), parent, Mirrored(bone.pivot)});
            }
        std::vector<Bone> sorted;
        AddBranch(bones, -1, -1, sorted);
        bones = sorted;
    }

private:
    Description& Model() { return m_models.back(); }

    std::string Word()
    {
        std::string word;
        if (!(m_words >> word))
            Refuse("something is missing at the end");
        return word;
    }
    void Expect(const char* word)
    {
        if (Word() != word)
            Refuse(std::string(word) + " expected");
    }
    uint32_t Number() { return static_cast<uint32_t>(std::stoul(Word(), nullptr, 0)); }
    float Value() { return std::stof(Word()); }
    static std::vector<float> Values(const std::string& word)
    {
        std::vector<float> values;
        std::istringstream parts(word);
        for (std::string part; std::getline(parts, part, ',');)
            values.push_back(std::stof(part));
        return values;
    }
    Vec3 Vector()
    {
        const std::vector<float> values = Values(Word());
        if (values.size() != 3)
            Refuse("three numbers expected");
        return {values[0], values[1], values[2]};
    }
    // A colour of the palette; NAME*0.8 is darker.
    Color ReadColor()
    {
        const std::string word = Word();
        const size_t star = word.find('*');
        const Color* color = m_palette.Find(word.substr(0, star));
        if (!color)
            Refuse("no colour " + word);
        return star == std::string::npos ? *color : Brighten(*color, std::stof(word.substr(star + 1)));
    }

    int BoneNumber(const std::string& name)
    {
        const std::vector<Bone>& bones = Model().bones;
        for (size_t i = 0; i < bones.size(); ++i)
            if (bones[i].name == name)
                return static_cast<int>(i);
        Refuse("no bone " + name);
    }
    std::array<std::vector<uint8_t>, 3> BoneNumbers()
    {
        std::array<std::vector<uint8_t>, 3> numbers;
        std::istringstream names(Word());
        for (std::string name; std::getline(names, name, '+');)
            for (size_t place = 0; place < numbers.size(); ++place)
                for (const char side : {'l', 'r'})
                {
                    const bool isEither = name.ends_with('?');
                    if (isEither ? place != (side == 'l' ? 2u : 0u) : side == 'l')
                        numbers[place].push_back(
                            static_cast<uint8_t>(BoneNumber(isEither ? name.substr(0, name.size() - 1) + side : name)));
                }
        if (numbers[1].empty() || numbers[1].size() > 4)
            Refuse("one to four bones expected");
        return numbers;
    }
    static void AddBranch(const std::vector<Bone>& bones, int parent, int newParent, std::vector<Bone>& sorted)
    {
        for (size_t i = 0; i < bones.size(); ++i)
            if (bones[i].parent == parent)
            {
                sorted.push_back({bones[i].name, newParent, bones[i].pivot});
                AddBranch(bones, static_cast<int>(i), static_cast<int>(sorted.size()) - 1, sorted);
            }
    }
    void ReadBone()
    {
        const std::string name = Word(), parent = Word();
        const int number = parent == "-" ? -1 : BoneNumber(parent);
        Model().bones.push_back({name, number, Vector()});
    }

    void ReadPoint()
    {
        const uint32_t id = Number();
        const auto bone = static_cast<uint32_t>(BoneNumber(Word()));
        Model().points.push_back({id, bone, Vector()});
    }

    void AddPiece(Piece piece)
    {
        std::vector<Piece>& pieces = Model().pieces;
        const std::vector<Bone>& bones = Model().bones;
        pieces.push_back(piece);
        bool isLeft = false;
        for (Ring& ring : piece.rings)
        {
            ring.centre = Mirrored(ring.centre);
            isLeft |= ring.bones[0] == ring.bones[2] && bones[ring.bones[0].back()].name.ends_with(".l");
            for (std::vector<uint8_t>& place : ring.bones)
                for (uint8_t& bone : place)
                    bone = static_cast<uint8_t>(BoneNumber(MirroredName(bones[bone].name)));
        }
        piece.isMirrored = true;
        if (isLeft)
            pieces.push_back(piece);
    }
    void ReadTube()
    {
        Piece piece = {Form::TUBE, ReadColor(), Number(), {}, {}, 0, false};
        while (m_words >> std::ws && !m_words.eof())
        {
            Ring ring = {BoneNumbers(), Vector(), {}};
            const std::vector<float> radius = Values(Word());
            ring.radius = {radius.at(0), radius.back()};
            piece.rings.push_back(ring);
        }
        if (piece.rings.size() < 2 || piece.sides < 3)
            Refuse("a tube needs two rings and three sides");
        AddPiece(piece);
    }
    void ReadBall()
    {
        const Color color = ReadColor();
        const auto bones = BoneNumbers();
        const Vec3 centre = Vector();
        AddPiece({Form::BALL, color, 12, {{bones, centre, {}}}, Vector(), 0, false});
    }
    void ReadBox()
    {
        const Color color = ReadColor();
        const auto bones = BoneNumbers();
        const Vec3 centre = Vector(), size = Vector();
        float taper = 0;
        m_words >> taper;
        AddPiece({Form::BOX, color, 4, {{bones, centre, {}}}, size, taper, false});
    }
    void ReadPaint()
    {
        const Color color = ReadColor();
        const Vec3 centre = Vector();
        Model().paints.push_back({color, centre, Vector()});
    }

    void ReadMove()
    {
        Move move = {Word(), Value(), false, false, {}, {}};
        for (std::string word; m_words >> word;)
            (word == "half" ? move.isMirrored : move.isOnce) = true;
        move.bones.resize(Model().bones.size());
        Model().moves.push_back(move);
    }
    void ReadKeys(const std::string& time)
    {
        if (Model().moves.empty())
            Refuse("no movement yet");
        Move& move = Model().moves.back();
        const float part = std::stof(time) / 100;
        std::string bone;
        for (std::string word; m_words >> word;)
        {
            if (word == "event")
            {
                move.events.push_back({part, static_cast<uint8_t>(Number())});
                continue;
            }
            size_t axis = 0;
            while (axis < AXES && word != AXIS_NAMES[axis])
                ++axis;
            if (axis == AXES)
            {
                bone = word;
                continue;
            }
            const float value = Value();
            move.bones[size_t(BoneNumber(bone))][axis].push_back({part, value});
            if (move.isMirrored)
                move.bones[size_t(BoneNumber(MirroredName(bone)))][axis].push_back(
                    {part < 0.5f ? part + 0.5f : part - 0.5f, TURNS_ROUND[axis] ? -value : value});
        }
    }

    const Palette& m_palette;
    std::vector<Description>& m_models;
    std::istringstream m_words;
};
}

bool ReadDescriptions(const std::string& path, const Palette& palette, std::vector<Description>& models)
{
    std::ifstream file(path);
    Reader reader(palette, models);
    int number = 0;
    bool isInBones = false;
    try
    {
        for (std::string line; std::getline(file, line);)
        {
            ++number;
            const bool isBone = line.starts_with("bone");
            if (isInBones && !isBone && !line.empty() && line[0] != '#')
            {
                reader.FinishBones();
                isInBones = false;
            }
            isInBones |= isBone;
            reader.ReadLine(line);
        }
    }
    catch (const std::exception& fault)
    {
        std::fprintf(stderr, "%s:%d: %s\n", path.c_str(), number, fault.what());
        return false;
    }
    return number > 0;
}

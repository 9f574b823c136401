#include "Describe.h"

#include "Model/ModelMaterial.h"

#include <algorithm>
#include <cstdio>
#include <span>
#include <stdexcept>
#include <utility>

namespace
{
constexpr const char* AXIS_NAMES[AXES] = {"x", "y", "z", "right", "on", "up", "size", "light"};
constexpr bool TURNS_ROUND[AXES] = {false, true, true, true};     // in a mirror

struct SoundMaterial
{
    const char* name;
    ModelMaterial flag;
};
constexpr SoundMaterial SOUND_MATERIALS[] = {
    {"fur", MODEL_OF_FUR},     {"leather", MODEL_OF_LEATHER}, {"iron", MODEL_OF_IRON},
    {"stone", MODEL_OF_STONE}, {"wood", MODEL_OF_WOOD},       {"bone", MODEL_OF_BONE},
    {"metal", MODEL_OF_METAL}, {"ice", MODEL_OF_ICE},         {"scales", MODEL_OF_SCALES}};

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
    Reader(const Palette& palette, const PictureNames& pictures, std::vector<Description>& models)
        : m_palette(palette), m_pictures(pictures), m_models(models)
    {
    }

    void ReadLine(const std::string& line)
    {
        m_words = std::istringstream(line.substr(0, line.find('#')));
        std::string word;
        if (!(m_words >> word))
            return;
        if (word == "family" || word == "model")
            FinishFamily();
        if (word == "family" || !m_family.empty())
            return m_family.push_back(line);     // a mistake there is told with the last line
        if (word == "inks")
            return ReadInks();
        if (word == "each")
            return ReadEach();
        if (m_isInBones && word != "bone")
            FinishBones();
        m_sex = word == "man" ? 0 : word == "woman" ? 1 : -1;
        if (m_sex >= 0)
            m_words >> word;
        if (word == "model")
            return ReadModel();
        if (word == "more")
            return ReadMore();
        if (m_model >= m_models.size())
            Refuse("no model yet");
        if (word.ends_with('%'))
            return ReadKeys(word);
        static constexpr struct
        {
            const char* name;
            void (Reader::*read)();
        } KINDS[] = {{"like", &Reader::ReadLike},       {"bone", &Reader::ReadBone},     {"shape", &Reader::ReadShape},
                     {"point", &Reader::ReadPoint},     {"melt", &Reader::ReadMelt},     {"tube", &Reader::ReadTube},
                     {"skirt", &Reader::ReadSkirt},     {"leaf", &Reader::ReadLeaf},     {"ball", &Reader::ReadBall},
                     {"box", &Reader::ReadBox},         {"trim", &Reader::ReadTrim},     {"folds", &Reader::ReadFolds},
                     {"paint", &Reader::ReadPaint},     {"focus", &Reader::ReadFocus},   {"cells", &Reader::ReadCells},
                     {"dapple", &Reader::ReadDapple},   {"move", &Reader::ReadMove},     {"block", &Reader::ReadBlock},
                     {"walk", &Reader::ReadWalk},       {"gate", &Reader::ReadGate},     {"light", &Reader::ReadLight},
                     {"sway", &Reader::ReadSway},       {"smooth", &Reader::ReadSmooth}, {"grip", &Reader::ReadGrip},
                     {"part", &Reader::ReadPart},       {"wear", &Reader::ReadWear},     {"sex", &Reader::ReadSex},
                     {"tint", &Reader::ReadTint},       {"also", &Reader::ReadAlso},     {"made", &Reader::ReadMade},
                     {"drape", &Reader::ReadDrape},     {"emit", &Reader::ReadEmit},     {"bolts", &Reader::ReadBolts},
                     {"streak", &Reader::ReadStreak},   {"sheet", &Reader::ReadSheet},   {"push", &Reader::ReadPush},
                     {"only", &Reader::ReadOnly},       {"moves", &Reader::ReadMoves},   {"hum", &Reader::ReadHum},
                     {"carry", &Reader::ReadCarry},     {"hangs", &Reader::ReadHangs},   {"seam", &Reader::ReadSeam},
                     {"water", &Reader::ReadWater},     {"motes", &Reader::ReadMotes},   {"spray", &Reader::ReadSpray},
                     {"disc", &Reader::ReadDisc},       {"sign", &Reader::ReadSign},     {"veil", &Reader::ReadVeil},
                     {"follows", &Reader::ReadFollows}, {"gable", &Reader::ReadGable},   {"lies", &Reader::ReadLies}};
        for (const auto& kind : KINDS)
            if (word == kind.name)
                return (this->*kind.read)();
        Refuse("unknown word " + word);
    }

    // Its lines once for each of the inks.
    void FinishFamily()
    {
        const std::vector<std::string> lines = std::exchange(m_family, {});
        if (lines.empty())
            return;
        std::istringstream head(lines[0]);
        std::string word, name, rest;
        uint32_t id = 0;
        head >> word >> name >> id;
        std::getline(head, rest);
        for (const Inks& inks : m_inks)
        {
            m_ink = &inks;
            ReadLine("model " + name + "." + inks.name + " " + std::to_string(id++) + rest);
            for (const std::string& line : std::span(lines).subspan(1))
                ReadLine(line);
        }
        m_ink = nullptr;
    }

private:
    struct Inks
    {
        std::string name;
        Paint ink, glint;
        uint32_t picture;
        uint32_t castSound, endSound;
    };
    void ReadInks() { m_inks.push_back({Word(), ReadColor(), ReadColor(), ReadPicture(), Number(), Number()}); }

    void ReadEach()
    {
        std::vector<std::string> words;
        for (std::string word = Word(); word != ":"; word = Word())
        {
            uint32_t first, last;
            if (std::sscanf(word.c_str(), "%u..%u", &first, &last) != 2)
                words.push_back(word);
            else
                for (; first <= last; ++first)
                    words.push_back(std::to_string(first));
        }
        std::string rest;
        std::getline(m_words, rest);
        for (const std::string& word : words)
        {
            std::string line = rest;
            for (size_t at = 0; (at = line.find('@', at)) != std::string::npos; at += word.size())
                line.replace(at, 1, word);
            ReadLine(line);
        }
    }

    Description& Model() { return m_models[m_model]; }
    Part& CurrentPart() { return Model().parts.empty() ? Model().body : Model().parts.back(); }
    Piece& LastPiece()
    {
        if (CurrentPart().pieces.empty())
            Refuse("no piece yet");
        return CurrentPart().pieces.back();
    }

    std::string Word()
    {
        std::string word;
        if (!(m_words >> word))
            Refuse("something is missing at the end");
        return word;
    }
    bool HasMore() { return m_words >> std::ws && !m_words.eof(); }
    void Expect(const char* word)
    {
        if (Word() != word)
            Refuse(std::string(word) + " expected");
    }
    uint32_t Number() { return static_cast<uint32_t>(std::stoul(Word(), nullptr, 0)); }
    uint32_t ReadFile()
    {
        const std::string word = Word();
        return m_ink && word == "cast"  ? m_ink->castSound
               : m_ink && word == "end" ? m_ink->endSound
                                        : static_cast<uint32_t>(std::stoul(word));
    }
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
    Paint ReadColor()
    {
        const std::string word = Word();
        const size_t star = word.find('*');
        const std::string name = word.substr(0, star);
        const Color* color = !m_ink            ? m_palette.Find(name)
                             : name == "ink"   ? &m_ink->ink.color
                             : name == "glint" ? &m_ink->glint.color
                                               : m_palette.Find(name);
        if (!color)
            Refuse("no colour " + word);
        const float bright = star == std::string::npos ? 1 : std::stof(word.substr(star + 1));
        return {Brighten(*color, bright), DyeOf(name), bright};
    }

    void ReadModel()
    {
        const std::string name = Word();
        if (std::ranges::count(m_models, name, &Description::name))
            Refuse("two models are called " + name);
        m_model = m_models.size();
        Description& model = m_models.emplace_back();
        model.name = name;
        model.id = Number();
        Expect("radius");
        model.radius = Value();
        Expect("height");
        model.height = Value();
        BeginPieces();
    }
    void BeginPieces()
    {
        m_melt = 0;
        m_meltWidth = 0;
        m_group = 0;
    }
    void ReadAlso()
    {
        for (std::string id; m_words >> id;)
            Model().otherIds.push_back(static_cast<uint32_t>(std::stoul(id)));
    }
    void ReadMore()
    {
        const std::string name = Word();
        m_model = static_cast<size_t>(std::ranges::find(m_models, name, &Description::name) - m_models.begin());
        if (m_model == m_models.size())
            Refuse("no model " + name);
    }
    void ReadLike()
    {
        const std::string name = Word();
        for (const Description& other : m_models)
            if (other.name == name && &other != &Model())
            {
                Model().sex = other.sex;
                Model().bones = other.bones;
                Model().points = other.points;
                Model().moves = other.moves;
                // How far they go depends on the size.
                const float size = Model().height / other.height;
                for (Move& move : Model().moves)
                    for (auto& axes : move.bones)
                        for (size_t axis = WAY_AXIS; axis < SIZE_AXIS; ++axis)
                            for (MoveKey& key : axes[axis])
                                key.value *= size;
                return;
            }
        Refuse("no model " + name);
    }
    void ReadPart()
    {
        Model().parts.push_back({Word()});
        if (HasMore())
        {
            Expect("over");
            Model().parts.back().isOver = true;
        }
        BeginPieces();
    }
    void ReadSex() { Model().sex = Word() == "woman" ? 1 : 0; }
    void ReadWear()
    {
        while (HasMore())
        {
            const std::string name = Word();
            const Part* part = nullptr;
            for (const Description& other : m_models)
                for (const Part& one : other.parts)
                    if (one.name == name)
                    {
                        part = &one;
                        AddPart(Model().body, FitPart(one, other, Model(), Model().sex));
                    }
            if (!part)
                Refuse("no part " + name);
        }
    }
    void ReadTint()
    {
        const Dye dye = DyeOf(Word());
        TintPart(Model().body, dye, ReadColor().color);
    }

    // ---- Bones

    int FindBone(const std::string& name)
    {
        const std::vector<Bone>& bones = Model().bones;
        for (size_t i = 0; i < bones.size(); ++i)
            if (bones[i].name == name)
                return static_cast<int>(i);
        return -1;
    }
    int BoneNumber(const std::string& name)
    {
        const int number = FindBone(name);
        if (number < 0)
            Refuse("no bone " + name);
        return number;
    }
    std::array<BoneNumbers, 3> ReadBoneNumbers()
    {
        std::array<BoneNumbers, 3> numbers;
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
    // Bones that the model has already move, with what hangs on them.
    void ReadBone()
    {
        const std::string name = Word(), parent = Word();
        const Vec3 pivot = Vector();
        if (const int known = FindBone(name); known >= 0)
        {
            MoveBone(known, pivot);
            if (MirroredName(name) != name)
                MoveBone(BoneNumber(MirroredName(name)), Mirrored(pivot));
            return;
        }
        if (!m_isInBones && !Model().bones.empty())
            Refuse("all bones are told one after the other: " + name);     // the others have their numbers by now
        const bool facesViewer = HasMore();
        if (facesViewer)
            Expect("faces");
        Model().bones.push_back({.name = name,
                                 .parent = parent == "-" ? -1 : BoneNumber(parent),
                                 .pivot = pivot,
                                 .facesViewer = facesViewer});
        m_isInBones = true;
    }
    void MoveBone(int bone, const Vec3& pivot)
    {
        const Vec3 way = pivot - Model().bones[size_t(bone)].pivot;
        Model().bones[size_t(bone)].pivot = pivot;
        for (Point& point : Model().points)
            if (point.bone == uint32_t(bone))
                point.position += way;
    }
    void ReadShape()
    {
        const std::string name = Word();
        const std::vector<float> factors = Values(Word());
        const Vec3 shape = factors.size() == 3 ? Vec3{factors[0], factors[1], factors[2]}
                                               : Vec3{factors.at(0), factors[0], factors[0]};
        for (const std::string& one : {name, MirroredName(name)})
            Model().bones[size_t(BoneNumber(one))].shape = shape;
    }
    // Adds the mirror images, and sorts: whatever hangs on a bone stands right behind it.
    void FinishBones()
    {
        m_isInBones = false;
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
    static void AddBranch(const std::vector<Bone>& bones, int parent, int newParent, std::vector<Bone>& sorted)
    {
        for (size_t i = 0; i < bones.size(); ++i)
            if (bones[i].parent == parent)
            {
                sorted.push_back(bones[i]);
                sorted.back().parent = newParent;
                AddBranch(bones, static_cast<int>(i), static_cast<int>(sorted.size()) - 1, sorted);
            }
    }
    void ReadPoint()
    {
        const uint32_t id = Number();
        const auto bone = static_cast<uint32_t>(BoneNumber(Word()));
        Model().points.push_back({id, bone, Vector()});
    }

    // ---- Pieces

    void ReadMelt()
    {
        m_meltWidth = Value();
        m_melt = m_meltWidth > 0 ? ++m_melts : 0;
    }
    void AddPiece(Piece piece)
    {
        piece.sex = m_sex;
        piece.melt = m_melt;
        piece.meltWidth = m_meltWidth;
        piece.group = m_group;
        std::vector<Piece>& pieces = CurrentPart().pieces;
        const std::vector<Bone>& bones = Model().bones;
        pieces.push_back(piece);
        bool isLeft = false;
        for (Ring& ring : piece.rings)
        {
            ring.centre = Mirrored(ring.centre);
            isLeft |=
                ring.bones[0] == ring.bones[2] &&
                std::ranges::any_of(ring.bones[0], [&](uint8_t bone) { return bones[bone].name.ends_with(".l"); });
            for (BoneNumbers& place : ring.bones)
                for (uint8_t& bone : place)
                    bone = static_cast<uint8_t>(BoneNumber(MirroredName(bones[bone].name)));
        }
        piece.isMirrored = true;
        if (isLeft)
            pieces.push_back(piece);
    }
    template <typename Change>
    void ChangeLast(Change change)
    {
        change(LastPiece());
        if (LastPiece().isMirrored)
            change(CurrentPart().pieces.end()[-2]);
    }
    void ReadRings(Form form)
    {
        const Paint color = ReadColor();
        const uint32_t sides = form == Form::LEAF ? 3 : Number();
        AddPiece({form, color, sides, ReadRingsOf(sides)});
    }
    std::vector<Ring> ReadRingsOf(uint32_t sides)
    {
        std::vector<Ring> rings;
        while (HasMore())
        {
            Ring ring = {ReadBoneNumbers(), Vector(), {}};
            const std::vector<float> radius = Values(Word());
            ring.radius = {radius.at(0), radius[std::min<size_t>(1, radius.size() - 1)], radius.back()};
            rings.push_back(ring);
        }
        if (rings.size() < 2 || sides < 3)
            Refuse("a tube needs two rings and three sides");
        return rings;
    }
    void ReadTube() { ReadRings(Form::TUBE); }
    void ReadSkirt() { ReadRings(Form::SKIRT); }
    void ReadLeaf() { ReadRings(Form::LEAF); }
    void ReadSheet() { ReadRings(Form::SHEET); }
    void ReadBall()
    {
        const Paint color = ReadColor();
        const auto bones = ReadBoneNumbers();
        const Vec3 centre = Vector();
        AddPiece({Form::BALL, color, 0, {{bones, centre, {}}}, Vector()});
    }
    void ReadBox()
    {
        const Paint color = ReadColor();
        const auto bones = ReadBoneNumbers();
        const Vec3 centre = Vector(), size = Vector();
        AddPiece({Form::BOX, color, 4, {{bones, centre, {}}}, size, HasMore() ? Value() : 0});
    }
    void ReadTrim()
    {
        const Trim trim = {ReadColor(), Value(), Value()};
        ChangeLast([&](Piece& piece) { piece.trims.push_back(trim); });
    }
    void ReadFolds()
    {
        const float count = Value(), depth = Value();
        ChangeLast([&](Piece& piece) { piece.foldCount = count, piece.foldDepth = depth; });
    }
    // Left and right have one each.
    void ReadSeam()
    {
        const uint32_t number = Number();
        const std::string end = Word();
        if (number == 0 || (end != "first" && end != "last"))
            Refuse("a seam has a number from 1, and is first or last");
        if (LastPiece().form != Form::TUBE && (LastPiece().form != Form::SKIRT || end == "last"))
            Refuse("only tubes have seams, and skirts at their first ring");
        ChangeLast([&](Piece& piece) { piece.seams[end == "last" ? 1 : 0] = 2 * number + (piece.isMirrored ? 1 : 0); });
    }
    void ReadFocus()
    {
        const float factor = Value();
        ChangeLast([&](Piece& piece) { piece.focus = factor; });
    }
    void ReadCells()
    {
        const float rows = Value(), columns = Value(), depth = Value();
        ChangeLast([&](Piece& piece) { piece.cellRows = rows, piece.cellColumns = columns, piece.cellDepth = depth; });
    }
    void ReadDapple()
    {
        const Paint color = ReadColor();
        const float size = Value(), share = Value();
        ChangeLast([&](Piece& piece) { piece.dapple = color, piece.dappleSize = size, piece.dappleShare = share; });
    }
    void ReadPaint()
    {
        const Paint color = ReadColor();
        const Vec3 centre = Vector(), size = Vector();
        CurrentPart().spots.push_back({color, centre, size, HasMore() ? Value() : 0, m_sex});
    }

    void ReadPush()
    {
        const std::string form = Word();
        if (form != "ball" && form != "limb" && form != "back")
            Refuse("ball, limb or back expected");
        Push push = {form == "ball"   ? PushForm::BALL
                     : form == "limb" ? PushForm::LIMB
                                      : PushForm::BACK,
                     static_cast<uint8_t>(BoneNumber(Word())), Vector(), Vector(), Value()};
        CurrentPart().pushes.push_back(push);
    }
    void ReadOnly()
    {
        std::vector<std::string> moves;
        while (HasMore())
            moves.push_back(Word());
        m_group = 0;
        if (moves.empty())
            return;
        Model().groups.push_back(moves);
        m_group = static_cast<uint32_t>(Model().groups.size());
    }

    // ---- What others know of props

    // What one can walk on has the first numbers, by which maps know its parts.
    void AddBlock(BlockKind kind)
    {
        Block block = {Value(), kind, {}, {}};
        while (HasMore())
        {
            const std::string word = Word();
            const std::vector<float> corner = Values(word);
            block.corners.push_back({corner.at(0), corner.at(1)});
            block.areDoors.push_back(word.ends_with('*'));
        }
        if (block.corners.size() < 3)
            Refuse("three corners expected");
        std::vector<Block>& blocks = Model().blocks;
        blocks.insert(block.IsSolid() ? blocks.end() : std::ranges::find_if(blocks, &Block::IsSolid), block);
    }
    void ReadBlock() { AddBlock(BlockKind::SOLID); }
    void ReadWalk() { AddBlock(BlockKind::BRIDGE); }
    void ReadGate() { AddBlock(BlockKind::GATE); }
    void ReadGable()
    {
        const float low = Value(), high = Value(), width = Value();
        const auto end = [this]() -> Vec2
        {
            const std::vector<float> place = Values(Word());
            return {place.at(0), place.at(1)};
        };
        const Vec2 from = end(), to = end();
        if (!(low < high) || !(width > 0) || from == to)
            Refuse("a gable with room below it expected");
        Model().gables.push_back({low, high, width, from, to});
    }
    void ReadLight()
    {
        const Color color = ReadColor().color;
        const auto bone = static_cast<uint32_t>(BoneNumber(Word()));
        const float intensity = Value(), range = Value();
        Model().lights.push_back({color, bone, intensity, range, HasMore() ? Value() : 0});
    }
    void ReadDrape()
    {
        const uint32_t texture = Number();
        const Color color = ReadColor().color, sign = ReadColor().color;
        const auto bone = static_cast<uint32_t>(BoneNumber(Word()));
        const Vec3 corner = Vector(), pinned = Vector();
        const Vec3 free = Vector();
        const bool isCape = HasMore();
        if (isCape && Word() != "cape")
            Refuse("cape expected");
        Model().drapes.push_back({texture, color, sign, bone, corner, pinned, free, isCape});
    }
    // One that nobody else asks for.
    uint32_t AddOwnPoint(uint32_t bone, const Vec3& place)
    {
        constexpr uint32_t FIRST_POINT = 0x10000000;
        const uint32_t point = FIRST_POINT + static_cast<uint32_t>(Model().points.size());
        Model().points.push_back({point, bone, place});
        return point;
    }
    uint32_t ReadOwnPoint()
    {
        const auto bone = static_cast<uint32_t>(BoneNumber(Word()));
        return AddOwnPoint(bone, Vector());
    }
    void ReadBolts()
    {
        Bolts bolts = {ReadColor().color, Value(), Value(), {}, {}};
        for (size_t end = 0; end < bolts.points.size(); ++end)
        {
            bolts.points[end] = ReadOwnPoint();
            bolts.radius[end] = Value();
        }
        Model().bolts.push_back(bolts);
    }
    void ReadStreak()
    {
        const Color color = ReadColor().color;
        const float seconds = Value();
        const uint32_t point = ReadOwnPoint();
        Model().streaks.push_back({color, seconds, point, Vector() - Model().points.back().position});
    }
    void ReadEmit()
    {
        const std::string kind = Word();
        if (kind != "smoke" && kind != "sparks" && kind != "glow")
            Refuse("smoke, sparks or glow expected");
        Emitter emitter = {kind != "smoke", kind == "glow", {ReadOwnPoint()}, 0, 0, 0, 0, 0};
        for (float* value : {&emitter.radius, &emitter.size, &emitter.seconds, &emitter.speed, &emitter.count})
            *value = Value();
        if (!(emitter.seconds > 0 && emitter.count > 0))
            Refuse("particles live for a while, and there are some");
        Model().emitters.push_back(emitter);
    }
    void ReadMotes()
    {
        const Color color = ReadColor().color;
        const float size = Value(), seconds = Value(), count = Value();
        if (!(seconds > 0 && count > 0))
            Refuse("motes live for a while, and there are some");
        Emitter emitter = {true, false, {}, 0, size, seconds, 0, count, color};
        while (HasMore())
        {
            const auto bone = static_cast<uint32_t>(BoneNumber(Word()));
            emitter.points.push_back(AddOwnPoint(bone, Model().bones[bone].pivot));
        }
        if (emitter.points.empty())
            Refuse("motes need a bone");
        Model().emitters.push_back(emitter);
    }
    uint32_t ReadPicture()
    {
        const std::string name = Word();
        if (m_ink && name == "bit")
            return m_ink->picture;
        const auto found = m_pictures.find(name);
        if (found == m_pictures.end())
            Refuse("no picture " + name);
        return found->second;
    }
    std::vector<float> ReadSome(size_t count)
    {
        const std::vector<float> values = Values(Word());
        if (values.size() != count)
            Refuse(std::to_string(count) + " numbers expected");
        return values;
    }
    void ReadSpray()
    {
        Emitter emitter = {.glows = true, .picture = ReadPicture()};
        emitter.color = ReadColor().color;
        const std::vector<float> sizes = ReadSome(2);
        emitter.size = sizes[0], emitter.lastSize = sizes[1];
        emitter.seconds = Value();
        const float count = Value();
        const std::vector<float> ways = ReadSome(3);
        emitter.speed = ways[0], emitter.out = ways[1], emitter.fall = ways[2];
        emitter.radius = Value();
        const std::string when = Word();
        const size_t dots = std::min(when.find(".."), when.size());
        emitter.from = std::stof(when.substr(0, dots));
        emitter.to = dots < when.size() ? std::stof(when.substr(dots + 2)) : 0;
        if (!(emitter.to > emitter.from && emitter.seconds > 0 && count > 0))
            Refuse("particles live for a while, and come in some time");
        emitter.count = count * emitter.seconds / (emitter.to - emitter.from);
        while (HasMore())
        {
            const std::string word = Word();
            if (word == "adds" || word == "upright")
            {
                (word == "adds" ? emitter.adds : emitter.isUpright) = true;
                continue;
            }
            const auto bone = static_cast<uint32_t>(BoneNumber(word));
            emitter.points.push_back(AddOwnPoint(bone, Model().bones[bone].pivot));
        }
        if (emitter.points.empty())
            Refuse("particles need a bone");
        Model().emitters.push_back(emitter);
    }
    void AddGlow(Glow::Form form)
    {
        Glow glow = {.form = form, .picture = ReadPicture()};
        glow.color = ReadColor().color;
        glow.bone = static_cast<uint32_t>(BoneNumber(Word()));
        glow.place = Vector();
        glow.radius = Value();
        if (form == Glow::VEIL)
        {
            glow.height = Value();
            glow.topRadius = Value();
        }
        glow.adds = HasMore();
        if (glow.adds)
            Expect("adds");
        Model().glows.push_back(glow);
    }
    void ReadDisc() { AddGlow(Glow::DISC); }
    void ReadSign() { AddGlow(Glow::SIGN); }
    void ReadVeil() { AddGlow(Glow::VEIL); }
    void ReadWater()
    {
        const std::string way = Word();
        if (way != "falls" && way != "lies")
            Refuse("water falls, or it lies");
        Water water = {way == "lies", Value(), Number()};
        water.rings = ReadRingsOf(water.sides);
        if (!(water.seconds > 0))
            Refuse("waves need time");
        Model().waters.push_back(water);
    }
    void ReadSway() { Model().sways = true; }
    void ReadFollows() { Model().follows = true; }
    void ReadLies() { Model().lies = true; }
    void ReadSmooth() { Model().isSmooth = true; }
    void ReadMade()
    {
        const std::string name = Word();
        const auto* material = std::ranges::find(SOUND_MATERIALS, name, &SoundMaterial::name);
        if (material == std::end(SOUND_MATERIALS))
            Refuse("no material " + name);
        CurrentPart().material = material->flag;
    }
    void ReadGrip()
    {
        Model().isItem = true;
        ReadHangs();
    }
    void ReadHangs() { Model().ownLocation = Number(); }
    void ReadCarry() { Model().carried = Number(); }
    void ReadHum()
    {
        Model().hum = Number();
        Model().humRange = Value();
    }

    // ---- Movements

    void ReadMove()
    {
        Move move = {.name = Word()};
        m_isCopied.assign(Model().bones.size(), {});
        if (const std::string seconds = Word(); seconds != "like")
        {
            move.seconds = std::stof(seconds);
            move.bones.resize(Model().bones.size());
        }
        else
        {
            const std::string other = Word();
            const auto found = std::ranges::find(Model().moves, other, &Move::name);
            if (found == Model().moves.end())
                Refuse("no movement " + other);
            const std::string name = std::exchange(move, *found).name;
            move.name = name;
            move.otherNames.clear();
            move.isMirrored = false;     // it has both halves already
            m_isCopied.assign(move.bones.size(), {});
            for (auto& axes : m_isCopied)
                axes.fill(true);
        }
        for (std::string word; m_words >> word;)
        {
            if (word == "as")
            {
                while (HasMore())
                    move.otherNames.push_back(Word());
                break;
            }
            (word == "half" ? move.isMirrored : word == "over" ? move.isOver : move.isOnce) = true;
        }
        std::erase_if(Model().moves, [&](const Move& known) { return known.name == move.name; });
        Model().moves.push_back(move);
    }
    // Whoever is `like` this one has them too.
    void ReadMoves()
    {
        const std::string name = Word();
        const auto other = std::ranges::find(m_models, name, &Description::name);
        if (other == m_models.end() || other->bones.size() != Model().bones.size())
            Refuse("no model with these bones " + name);
        Model().sharedMoves = other->id;
        std::erase_if(Model().moves, [](const Move& move) { return move.name != "idle" && move.name != "spread"; });
    }
    // The first one on an axis takes the place of those that were copied.
    void AddKey(Move& move, const std::string& bone, size_t axis, const MoveKey& key)
    {
        const auto number = size_t(BoneNumber(bone));
        if (std::exchange(m_isCopied[number][axis], false))
            move.bones[number][axis].clear();
        move.bones[number][axis].push_back(key);
    }
    void ReadKeys(const std::string& time)
    {
        if (Model().moves.empty())
            Refuse("no movement yet");
        Move& move = Model().moves.back();
        const float part = std::stof(time) / 100, otherHalf = part < 0.5f ? part + 0.5f : part - 0.5f;
        constexpr uint8_t LEFT_STEP = 2, RIGHT_STEP = 6;
        std::string bone;
        for (std::string word; m_words >> word;)
        {
            if (word == "event")
            {
                const auto event = static_cast<uint8_t>(Number());
                move.events.push_back({part, event});
                if (move.isMirrored)
                    move.events.push_back({otherHalf, event == LEFT_STEP ? RIGHT_STEP : event});
                continue;
            }
            if (word == "sound" || word == "bring")
            {
                auto& files = word == "sound" ? move.sounds : move.models;
                std::erase_if(files, [part](const MoveFile& copied) { return copied.part == part; });
                files.push_back({part, ReadFile()});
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
            AddKey(move, bone, axis, {part, value});
            if (move.isMirrored)
                AddKey(move, MirroredName(bone), axis, {otherHalf, TURNS_ROUND[axis] ? -value : value});
        }
    }

    const Palette& m_palette;
    const PictureNames& m_pictures;
    std::vector<Description>& m_models;
    std::vector<Inks> m_inks;
    const Inks* m_ink = nullptr;                        // those of the model
    std::vector<std::string> m_family;                  // its lines so far
    std::vector<std::array<bool, AXES>> m_isCopied;     // which keys the last movement has from another
    size_t m_model = SIZE_MAX;
    std::istringstream m_words;
    bool m_isInBones = false;
    int m_sex = -1;
    uint32_t m_melts = 0;
    uint32_t m_melt = 0;
    float m_meltWidth = 0;
    uint32_t m_group = 0;
};
}

PictureNames ReadPictureNames(const std::string& path)
{
    PictureNames names;
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);)
    {
        std::istringstream words(line);
        uint32_t id;
        std::string name;
        if (words >> id >> name)
            names[name] = id;
    }
    return names;
}

bool ReadDescriptions(const std::string& path, const Palette& palette, const PictureNames& pictures,
                      std::vector<Description>& models)
{
    std::ifstream file(path);
    Reader reader(palette, pictures, models);
    int number = 0;
    try
    {
        for (std::string line; std::getline(file, line);)
        {
            ++number;
            reader.ReadLine(line);
        }
        reader.FinishFamily();
    }
    catch (const std::exception& fault)
    {
        std::fprintf(stderr, "%s:%d: %s\n", path.c_str(), number, fault.what());
        return false;
    }
    return number > 0;
}

void TintPart(Part& part, Dye dye, const Color& color)
{
    const auto tint = [&](Paint& paint)
    {
        if (paint.dye == dye)
            paint.color = Brighten(color, paint.bright);
    };
    for (Piece& piece : part.pieces)
    {
        tint(piece.paint);
        for (Trim& trim : piece.trims)
            tint(trim.paint);
        if (piece.dapple)
            tint(*piece.dapple);
    }
    for (Spot& spot : part.spots)
        tint(spot.paint);
}

Dye DyeOf(const std::string& color)
{
    return color == "skin" ? Dye::SKIN : color == "cloth" ? Dye::CLOTH : color == "locks" ? Dye::LOCKS : Dye::NONE;
}

void AddPart(Part& to, const Part& part)
{
    to.pieces.insert(to.pieces.end(), part.pieces.begin(), part.pieces.end());
    to.spots.insert(to.spots.end(), part.spots.begin(), part.spots.end());
    to.pushes.insert(to.pushes.end(), part.pushes.begin(), part.pushes.end());
    to.material |= part.material;
}

Part FitPart(const Part& part, const Description& from, const Description& to, int sex)
{
    const auto fit = [&](const Vec3& place, const BoneNumbers& bones)
    {
        Vec3 sum = {};
        for (const uint8_t bone : bones)
            sum += to.bones[bone].pivot + (place - from.bones[bone].pivot) * to.bones[bone].shape;
        return sum / static_cast<float>(bones.size());
    };
    const auto shape = [&](const BoneNumbers& bones)
    {
        Vec3 sum = {};
        for (const uint8_t bone : bones)
            sum += to.bones[bone].shape;
        return sum / static_cast<float>(bones.size());
    };
    Part fitted = part;
    const auto isOther = [sex](const auto& one) { return one.sex >= 0 && one.sex != sex; };
    std::erase_if(fitted.pieces, isOther);
    std::erase_if(fitted.spots, isOther);
    for (Piece& piece : fitted.pieces)
    {
        for (Ring& ring : piece.rings)
        {
            const Vec3 factor = shape(ring.bones[1]);
            ring.centre = fit(ring.centre, ring.bones[1]);
            ring.radius = {ring.radius[0] * factor.x, ring.radius[1] * factor.y, ring.radius[2] * factor.y};
        }
        piece.size = piece.size * shape(piece.rings[0].bones[1]);
    }
    for (Push& push : fitted.pushes)
    {
        push.place = fit(push.place, {push.bone});
        push.radius *= to.bones[push.bone].shape.y;
    }
    // Spots go with the bone that is nearest.
    for (Spot& spot : fitted.spots)
    {
        const auto distance = [&](const Bone& bone) {
            return Vec3LengthSquared((spot.centre - bone.pivot) * Vec3{1, 1, 0.5f});
        };
        const auto nearest = std::ranges::min_element(from.bones, {}, distance);
        spot.centre = fit(spot.centre, {static_cast<uint8_t>(nearest - from.bones.begin())});
    }
    return fitted;
}

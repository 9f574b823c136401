#include "Graphics/Image/ImgAtex.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Mem.h"
#include "Graphics/Image/GrImage.h"
#include "Graphics/Image/ImgChannel.h"
#include "Graphics/Image/ImgDxt.h"
#include "Graphics/Image/ImgFileInt.h"

#include <algorithm>
#include <bit>
#include <optional>
#include <vector>

// A file is a header and a record for each level, the largest first. A record is its size, its step flags, the bits of
// the steps, and then planes with the parts of all blocks that no step has made: alpha parts, colours, indexes.
namespace
{
struct Header
{
    uint32_t magic;
    uint32_t blocks;     // the code of their format
    uint16_t width;
    uint16_t height;
};
static_assert(sizeof(Header) == 12);

struct RecordHeader
{
    uint32_t bytes;     // with these
    uint32_t steps;     // StepFlags
};
constexpr size_t PART_BYTES = 8;

enum StepFlags : uint32_t
{
    CLEAR_BLOCKS = 0x01,
    UNIFORM_ALPHA4 = 0x02,
    UNIFORM_ALPHA8 = 0x04,
    UNIFORM_COLOR = 0x08,
    MIRRORED_BORDERS = 0x10,
    ALL_STEPS = 0x1F
};

// Which parts of a block are done.
enum Marks : uint8_t
{
    ALPHA_DONE = 1,
    COLOR_DONE = 2,
    ALL_DONE = ALPHA_DONE | COLOR_DONE
};

constexpr uint64_t EACH_NIBBLE = 0x1111111111111111;
constexpr ImgDxtColorPart CLEAR_COLOR_PART = {0xFFFE, 0xFFFF, 0xFFFFFFFF};

struct Record
{
    uint32_t steps;
    ImgFileBytes body;
};

std::optional<Record> ReadRecord(ByteReader& in)
{
    // A size below that of the header wraps, and so is too large as well.
    const auto header = in.Read<RecordHeader>();
    const ImgFileBytes body = in.Bytes(size_t{header.bytes} - sizeof header);
    if (body.empty() || header.steps > ALL_STEPS)
        return std::nullopt;
    return Record{header.steps, body};
}

uint32_t LevelLimit(ImgSize size)
{
    return static_cast<uint32_t>(std::bit_width(std::max(size.width, size.height)));
}

// One level's blocks while it is coded or decoded.
class Level
{
public:
    Level(const ImgView& image, uint32_t level)
        : format(image.format), size(ImgLevelSize(image.size, level)), columns((size.width + 3) / 4),
          marks(size_t{columns} * ((size.height + 3) / 4)), m_bytes(image.levels[level]),
          m_blockBytes(ImgFmtGetBlockBytes(format))
    {
    }

    bool HasAlphaPart() const { return format != IMG_DXT1; }
    bool HasColorPart() const { return format != IMG_DXTA; }
    bool HasAlpha4() const { return format == IMG_DXT2 || format == IMG_DXT3; }
    bool HasAlpha8() const
    {
        return format == IMG_DXT4 || format == IMG_DXT5 || format == IMG_DXTA || format == IMG_DXTL;
    }
    bool CanMirrorBorders() const { return HasAlpha4() && size == ImgSize{256, 256}; }

    uint8_t* AlphaBytes(size_t block) { return m_bytes + block * m_blockBytes; }
    uint8_t* ColorBytes(size_t block) { return m_bytes + block * m_blockBytes + (HasAlphaPart() ? PART_BYTES : 0); }

    ImgDxtAlphaPart Alpha(size_t block)
    {
        ImgDxtAlphaPart part;
        std::memcpy(&part, AlphaBytes(block), sizeof(part));
        return part;
    }
    ImgDxtColorPart Color(size_t block)
    {
        ImgDxtColorPart part;
        std::memcpy(&part, ColorBytes(block), sizeof(part));
        return part;
    }
    void SetAlpha(size_t block, ImgDxtAlphaPart part) { std::memcpy(AlphaBytes(block), &part, sizeof(part)); }
    void SetColor(size_t block, ImgDxtColorPart part) { std::memcpy(ColorBytes(block), &part, sizeof(part)); }

    const ImgPixelFormat format;
    const ImgSize size;
    const uint32_t columns;
    std::vector<uint8_t> marks;     // one for each block

private:
    uint8_t* m_bytes;
    size_t m_blockBytes;
};

// ---- Mirrored borders ----------------------------------------------------------------------------------------------

// The outer 8 pixels of each 128 x 128 quarter mirror the next 8.
constexpr bool IsBorder(uint32_t column)
{
    const uint32_t inQuarter = column % 32;
    return inQuarter < 2 || inQuarter >= 30;
}

void MarkBorders(Level& level)
{
    for (uint32_t i = 0; i < level.marks.size(); ++i)
        if (IsBorder(i % level.columns) || IsBorder(i / level.columns))
            level.marks[i] = ALL_DONE;
}

void FillBorders(Level& level)
{
    for (uint32_t i = 0; i < level.marks.size(); ++i)
    {
        const uint32_t x = i % level.columns, y = i / level.columns;
        const bool mirrorX = IsBorder(x), mirrorY = IsBorder(y);
        if (!mirrorX && !mirrorY)
            continue;
        const uint32_t source = (mirrorY ? y ^ 3 : y) * level.columns + (mirrorX ? x ^ 3 : x);
        ImgDxtColorPart color = level.Color(source);
        color.indices = static_cast<uint32_t>(ImgDxtMirrorFields(color.indices, 2, {4, 4}, mirrorX, mirrorY));
        level.SetColor(i, color);
        level.SetAlpha(i, ImgDxtMirrorFields(level.Alpha(source), 4, {4, 4}, mirrorX, mirrorY));
    }
}

// ---- Runs of blocks ------------------------------------------------------------------------------------------------
//
// A step looks at the blocks whose part it makes is not done yet, as runs of up to 18 of one class. Class 0 is left
// alone. Steps with one more class take a bit to tell them apart, steps with two more a bit for class 0 or two bits.

constexpr uint32_t LONGEST_RUN = 18;

// Reads bits from 32-bit words, the highest first. Past the end they are 0.
class RunReader
{
public:
    explicit RunReader(ImgFileBytes body) : m_body(body) {}

    // From 1 to 32 bits.
    uint32_t Read(uint32_t count)
    {
        if (m_left < count)
            TakeWord();
        const auto value = static_cast<uint32_t>(m_bits >> (64 - count));
        m_bits <<= count;
        m_left -= count;
        return value;
    }

    // Where the words behind the last one read begin.
    size_t NextWord() const { return m_next; }

private:
    void TakeWord()
    {
        uint32_t word = 0;
        if (m_body.size() - m_next >= sizeof(word))
        {
            std::memcpy(&word, m_body.data() + m_next, sizeof(word));
            m_next += sizeof(word);
        }
        m_bits |= uint64_t{word} << (32 - m_left);
        m_left += 32;
    }

    ImgFileBytes m_body;
    size_t m_next = 0;
    uint64_t m_bits = 0;     // taken and not yet read, at the top
    uint32_t m_left = 0;     // how many
};

class RunWriter
{
public:
    void Write(uint32_t value, uint32_t count)
    {
        for (; count; --count)
        {
            if (m_free == 0)
            {
                m_words.push_back(0);
                m_free = 32;
            }
            m_words.back() |= (value >> (count - 1) & 1) << --m_free;
        }
    }
    const std::vector<uint32_t>& Words() const { return m_words; }

private:
    std::vector<uint32_t> m_words;
    uint32_t m_free = 0;
};

uint32_t ReadRunLength(RunReader& bits)
{
    if (bits.Read(1))
        return 1;
    return bits.Read(1) ? LONGEST_RUN : LONGEST_RUN - 1 - bits.Read(4);
}

uint32_t RunLengthBits(uint32_t length)
{
    return length == 1 ? 1 : length == LONGEST_RUN ? 2 : 6;
}

void WriteRunLength(RunWriter& bits, uint32_t length)
{
    const uint32_t code = length == 1 || length == LONGEST_RUN ? 1 : LONGEST_RUN - 1 - length;
    bits.Write(code, RunLengthBits(length));
}

// Calls make(block, class) for each block that the step makes, and marks it.
template <typename Make>
void ReadRuns(Level& level, RunReader& bits, uint8_t marks, uint32_t classes, Make&& make)
{
    uint32_t left = 0, which = 0;
    for (size_t block = 0; block < level.marks.size(); ++block)
    {
        if (level.marks[block] & marks)
            continue;
        if (!left)
        {
            left = ReadRunLength(bits);
            which = bits.Read(1);
            if (which && classes == 2)
                which += bits.Read(1);
        }
        --left;
        if (which)
        {
            make(block, which);
            level.marks[block] |= marks;
        }
    }
}

// ---- Decoding ------------------------------------------------------------------------------------------------------

void DecodeSteps(Level& level, uint32_t flags, RunReader& bits)
{
    if (flags & MIRRORED_BORDERS && level.CanMirrorBorders())
        MarkBorders(level);
    if (flags & CLEAR_BLOCKS && level.format == IMG_DXT1)
        ReadRuns(level, bits, ALL_DONE, 1, [&](size_t block, uint32_t) { level.SetColor(block, CLEAR_COLOR_PART); });
    if (flags & UNIFORM_ALPHA4 && level.HasAlpha4())
    {
        const ImgDxtAlphaPart uniform = bits.Read(4) * EACH_NIBBLE;
        ReadRuns(level, bits, ALPHA_DONE, 2,
                 [&](size_t block, uint32_t which)
                 { level.SetAlpha(block, which == 2 ? uniform : IMG_DXT_ALPHA4_CLEAR); });
    }
    if (flags & UNIFORM_ALPHA8 && level.HasAlpha8())
    {
        const ImgDxtAlphaPart uniform = ImgDxtUniformAlphaBlock(bits.Read(8));
        ReadRuns(level, bits, ALPHA_DONE, 2,
                 [&](size_t block, uint32_t which) { level.SetAlpha(block, which == 2 ? uniform : 0); });
    }
    if (flags & UNIFORM_COLOR && level.HasColorPart())
    {
        const ImgDxtColorPart uniform = ImgDxtSolidBlock(bits.Read(24), level.format == IMG_DXT1);
        ReadRuns(level, bits, COLOR_DONE, 1, [&](size_t block, uint32_t) { level.SetColor(block, uniform); });
    }
}

size_t CountOpen(const Level& level, uint8_t mark)
{
    return static_cast<size_t>(
        std::count_if(level.marks.begin(), level.marks.end(), [=](uint8_t m) { return !(m & mark); }));
}

// Fills the parts that no step has made.
void ReadPlanes(Level& level, ImgFileBytes planes)
{
    const size_t alphaCount = level.HasAlphaPart() ? CountOpen(level, ALPHA_DONE) : 0;
    const size_t colorCount = level.HasColorPart() ? CountOpen(level, COLOR_DONE) : 0;
    // Words that a short record lacks are 0.
    std::vector<uint8_t> padded;
    if (planes.size() < (alphaCount + colorCount) * PART_BYTES)
    {
        padded.resize((alphaCount + colorCount) * PART_BYTES);
        MemCopy(padded.data(), planes.data(), planes.size() / 4 * 4);
        planes = padded;
    }

    const uint8_t* alphas = planes.data();
    const uint8_t* ends = alphas + alphaCount * PART_BYTES;
    const uint8_t* indexes = ends + colorCount * 4;
    for (size_t block = 0; block < level.marks.size(); ++block)
    {
        if (alphaCount && !(level.marks[block] & ALPHA_DONE))
        {
            std::memcpy(level.AlphaBytes(block), alphas, PART_BYTES);
            alphas += PART_BYTES;
        }
        if (colorCount && !(level.marks[block] & COLOR_DONE))
        {
            std::memcpy(level.ColorBytes(block), ends, 4);
            std::memcpy(level.ColorBytes(block) + 4, indexes, 4);
            ends += 4;
            indexes += 4;
        }
    }
}

void DecodeLevel(Level& level, uint32_t flags, ImgFileBytes body)
{
    size_t planesAt = 0;
    if (flags)
    {
        RunReader bits(body);
        DecodeSteps(level, flags, bits);
        planesAt = bits.NextWord();
    }
    ReadPlanes(level, ImgFilePart(body, planesAt));
    if (flags & MIRRORED_BORDERS && level.CanMirrorBorders())
        FillBorders(level);
}

// ---- Encoding ------------------------------------------------------------------------------------------------------

// What a step would make: the class of each block, and the value that they share.
struct Step
{
    StepFlags flag;
    uint8_t marks;
    uint32_t classCount;
    uint32_t value;
    uint32_t valueBits;
    std::vector<uint8_t> classes;     // of the blocks whose marks are clear, in order
};

uint32_t ClassBits(const Step& step, uint32_t which)
{
    return which && step.classCount == 2 ? 2 : 1;
}

template <typename Take>
void ForRuns(const Step& step, Take&& take)
{
    for (size_t start = 0, end; start < step.classes.size(); start = end)
    {
        for (end = start + 1;
             end < step.classes.size() && end - start < LONGEST_RUN && step.classes[end] == step.classes[start]; ++end)
        {
        }
        take(static_cast<uint32_t>(end - start), step.classes[start]);
    }
}

// Applies a step when it takes less than it saves.
void ApplyStep(Level& level, const Step& step, RunWriter& bits, uint32_t& flags)
{
    constexpr size_t SAVED_BITS = 64;
    size_t cost = step.valueBits, saving = 0;
    ForRuns(step,
            [&](uint32_t length, uint32_t which)
            {
                cost += RunLengthBits(length) + ClassBits(step, which);
                saving += which ? length * SAVED_BITS : 0;
            });
    if (cost >= saving)
        return;

    flags |= step.flag;
    bits.Write(step.value, step.valueBits);
    ForRuns(step,
            [&](uint32_t length, uint32_t which)
            {
                WriteRunLength(bits, length);
                bits.Write(which == 0                           ? 0
                           : which == 1 && step.classCount == 2 ? 2
                           : step.classCount == 2               ? 3
                                                                : 1,
                           ClassBits(step, which));
            });
    auto which = step.classes.begin();
    for (uint8_t& marks : level.marks)
        if (!(marks & step.marks) && *which++)
            marks |= step.marks;
}

// Calls see(block) for each block whose part is still to be made.
template <typename See>
void ForOpenBlocks(const Level& level, uint8_t marks, See&& see)
{
    for (size_t block = 0; block < level.marks.size(); ++block)
        if (!(level.marks[block] & marks))
            see(block);
}

Step FindClearBlocks(Level& level)
{
    Step step = {CLEAR_BLOCKS, ALL_DONE, 1, 0, 0, {}};
    ForOpenBlocks(level, step.marks,
                  [&](size_t block)
                  {
                      const ImgDxtColorPart part = level.Color(block);
                      step.classes.push_back(part.indices == 0xFFFFFFFF && !part.IsFourColor());
                  });
    return step;
}

constexpr uint32_t NOT_UNIFORM = 256;

uint32_t UniformAlpha4(ImgDxtAlphaPart part)
{
    return part == (part & 15) * EACH_NIBBLE ? static_cast<uint32_t>(part & 15) : NOT_UNIFORM;
}

uint32_t UniformAlpha8(ImgDxtAlphaPart part)
{
    constexpr uint64_t ALL_1 = 0x249249249249;
    const uint64_t codes = part >> 16;
    if (codes != (codes & 7) * ALL_1)
        return NOT_UNIFORM;
    uint32_t palette[8];
    ImgBltDxtAlphaPalette(palette, part);
    return palette[codes & 7];
}

// Class 1 is clear all over; class 2 has the alpha that most other uniform blocks have.
Step FindUniformAlpha(Level& level)
{
    const bool isAlpha4 = level.HasAlpha4();
    Step step = {isAlpha4 ? UNIFORM_ALPHA4 : UNIFORM_ALPHA8, ALPHA_DONE, 2, 0, isAlpha4 ? 4u : 8u, {}};
    std::vector<uint32_t> alphas;
    size_t counts[NOT_UNIFORM + 1] = {}, most = 0;
    ForOpenBlocks(level, step.marks,
                  [&](size_t block)
                  {
                      const ImgDxtAlphaPart part = level.Alpha(block);
                      const uint32_t alpha = isAlpha4 ? UniformAlpha4(part) : UniformAlpha8(part);
                      alphas.push_back(alpha);
                      if (alpha && alpha != NOT_UNIFORM && ++counts[alpha] > most)
                      {
                          most = counts[alpha];
                          step.value = alpha;
                      }
                  });
    for (const uint32_t alpha : alphas)
        step.classes.push_back(alpha == 0 ? 1 : alpha == step.value ? 2 : 0);
    return step;
}

constexpr uint32_t NO_COLOR = 0xFFFFFFFF;

uint32_t UniformColor(ImgDxtColorPart part)
{
    const uint32_t index = part.indices & 3;
    if (part.indices != index * 0x55555555)
        return NO_COLOR;
    uint32_t palette[4];
    ImgBltDxtColorPalette(palette, part, false);
    return ImgAlphaOf(palette[index]) ? palette[index] & 0xFFFFFF : NO_COLOR;
}

// Class 1 has the colour that most uniform blocks have. What is written is the colour that decodes to itself.
Step FindUniformColor(Level& level)
{
    Step step = {UNIFORM_COLOR, COLOR_DONE, 1, 0, 24, {}};
    std::vector<uint32_t> colors, sorted;
    ForOpenBlocks(level, step.marks,
                  [&](size_t block)
                  {
                      colors.push_back(UniformColor(level.Color(block)));
                      if (colors.back() != NO_COLOR)
                          sorted.push_back(colors.back());
                  });
    std::sort(sorted.begin(), sorted.end());
    size_t most = 0;
    for (auto start = sorted.begin(), end = start; start != sorted.end(); start = end)
    {
        end = std::upper_bound(start, sorted.end(), *start);
        if (static_cast<size_t>(end - start) > most)
        {
            most = static_cast<size_t>(end - start);
            step.value = *start;
        }
    }
    for (const uint32_t color : colors)
        step.classes.push_back(most && color == step.value);

    const bool isDxt1 = level.format == IMG_DXT1;
    for (uint32_t color = NO_COLOR; most && color != step.value;)
    {
        color = step.value;
        step.value = UniformColor(ImgDxtSolidBlock(color, isDxt1));
    }
    return step;
}

void EncodeLevel(Level& level, bool mirrorBorders, Array<uint8_t>& out)
{
    uint32_t flags = 0;
    RunWriter bits;
    if (mirrorBorders)
    {
        MarkBorders(level);
        flags = MIRRORED_BORDERS;
    }
    if (level.format == IMG_DXT1)
        ApplyStep(level, FindClearBlocks(level), bits, flags);
    if (level.HasAlpha4() || level.HasAlpha8())
        ApplyStep(level, FindUniformAlpha(level), bits, flags);
    if (level.HasColorPart())
        ApplyStep(level, FindUniformColor(level), bits, flags);

    const size_t alphaCount = level.HasAlphaPart() ? CountOpen(level, ALPHA_DONE) : 0;
    const size_t colorCount = level.HasColorPart() ? CountOpen(level, COLOR_DONE) : 0;
    const size_t stepBytes = bits.Words().size() * 4;
    const size_t recordBytes = sizeof(RecordHeader) + stepBytes + (alphaCount + colorCount) * PART_BYTES;
    const size_t start = out.Count();
    out.Resize(start + recordBytes);
    uint8_t* record = out.Data() + start;
    ByteWriter(out).Put(start, RecordHeader{static_cast<uint32_t>(recordBytes), flags});
    std::copy_n(bits.Words().data(), bits.Words().size(), reinterpret_cast<uint32_t*>(record + sizeof(RecordHeader)));

    uint8_t* alphas = record + sizeof(RecordHeader) + stepBytes;
    uint8_t* ends = alphas + alphaCount * PART_BYTES;
    uint8_t* indexes = ends + colorCount * 4;
    for (size_t block = 0; block < level.marks.size(); ++block)
    {
        if (level.HasAlphaPart() && !(level.marks[block] & ALPHA_DONE))
        {
            std::memcpy(alphas, level.AlphaBytes(block), PART_BYTES);
            alphas += PART_BYTES;
        }
        if (level.HasColorPart() && !(level.marks[block] & COLOR_DONE))
        {
            std::memcpy(ends, level.ColorBytes(block), 4);
            std::memcpy(indexes, level.ColorBytes(block) + 4, 4);
            ends += 4;
            indexes += 4;
        }
    }
}
}

bool ImgAtexProbe(ImgFileBytes file, ImgView& image)
{
    ByteReader in(file);
    const auto header = in.Read<Header>();
    image.format = ImgFileFindBlocks(header.blocks);
    if (!in.Left() || (header.magic != IMG_ATEX_MAGIC && header.magic != IMG_ATTX_MAGIC) ||
        image.format == IMG_FORMAT_NONE)
        return false;
    image.size = {header.width, header.height};
    image.levelCount = 0;
    if (!ImgCheckSize(image.format, image.size, file.size(), IMG_ATEX_RATIO))
        return false;

    for (; in.Left() && image.levelCount < LevelLimit(image.size); ++image.levelCount)
        if (!ReadRecord(in))
            return false;
    return true;
}

bool ImgAtexDecode(ImgFileBytes file, const ImgView& image, uint32_t* palette)
{
    if (!ED_CHECK(!palette))
        return false;
    ByteReader in(file);
    in.Skip(sizeof(Header));
    for (uint32_t i = 0; i < image.levelCount; ++i)
    {
        const std::optional<Record> record = ReadRecord(in);
        if (!record)
            return false;
        Level level(image, i);
        DecodeLevel(level, record->steps, record->body);
    }
    return true;
}

bool ImgAtexWrite(const ImgView& image, uint32_t magic, Array<uint8_t>& out)
{
    if (!(ImgFmtGetFlags(image.format) & IMG_FMT_BLOCK) || image.size.width > UINT16_MAX ||
        image.size.height > UINT16_MAX || !image.levelCount)
        return false;
    ByteWriter(out).Write(Header{magic, ImgFileCodeOfBlocks(image.format), static_cast<uint16_t>(image.size.width),
                                 static_cast<uint16_t>(image.size.height)});
    for (uint32_t i = 0; i < image.levelCount; ++i)
    {
        Level level(image, i);
        EncodeLevel(level, magic == IMG_ATTX_MAGIC && i == 0 && level.CanMirrorBorders(), out);
    }
    return true;
}

bool ImgAtexWriteAtex(const ImgView& image, Array<uint8_t>& out)
{
    return ImgAtexWrite(image, IMG_ATEX_MAGIC, out);
}

bool ImgAtexWriteAttx(const ImgView& image, Array<uint8_t>& out)
{
    return ImgAtexWrite(image, IMG_ATTX_MAGIC, out);
}

// ---- Expansion -----------------------------------------------------------------------------------------------------

struct ImgAtexBloatState
{
    ImgView image;     // as decoded; it has room for the full chain
    ImgView argb;      // the image as ARGB 8888, where the missing levels are made
    uint32_t fullCount;
    uint32_t nextToMake;
    uint32_t nextToConvert;

    explicit ImgAtexBloatState(const ImgView& decoded)
        : image(decoded), fullCount(GrImageCountLevels(decoded.size)), nextToMake(decoded.levelCount),
          nextToConvert(decoded.levelCount)
    {
    }
    ~ImgAtexBloatState()
    {
        GrImageFree(image.levels);
        GrImageFree(argb.levels);
    }

    // Does the next piece of work; false when only the writing is left.
    bool Advance();
};

bool ImgAtexBloatState::Advance()
{
    if (!argb.levels)
    {
        argb = {GrImageAlloc(IMG_ARGB_8888, image.size), nullptr, IMG_ARGB_8888, image.size, fullCount};
        GrImageBlt(argb, image, image.levelCount);
    }
    else if (nextToMake < fullCount)
    {
        GrImageResize(ImgViewOfLevel(argb, nextToMake), ImgViewOfLevel(argb, nextToMake - 1), GR_IMAGE_FILTER_CRISP);
        ++nextToMake;
    }
    else if (nextToConvert < fullCount)
    {
        GrImageBlt(ImgViewOfLevel(image, nextToConvert), ImgViewOfLevel(argb, nextToConvert), 1);
        ++nextToConvert;
    }
    else
        return false;
    return true;
}

bool ImgAtexBloat(ImgFileBytes file, Array<uint8_t>& out, ImgAtexBloatState** slot)
{
    ImgAtexBloatState* state = slot ? *slot : nullptr;
    if (!state)
    {
        ImgView decoded;
        if (!GrImageDecode(file, decoded))
            return false;
        state = new ImgAtexBloatState(decoded);
        if (slot)
        {
            *slot = state;
            return true;
        }
    }

    while (state->Advance())
        if (slot)
            return true;
    state->image.levelCount = state->fullCount;
    const bool written = GrImageEncode(out, u"atex", state->image);
    delete state;
    if (slot)
        *slot = nullptr;
    return written;
}

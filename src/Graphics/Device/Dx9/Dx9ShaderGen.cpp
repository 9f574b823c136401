#include "Graphics/Device/Dx9/Dx9ShaderGen.h"

#include "Base/rtl/Log.h"
#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Graphics/Shader/ShaderCode.h"

#include <array>
#include <bit>
#include <optional>
#include <utility>

namespace
{
constexpr DWORD VERSION = D3DVS_VERSION(1, 1);
constexpr size_t USUAL_TOKENS = 512;

// The registers of what a vertex brings. Texture coordinates follow each other.
constexpr DWORD INPUT_POSITION = 0;
constexpr DWORD INPUT_BONE = 1;
constexpr DWORD INPUT_NORMAL = 2;
constexpr DWORD INPUT_TANGENT = 3;
constexpr DWORD INPUT_BINORMAL = 4;
constexpr DWORD INPUT_COLOR = 5;
constexpr DWORD INPUT_TEXCOORD = 7;

// Until the end literals are constant registers from here on, one for each float.
constexpr DWORD FIRST_LITERAL = 512;

// The index of a bone comes as a colour's component, 0 to 1, and counts three registers each.
constexpr float REGISTERS_BY_COLOR = 3 * 256;

// A register as operands begin with it: its type and number. NONE is no register.
using Register = DWORD;
constexpr Register NONE = 0;

constexpr Register Input(DWORD number)
{
    return ShdRegister(SHD_REG_INPUT, number);
}

constexpr DWORD Minus(DWORD source)
{
    return source | SHD_SOURCE_NEGATE;
}

// Sources read their components in order unless told otherwise.
constexpr DWORD Plain(Register source)
{
    return source | SHD_SWIZZLE_NONE;
}
constexpr DWORD X(Register source)
{
    return source | SHD_SWIZZLE_X;
}
constexpr DWORD Y(Register source)
{
    return source | SHD_SWIZZLE_Y;
}
constexpr DWORD Z(Register source)
{
    return source | SHD_SWIZZLE_Z;
}
constexpr DWORD W(Register source)
{
    return source | SHD_SWIZZLE_W;
}

class Dx9ShaderGen
{
public:
    Dx9ShaderGen(Array<DWORD>& tokens, Array<Dx9ConstantUse>& constants, uint32_t key, uint32_t format,
                 std::span<const uint32_t> outputs, uint32_t boneCount)
        : m_tokens(tokens), m_uses(constants), m_key(key), m_format(format), m_outputs(outputs), m_boneCount(boneCount),
          m_skinned((format & D3DFVF_POSITION_MASK) == D3DFVF_XYZB1)
    {
    }

    bool Write()
    {
        m_tokens.Clear();
        m_tokens.Reserve(USUAL_TOKENS);
        m_tokens.Append(VERSION);
        Declare();
        if (m_skinned)
            FindBone();
        UnpackFrame();
        Position();
        Light();
        for (size_t i = 0; i < m_outputs.size(); ++i)
            Output(m_outputs[i], static_cast<uint32_t>(i));
        Fog();
        m_tokens.Append(SHD_END);
        PlaceLiterals();
        return m_fits;
    }

    // The same around a program of the material's own.
    bool Write(const Dx9VertexBody& body)
    {
        m_tokens.Clear();
        m_tokens.Reserve(USUAL_TOKENS);
        m_tokens.Append(VERSION);
        for (const Dx9ProgramConstant& constant : body.constants)
            m_bodyConstants.Append(BodyConstant(constant));
        Declare();
        if (m_skinned)
            FindBone();
        for (size_t at = 1; body.tokens[at] != SHD_END;)
            at += Copy(body.tokens.subspan(at));
        m_tokens.Append(SHD_END);
        PlaceLiterals();
        return m_fits;
    }

private:
    enum Space
    {
        OBJECT,
        TANGENT,
        VIEW,
        WORLD,
        SPACES
    };

    // A register for a step's own use.
    class Temp
    {
    public:
        explicit Temp(Dx9ShaderGen& gen) : m_gen(gen), m_register(gen.TempAlloc()) {}
        ~Temp() { m_gen.TempFree(m_register); }
        Temp(const Temp&) = delete;
        Temp& operator=(const Temp&) = delete;
        operator Register() const { return m_register; }

    private:
        Dx9ShaderGen& m_gen;
        Register m_register;
    };

    // --- Registers and instructions ---

    Register TempAlloc()
    {
        const int free = std::countr_one(m_temps);
        if (!ED_CHECK(free < 32))
            return ShdRegister(SHD_REG_TEMP, SHD_MAX_TEMPS - 1);
        m_temps |= 1u << free;
        return ShdRegister(SHD_REG_TEMP, static_cast<DWORD>(free));
    }

    void TempFree(Register temp)
    {
        const uint32_t bit = 1u << ShdNumberOf(temp);
        if (ED_CHECK(m_temps & bit))
            m_temps &= ~bit;
    }

    Register Constant(uint32_t constant, uint32_t count)
    {
        Register& known = m_constants[constant];
        if (known != NONE)
            return known;
        const uint32_t first = constant == DX9_CONST_BONES ? DX9_BONE_REGISTER : Reserve(count);
        m_uses.Append({constant, static_cast<uint16_t>(first), static_cast<uint16_t>(count)});
        return known = ShdRegister(SHD_REG_CONST, first);
    }

    uint32_t Reserve(uint32_t count)
    {
        if (m_nextConstant + count > DX9_BONE_REGISTER)
        {
            m_fits = false;
            m_nextConstant = 0;
        }
        return std::exchange(m_nextConstant, m_nextConstant + count);
    }

    // A source for one value; every component reads it.
    Register Literal(float value)
    {
        size_t i = 0;
        while (i < m_literals.Count() && m_literals[i] != value)
            ++i;
        if (i == m_literals.Count())
            m_literals.Append(value);
        return ShdRegister(SHD_REG_CONST, FIRST_LITERAL + static_cast<DWORD>(i));
    }

    template <typename... Sources>
    void Emit(ShdOpcode opcode, DWORD destination, Sources... sources)
    {
        for (const DWORD token : {static_cast<DWORD>(opcode), destination, sources...})
            m_tokens.Append(token);
    }

    // Computes a value when it is first asked for; its register is kept for the whole shader.
    template <typename Compute>
    Register Once(Register& value, Compute&& compute)
    {
        if (value == NONE)
        {
            const Register temp = TempAlloc();
            compute(temp);
            value = temp;
        }
        return value;
    }

    // Leaves the reciprocal length in w.
    void Normalize(Register v)
    {
        Emit(SHD_DP3, v | SHD_MASK_W, Plain(v), Plain(v));
        Emit(SHD_RSQ, v | SHD_MASK_W, W(v));
        Emit(SHD_MUL, v | SHD_MASK_XYZ, Plain(v), W(v));
    }

    // --- The start ---

    void Declare(DWORD number, DWORD usage, DWORD index = 0)
    {
        Emit(SHD_DCL, ShdUsage(usage, index), ShdDestination(SHD_REG_INPUT, number));
    }

    uint32_t TexcoordSets() const { return (m_format & D3DFVF_TEXCOUNT_MASK) >> D3DFVF_TEXCOUNT_SHIFT; }
    bool HasNormal() const { return m_format & (D3DFVF_NORMAL | DX9_FVF_PACKED_FRAME); }

    void Declare()
    {
        Declare(INPUT_POSITION, D3DDECLUSAGE_POSITION);
        if (m_skinned)
            Declare(INPUT_BONE, D3DDECLUSAGE_BLENDINDICES);
        if (HasNormal())
            Declare(INPUT_NORMAL, D3DDECLUSAGE_NORMAL);
        if (m_format & (DX9_FVF_TANGENT | DX9_FVF_PACKED_FRAME))
            Declare(INPUT_TANGENT, D3DDECLUSAGE_TANGENT);
        if (m_format & (DX9_FVF_BINORMAL | DX9_FVF_PACKED_FRAME))
            Declare(INPUT_BINORMAL, D3DDECLUSAGE_BINORMAL);
        if (m_format & D3DFVF_DIFFUSE)
            Declare(INPUT_COLOR, D3DDECLUSAGE_COLOR);
        for (uint32_t i = 0; i < TexcoordSets(); ++i)
            Declare(INPUT_TEXCOORD + i, D3DDECLUSAGE_TEXCOORD, i);
    }

    void FindBone()
    {
        const Temp index(*this);
        Emit(SHD_MUL, index | SHD_MASK_X, Z(Input(INPUT_BONE)), Literal(REGISTERS_BY_COLOR));
        Emit(SHD_MOV, ShdDestination(SHD_REG_ADDRESS, 0, SHD_MASK_X), X(index));
    }

    // Packed vectors come as colours, 0 to 1.
    void UnpackFrame()
    {
        Register* const frame[] = {&m_tangent, &m_binormal, &m_normal};
        for (Register* vector : frame)
        {
            if (!(m_format & DX9_FVF_PACKED_FRAME))
                break;
            const Register unpacked = TempAlloc();
            const DWORD two = Literal(2), minusOne = Literal(-1);
            Emit(SHD_MAD, unpacked | SHD_MASK_XYZ, Plain(*vector), two, minusOne);
            *vector = unpacked;
        }
    }

    void Position()
    {
        const Register from = m_skinned ? WorldPosition() : Input(INPUT_POSITION);
        const Register matrix = Constant(m_skinned ? DX9_CONST_VIEW_PROJ : DX9_CONST_WORLD_VIEW_PROJ, 4);
        const Register out = ShdRegister(SHD_REG_RASTER, SHD_RASTER_POSITION);
        if (std::find(m_outputs.begin(), m_outputs.end(), uint32_t(DX9_OUT_DEPTH)) == m_outputs.end())
            return Project(out, from, matrix);
        m_clipPosition = TempAlloc();
        Project(m_clipPosition, from, matrix);
        Emit(SHD_MOV, out | SHD_MASK_XYZW, Plain(m_clipPosition));
    }

    void Project(Register out, Register from, Register matrix)
    {
        if (!(m_key & DX9_KEY_FARTHEST))
            return Emit(SHD_M4X4, out | SHD_MASK_XYZW, Plain(from), Plain(matrix));
        Emit(SHD_DP4, out | SHD_MASK_X, Plain(from), Plain(matrix));
        Emit(SHD_DP4, out | SHD_MASK_Y, Plain(from), Plain(matrix + 1));
        Emit(SHD_DP4, out | SHD_MASK_ZW, Plain(from), Plain(matrix + 2));
    }

    // --- Values that several steps may need ---

    // Rows from object to world space; of the vertex's own bone when there are bones.
    Register World()
    {
        return m_skinned ? Constant(DX9_CONST_BONES, 3 * m_boneCount) | SHD_RELATIVE : Constant(DX9_CONST_WORLD, 3);
    }

    Register WorldPosition()
    {
        return Once(m_worldPosition,
                    [&](Register p)
                    {
                        Emit(SHD_M4X3, p | SHD_MASK_XYZ, Plain(Input(INPUT_POSITION)), Plain(World()));
                        Emit(SHD_MOV, p | SHD_MASK_W, Literal(1));
                    });
    }

    Register ViewPosition()
    {
        return Once(m_viewPosition,
                    [&](Register p)
                    {
                        const Register from = m_skinned ? WorldPosition() : Input(INPUT_POSITION);
                        const Register matrix = Constant(m_skinned ? DX9_CONST_VIEW : DX9_CONST_WORLD_VIEW, 3);
                        Emit(SHD_M4X3, p | SHD_MASK_XYZ, Plain(from), Plain(matrix));
                        Emit(SHD_MOV, p | SHD_MASK_W, Literal(1));
                    });
    }

    Register Normal(Space space)
    {
        if (space == OBJECT)
            return m_normal;
        return Once(m_normals[space],
                    [&](Register n)
                    {
                        if (space == TANGENT)
                        {
                            Emit(SHD_MOV, n | SHD_MASK_XY, Literal(0));
                            Emit(SHD_MOV, n | SHD_MASK_ZW, Literal(1));
                            return;
                        }
                        const bool fromWorld = space == VIEW && m_skinned;
                        const Register from = fromWorld ? Normal(WORLD) : m_normal;
                        const Register matrix = space == WORLD ? World()
                                                : m_skinned    ? Constant(DX9_CONST_VIEW, 3)
                                                               : Constant(DX9_CONST_WORLD_VIEW, 3);
                        Emit(SHD_M3X3, n | SHD_MASK_XYZ, Plain(from), Plain(matrix));
                        Normalize(n);
                    });
    }

    // Turns a vector from world into object space: the matrix only rotates, so its transpose does it.
    void ToObject(Register out, Register vector)
    {
        const Register rows = World();
        Emit(SHD_MUL, out | SHD_MASK_XYZW, X(vector), Plain(rows));
        Emit(SHD_MAD, out | SHD_MASK_XYZW, Y(vector), Plain(rows + 1), Plain(out));
        Emit(SHD_MAD, out | SHD_MASK_XYZW, Z(vector), Plain(rows + 2), Plain(out));
    }

    void ToTangent(Register out, DWORD vector)
    {
        Emit(SHD_DP3, out | SHD_MASK_X, Plain(m_tangent), vector);
        Emit(SHD_DP3, out | SHD_MASK_Y, Plain(m_binormal), vector);
        Emit(SHD_DP3, out | SHD_MASK_Z, Plain(m_normal), vector);
        Normalize(out);
    }

    // From the vertex to the eye; in tangent space the other way round.
    Register Eye(Space space)
    {
        return Once(m_eyes[space],
                    [&](Register e)
                    {
                        if (space == WORLD)
                        {
                            const Register position = WorldPosition();
                            Emit(SHD_ADD, e | SHD_MASK_XYZ, Plain(Constant(DX9_CONST_CAMERA_POSITION, 1)),
                                 Minus(Plain(position)));
                            Normalize(e);
                        }
                        else if (space == VIEW)
                        {
                            const Register position = ViewPosition();
                            Emit(SHD_DP3, e | SHD_MASK_W, Plain(position), Plain(position));
                            Emit(SHD_RSQ, e | SHD_MASK_W, W(e));
                            Emit(SHD_MUL, e | SHD_MASK_XYZ, Minus(Plain(position)), W(e));
                        }
                        else
                        {
                            const Register world = Eye(WORLD);
                            const Temp object(*this);
                            ToObject(object, world);
                            ToTangent(e, Minus(Plain(object)));
                        }
                    });
    }

    // Between the directions to the eye and to the main light.
    Register HalfVector(Space space)
    {
        return Once(m_halves[space],
                    [&](Register h)
                    {
                        if (space == WORLD)
                        {
                            const Register eye = Eye(WORLD);
                            Emit(SHD_ADD, h | SHD_MASK_XYZ, Plain(eye),
                                 Minus(Plain(Constant(DX9_CONST_LIGHT_DIR_DIR, 1))));
                            Normalize(h);
                            return;
                        }
                        const Register world = HalfVector(WORLD);
                        if (space == VIEW)
                            return Emit(SHD_M3X3, h | SHD_MASK_XYZ, Plain(world), Plain(Constant(DX9_CONST_VIEW, 3)));
                        const Temp object(*this);
                        ToObject(object, world);
                        ToTangent(h, Plain(object));
                    });
    }

    // To the main light.
    Register LightVector(Space space)
    {
        return Once(m_lights[space],
                    [&](Register l)
                    {
                        if (space == WORLD)
                        {
                            Emit(SHD_MOV, l | SHD_MASK_XYZW, Plain(Constant(DX9_CONST_LIGHT_DIR_DIR, 1)));
                            Emit(SHD_MOV, l | SHD_MASK_XYZW, Minus(Plain(l)));
                        }
                        else if (space == OBJECT)
                            ToObject(l, LightVector(WORLD));
                        else
                            ToTangent(l, Plain(LightVector(OBJECT)));
                    });
    }

    // How far the surface faces the eye.
    Register Facing()
    {
        return Once(m_facing,
                    [&](Register c)
                    {
                        const Register eye = Eye(WORLD), normal = Normal(WORLD);
                        Emit(SHD_DP3, c | SHD_MASK_X, Plain(eye), Plain(normal));
                    });
    }

    // --- Lighting ---

    static Register Color(DWORD number) { return ShdRegister(SHD_REG_COLOR, number); }

    void BothColors(DWORD source)
    {
        if (m_key & (DX9_KEY_PRIMARY | DX9_KEY_DUAL))
            Emit(SHD_MOV, Color(0) | SHD_MASK_XYZW, source);
        if (m_key & (DX9_KEY_SECONDARY | DX9_KEY_DUAL))
            Emit(SHD_MOV, Color(1) | SHD_MASK_XYZW, source);
    }

    void Light()
    {
        if (!(m_key & (DX9_KEY_PRIMARY | DX9_KEY_SECONDARY | DX9_KEY_DUAL)))
            return;
        if (m_format & D3DFVF_DIFFUSE)
            return BothColors(Plain(Input(INPUT_COLOR)));
        if (!HasNormal())
            return BothColors(Literal(1));
        if (m_key & DX9_KEY_DUAL)
            return DualLight();

        const bool primary = m_key & DX9_KEY_PRIMARY, secondary = m_key & DX9_KEY_SECONDARY;
        Register sums[2] = {NONE, NONE};
        if (primary)
            sums[0] = TempAlloc();
        if (secondary)
            sums[1] = TempAlloc();
        if (primary && secondary)
            Emit(SHD_MOV, sums[0] | SHD_MASK_XYZW, Literal(0));
        Emit(SHD_MOV, sums[secondary] | SHD_MASK_XYZW, Plain(Constant(DX9_CONST_LIGHT_AMBIENT, 1)));

        const uint32_t directional = m_key & DX9_KEY_LIGHT_MASK;
        const uint32_t points = m_key >> DX9_KEY_POINT_SHIFT & DX9_KEY_LIGHT_MASK;
        for (uint32_t i = primary ? 0 : 1; i < directional; ++i)
            AddDirectional(i, sums[secondary && i > 0]);
        for (uint32_t i = 0; i < points; ++i)
            AddPoint(i, sums[secondary]);

        if (secondary)
        {
            if (primary)
                WritePrimary(sums, directional + points);
            WriteOpaque(Color(1), sums[1]);
        }
        else
            WriteOpaque(Color(0), sums[0]);
        for (const Register sum : sums)
            if (sum != NONE)
                TempFree(sum);
    }

    void DualLight()
    {
        const Temp all(*this), points(*this);
        Emit(SHD_MOV, points | SHD_MASK_XYZW, Plain(Constant(DX9_CONST_LIGHT_AMBIENT, 1)));
        for (uint32_t i = 0; i < (m_key >> DX9_KEY_POINT_SHIFT & DX9_KEY_LIGHT_MASK); ++i)
            AddPoint(i, points);
        Emit(SHD_MOV, all | SHD_MASK_XYZW, Plain(points));
        for (uint32_t i = 0; i < (m_key & DX9_KEY_LIGHT_MASK); ++i)
            AddDirectional(i, all);
        WriteOpaque(Color(0), all);
        WriteOpaque(Color(1), points);
    }

    void AddDirectional(uint32_t light, Register sum)
    {
        const Register normal = Normal(WORLD);
        const Register facing = m_key & DX9_KEY_FACING ? Facing() : NONE;
        const Register direction = Constant(DX9_CONST_LIGHT_DIR_DIR + light, 1);
        const Register color = Constant(DX9_CONST_LIGHT_DIR_DIFFUSE + light, 1);
        const Temp s(*this);
        Emit(SHD_DP3, s | SHD_MASK_X, Plain(normal), Minus(Plain(direction)));
        if (m_key & DX9_KEY_WRAPPED)
        {
            Emit(SHD_MAD, s | SHD_MASK_X, X(s), Literal(0.5f), Literal(0.5f));
            Emit(SHD_MUL, s | SHD_MASK_X, X(s), X(s));
        }
        if (facing)
            Emit(SHD_MUL, s | SHD_MASK_X, X(s), X(facing));
        else
            Emit(SHD_MAX, s | SHD_MASK_X, X(s), Literal(0));
        Emit(SHD_MAD, sum | SHD_MASK_XYZW, X(s), Plain(color), Plain(sum));
    }

    // Fades with the distance and ends at its range.
    void AddPoint(uint32_t light, Register sum)
    {
        const Register normal = Normal(WORLD), vertex = WorldPosition();
        const Register facing = m_key & DX9_KEY_FACING ? Facing() : NONE;
        const Register position = Constant(DX9_CONST_LIGHT_PT_POS + light, 1);
        const Register color = Constant(DX9_CONST_LIGHT_PT_DIFFUSE + light, 1);
        const Temp to(*this), s(*this), inside(*this);
        Emit(SHD_ADD, to | SHD_MASK_XYZW, Plain(position), Minus(Plain(vertex)));
        Normalize(to);
        Emit(SHD_DP3, s | SHD_MASK_XYZW, Plain(normal), Plain(to));
        if (facing)
            Emit(SHD_MUL, s | SHD_MASK_XYZW, Plain(s), X(facing));
        else
            Emit(SHD_MAX, s | SHD_MASK_XYZW, Plain(s), Literal(0));
        Emit(SHD_MUL, s | SHD_MASK_XYZW, Plain(s), W(to));
        Emit(SHD_RCP, to | SHD_MASK_W, W(to));
        Emit(SHD_MUL, s | SHD_MASK_XYZW, Plain(s), W(position));
        Emit(SHD_SLT, inside | SHD_MASK_X, W(to), W(color));
        Emit(SHD_MUL, s | SHD_MASK_XYZW, Plain(s), X(inside));
        Emit(SHD_MAD, sum | SHD_MASK_XYZW, Plain(s), Plain(color), Plain(sum));
    }

    // The main light, less what the others take away: they may be dark, and a colour can't be below nothing.
    void WritePrimary(const Register (&sums)[2], uint32_t lights)
    {
        const bool half = m_key & DX9_KEY_HALF;
        const DWORD out = Color(0) | SHD_MASK_XYZW;
        if (lights == 1)
            return half ? Emit(SHD_MUL, out, Plain(sums[0]), Literal(0.5f)) : Emit(SHD_MOV, out, Plain(sums[0]));
        const Temp t(*this);
        Emit(SHD_MIN, t | SHD_MASK_XYZW, Plain(sums[1]), Literal(0));
        if (!half)
            return Emit(SHD_ADD, out, Plain(sums[0]), Plain(t));
        Emit(SHD_ADD, t | SHD_MASK_XYZW, Plain(sums[0]), Plain(t));
        Emit(SHD_MUL, out, Plain(t), Literal(0.5f));
    }

    void WriteOpaque(Register out, Register sum)
    {
        if (m_key & DX9_KEY_HALF)
            Emit(SHD_MUL, out | SHD_MASK_XYZ, Plain(sum), Literal(0.5f));
        else
            Emit(SHD_MOV, out | SHD_MASK_XYZ, Plain(sum));
        Emit(SHD_MOV, out | SHD_MASK_W, Literal(1));
    }

    // --- Outputs ---

    struct Value
    {
        Register from = NONE;
        bool threeComponents = false;
    };

    Value Derived(uint32_t output)
    {
        const uint32_t source = output & 0xF, spaceNumber = output >> 4 & 0xF;
        const Space space = static_cast<Space>(spaceNumber);
        const bool three = output & DX9_OUT_WRITE_3;
        if (source == DX9_OUT_DEPTH)
            return {ED_CHECK(output == DX9_OUT_DEPTH) ? Depth() : Literal(0), three};
        if (spaceNumber < SPACES)
            switch (source)
            {
            case DX9_OUT_EYE:
                if (space != OBJECT)
                    return {Eye(space), three || space == TANGENT};
                break;
            case DX9_OUT_HALF_VECTOR:
                if (space != OBJECT)
                    return {HalfVector(space), true};
                break;
            case DX9_OUT_LIGHT:
                if (space != VIEW)
                    return {LightVector(space), true};
                break;
            case DX9_OUT_NORMAL:
                return {Normal(space), three};
            case DX9_OUT_POSITION:
                return {space == VIEW    ? ViewPosition()
                        : space == WORLD ? WorldPosition()
                                         : Input(INPUT_POSITION),
                        three};
            default:
                break;
            }
        LogPrint(LOG_FAILURE, "Unhandled vector / space combination %u, %u.", source, spaceNumber);
        return {Literal(0), three};
    }

    Register Depth()
    {
        return Once(m_depth,
                    [&](Register t)
                    {
                        Emit(SHD_RCP, t | SHD_MASK_Y, W(m_clipPosition));
                        Emit(SHD_MUL, t | SHD_MASK_X, Z(m_clipPosition), Y(t));
                    });
    }

    void Output(uint32_t output, uint32_t index)
    {
        if (output == DX9_OUT_UNUSED)
            return Emit(SHD_MOV, ShdDestination(SHD_REG_TEXCOORD, m_nextTexcoord++, SHD_MASK_XY), Literal(0));
        const bool isColor = output & DX9_OUT_COLOR;
        const uint32_t set = output & 0xF;
        if (set < 8 && set >= TexcoordSets())
            return isColor ? Emit(SHD_MOV, Color(m_nextColor++) | SHD_MASK_XYZW, Literal(0))
                           : Emit(SHD_MOV, ShdDestination(SHD_REG_TEXCOORD, m_nextTexcoord++, SHD_MASK_XY), Literal(0));

        Value value = set < 8 ? Value{Input(INPUT_TEXCOORD + set), (output & DX9_OUT_WRITE_3) != 0} : Derived(output);
        std::optional<Temp> reflected, onScreen, transformed;
        if (output & DX9_OUT_REFLECT)
            value.from = Reflect(reflected.emplace(*this), value.from, static_cast<Space>(output >> 4 & 3));
        if (output & DX9_OUT_SCREEN)
        {
            const Register at = onScreen.emplace(*this);
            Emit(SHD_MAD, at | SHD_MASK_X, X(value.from), Literal(0.5f), Literal(0.5f));
            Emit(SHD_MAD, at | SHD_MASK_Y, Minus(Y(value.from)), Literal(0.5f), Literal(0.5f));
            value = {at, false};
            reflected.reset();
        }
        if (output & (DX9_OUT_MATRIX_2 | DX9_OUT_MATRIX_3))
            value = Transform(transformed.emplace(*this), value, output, index);

        if (isColor)
        {
            const DWORD swizzle = output & DX9_OUT_SWIZZLE ? ShdSwizzle(3, 1, 2, 0) : SHD_SWIZZLE_NONE;
            return Emit(SHD_MAD, Color(m_nextColor++) | SHD_MASK_XYZW, value.from | swizzle, Literal(0.5f),
                        Literal(0.5f));
        }
        const DWORD mask = output & DX9_OUT_WRITE_4 ? SHD_MASK_XYZW
                           : value.threeComponents  ? SHD_MASK_XYZ
                                                    : SHD_MASK_XY;
        Emit(SHD_MOV, ShdDestination(SHD_REG_TEXCOORD, m_nextTexcoord++, mask), Plain(value.from));
    }

    Register Reflect(Register r, Register from, Space space)
    {
        const Register normal = Normal(space);
        Emit(SHD_DP3, r | SHD_MASK_XYZW, Minus(Plain(from)), Plain(normal));
        Emit(SHD_ADD, r | SHD_MASK_XYZW, Plain(r), Plain(r));
        Emit(SHD_MAD, r | SHD_MASK_XYZ, Minus(Plain(r)), Plain(normal), Minus(Plain(from)));
        return r;
    }

    Value Transform(Register y, const Value& value, uint32_t output, uint32_t index)
    {
        const Register matrix = Constant(DX9_CONST_TEX_TRANS + index, 3);
        const bool two = output & DX9_OUT_MATRIX_2;
        const bool three = !two && value.threeComponents;
        const Temp w(*this);
        Emit(SHD_MOV, w | (two ? SHD_MASK_XY : SHD_MASK_XYZ), Plain(value.from));
        Emit(SHD_MOV, w | (two ? SHD_MASK_ZW : SHD_MASK_W), Literal(1));
        Emit(SHD_DP4, y | SHD_MASK_X, Plain(w), Plain(matrix));
        Emit(SHD_DP4, y | SHD_MASK_Y, Plain(w), Plain(matrix + 1));
        // Four components are divided by their last one.
        if (output & DX9_OUT_WRITE_4)
            Emit(SHD_DP4, y | SHD_MASK_ZW, Plain(w), Plain(matrix + 2));
        else if (three)
            Emit(SHD_DP4, y | SHD_MASK_Z, Plain(w), Plain(matrix + 2));
        return {y, three};
    }

    // --- Fog ---

    void Fog() { Fog(ShdDestination(SHD_REG_RASTER, SHD_RASTER_FOG)); }

    void Fog(DWORD out)
    {
        const Dx9FogMode mode = static_cast<Dx9FogMode>((m_key & DX9_KEY_FOG_MASK) >> DX9_KEY_FOG_SHIFT);
        if (mode == Dx9FogMode::NONE || !ED_CHECK(mode == Dx9FogMode::DISTANCE || mode == Dx9FogMode::HEIGHT))
            return;
        const Register params = Constant(DX9_CONST_HAZE_PARAMS, 1);
        if (mode == Dx9FogMode::DISTANCE)
        {
            const Register depth = ViewDepth();
            return Emit(SHD_MAD, out, Minus(Z(depth)), Z(params), W(params));
        }
        const Register height = Constant(DX9_CONST_HAZE_HEIGHT, 1), position = WorldPosition(), depth = ViewDepth();
        const Temp f(*this);
        Emit(SHD_MAD, f | SHD_MASK_X, Minus(Z(depth)), Z(params), W(params));
        Emit(SHD_MAD, f | SHD_MASK_Y, Minus(Z(position)), Z(height), W(height));
        Emit(SHD_MOV, f | SHD_MASK_W, Literal(1));
        Emit(SHD_MAD, f | SHD_MASK_Z, Minus(Z(depth)), Y(height), W(f));
        Emit(SHD_MIN, f | SHD_MASK_X, X(f), Y(f));
        Emit(SHD_MAX, out, X(f), Z(f));
    }

    // In the register's z.
    Register ViewDepth()
    {
        if (m_viewPosition != NONE)
            return m_viewPosition;
        const bool fromWorld = m_worldPosition != NONE;
        const Register from = fromWorld ? m_worldPosition : Input(INPUT_POSITION);
        const Register matrix = Constant(fromWorld ? DX9_CONST_VIEW : DX9_CONST_WORLD_VIEW, 3);
        const Register z = TempAlloc();
        Emit(SHD_DP4, z | SHD_MASK_Z, Plain(from), Plain(matrix + 2));
        return z;
    }

    // --- Programs of materials ---

    Register BodyConstant(const Dx9ProgramConstant& constant)
    {
        if (!constant.value && constant.constant < DX9_CONSTANTS)
            return Constant(constant.constant, constant.count) + constant.row;
        const uint32_t place = Reserve(1);
        if (const GrVector4* value = constant.value)
            Emit(SHD_DEF, ShdDestination(SHD_REG_CONST, place), std::bit_cast<DWORD>(value->x),
                 std::bit_cast<DWORD>(value->y), std::bit_cast<DWORD>(value->z), std::bit_cast<DWORD>(value->w));
        else
            m_uses.Append({constant.constant, static_cast<uint16_t>(place), 1});
        return ShdRegister(SHD_REG_CONST, place);
    }

    // Their vertices have other places for bone and normal.
    static DWORD BodyInput(DWORD number)
    {
        constexpr DWORD UNDECLARED = SHD_MAX_INPUTS - 1;
        constexpr DWORD INPUTS[] = {INPUT_POSITION, UNDECLARED,  INPUT_BONE, INPUT_NORMAL,
                                    UNDECLARED,     INPUT_COLOR, UNDECLARED};
        return number < std::size(INPUTS) ? INPUTS[number] : number;
    }

    // Answers how many tokens it took.
    size_t Copy(std::span<const DWORD> from)
    {
        constexpr DWORD NUMBER = 0x7FF;
        const DWORD token = from[0], opcode = token & 0xFFFF;
        if (token & SHD_PARAMETER)
        {
            const DWORD number = ShdNumberOf(token);
            if (ShdTypeOf(token) == SHD_REG_CONST)
                m_tokens.Append((token & ~NUMBER) | ShdNumberOf(m_bodyConstants[number]));
            else
                m_tokens.Append(ShdTypeOf(token) == SHD_REG_INPUT ? (token & ~NUMBER) | BodyInput(number) : token);
            return 1;
        }
        if (opcode == SHD_COMMENT)
            return 1 + (token >> 16 & 0x7FFF);
        if (Dx9IsGap(opcode))
        {
            Fill(static_cast<Dx9Gap>(opcode), from[1], opcode == DX9_GAP_OUTPUTS ? 0 : from[2]);
            return Dx9GapSize(opcode);
        }
        m_tokens.Append(token);
        if (opcode != SHD_DEF)
            return 1;
        Copy(from.subspan(1));
        m_tokens.Append(from.subspan(2, 4));     // floats
        return 6;
    }

    void Fill(Dx9Gap gap, DWORD usedTemps, DWORD destination)
    {
        // The program may have overwritten what earlier gaps computed.
        m_temps = usedTemps;
        m_worldPosition = m_viewPosition = NONE;
        m_normals = m_eyes = m_halves = m_lights = {};
        m_tangent = Input(INPUT_TANGENT), m_binormal = Input(INPUT_BINORMAL), m_normal = Input(INPUT_NORMAL);
        UnpackFrame();
        switch (gap)
        {
        case DX9_GAP_FOG:
            // Without fog all is clear. The output is left alone then, as in other shaders.
            if (ShdTypeOf(destination) != SHD_REG_RASTER)
                Emit(SHD_MOV, destination, Literal(1));
            return Fog(destination);
        case DX9_GAP_OUTPUTS:
            for (size_t i = 0; i < m_outputs.size(); ++i)
                Output(m_outputs[i], static_cast<uint32_t>(i));
            return;
        case DX9_GAP_WORLD_POSITION:
            return Emit(SHD_MOV, destination, Plain(WorldPosition()));
        case DX9_GAP_WORLD_NORMAL:
            return Emit(SHD_MOV, destination, Plain(Normal(WORLD)));
        }
    }

    // --- The end ---

    // Gives literals real registers, four to each, and defines these at the start.
    void PlaceLiterals()
    {
        while (m_literals.Count() % 4)
            m_literals.Append(0.0f);
        const size_t registers = m_literals.Count() / 4;
        const DWORD first = m_nextConstant;
        if (m_skinned && first + registers > DX9_BONE_REGISTER)
            m_fits = false;

        for (DWORD& token : m_tokens)
        {
            // Opcodes lack the mark of parameters.
            if (!(token & SHD_PARAMETER) || ShdTypeOf(token) != SHD_REG_CONST || ShdNumberOf(token) < FIRST_LITERAL)
                continue;
            constexpr DWORD COMPONENTS[] = {SHD_SWIZZLE_X, SHD_SWIZZLE_Y, SHD_SWIZZLE_Z, SHD_SWIZZLE_W};
            const DWORD literal = ShdNumberOf(token) - FIRST_LITERAL;
            token = ShdSource(SHD_REG_CONST, first + literal / 4, COMPONENTS[literal % 4]);
        }

        constexpr size_t DEFINITION = 6;
        const size_t rest = m_tokens.Count() - 1;
        m_tokens.Resize(m_tokens.Count() + registers * DEFINITION);
        m_tokens.Move(1 + registers * DEFINITION, 1, rest);
        DWORD* to = m_tokens.Data() + 1;
        for (size_t i = 0; i < registers; ++i)
        {
            *to++ = SHD_DEF;
            *to++ = ShdDestination(SHD_REG_CONST, first + static_cast<DWORD>(i));
            for (size_t k = 0; k < 4; ++k)
                *to++ = std::bit_cast<DWORD>(m_literals[4 * i + k]);
        }
    }

    Array<DWORD>& m_tokens;
    Array<Dx9ConstantUse>& m_uses;
    const uint32_t m_key;
    const uint32_t m_format;
    const std::span<const uint32_t> m_outputs;
    const uint32_t m_boneCount;
    const bool m_skinned;
    bool m_fits = true;

    std::array<Register, DX9_CONSTANTS> m_constants{};
    uint32_t m_nextConstant = 0;
    Array<Register> m_bodyConstants;
    Array<float> m_literals;
    uint32_t m_temps = 0;
    DWORD m_nextTexcoord = 0;
    DWORD m_nextColor = 0;

    Register m_tangent = Input(INPUT_TANGENT), m_binormal = Input(INPUT_BINORMAL), m_normal = Input(INPUT_NORMAL);
    Register m_worldPosition = NONE, m_viewPosition = NONE, m_clipPosition = NONE, m_depth = NONE, m_facing = NONE;
    std::array<Register, SPACES> m_normals{}, m_eyes{}, m_halves{}, m_lights{};
};
}

bool Dx9ShaderGenerate(Array<DWORD>& tokens, Array<Dx9ConstantUse>& constants, uint32_t key, uint32_t format,
                       std::span<const uint32_t> outputs, uint32_t boneCount, const Dx9VertexBody* body)
{
    if (!ED_CHECK(outputs.size() <= DX9_MOST_OUTPUTS))
        return false;
    Dx9ShaderGen gen(tokens, constants, key, format, outputs, boneCount);
    return body ? gen.Write(*body) : gen.Write();
}

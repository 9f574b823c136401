#include "Client/Gadget/GdCli.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/IdTable.h"
#include "Client/ClientModule.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Agent/Agent.h"
#include "Engine/Map/Map.h"
#include "Events/ChatEvents.h"
#include "Events/GadgetEvents.h"
#include "Graphics/Core/GrTex.h"
#include "Messages/GadgetFlags.h"
#include "Messages/GadgetKindFlags.h"
#include "Messages/GadgetMsg.h"
#include "Messages/PropAnimateFlags.h"
#include "Model/CpsApi.h"
#include "Model/ModelApi.h"
#include "Net/Client/Groups/TextPieces.h"
#include "Text/Const/ConstColor.h"
#include "Text/Const/ConstSkill.h"

namespace
{
constexpr uint32_t KINDS_MOST = 65536;

struct Kind
{
    FileId modelFile = FILE_ID_NONE;
    uint32_t flags = 0;
    uint32_t scale = 0;
    std::u16string name;
};

struct GadgetState
{
    IdTable<Kind> kinds{KINDS_MOST};
    TextPieces dialog;

    static void Begin();
};
const ClientModule<GadgetState, PropSlot::GADGET> s_gadgets;

// --- Agents ---

struct Gadget : AgRecord
{
    uint32_t kind = 0;
    bool hasModel = false;
    uint32_t flags = 0;     // GadgetFlags
    std::u16string name;
};

void OnNotice(const AgNotice& notice)
{
    const auto* gadget = static_cast<Gadget*>(notice.record);
    if (notice.kind == AgNoticeKind::CREATED && gadget->hasModel)
        AvGadgetCreate(notice.agent, gadget->kind);
    if (notice.kind != AgNoticeKind::REMOVED)
        return;
    if (gadget->hasModel)
        AvGadgetRemove(notice.agent);
    delete gadget;
}

AgMade CreateGadget(AgentId, uint32_t kindId)
{
    const Kind* kind = s_gadgets->kinds.Find(kindId);
    if (!kind)
        LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "Gadget kind %u wasn't described", kindId);
    auto* gadget = new Gadget;
    gadget->kind = kindId;
    gadget->hasModel = kind && !(kind->flags & GADGET_KIND_HAS_NO_MODEL);
    return {OnNotice, gadget};
}

Gadget* Find(AgentId agent)
{
    const AgInfo info = AgGetAgentInfo(agent);
    return info.type == AgentType::GADGET ? static_cast<Gadget*>(info.record) : nullptr;
}

// --- Props of the map ---

// Model sequences that servers name by their place here; PropSequence has names for some.
constexpr uint32_t SEQUENCES[] = {0x00000000, 0x35E6AE29, 0x3D1F8A72, 0x31D3EDC8, 0x30502BC2, 0x30B261B9, 0x311497B0,
                                  0x3176CDA7, 0x31D9039E, 0x36F05E31, 0xF76334BD, 0xCC893A74, 0x30141DF7, 0x6EBF21C4,
                                  0x3036B0EC, 0x3036B0EC, 0x303419C9, 0x4AB1F342, 0xB303D4B2, 0x8B83B5DE, 0x33DCAD77,
                                  0x3CAF86A8, 0x45825FD9, 0x316D40A5, 0x3A4019D6, 0x4312F307};

// Shows whose a prop is, on its second texture by the emblem of the guild.
void PaintParty(HGrTexture texture, uint32_t partyKey, bool hasEmblem)
{
    if (!MsCliMatchContains(partyKey))
        return;
    const PartyId party = MsCliMatchFind(partyKey, 0);
    const uint32_t color = MsCliMatchGetColour(party);
    const EmblemDesign* emblem = hasEmblem ? MsCliMatchGetEmblem(party) : nullptr;
    if (emblem)
        return CompositeApplyEmblemToModel(texture, CompositeResolution::FULL, emblem, color);
    if (!color)     // the match has none for it
        return;
    const ColorAdjust& team = ConstColorGetTeamAdjust(color);
    GrTextureAdjustColors(texture, {team.brightness, team.contrast, team.hue, team.saturation, team.value});
}

struct Receiver
{
    static void On(const In::GadgetDefine& in)
    {
        Kind* kind = s_gadgets->kinds.Get(in.kind);
        if (!kind)
            return;
        kind->modelFile = in.modelFile;
        kind->flags = in.flags;
        kind->scale = in.scale;
        if (std::u16string name = ClientKeepText(in.name); !name.empty())
            kind->name = std::move(name);
    }
    static void On(const In::GadgetDefineHidden& in)
    {
        if (Kind* kind = s_gadgets->kinds.Get(in.kind))
            kind->flags = GADGET_KIND_HAS_NO_MODEL;
    }

    static void On(const In::GadgetText& in)
    {
        if (const CodedText text = ClientCheckText(in.text))
            GamePost(GadgetText{in.value, text});
        else
            ClientRefuse(in);
    }
    static void On(const In::GadgetAnswerOffer& in)
    {
        const CodedText text = ClientCheckText(in.text);
        if (!text || in.skill > SKILL_NONE)
            return ClientRefuse(in);
        GamePost(DialogAnswerOffered{in.kind, text, in.answer, in.skill});
    }
    static void On(const In::GadgetDialogPiece& in) { s_gadgets->dialog.Add(in.text); }
    static void On(const In::GadgetDialogText& in)
    {
        const Array<char16_t> text = s_gadgets->dialog.Take();
        if (!text.IsEmpty() && !TextIsCoded(text.Data()))
            return ClientRefuse(in);
        GamePost(Conversation{false, in.agent, text.Data()});
    }

    static void On(const In::GadgetLaunch& in)
    {
        Gadget* gadget = Find(in.agent);
        if (!gadget || !gadget->hasModel)
            return;
        AvGadgetPlayLaunch(in.agent);
        gadget->flags &= ~GADGET_IS_OPEN;
    }
    static void On(const In::GadgetFlags& in)
    {
        Gadget* gadget = Find(in.agent);
        if (!gadget)
            return;
        const uint32_t changed = std::exchange(gadget->flags, in.flags) ^ in.flags;
        if (gadget->hasModel)
            (in.flags & GADGET_IS_OPEN ? AvGadgetOpen : AvGadgetClose)(in.agent, in.flags);
        if (changed & GADGET_IS_SELECTABLE)
            AvGadgetSetSelectable(in.agent, in.flags & GADGET_IS_SELECTABLE);
    }
    static void On(const In::GadgetColor& in)
    {
        if (const Gadget* gadget = Find(in.agent); gadget && gadget->hasModel)
            AvGadgetSetColour(in.agent, in.color);
    }
    static void On(const In::GadgetName& in)
    {
        std::u16string name = ClientKeepText(in.name);
        if (Gadget* gadget = Find(in.agent); gadget && !name.empty())
            gadget->name = std::move(name);
    }
    static void On(const In::GadgetParty& in)
    {
        if (!MsCliMatchContains(in.partyKey))
            return ClientRefuse(in);
        if (const Gadget* gadget = Find(in.agent); gadget && gadget->hasModel)
            AvGadgetSetEmblem(in.agent, in.partyKey);
    }

    static void On(const In::PropAnimate& in)
    {
        if (in.sequence >= std::size(SEQUENCES))
            return ClientRefuse(in);
        const uint32_t start = in.flags & PROP_PLAYS_FROM_END ? MODEL_PLAY_FROM_END | MODEL_PLAY_AT_ONCE : 0u;
        const uint32_t end = in.flags & PROP_PLAYS_ONCE ? uint32_t{MODEL_PLAY_ONCE} : 0u;
        MapPropAnimate(in.prop, SEQUENCES[in.sequence], start | end);
    }
    static void On(const In::PropColor& in)
    {
        if (in.color)
            return MapPropSetTint(in.prop, ConstColorGetTeamAdjust(in.color));
        for (const uint32_t slot : {1u, 2u})
            MapPropClearTint(in.prop, slot);
    }
    static void On(const In::PropParty& in)
    {
        MapPropSetPaint(in.prop, in.partyKey, in.partyKey ? PaintParty : nullptr);
    }
    static void On(const In::PropGates& in)
    {
        constexpr uint32_t SIGHT_OPEN = 1, SIGHT_SHUT = 2;
        for (uint32_t part = 0; part < 32; ++part)
            if (in.mask >> part & 1)
            {
                const bool isShut = in.states >> part & 1;
                MapSetPropPathEnabled(in.prop, part, !isShut);
                MapSetPropSightState(in.prop, isShut ? SIGHT_SHUT : SIGHT_OPEN);
            }
    }
};
const GameReceiver<Receiver> s_receiver;

void GadgetState::Begin()
{
    AgRegisterAgentType(AgentType::GADGET, CreateGadget);
    AgRegisterAgentType(AgentType::GADGET_OF_PARTY, [](AgentId, uint32_t) { return AgMade{[](const AgNotice&) {}}; });
}
}

CodedText GdCliAgentGetName(AgentId agent)
{
    const Gadget* gadget = Find(agent);
    if (!gadget)
        return {};
    return gadget->name.empty() ? GdCliKindGet(gadget->kind).name : ClientText(gadget->name);
}

AvGadgetKind GdCliKindGet(uint32_t id)
{
    const Kind* kind = s_gadgets->kinds.Find(id);
    return kind ? AvGadgetKind{kind->modelFile, kind->flags, kind->scale, ClientText(kind->name)} : AvGadgetKind{};
}

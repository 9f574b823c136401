#include "Ui/Game/Scene/GmLabel.h"

#include "Client/Guild/GuCli.h"
#include "Client/Mission/MsCli.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Agent/GmApi.h"
#include "Ui/Game/Shared/Map/GmMapKind.h"
#include "Ui/Game/Shared/Window/GmChild.h"
#include "Ui/Game/Shared/Window/GmNotice.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace
{
std::vector<FrameId> s_banners;     // those that haven't been sent away

struct Banner
{
    GmLabelParam label;
    float delay = 0;     // before the first line
};

class Label : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const auto& [label, delay] = in.Get<Banner>();
        FrIgnoreMouse(Frame());
        s_banners.push_back(Frame());
        AddLine(TITLE, label.title, TXT_BANNER, label.color);
        AddLine(TEXT, label.text ? label.text : CodedText(TEXT_EMPTY), label.isSmall ? TXT_HEADER_2 : TXT_BANNER_SUB,
                label.color);
        constexpr float HOLD = 4;
        m_hold = label.hold > 0 && std::isfinite(label.hold) ? std::round(label.hold) : HOLD;
        FrTimerSet(Frame(), FIRST, delay);
    }
    void End() { std::erase(s_banners, Frame()); }

    void Tick(const FrTimerMsg& in)
    {
        constexpr float FADE = 2;
        if (in.timer == LAST)
            return FrFade(Frame(), FR_FADE_DESTROY, 1, 0, FADE);
        m_isSeen = true;
        FrFade(Child(in.timer == FIRST ? TITLE : TEXT), 0, 0, 1, FADE);
        if (in.timer != FIRST)
            return;
        FrTimerSet(Frame(), SECOND, 1);
        FrTimerSet(Frame(), LAST, m_hold);
    }
    void Finish()
    {
        if (!m_isSeen)
            return FrDestroy(Frame());
        for (const uint32_t timer : {FIRST, SECOND, LAST})
            FrTimerKill(Frame(), timer);
        FrFade(Frame(), FR_FADE_DESTROY, 1, 0, 1);
    }

    // Both lines around the middle, whether there is a second one or not. Of a text that fills more than the screen the rest
    // isn't drawn: a server may send one after the other, and each would take 100 MB.
    void Arrange(const FrLayoutMsg& in)
    {
        constexpr float GAP = 12;
        const auto measure = [&](uint32_t line)
        {
            const FrArea size = FrMeasure(Child(line), {in.width, 0});
            return FrArea{size.width, std::min(size.height, in.height)};
        };
        const FrArea title = measure(TITLE), text = measure(TEXT);
        const float low = (in.height - title.height - text.height - GAP) / 2;
        Place(in, TEXT, text, low);
        Place(in, TITLE, title, low + text.height + GAP);
    }

private:
    enum : uint32_t
    {
        TITLE,
        TEXT
    };
    enum Timer : uint32_t
    {
        FIRST,
        SECOND,
        LAST
    };

    void AddLine(uint32_t id, CodedText text, TxtStyle style, uint32_t color)
    {
        const FrameId line = FrCreate(
            Frame(), {.id = id, .proc = &CtlTextProc, .style = CTL_TEXT_CENTRE | FR_STYLE_ARRANGED, .parameter = text});
        CtlTextSetLook(line, {.style = style, .color = color});
        FrSetAlpha(line, 0);
        GmNoticeSpare(line);
    }
    void Place(const FrLayoutMsg& in, uint32_t id, FrArea size, float y)
    {
        const float x = (in.width - size.width) / 2;
        FrSetPlacement(Child(id), {x, y, x + size.width, y + size.height});
    }

    float m_hold = 0;
    bool m_isSeen = false;
};
FR_MESSAGE(64, GmLabelFinishMsg);

constexpr FrRow<Label> ROWS[] = {
    FrOn<FrCreateMsg, &Label::Create>,  FrOn<FrDestroyMsg, &Label::End>,        FrOn<FrTimerMsg, &Label::Tick>,
    FrOn<FrLayoutMsg, &Label::Arrange>, FrOn<GmLabelFinishMsg, &Label::Finish>,
};
constinit const FrClass LABEL = {.rows = ROWS, .style = FR_STYLE_FILL};

FrameId Show(FrameId parent, uint32_t id, const Banner& banner)
{
    GmLabelFinishAll();
    return FrCreate(parent, {.id = id, .proc = &LABEL, .parameter = banner});
}

CodedText GuildName(const char16_t* name, const char16_t* tag)
{
    return {TEXT_GUILD_WITH_TAG, Lit1(name), Lit2(tag)};
}

bool HasBanner(uint32_t kind)
{
    constexpr MapId NAMELESS{646};
    const bool isAlways = kind < 32 && MISSION_KINDS_TO_PLAY >> kind & 1;
    return MsCliGetMapId() != MISSION_NONE && MsCliGetMapId() != NAMELESS &&
           (isAlways || MsCliGetInstanceKind() == InstanceKind::TOWN);
}
}

FrameId GmLabelCreate(FrameId parent, uint32_t id, const GmLabelParam& label)
{
    return label.title || label.text ? Show(parent, id, {label}) : FrameId{};
}

FrameId GmLabelShowMapName(FrameId view)
{
    constexpr float DELAY = 3, HOLD = 6;
    const MapId map = MsCliGetMapId();
    const uint32_t kind = map == MISSION_NONE ? 0 : GmMapGetLocationKind(map);
    if (!HasBanner(kind))
        return {};

    GmLabelParam label = {.title = ConstMissionGet(map).name, .hold = HOLD};
    if (const TextId banner = GmMapKindGet(kind).banner; banner != TEXT_NONE)
        label.text = banner;
    const GuildId host = GuCliGetHostGuildId();
    if (const char16_t* name = kind == MISSION_GUILD_HALL && host != GuildId{} ? GuCliGuildGetName(host) : nullptr)
    {
        label.text = GuildName(name, GuCliGuildGetTag(host));
        label.isSmall = true;
    }
    if (const GuCliMapHolder* holder = GuCliMapHolderFind(map); holder && ConstMissionGet(map).locationTags)
    {
        label.text = {TEXT_PLACE_HELD_BY, Str1(label.text ? label.text : CodedText(TEXT_EMPTY)),
                      Str2(GuildName(holder->name.c_str(), holder->tag.c_str()))};
        label.isSmall = true;
    }
    return Show(view, uint32_t(GmChild::BANNER), {label, DELAY});
}

void GmLabelFinishAll()
{
    for (const FrameId banner : std::exchange(s_banners, {}))
        FrSendMessage(banner, GmLabelFinishMsg{});
}

#include "Wishes.h"

#include "Ui/Game/View/GmView.h"
#include "Ui/Shell/UiApi.h"
#include "Win/Window.h"

#include <algorithm>
#include <sstream>

namespace
{
// What one has who has played for some time: commands of the realm, one a line.
constexpr const char* GIFTS = R"(
item backpack
item pouch
item "red dye" 5
item "blue dye" 4
item blade 2
item longbow
item shield
item pelt 30
item gift
item tome 3
salvage
book 0
gold 5000
hero 1
hero 4
pet wolf
quest 1
quest 2
)";

// What others and the world do meanwhile.
constexpr const char* CHANGES = R"(
lose 1
lose 1
lose 3
lose 8
gold 700
gold -300
item "red dye" 3
item blade
item backpack
item pelt 40
item tome
item gift
salvage
book 1
book 2
waiting
hero 1
hero 4
pet wolf
pet bear
quest 1
quest 2
quest 3
quest 5
effect 3 5
effect 155 3
capture
meet
meet
trade Mira
party Mira
guild Mira
guild ""
storage
stylist
mercenaries
feats 1
send VoteAsked Mira 0
travel 1
travel 2
travel 12
travel 362
travel 377
travel 730
)";

// What things and windows are for: a plan a line, or several where one ends with a backslash. A place in brackets is any
// whose kind or window it names; what isn't there is left out.
constexpr const char* PLANS = R"(
open INVENTORY; twice [InvSlot dye]; click [InvSlot gear]; take [InvSlot dye]; drop [DyeSlot]; take [InvSlot dye]; \
    drop [DyeSlot]; take [DyeSlot]; drop [DyeSlot|InvSlot]; take [InvSlot gear]; drop [DyeFigure]; click [DYE]; click [DYE]
open INVENTORY; realm lose 14; realm salvage; twice [InvSlot kit]; click [InvSlot gear|InvSlot thing]; \
    click [SALVAGE]; click [SALVAGE]; press 13
open INVENTORY; realm lose 14; realm salvage; twice [InvSlot upgrade]; click [InvSlot gear]; click [ITEM_UPGRADE]; \
    take [InvSlot upgrade]; drop [ITEM_UPGRADE]; click [ITEM_UPGRADE]
open INVENTORY; realm item tome 2; twice [InvSlot tome]; click [SKILL_TOME]; click [SKILL_TOME]; take [InvSlot tome]; \
    drop [SkBarSlot|InvSlot]; press 13
open INVENTORY; hold 16; take [InvSlot material|InvSlot dye]; drop [InvSlot]; free 16; type 7; press 13; \
    hold 17; take [InvSlot]; drop [InvSlot]; free 17; press 13
open INVENTORY; take [InvSlot]; drop [InvTrash|World]; press 13; take [InvSlot bag]; drop [InvSlot]; take [InvSlot gear]; \
    drop [AgentDoll]
open INVENTORY; open EQUIPMENT_SETS; take [InvSlot gear]; drop [WeaponSlot]; take [InvSlot gear]; drop [WeaponSlot]; \
    press 112; press 113; take [WeaponSlot]; drop [WeaponSlot|InvSlot]; press 114
open INVENTORY; realm book 0; twice [InvSlot book]; take [Tile|ViewSheet|PagePicture]; drop [InvSlot]; \
    take [InvSlot thing]; drop [View3d|ViewSheet|Tile|BkMain]; click [TurnButton]; take [Tile]; drop [Tile]; \
    click [IconButton]; twice [Tile]
realm storage; open INVENTORY; take [Coin]; drop [Coin|INVENTORY_ACCOUNT]; type 250; press 13; take [InvSlot]; drop [Tab]; \
    click [Tab]; take [InvSlot material]; drop [InvElementSlot|InvSlot]; take [InvElementSlot]; drop [InvSlot]; \
    twice [InvElementSlot]; take [Coin]; drop [World]; type 3; press 13
realm travel 1; rest 1000; realm trade Mira; click [TRADE]; open INVENTORY; take [InvSlot]; drop [CartSlot]; press 13; \
    take [InvSlot material]; drop [CartSlot]; type 12; press 13; take [CartSlot]; drop [InvSlot]; take [Coin]; \
    drop [TRADE]; type 30; press 13; click [TRADE]; click [TRADE]; click [TRADE]
realm travel 2; rest 1000; realm meet; click [NPC_INTERACT]; click [VENDOR|MERCHANT]; click [VnItem]; type 3; \
    click [VENDOR|MERCHANT]; take [InvSlot]; drop [VENDOR|MERCHANT]; twice [VnItem]; press 13; click [VENDOR|MERCHANT]
realm meet; click [NPC_INTERACT]; click [NPC_INTERACT]; press 13; click [VENDOR|MERCHANT]; press 13
realm capture; click [SKILL_CAPTURE]; click [SKILL_CAPTURE]; press 13; click [SKILL_PLACE]; click [SKILL_PLACE]
open DECK_BUILDER; take [SkEntry|SkCard]; drop [SkBarSlot]; take [SkBarSlot]; drop [SkBarSlot]; click [DeckTab]; \
    twice [SkEntry|SkCard]; take [SkBarSlot]; drop [World]; click [DECK_BUILDER]; press 40; press 13
open DECK_BUILDER; click [DropList]; press 40; press 13; open ATTRIBUTES; click [AttribRow]; click [ATTRIBUTES]
open TEMPLATE_SAVE_SKILLS; type build; press 13; open TEMPLATE_LOAD_SKILLS; click [TEMPLATE_LOAD_SKILLS]; press 13; \
    open TEMPLATE_MANAGE; click [TEMPLATE_MANAGE]; click [TEMPLATE_MANAGE]; type other; press 13
open TEMPLATE_CODE_SKILLS; click [TEMPLATE_CODE_SKILLS]; type abc; press 13; open TEMPLATE_SAVE_EQUIPMENT; type gear; \
    press 13; open TEMPLATE_LOAD_EQUIPMENT; click [TEMPLATE_LOAD_EQUIPMENT]; press 13
realm hero 1; open AGENT_COMMANDER; open AGENT_COMMANDER_2; take [SkBarSlot]; drop [SkBarSlot]; take [InvSlot gear]; \
    drop [AgentDoll]; take [FlagButton]; drop [View]; click [FlagButton]; click [View]
realm party Mira; open PARTY_SEARCH; click [PARTY_SEARCH]; click [PARTY_SEARCH]; press 13; open PARTY_MINIONS
open SELECT_MISSION; click [SELECT_MISSION]; click [SELECT_MISSION]; open PARTY_BATTLE; click [PARTY_BATTLE]; press 13
realm send VoteAsked Mira 0; click [VOTE]; click [VOTE]; press 13
open FRIENDS; click [FRIENDS]; type Mira; press 13; click [FRIENDS]; click [FRIENDS]; open GUILD; click [GUILD]; \
    click [GUILD]
open PVP_ITEM_CREATE; click [PVP_ITEM_CREATE]; click [PVP_ITEM_CREATE]; twice [PVP_ITEM_CREATE]; press 13
take [Icon|Entry]; drop [Entry|Icon|World]; click [Icon|Entry]; open QUEST; click [QUEST]; click [QUEST]
)";

std::vector<std::string> LinesOf(const char* text)
{
    std::vector<std::string> lines;
    std::istringstream in(text);
    bool goesOn = false;
    for (std::string line; std::getline(in >> std::ws, line);)
    {
        const bool isFirst = !std::exchange(goesOn, line.ends_with('\\'));
        if (goesOn)
            line.pop_back();
        if (isFirst)
            lines.emplace_back();
        lines.back() += line;
    }
    return lines;
}

constexpr const char* TEXTS[] = {"1",
                                 "0",
                                 "7",
                                 "3",
                                 "12",
                                 "250",
                                 "99999",
                                 "0000000000",
                                 "-1",
                                 "-",
                                 "Mira",
                                 "abc",
                                 "a b c",
                                 "Old Friend",
                                 "Second Hero",
                                 "Test Hero",
                                 "aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa"};
constexpr WPARAM KEYS[] = {VK_RETURN, VK_ESCAPE, VK_TAB,  VK_SPACE,  VK_LEFT,   VK_RIGHT,  VK_UP,
                           VK_DOWN,   VK_DELETE, VK_BACK, VK_HOME,   VK_END,    '1',       '2',
                           '3',       '4',       VK_F1,   VK_F1 + 1, VK_F1 + 2, VK_F1 + 10};
constexpr uint32_t CURIOUS = 60;     // deeds
constexpr const char* SIZES[] = {"1280 960", "1280 960", "800 600", "1024 768", "1920 1080", "640 480"};
}

Wishes::Wishes(uint32_t seed) : m_random(seed), m_curiosity(Any(4) ? 0 : CURIOUS)
{
    constexpr uint32_t LIKED = 8;
    for (uint32_t i = 0; i < LIKED; ++i)
        m_windows.push_back(Any(uint32_t(GmWindow::COUNT)));
    m_windows.push_back(uint32_t(GmWindow::INVENTORY));
    for (const std::string& gift : LinesOf(GIFTS))
        m_plan.push_back("realm " + gift);
}

std::string Wishes::Next()
{
    if (UiGetState() != UiScreen::GAME)
        return Before();
    while (!m_plan.empty())
    {
        const std::string wish = std::move(m_plan.front());
        m_plan.pop_front();
        if (const std::string deed = Resolve(wish); !deed.empty())
            return deed;
    }
    return Play();
}

// On the way into the game: looks at the characters and makes some, for a while.
std::string Wishes::Before()
{
    const UiScreen screen = UiGetState();
    if (screen == UiScreen::LOADING || m_curiosity == 0)
        return "see GAME";
    if (screen == UiScreen::LOGIN || screen == UiScreen::NONE)
        return "see CHOOSING";
    --m_curiosity;
    return Any(8) == 0 ? Type() : Choose(SightNow().things, For::CLICK);
}

std::string Wishes::Play()
{
    const Sight sight = SightNow();
    if (sight.isAsked && Any(10))
        return Answer(sight.things);
    if (Any(2))
    {
        Plan();
        return {};
    }
    const uint32_t what = Any(100);
    if (what < 12)
        return UseWindow();
    if (what < 50)
    {
        Drag(sight.things);
        return {};
    }
    if (what < 80)
        return Choose(Any(6) ? SightOf(GmWindowFind(GmWindow(AnyOf(m_windows)))) : sight.things, For::CLICK);
    if (what < 84)
    {
        m_plan.push_back(Type());
        return Choose(sight.things, For::TYPE);
    }
    if (what < 90)
        return PressKey();
    if (what == 90)
        return std::string("size ") + AnyOf(SIZES);
    if (what == 91)
        return "look away";
    if (what == 92 && Any(4) == 0)
    {
        m_curiosity = Any(2) * CURIOUS;
        m_plan = {"press 123", "press 13"};     // F12: out of the game
        return {};
    }
    return Disturb();
}

// Now and then he does two things at once.
void Wishes::Plan()
{
    static const std::vector<std::string> CHOICES = LinesOf(PLANS);
    std::istringstream plans[] = {std::istringstream(AnyOf(CHOICES)), std::istringstream(Any(2) ? "" : AnyOf(CHOICES))};
    for (std::string wish; plans[0] || plans[1];)
    {
        if (!std::getline(AnyOf(plans) >> std::ws, wish, ';'))
            continue;
        if (Any(12))     // else he forgets it
            m_plan.push_back(wish);
        if (wish.starts_with("realm") && Any(4))
            m_plan.push_back("rest 400");     // until it is so
        if (Any(12) == 0)
            m_plan.push_back(Disturb());
    }
}

std::string Wishes::Answer(const std::vector<Thing>& things)
{
    if (Any(4) == 0)
        m_plan.push_back(Type());
    return Choose(things, For::CLICK);
}

// Opens what he likes, until there are many.
std::string Wishes::UseWindow()
{
    constexpr size_t MANY = 6;
    std::vector<uint32_t> open;
    for (uint32_t window = 0; window < uint32_t(GmWindow::COUNT); ++window)
        if (GmWindowFind(GmWindow(window)) != FrameId{})
            open.push_back(window);
    if (open.size() > MANY || (!open.empty() && Any(4) == 0))
        return std::string("close ") + SightWindowName(AnyOf(open));
    return std::string("open ") + SightWindowName(Any(4) ? AnyOf(m_windows) : Any(uint32_t(GmWindow::COUNT)));
}

void Wishes::Drag(const std::vector<Thing>& things)
{
    const std::string from = Choose(things, For::TAKE);
    if (from.empty())
        return;
    m_plan.push_back(from);
    if (Any(6) == 0)
        m_plan.push_back(Any(2) ? Disturb() : UseWindow());
    m_plan.push_back("drop []");
}

std::string Wishes::Disturb()
{
    static const std::vector<std::string> CHOICES = LinesOf(CHANGES);
    return "realm " + AnyOf(CHOICES);
}

std::string Wishes::Type()
{
    m_plan.push_back(std::string("press ") + std::to_string(Any(4) ? VK_RETURN : Any(2) ? VK_TAB : VK_ESCAPE));
    return std::string("type ") + AnyOf(TEXTS);
}

std::string Wishes::PressKey()
{
    return "press " + std::to_string(Any(3) ? 'A' + Any(26) : AnyOf(KEYS));
}

// The deed that a wish comes to now; empty when what it names isn't there.
std::string Wishes::Resolve(const std::string& wish)
{
    const size_t begin = wish.find('['), end = wish.find(']');
    if (begin == wish.npos || end == wish.npos)
        return wish;
    const std::string verb = wish.substr(0, begin), patterns = wish.substr(begin + 1, end - begin - 1);
    const For use = verb == "take " ? For::TAKE : verb == "drop " ? For::DROP : For::CLICK;
    if (use == For::DROP && m_held.empty())
        return {};
    const std::string deed = Choose(SightNow().things, use, patterns);
    if (use == For::DROP)
    {
        m_held.clear();
        return deed.empty() ? "drop nowhere" : deed;
    }
    return deed.empty() || use == For::TAKE ? deed : verb + deed.substr(deed.find(' ') + 1);
}

// A kind first, then one of it, since there are many slots and one button.
std::string Wishes::Choose(const std::vector<Thing>& things, For use, const std::string& patterns)
{
    static constexpr const char* VERBS[] = {"click ", "take ", "drop ", "click "};
    const auto fits = [&](const Thing& thing)
    {
        std::istringstream list(patterns);
        bool isMeant = patterns.empty();
        for (std::string pattern; std::getline(list, pattern, '|');)
            isMeant |= thing.kind.starts_with(pattern) || thing.place.starts_with(pattern);
        return isMeant && (use != For::TAKE || thing.canBeTaken) && (use != For::DROP || thing.takesThings) &&
               (use != For::TYPE || thing.takesText);
    };
    std::map<std::string, std::vector<const Thing*>> kinds;
    for (const Thing& thing : things)
        if (fits(thing))
            kinds[VERBS[size_t(use)] + (use == For::DROP ? m_held + " on " : "") + thing.kind].push_back(&thing);
    const bool isCurious = Any(4) != 0;
    constexpr int TRIES = 20;     // what lies behind something else can't be reached
    for (int i = 0; i < TRIES && !kinds.empty(); ++i)
    {
        auto kind = std::next(kinds.begin(), Any(kinds.size()));
        if (isCurious)
            kind = std::ranges::min_element(kinds, {}, [&](const auto& each) { return m_done[each.first]; });
        ++m_done[kind->first];
        const Thing& thing = *AnyOf(kind->second);
        for (const Spot spot : {Spot{}, Spot{float(Any(100)) / 100, float(Any(100)) / 100}})
            if (SightIsFree(thing.frame, spot, use == For::DROP))
            {
                if (use == For::TAKE)
                    m_held = thing.kind;
                std::ostringstream deed;
                deed << VERBS[size_t(use)] << thing.place;
                if (spot.x != 0.5f || spot.y != 0.5f)
                    deed << ' ' << spot.x << ' ' << spot.y;
                deed << " # " << thing.kind;
                return deed.str();
            }
    }
    return {};
}

#include "Starts/FileServer.h"

#include "Base/rtl/ByteReader.h"
#include "Base/rtl/Crc.h"
#include "Base/rtl/Log.h"
#include "Download/Client/DnBloat.h"
#include "Download/Client/FcPace.h"
#include "Download/Client/FcProtocol.h"
#include "Support/TestKey.h"
#include "Text/Const/ConstManifest.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <random>
#include <utility>

// ------------------------------------------------------------------------------------------------ what is published

namespace
{
constexpr uint32_t FIRST_TABLE = 0x20000001, NEW_VERSION = 0x10000000;
constexpr uint32_t PLACE_IDS = 100, PLACE_FILES = 6;
constexpr size_t WINDOW_FILE_SIZE = 60000;     // enough of them make up for a failure
constexpr size_t PROGRAM_SIZE = 5000, LARGE_PROGRAM_SIZE = 5000000;
constexpr size_t LARGE_MAP_SIZES[MAPS] = {1200000, 0, 2900000, 0, 0, 2000000};     // 0: like other files

// It can't be packed.
Bytes SomeContent(uint32_t seed, size_t size)
{
    std::mt19937 random(seed);
    std::vector<uint32_t> words(size / sizeof(uint32_t) + 1);
    std::ranges::generate(words, random);
    Bytes bytes(size);
    std::memcpy(bytes.data(), words.data(), size);
    return bytes;
}

Step StepOf(FileId base)
{
    if (base < FIRST_OF_PLACES)
        return CONTENT;
    const uint32_t number = IdNumber(base) - IdNumber(FIRST_OF_PLACES);
    return number / PLACE_IDS == WINDOWS ? WINDOW_FILE : number % PLACE_IDS ? MAP_FILE : MAP_ITSELF;
}

size_t SizeOf(FileId base)
{
    const uint32_t place = (IdNumber(base) - IdNumber(FIRST_OF_PLACES)) / PLACE_IDS;
    const Step step = StepOf(base);
    if (step == MAP_ITSELF && g_hasLargeFiles && LARGE_MAP_SIZES[place])
        return LARGE_MAP_SIZES[place];
    return step == WINDOW_FILE ? WINDOW_FILE_SIZE : 500 + IdNumber(base) % 8 * 2000;
}

Bytes Sign(const FcFile& file, const Bytes& bytes)
{
    return TestSign(file.base, file.version, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

// Some that the start needs, some that the game asks for after it, and those of places. Two of three change at some time.
std::vector<FcFile> FilesIn(uint32_t state)
{
    std::vector<FcFile> files;
    const auto add = [&](std::span<const FileId> bases)
    {
        for (const FileId base : bases)
        {
            const uint32_t changes = IdNumber(base) % STATES;
            files.push_back({changes && state >= changes ? FileId{IdNumber(base) + state * NEW_VERSION} : base, base});
        }
    };
    for (const uint32_t list : {MANIFEST_START, MANIFEST_GAME})
        add(ConstManifestGet(list).first(3));
    for (uint32_t place = 0; place <= WINDOWS; ++place)
        if (place != LATER_MAP || state != 0)
            add(FilesOf(place));
    return files;
}

PublishedState Publish(uint32_t state)
{
    PublishedState all;
    Bytes table;
    std::vector<CptDigest256> digests;
    ByteWriter out(table);
    out.U32(0);
    const auto add = [&](const FcFile& file, const Bytes& content)
    {
        all[IdNumber(file.version)] = {file, content};
        out.Write(file);
        out.U32(0);
        const std::span<const uint8_t> bytes = content;
        digests.push_back(CptHash256({&bytes, 1}));
    };
    for (const FcFile& file : FilesIn(state))
    {
        Bytes content = SomeContent(IdNumber(file.version), SizeOf(file.base));
        if (StepOf(file.base) == MAP_ITSELF)
            std::ranges::copy(std::to_array<uint8_t>({'f', 'f', 'h', 'd', DN_CHUNKED_MAP}), content.begin());
        add(file, content);
    }
    const FcFile program = {FileId{PROGRAMS[state]}, FC_FILE_PROGRAM};
    add(program, Sign(program, SomeContent(PROGRAMS[state], g_hasLargeFiles ? LARGE_PROGRAM_SIZE : PROGRAM_SIZE)));
    out.WriteList(digests);
    out.U32(static_cast<uint32_t>(digests.size()));
    const FcFile file = {FileId{FIRST_TABLE + state}, FC_FILE_DEPENDENCIES};
    all[IdNumber(file.version)] = {file, Sign(file, table)};
    return all;
}
}

std::vector<FileId> FilesOf(uint32_t place)
{
    std::vector<FileId> files;
    for (uint32_t i = 0; i < PLACE_FILES; ++i)
        files.push_back(FileId{IdNumber(FIRST_OF_PLACES) + place * PLACE_IDS + i});
    return files;
}

bool g_hasLargeFiles = false;

const PublishedState& PublishedIn(uint32_t state)
{
    static std::optional<std::array<PublishedState, STATES>> s_states[2];
    auto& states = s_states[g_hasLargeFiles];
    if (!states)
        states = {Publish(0), Publish(1), Publish(2)};
    return (*states)[state];
}

const Published* FindPublished(FileId base, std::span<const uint8_t> content)
{
    for (uint32_t state = 0; state < STATES; ++state)
        for (const auto& [version, one] : PublishedIn(state))
            if (one.file.base == base && std::ranges::equal(one.content, content))
                return &one;
    return nullptr;
}

// ------------------------------------------------------------------------------------------------ what servers do

std::span<const Deed> DeedsAt(Step step)
{
    static constexpr Deed AT_LOOKUP[] = {SILENT, SLOW, REFUSES, ELSEWHERE, MANY, MOVES};
    static constexpr Deed AT_CONNECT[] = {SILENT, HANGS_UP, SLOW, REFUSES, ONLY_6112, ONLY_80, STALLS};
    static constexpr Deed AT_CANCEL[] = {SILENT, HANGS_UP, SLOW};
    static constexpr Deed AT_ANNOUNCE[] = {SILENT,  HANGS_UP,     SLOW,           HANGS_UP_AFTER, OLD,
                                           GARBAGE, HIGHER_TABLE, HIGHER_PROGRAM, LOWER_PROGRAM};
    static constexpr Deed AT_FILE[] = {SILENT,  HANGS_UP, SLOW,     HANGS_UP_AFTER, OLD,      HANGS_UP_AMID,
                                       DAMAGED, OTHER,    WRONG_ID, SKIPS,          TRICKLES, LATE};
    if (step == LOOKUP)
        return AT_LOOKUP;
    if (step == CANCEL)
        return AT_CANCEL;
    if (step == CONNECT)
        return AT_CONNECT;
    if (step == ANNOUNCE)
        return AT_ANNOUNCE;
    return AT_FILE;
}

namespace
{
constexpr const char* STEP_NAMES[] = {"LOOKUP",  "CONNECT",    "ANNOUNCE", "TABLE",       "PROGRAM",
                                      "CONTENT", "MAP_ITSELF", "MAP_FILE", "WINDOW_FILE", "CANCEL"};
constexpr const char* DEED_NAMES[] = {
    "HONEST",       "SILENT",         "HANGS_UP",      "SLOW",          "REFUSES",        "ELSEWHERE", "MANY",
    "MOVES",        "ONLY_6112",      "ONLY_80",       "STALLS",        "HANGS_UP_AFTER", "OLD",       "GARBAGE",
    "HIGHER_TABLE", "HIGHER_PROGRAM", "LOWER_PROGRAM", "HANGS_UP_AMID", "DAMAGED",        "OTHER",     "WRONG_ID",
    "SKIPS",        "TRICKLES",       "LATE",          "FORGES",        "TIRES"};
static_assert(std::size(STEP_NAMES) == STEPS && std::size(DEED_NAMES) == DEEDS);
}

std::string Describe(const Traits& traits)
{
    std::ostringstream text;
    text << '{' << traits.name << ", " << traits.latency;
    for (size_t i = 0; i < traits.faults.size(); ++i)
    {
        const Fault& fault = traits.faults[i];
        text << (i ? ", " : ", {") << '{' << STEP_NAMES[fault.step] << ", " << DEED_NAMES[fault.deed];
        if (fault.from || fault.times != ALWAYS || fault.speed)
            text << ", " << fault.from;
        if (fault.times != ALWAYS || fault.speed)
            text << ", " << fault.times;
        if (fault.speed)
            text << ", " << fault.size << ", " << fault.speed;
        text << '}';
    }
    text << (traits.faults.empty() ? "}" : "}}");
    return text.str();
}

namespace
{
void Say(Line& line, uint8_t sequence, FcType type, const std::vector<uint32_t>& words, uint32_t delay = 0)
{
    Bytes bytes;
    ByteWriter out(bytes);
    out.Write(FcHeader{sequence, type, static_cast<uint16_t>(sizeof(FcHeader) + sizeof(uint32_t) * words.size())});
    out.WriteList(words);
    line.Send(bytes, delay);
}
}

FileServer::FileServer(const Traits& traits, uint32_t state, Times& times)
    : OutsideServer(traits.name, traits.latency), m_traits(traits), m_state(state), m_times(times)
{
}

void FileServer::Publish()
{
    ++m_state;
    for (auto& [line, peer] : m_peers)
    {
        peer.isLeft = true;
        line->HangUp();
    }
}

uint32_t FileServer::MostSent() const
{
    uint32_t most = 0;
    for (const auto& [version, count] : m_sent)
        most = std::max(most, count);
    return most;
}

Fault FileServer::FaultAt(Step step, uint32_t time) const
{
    const auto isDue = [&](const Fault& fault)
    { return fault.step == step && time >= fault.from && time - fault.from < fault.times; };
    const auto fault = std::ranges::find_if(m_traits.faults, isDue);
    return fault == m_traits.faults.end() ? Fault{step, HONEST} : *fault;
}

Fault FileServer::Choose(Step step)
{
    const Fault fault = FaultAt(step, m_times[step]++);
    LogPrint(LOG_INFO, "File%u: %s, %s", name + 1, STEP_NAMES[step], DEED_NAMES[fault.deed]);
    return fault;
}

uint32_t FileServer::Place() const
{
    uint32_t place = 0;
    for (uint32_t time = 0; time < m_times[LOOKUP]; ++time)
        place += FaultAt(LOOKUP, time).deed == MOVES;
    return place;
}

OutsideServer::Places FileServer::OnLookup()
{
    constexpr uint32_t USUAL_MS = 5;
    switch (Choose(LOOKUP).deed)
    {
    case SILENT:
        return {.count = 0, .delay = 20000};
    case SLOW:
        return {Place(), 1, 8000};
    case REFUSES:
        return {.count = 0, .delay = USUAL_MS};
    case ELSEWHERE:
        return {0, 1, USUAL_MS, true};
    case MANY:
        return {Place(), 3, USUAL_MS};
    default:
        return {Place(), 1, USUAL_MS};
    }
}

OutsideServer::Answer FileServer::OnConnect(uint32_t place, uint16_t port)
{
    const Deed deed = Choose(CONNECT).deed;
    m_hangsUp = deed == HANGS_UP;
    m_stalls = deed == STALLS;
    if (deed == SILENT || place < Place() || (deed == ONLY_80 && port != 80) || (deed == ONLY_6112 && port != 6112))
        return {false, 21000};
    return {deed != REFUSES, deed == SLOW ? 4000 : 2 * latency};
}

void FileServer::OnOpen(Line& line)
{
    m_peers[&line] = {};
    line.stallsWhenQuiet = m_stalls;
    if (std::exchange(m_hangsUp, false))
        line.HangUp();
}

void FileServer::OnData(Line& line, std::span<const uint8_t> bytes)
{
    Peer& peer = m_peers.at(&line);
    peer.bytes.insert(peer.bytes.end(), bytes.begin(), bytes.end());
    const auto take = [&](size_t size)
    {
        const Bytes taken(peer.bytes.begin(), peer.bytes.begin() + static_cast<ptrdiff_t>(size));
        peer.bytes.erase(peer.bytes.begin(), peer.bytes.begin() + static_cast<ptrdiff_t>(size));
        return taken;
    };
    if (!std::exchange(peer.isGreeted, true))
    {
        take(sizeof(FcPreamble));
        peer.sequence = FC_FIRST_SEQUENCE;
        Announce(line, peer);
    }
    while (!peer.bytes.empty())
    {
        const Bytes message = take(ByteReader(std::span<const uint8_t>(peer.bytes).subspan(2)).U16());
        peer.sequence = message[0];
        const auto type = static_cast<FcType>(message[1]);
        const auto word = [&](size_t at) { return ByteReader(std::span<const uint8_t>(message).subspan(at)).U32(); };
        if (type == FcType::REQUEST)
            for (size_t at = sizeof(FcHeader); at < message.size(); at += sizeof(FcWanted))
                peer.wanted.push_back(word(at));
        if (type == FcType::ACKNOWLEDGE)
            peer.unacknowledged -= word(offsetof(FcAcknowledgeMsg, received));
        if (type == FcType::WINDOW)
            peer.window = word(offsetof(FcWindowMsg, size));
        if (type == FcType::CANCEL && !peer.isLeft)
            Cancel(line, peer);
        if (type == FcType::KEEP_ALIVE && !peer.isLeft)
            Say(line, peer.sequence, FcType::KEEP_ALIVE_REPLY, {});
    }
    SendWanted(line, peer);
}

void FileServer::Announce(Line& line, Peer& peer)
{
    const Deed deed = Choose(ANNOUNCE).deed;
    peer.state = deed == OLD && m_state ? m_state - 1 : m_state;
    peer.table = FIRST_TABLE + peer.state + (deed == HIGHER_TABLE);
    peer.program = PROGRAMS[deed == HIGHER_TABLE ? 0 : peer.state] + (deed == HIGHER_PROGRAM) - (deed == LOWER_PROGRAM);
    peer.isLeft = deed == SILENT || deed == HANGS_UP || deed == HANGS_UP_AFTER;
    if (deed == GARBAGE)
        line.Send(Bytes(100, 0xFF));
    else if (deed != SILENT && deed != HANGS_UP)
        Say(line, peer.sequence, FcType::SERVER_INFO, {0, peer.table, peer.program, 0, 0, 0, 0},
            deed == SLOW ? 20000 : 0);
    if (deed == HANGS_UP || deed == HANGS_UP_AFTER)
        line.HangUp();
}

void FileServer::Cancel(Line& line, Peer& peer)
{
    const Deed deed = Choose(CANCEL).deed;
    if (deed == HANGS_UP)
        return line.HangUp();
    if (deed == SILENT)
        return;
    const uint32_t last = peer.body.empty() ? 0 : peer.wanted.front();
    peer.wanted.resize(last != 0);
    Say(line, peer.sequence, FcType::CANCEL, {last}, deed == SLOW ? 20000 : 0);
}

void FileServer::SendWanted(Line& line, Peer& peer)
{
    constexpr uint32_t MOST = 0x10000;     // under way on any line
    while (!peer.isLeft && !peer.wanted.empty() && peer.unacknowledged < (peer.fault.speed ? MOST : peer.window))
    {
        if (peer.body.empty())
            BeginFile(line, peer, peer.wanted.front());
        else
            SendPiece(line, peer);
        if (peer.body.empty())
        {
            peer.wanted.pop_front();
            peer.fault = {};
        }
    }
}

void FileServer::BeginFile(Line& line, Peer& peer, uint32_t version)
{
    const PublishedState& files = PublishedIn(peer.state);
    const auto found = files.find(version);
    peer.fault = Choose(version == peer.table     ? TABLE
                        : version == peer.program ? PROGRAM
                        : found == files.end()    ? CONTENT
                                                  : StepOf(found->second.file.base));
    const Deed deed = peer.fault.deed;
    const bool hangsUp = deed == HANGS_UP || (deed == HONEST && found == files.end());
    peer.isLeft = hangsUp || deed == SILENT;
    if (hangsUp)
        line.HangUp();
    if (peer.isLeft || deed == SKIPS)
        return;

    Bytes content = found == files.end() ? SomeContent(version, 2000) : found->second.content;
    if (deed == DAMAGED)
        content[content.size() / 2] ^= 1;
    else if (deed == FORGES)
        content.assign(peer.fault.size, 1);
    else if (deed == OTHER)
        content = files.begin()->second.content;
    else if (deed == OLD && found != files.end() && peer.state)
        for (const auto& [older, published] : PublishedIn(peer.state - 1))
            if (published.file.base == found->second.file.base)
                content = published.content;
    ++m_sent[version];
    const auto size = static_cast<uint32_t>(content.size());
    Say(line, peer.sequence, FcType::FILE_HEADER,
        {version + (deed == WRONG_ID), size, size,
         CrcCompute(CrcCompute(0, content.data(), content.size()), &version, sizeof version)},
        deed == SLOW   ? 4000
        : deed == LATE ? 11000
                       : 0);
    peer.body = std::move(content);
    peer.sent = 0;
}

void FileServer::SendPiece(Line& line, Peer& peer)
{
    constexpr size_t MOST = 1400, LAST = 2000;
    const Fault& fault = peer.fault;
    const size_t amid = fault.speed ? std::min<size_t>(fault.size, peer.body.size()) : peer.body.size() / 2;
    const size_t end = fault.deed == HANGS_UP_AMID ? amid : peer.body.size();
    size_t size = std::min(MOST, end - peer.sent);
    uint32_t delay = 0;
    if (fault.deed == TRICKLES)
    {
        size = std::min<size_t>(size, 300);
        delay = 3000;
    }
    const bool isQuick = fault.deed == TIRES && peer.sent < fault.size && peer.sent + LAST < end;
    if (fault.speed && !isQuick)
    {
        size = std::min<size_t>(size, fault.speed);
        delay = static_cast<uint32_t>(1000 * size / fault.speed);
    }
    if (!fault.speed)
        size = std::min<size_t>(size, peer.window - peer.unacknowledged);

    Bytes bytes;
    ByteWriter out(bytes);
    out.Write(FcHeader{peer.sequence, FcType::FILE_DATA, static_cast<uint16_t>(sizeof(FcHeader) + size)});
    out.WriteList(std::span(peer.body).subspan(peer.sent, size));
    line.Send(bytes, delay);
    peer.sent += size;
    peer.unacknowledged += static_cast<uint32_t>(size);
    if (peer.sent < end)
        return;
    peer.body.clear();
    peer.isLeft = fault.deed == HANGS_UP_AMID || fault.deed == HANGS_UP_AFTER;
    if (peer.isLeft)
        line.HangUp();
}

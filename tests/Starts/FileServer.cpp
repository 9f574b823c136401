#include "Starts/FileServer.h"

#include "Base/compress/CmpApi.h"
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

Bytes SomeContent(uint32_t seed, size_t size)
{
    std::mt19937 random(seed);
    Bytes bytes(size);
    for (uint8_t& byte : bytes)
        byte = static_cast<uint8_t>(random());
    return bytes;
}

Step StepOf(FileId base)
{
    if (base < FIRST_OF_PLACES)
        return CONTENT;
    const uint32_t number = IdNumber(base) - IdNumber(FIRST_OF_PLACES);
    return number / PLACE_IDS == WINDOWS ? WINDOW_FILE : number % PLACE_IDS ? MAP_FILE : MAP_ITSELF;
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
        const Step step = StepOf(file.base);
        Bytes content = SomeContent(IdNumber(file.version),
                                    step == WINDOW_FILE ? WINDOW_FILE_SIZE : 500 + IdNumber(file.base) % 8 * 2000);
        if (step == MAP_ITSELF)
            std::ranges::copy(std::to_array<uint8_t>({'f', 'f', 'h', 'd', DN_CHUNKED_MAP}), content.begin());
        add(file, content);
    }
    const FcFile program = {FileId{PROGRAMS[state]}, FC_FILE_PROGRAM};
    add(program, Sign(program, SomeContent(PROGRAMS[state], 5000)));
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

const PublishedState& PublishedIn(uint32_t state)
{
    static const std::array<PublishedState, STATES> s_states = {Publish(0), Publish(1), Publish(2)};
    return s_states[state];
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
constexpr const char* DEED_NAMES[] = {"HONEST",         "SILENT",         "HANGS_UP",      "SLOW",      "REFUSES",
                                      "ELSEWHERE",      "MANY",           "MOVES",         "ONLY_6112", "ONLY_80",
                                      "STALLS",         "HANGS_UP_AFTER", "OLD",           "GARBAGE",   "HIGHER_TABLE",
                                      "HIGHER_PROGRAM", "LOWER_PROGRAM",  "HANGS_UP_AMID", "DAMAGED",   "OTHER",
                                      "WRONG_ID",       "SKIPS",          "TRICKLES",      "LATE"};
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
        if (fault.from || fault.times != ALWAYS)
            text << ", " << fault.from;
        if (fault.times != ALWAYS)
            text << ", " << fault.times;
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

Deed FileServer::DeedAt(Step step, uint32_t time) const
{
    const auto isDue = [&](const Fault& fault)
    { return fault.step == step && time >= fault.from && time - fault.from < fault.times; };
    const auto fault = std::ranges::find_if(m_traits.faults, isDue);
    return fault == m_traits.faults.end() ? HONEST : fault->deed;
}

Deed FileServer::Choose(Step step)
{
    const Deed deed = DeedAt(step, m_times[step]++);
    LogPrint(LOG_INFO, "File%u: %s, %s", name + 1, STEP_NAMES[step], DEED_NAMES[deed]);
    return deed;
}

uint32_t FileServer::Place() const
{
    uint32_t place = 0;
    for (uint32_t time = 0; time < m_times[LOOKUP]; ++time)
        place += DeedAt(LOOKUP, time) == MOVES;
    return place;
}

OutsideServer::Places FileServer::OnLookup()
{
    constexpr uint32_t USUAL_MS = 5;
    switch (Choose(LOOKUP))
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
    const Deed deed = Choose(CONNECT);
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
        if (type == FcType::REQUEST)
            for (size_t at = sizeof(FcHeader); at < message.size(); at += sizeof(FcWanted))
                SendFile(line, peer, ByteReader(std::span<const uint8_t>(message).subspan(at)).U32());
        if (type == FcType::CANCEL && !peer.isLeft)
            Cancel(line, peer);
        if (type == FcType::KEEP_ALIVE && !peer.isLeft)
            Say(line, peer.sequence, FcType::KEEP_ALIVE_REPLY, {});
    }
}

void FileServer::Announce(Line& line, Peer& peer)
{
    const Deed deed = Choose(ANNOUNCE);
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
    const Deed deed = Choose(CANCEL);
    if (deed == HANGS_UP)
        line.HangUp();
    else if (deed != SILENT)
        Say(line, peer.sequence, FcType::CANCEL, {0}, deed == SLOW ? 20000 : 0);
}

void FileServer::SendFile(Line& line, Peer& peer, uint32_t version)
{
    if (peer.isLeft)
        return;
    const PublishedState& files = PublishedIn(peer.state);
    const auto found = files.find(version);
    const Deed deed = Choose(version == peer.table     ? TABLE
                             : version == peer.program ? PROGRAM
                             : found == files.end()    ? CONTENT
                                                       : StepOf(found->second.file.base));
    if (deed == SKIPS)
        return;
    peer.isLeft = deed == SILENT || deed == HANGS_UP || deed == HANGS_UP_AMID || deed == HANGS_UP_AFTER ||
                  (deed == HONEST && found == files.end());
    if (deed == SILENT)
        return;
    if (deed == HANGS_UP || (deed == HONEST && found == files.end()))
        return line.HangUp();

    Bytes content = found == files.end() ? SomeContent(version, 2000) : found->second.content;
    if (deed == DAMAGED)
        content[content.size() / 2] ^= 1;
    else if (deed == OTHER)
        content = files.begin()->second.content;
    else if (deed == OLD && found != files.end() && peer.state)
        for (const auto& [older, published] : PublishedIn(peer.state - 1))
            if (published.file.base == found->second.file.base)
                content = published.content;
    Bytes packed(content.size() + 100);
    packed.resize(CmpCompress(packed, content, {}));
    ++m_sent[version];
    Say(line, peer.sequence, FcType::FILE_HEADER,
        {version + (deed == WRONG_ID), static_cast<uint32_t>(content.size()), static_cast<uint32_t>(packed.size()),
         CrcCompute(CrcCompute(0, content.data(), content.size()), &version, sizeof version)},
        deed == SLOW   ? 4000
        : deed == LATE ? 11000
                       : 0);

    const size_t end = deed == HANGS_UP_AMID ? packed.size() / 2 : packed.size(), most = deed == TRICKLES ? 300 : 1400;
    for (size_t at = 0; at < end; at += most)
    {
        const std::span<const uint8_t> piece = std::span(packed).subspan(at, std::min(most, end - at));
        Bytes bytes;
        ByteWriter out(bytes);
        out.Write(FcHeader{peer.sequence, FcType::FILE_DATA, static_cast<uint16_t>(sizeof(FcHeader) + piece.size())});
        out.WriteList(piece);
        line.Send(bytes, deed == TRICKLES ? 3000 : 0);
    }
    if (peer.isLeft)
        line.HangUp();
}

#include "Text/TextInt.h"

#include "Base/rtl/Log.h"

#include <algorithm>
#include <optional>

namespace
{
constexpr TimeMs KEPT_UNUSED = 60000;
constexpr int MOST_EVICTIONS = 128;          // in one update, of what is old
constexpr size_t MOST_STRINGS = 1 << 14;     // more than are seen in that time; servers may name others without end
constexpr uint32_t MANY_CANCELLED = 1024;
constexpr size_t LONGEST_FILE = 4 << 20;     // a hundred times the longest: dozens are kept at a time

// At once, then every 32 ms, and after a while every 128 ms.
constexpr FileRetry RETRY = {.archiveFilesCome = true, .step = 32, .laterStep = 128, .patience = 256};

// Stands for a text that no file has.
constexpr uint8_t EMPTY_RECORD[sizeof(TextRecord)] = {sizeof(TextRecord)};

TextRecord HeaderOf(const uint8_t* record)
{
    TextRecord header;
    MemCopy(&header, record, sizeof(header));
    return header;
}

TextString& CreateString(TextCache& cache, uint32_t language, TextId text)
{
    TextString* string = cache.stringPool.New(text, language);
    cache.strings.Insert(*string);
    return *string;
}

void FreeString(TextCache& cache, TextString& string)
{
    MemFree(string.record);
    while (TextWait* wait = string.waits)
    {
        string.waits = wait->next;
        cache.waitPool.Delete(wait);
    }
    cache.stringPool.Delete(&string);
}

TextFile* FindFile(TextCache& cache, uint32_t language, TextId text)
{
    const TextCache::Group& group = cache.groups[language];
    const uint32_t index = cache.stringsPerFile ? IdNumber(text) / cache.stringsPerFile : 0;
    return index < group.count ? &group.files[index] : nullptr;
}

void SetRecord(TextCache& cache, TextString& string, const uint8_t* record)
{
    cache.MarkUsed(string);
    if (!string.record)
        string.record = static_cast<uint8_t*>(MemAllocCopy(record, HeaderOf(record).size));
    if (string.waits)
        cache.ready.Append(string);
}

// What the file that was loaded has for the text; null when it has gone, or is damaged before that.
const uint8_t* FindRecord(const TextFile& file, TextId text)
{
    const size_t index = IdNumber(text) - IdNumber(file.first);
    return index < file.places.size() ? &file.records[file.places[index]] : nullptr;
}

// Texts that are used or waited for lie between the others, and don't keep them.
void Evict(TextCache& cache)
{
    while (!cache.loaded.IsEmpty() && cache.clock - cache.loaded.First()->lastUse > KEPT_UNUSED)
    {
        TextFile& file = *cache.loaded.PopFirst();
        file.records = std::vector<uint8_t>();     // {} alone would keep the memory
        file.places = std::vector<uint32_t>();
    }
    int evicted = 0;
    for (TextString& string : cache.byUse)
    {
        const bool isOld = cache.clock - string.lastUse > KEPT_UNUSED && evicted < MOST_EVICTIONS;
        if (!isOld && cache.strings.Count() <= MOST_STRINGS)
            return;
        if (string.waits)
            continue;
        FreeString(cache, string);
        ++evicted;
    }
}

// ------------------------------------------------------------------------------------------------------------- loading

// The size of the record that the data begin with; nothing when it is damaged.
std::optional<size_t> ReadRecordSize(std::span<const uint8_t> data)
{
    if (data.size() < sizeof(TextRecord))
        return std::nullopt;
    const TextRecord header = HeaderOf(data.data());
    if (header.size < sizeof(TextRecord) || header.size > data.size() || header.bitsPerCharacter > RECORD_MOST_BITS ||
        8 * (header.size - sizeof(TextRecord)) > RECORD_MOST_CHARACTERS * std::max<size_t>(header.bitsPerCharacter, 1))
        return std::nullopt;
    return header.size;
}

void TextFileTryLoad(TextCache& cache, TextFile& file, TimeMs elapsed)
{
    if (file.file.Look(elapsed) != FileState::READY)
        return;
    TextCacheStoreFile(cache, file, file.file.Take().Bytes());
    file.pending.Unlink();
}

// The load callback may ask for texts, and so change the list.
void LoadPending(TextCache& cache, TimeMs elapsed)
{
    List<TextFile, &TextFile::pending> due;
    due.Splice(nullptr, cache.pending);
    while (TextFile* file = due.First())
    {
        cache.pending.Append(*file);
        TextFileTryLoad(cache, *file, elapsed);
    }
}

// Where a file server doesn't send the texts, they would wait for ever.
void EndCancelled(TextContext& context)
{
    if (context.cancelled < MANY_CANCELLED)
        return;
    context.cancelled = 0;
    for (TextString& string : context.cache.strings)
    {
        for (TextWait** place = &string.waits; TextWait* wait = *place;)
        {
            if (wait->request->proc)
            {
                place = &wait->next;
                continue;
            }
            *place = wait->next;
            if (--wait->request->pending == 0)
                context.free.Append(*wait->request);
            context.cache.waitPool.Delete(wait);
        }
        if (!string.waits)
            string.ready.Unlink();
    }
}

// Each delivery may change the list and the texts in it, so nothing is held over one.
void DeliverReady(TextContext& context)
{
    TextCache& cache = context.cache;
    while (TextString* string = cache.ready.First())
    {
        TextWait* wait = string->waits;
        string->waits = wait->next;
        if (!string->waits)
            cache.ready.Remove(*string);
        TextDecodeRequest& request = *wait->request;
        cache.waitPool.Delete(wait);
        TextDecodeDeliver(context, request, *string);
    }
}
}

TextCache::~TextCache()
{
    for (TextString& string : strings)
        FreeString(*this, string);
}

void TextSetLoadCallback(TextLoadProc proc, uint32_t stringsPerFile)
{
    if (TextContext* context = TextGetContext())
    {
        context->cache.load = proc;
        context->cache.stringsPerFile = stringsPerFile;
    }
}

void TextSetGroupFiles(uint32_t language, std::span<const char16_t* const> names)
{
    TextContext* context = TextGetContext();
    if (!context || !ED_CHECK(language < LANGUAGE_IDS))
        return;
    const uint32_t stringsPerFile = context->cache.stringsPerFile;
    TextCache::Group& group = context->cache.groups[language];
    if (!ED_CHECK(group.count == 0) || !ED_CHECK(stringsPerFile != 0))
        return;

    group.count = static_cast<uint32_t>(names.size());
    group.files = std::make_unique<TextFile[]>(names.size());
    for (uint32_t i = 0; i < group.count; ++i)
    {
        TextFile& file = group.files[i];
        if (names[i])
            file.file = PendingFile(names[i], RETRY, context->cache.load);
        file.language = language;
        file.first = TextId{i * stringsPerFile};
        file.end = file.first + stringsPerFile;
    }
}

void TextUpdate(TimeMs elapsed)
{
    if (TextContext* context = TextGetContext())
        TextCacheUpdate(*context, elapsed);
}

TextString* TextCacheRequest(TextContext& context, TextId text, TextDecodeRequest& request)
{
    TextCache& cache = context.cache;
    const uint32_t language = request.language;
    TextString* string = cache.Find(language, text);
    if (!string)
        string = &CreateString(cache, language, text);
    cache.MarkUsed(*string);
    if (string->record)
        return string;

    TextFile* file = FindFile(cache, language, text);
    if (!file)
    {
        // Servers name texts too, so an unknown one is no mistake of the caller.
        LogPrint(LOG_FAILURE, "No string file of language %u has string %u", language, IdNumber(text));
        SetRecord(cache, *string, EMPTY_RECORD);
        return string;
    }
    if (const uint8_t* record = FindRecord(*file, text))
    {
        cache.MarkUsed(*file);
        SetRecord(cache, *string, record);
        return string;
    }
    string->waits = cache.waitPool.New(string->waits, &request);
    ++request.pending;
    cache.pending.Append(*file);
    return nullptr;
}

void TextCacheStoreFile(TextCache& cache, TextFile& file, std::span<const uint8_t> data)
{
    file.places.clear();
    if (data.size() > LONGEST_FILE)
        data = {};
    size_t next = 0;
    for (TextId text = file.first; text < file.end; text = text + 1)
    {
        const std::optional<size_t> size = ReadRecordSize(data.subspan(next));
        if (!size)
        {
            LogPrint(LOG_FAILURE, "Invalid text string file data at language %u string %u", file.language,
                     IdNumber(text));
            break;
        }
        file.places.push_back(static_cast<uint32_t>(next));
        next += *size;
    }
    file.records.assign(data.begin(), data.begin() + static_cast<ptrdiff_t>(next));
    cache.MarkUsed(file);

    // Nothing can be found behind a damaged record: whoever waits for such texts gets empty ones.
    for (TextId text = file.first; text < file.end; text = text + 1)
        if (TextString* string = cache.Find(file.language, text); string && !string->record)
        {
            const uint8_t* record = FindRecord(file, text);
            SetRecord(cache, *string, record ? record : EMPTY_RECORD);
        }
}

void TextCacheUpdate(TextContext& context, TimeMs elapsed)
{
    context.cache.clock += elapsed;
    EndCancelled(context);
    Evict(context.cache);
    LoadPending(context.cache, elapsed);
    DeliverReady(context);
}

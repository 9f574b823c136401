#include "Win/Clipboard.h"

#include "Win/File.h"
#include "Win/InputInt.h"

#include <cstring>
#include <mutex>
#include <string>
#include <vector>

#include <SDL2/SDL_clipboard.h>
#include <SDL2/SDL_stdinc.h>

struct WinGlobal
{
    std::vector<char> bytes;
};

namespace
{
// The display's clipboard belongs to the thread that has the display. Where there is none, the text stays here, so
// that the program can at least paste what it copied.
struct Board
{
    std::mutex lock;
    bool open = false;
    std::u16string text;
    bool hasText = false;
    HGLOBAL handed = nullptr;     // what GetClipboardData gave out, until the board is closed
};

Board& TheBoard()
{
    static Board* board = new Board;
    return *board;
}

void Refresh(Board& board)
{
    if (!WinHasDisplay())
        return;
    board.hasText = SDL_HasClipboardText();
    char* text = board.hasText ? SDL_GetClipboardText() : nullptr;
    board.text = text ? WinTextFromHost(text) : u"";
    SDL_free(text);
}
}     // namespace

HGLOBAL GlobalAlloc(UINT, size_t size)
{
    return new WinGlobal{std::vector<char>(size)};
}

HGLOBAL GlobalFree(HGLOBAL block)
{
    delete block;
    return nullptr;
}

void* GlobalLock(HGLOBAL block)
{
    return block ? block->bytes.data() : nullptr;
}

BOOL GlobalUnlock(HGLOBAL)
{
    return TRUE;
}

size_t GlobalSize(HGLOBAL block)
{
    return block ? block->bytes.size() : 0;
}

BOOL IsClipboardFormatAvailable(UINT format)
{
    Board& board = TheBoard();
    std::lock_guard guard(board.lock);
    if (!board.open)
        Refresh(board);
    return format == CF_UNICODETEXT && board.hasText;
}

BOOL OpenClipboard(HWND)
{
    Board& board = TheBoard();
    std::lock_guard guard(board.lock);
    if (board.open)
        return FALSE;
    board.open = true;
    Refresh(board);
    return TRUE;
}

BOOL CloseClipboard()
{
    Board& board = TheBoard();
    std::lock_guard guard(board.lock);
    if (!board.open)
        return FALSE;
    GlobalFree(board.handed);
    board.handed = nullptr;
    board.open = false;
    return TRUE;
}

BOOL EmptyClipboard()
{
    Board& board = TheBoard();
    std::lock_guard guard(board.lock);
    if (!board.open)
        return FALSE;
    board.text.clear();
    board.hasText = false;
    if (WinHasDisplay())
        SDL_SetClipboardText("");
    return TRUE;
}

HGLOBAL SetClipboardData(UINT format, HGLOBAL block)
{
    Board& board = TheBoard();
    std::lock_guard guard(board.lock);
    if (!board.open || format != CF_UNICODETEXT || !block)
        return nullptr;
    board.text.assign(block->bytes.size() / sizeof(WCHAR), u'\0');
    memcpy(board.text.data(), block->bytes.data(), board.text.size() * sizeof(WCHAR));
    board.text = board.text.c_str();     // up to its terminator
    board.hasText = true;
    if (WinHasDisplay())
        SDL_SetClipboardText(WinTextToHost(board.text).c_str());
    GlobalFree(board.handed);
    return board.handed = block;
}

HGLOBAL GetClipboardData(UINT format)
{
    Board& board = TheBoard();
    std::lock_guard guard(board.lock);
    if (!board.open || format != CF_UNICODETEXT || !board.hasText)
        return nullptr;
    GlobalFree(board.handed);
    const size_t size = (board.text.size() + 1) * sizeof(WCHAR);
    board.handed = new WinGlobal{std::vector<char>(size)};
    memcpy(board.handed->bytes.data(), board.text.c_str(), size);
    return board.handed;
}

// Libraries of the host that aren't loaded with the program: by a thread while the program starts, or else by the first call
// of one of their functions. They bring fifty others with them, which takes longer than all that the program does until its
// first window; and what is loaded later, as a graphics driver, doesn't look for its symbols in them.
//
// Programs link with these functions in place of the libraries' own. One that is missing here is an undefined reference:
// add it to the list.

#include "Win/Library.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <thread>

#include <dlfcn.h>

// The first call of each function asks this for the real one. The library's name stands behind that of the function.
extern "C" [[gnu::used]] void* WinFindLate(const char* function)
{
    const char* const library = function + std::strlen(function) + 1;
    void* const host = dlopen(library, RTLD_LAZY);
    if (void* const found = host ? dlsym(host, function) : nullptr)
        return found;
    std::fprintf(stderr, "%s\n", dlerror());     // as when a program's libraries are missing
    std::_Exit(127);
}

void WinLoadHostLibraries()
{
    std::thread(
        []
        {
            constexpr const char* AS_NEEDED[] = {"libSDL2-2.0.so.0", "libopenal.so.1", "libfontconfig.so.1",
                                                 "libdbus-1.so.3"};
            for (const char* library : AS_NEEDED)
                dlopen(library, RTLD_LAZY);
        })
        .detach();
}

// A function jumps to the real one, with all that it was called with: so what may hold parameters is kept for it.
asm(R"(
.text
.type WinCallLate, @function
WinCallLate:
    push %rbp
    mov %rsp, %rbp
    .irp register, rdi, rsi, rdx, rcx, r8, r9, rax, r11
    push %\register
    .endr
    sub $128, %rsp
    .irp number, 0, 1, 2, 3, 4, 5, 6, 7
    movups %xmm\number, 16*\number(%rsp)
    .endr
    mov %r10, %rdi
    call WinFindLate
    mov %rax, %r10
    .irp number, 0, 1, 2, 3, 4, 5, 6, 7
    movups 16*\number(%rsp), %xmm\number
    .endr
    add $128, %rsp
    .irp register, r11, rax, r9, r8, rcx, rdx, rsi, rdi, rbp
    pop %\register
    .endr
    mov %r10, (%r11)
    jmp *%r10

.macro late library, functions:vararg
    .irp function, \functions
    .globl \function
    .hidden \function
    .type \function, @function
\function:
    mov 2f(%rip), %r11
    test %r11, %r11
    jz 1f
    jmp *%r11
1:  lea 2f(%rip), %r11
    lea 3f(%rip), %r10
    jmp WinCallLate
    .pushsection .bss
    .balign 8
2:  .skip 8
    .popsection
    .pushsection .rodata
3:  .asciz "\function", "\library"
    .popsection
    .endr
.endm

late libSDL2-2.0.so.0, SDL_CaptureMouse, SDL_CreateColorCursor, SDL_CreateRGBSurfaceWithFormatFrom
late libSDL2-2.0.so.0, SDL_CreateSystemCursor, SDL_CreateWindow, SDL_Delay, SDL_DestroyWindow, SDL_FreeCursor
late libSDL2-2.0.so.0, SDL_FreeSurface, SDL_GL_CreateContext, SDL_GL_DeleteContext, SDL_GL_GetDrawableSize
late libSDL2-2.0.so.0, SDL_GL_MakeCurrent, SDL_GL_SetAttribute, SDL_GL_SetSwapInterval, SDL_GL_SwapWindow
late libSDL2-2.0.so.0, SDL_GetClipboardText, SDL_GetDisplayBounds, SDL_GetDisplayUsableBounds, SDL_GetError
late libSDL2-2.0.so.0, SDL_GetGlobalMouseState, SDL_GetKeyFromScancode, SDL_GetModState, SDL_GetMouseFocus
late libSDL2-2.0.so.0, SDL_GetScancodeFromKey, SDL_GetTicks, SDL_GetWindowData, SDL_GetWindowDisplayIndex
late libSDL2-2.0.so.0, SDL_GetWindowFlags, SDL_GetWindowFromID, SDL_GetWindowPosition, SDL_GetWindowSize
late libSDL2-2.0.so.0, SDL_GetWindowSurface, SDL_GetWindowWMInfo, SDL_HasClipboardText, SDL_HideWindow, SDL_InitSubSystem
late libSDL2-2.0.so.0, SDL_MapRGB, SDL_MaximizeWindow, SDL_MinimizeWindow, SDL_PollEvent, SDL_PumpEvents
late libSDL2-2.0.so.0, SDL_QuitSubSystem, SDL_RaiseWindow, SDL_RestoreWindow, SDL_SetClipboardText, SDL_SetCursor
late libSDL2-2.0.so.0, SDL_SetHint, SDL_SetRelativeMouseMode, SDL_SetWindowAlwaysOnTop, SDL_SetWindowBordered
late libSDL2-2.0.so.0, SDL_SetWindowData, SDL_SetWindowFullscreen, SDL_SetWindowMouseRect, SDL_SetWindowPosition
late libSDL2-2.0.so.0, SDL_SetWindowResizable, SDL_SetWindowSize, SDL_SetWindowTitle, SDL_ShowCursor, SDL_ShowMessageBox
late libSDL2-2.0.so.0, SDL_ShowWindow, SDL_UpdateWindowSurface, SDL_WarpMouseGlobal, SDL_free
late libopenal.so.1, alAuxiliaryEffectSloti, alBufferStorageSOFT, alDeleteAuxiliaryEffectSlots, alDeleteBuffers
late libopenal.so.1, alDeleteEffects, alDeleteFilters, alDeleteSources, alDistanceModel, alDopplerFactor, alEffectf
late libopenal.so.1, alEffectfv, alEffecti, alFilterf, alFilteri, alGenAuxiliaryEffectSlots, alGenBuffers, alGenEffects
late libopenal.so.1, alGenFilters, alGenSources, alGetError, alGetSourcei, alGetString, alListener3f, alListenerf
late libopenal.so.1, alListenerfv, alMapBufferSOFT, alSource3f, alSource3i, alSourcePausev, alSourcePlayv, alSourceStopv
late libopenal.so.1, alSourcef, alSourcei, alUnmapBufferSOFT, alcCloseDevice, alcCreateContext, alcDestroyContext
late libopenal.so.1, alcGetCurrentContext, alcGetIntegerv, alcGetString, alcLoopbackOpenDeviceSOFT, alcMakeContextCurrent
late libopenal.so.1, alcOpenDevice, alcProcessContext, alcRenderSamplesSOFT, alcSuspendContext
late libX11.so.6, XMoveResizeWindow, XMoveWindow, XSetClassHint, XSetErrorHandler, XSetIOErrorHandler, XSetWMNormalHints
late libX11.so.6, XSync
late libxcb.so.1, xcb_change_window_attributes, xcb_connect, xcb_connection_has_error, xcb_disconnect, xcb_flush
late libxcb.so.1, xcb_get_property, xcb_get_property_reply, xcb_get_property_value, xcb_get_property_value_length
late libxcb.so.1, xcb_get_setup, xcb_intern_atom, xcb_intern_atom_reply, xcb_poll_for_event, xcb_query_keymap
late libxcb.so.1, xcb_query_keymap_reply, xcb_send_event, xcb_setup_roots_iterator
late libdbus-1.so.3, dbus_bus_set_unique_name, dbus_connection_close, dbus_connection_get_unix_fd
late libdbus-1.so.3, dbus_connection_open_private, dbus_connection_pop_message, dbus_connection_read_write
late libdbus-1.so.3, dbus_connection_send, dbus_connection_set_exit_on_disconnect, dbus_connection_unref
late libdbus-1.so.3, dbus_message_append_args, dbus_message_get_member, dbus_message_get_reply_serial
late libdbus-1.so.3, dbus_message_get_type, dbus_message_has_path, dbus_message_has_sender
late libdbus-1.so.3, dbus_message_iter_get_arg_type, dbus_message_iter_get_basic, dbus_message_iter_init
late libdbus-1.so.3, dbus_message_iter_next, dbus_message_iter_recurse, dbus_message_new_method_call
late libdbus-1.so.3, dbus_message_set_no_reply, dbus_message_unref
late libfontconfig.so.1, FcConfigSubstitute, FcDefaultSubstitute, FcFontMatch, FcPatternAddBool, FcPatternAddInteger
late libfontconfig.so.1, FcPatternAddString, FcPatternCreate, FcPatternDestroy, FcPatternGetInteger, FcPatternGetString
late libfreetype.so.6, FT_Done_Face, FT_Init_FreeType, FT_Load_Char, FT_New_Face, FT_Request_Size
late libjpeg.so.62, jpeg_CreateCompress, jpeg_destroy_compress, jpeg_finish_compress, jpeg_mem_dest, jpeg_set_defaults
late libjpeg.so.62, jpeg_set_quality, jpeg_start_compress, jpeg_std_error, jpeg_write_scanlines
)");

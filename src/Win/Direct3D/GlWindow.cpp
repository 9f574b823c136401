#include "Win/Direct3D/GlContext.h"
#include "Win/WindowInt.h"

#include <SDL2/SDL.h>

#include <utility>

namespace
{
class DisplayContext final : public GlContext
{
public:
    static std::unique_ptr<GlContext> Create(std::string& missing)
    {
        if (!WinVideoStart(&missing))
            return nullptr;
        auto context = std::unique_ptr<DisplayContext>(new DisplayContext);     // has the display now
        if (context->Open())
            return context;
        missing = std::string("the display offers no OpenGL 3.3: ") + SDL_GetError();
        return nullptr;
    }

    ~DisplayContext() override
    {
        if (!TakeDisplay())
            return;     // another thread has it: the rest goes with the program
        LeaveThread();
        if (m_context)
            SDL_GL_DeleteContext(m_context);
        if (m_keeper)
            SDL_DestroyWindow(m_keeper);
        WinVideoStop();
    }

    void Rest() override
    {
        LeaveThread();
        if (std::exchange(m_hasDisplay, false))
            WinVideoStop();
    }

    bool ShowsWindows() const override { return true; }

    SIZE BeginPicture(HWND window, int interval) override
    {
        SDL_Window* host = WinHostWindow(window);
        if (!host || SDL_GL_MakeCurrent(host, m_context) != 0)
        {
            Activate();
            return {};
        }
        if (m_interval != interval)
        {
            m_interval = interval;
            SDL_GL_SetSwapInterval(interval);     // drivers may refuse: then pictures come as they are ready
        }
        SIZE size{};
        SDL_GL_GetDrawableSize(host, &size.cx, &size.cy);
        return size;
    }

    // The context stays with the window: software renderers give up its picture when it leaves, and make a new one for
    // every frame.
    void EndPicture(HWND window) override { SDL_GL_SwapWindow(WinHostWindow(window)); }

private:
    bool Open()
    {
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
        m_keeper = SDL_CreateWindow("", 0, 0, 1, 1, SDL_WINDOW_HIDDEN | SDL_WINDOW_OPENGL);
        m_context = m_keeper ? SDL_GL_CreateContext(m_keeper) : nullptr;
        return m_context && Activate();
    }

    bool Activate() override
    {
        if (!TakeDisplay() || SDL_GL_MakeCurrent(m_keeper, m_context) != 0)
            return false;
        s_current = this;
        return true;
    }

    bool TakeDisplay() { return m_hasDisplay = m_hasDisplay || WinVideoStart(); }

    void LeaveThread()
    {
        if (s_current != this)
            return;
        SDL_GL_MakeCurrent(nullptr, nullptr);
        s_current = nullptr;
    }

    bool m_hasDisplay = true;
    SDL_Window* m_keeper = nullptr;
    SDL_GLContext m_context = nullptr;
    int m_interval = -1;
};
}

std::unique_ptr<GlContext> GlCreateWithDisplay(std::string& missing)
{
    return DisplayContext::Create(missing);
}

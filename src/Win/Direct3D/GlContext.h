// The OpenGL context that a Direct3D device draws with: one a device, used only on the device's thread. The first device
// gets the one that told what the adapter can do.
//
// It outlives the game's window. Where there is a display, a hidden window of its own keeps it; elsewhere it has none
// (surfaceless EGL) and everything works but showing pictures.
#pragma once

#include "Win/Types.h"

#include <epoxy/gl.h>

#include <memory>
#include <string>

struct GlLimits
{
    std::string renderer;
    GLint samples = 0;
    GLint size = 0;              // the longest edge that textures, cubes and surfaces can all have
    GLfloat anisotropy = 1;      // 1: none
    bool isSoftware = false;     // the processor draws
};

class GlContext
{
public:
    // Null when OpenGL can't do what is needed; then missing says what.
    static std::unique_ptr<GlContext> Create(std::string& missing);

    virtual ~GlContext() = default;
    GlContext(const GlContext&) = delete;
    GlContext& operator=(const GlContext&) = delete;

    // Makes it the thread's current context. Every call into OpenGL stands behind one of these.
    void Use()
    {
        if (s_current != this)
            Activate();
    }

    // Until somebody wakes it, on any thread, it keeps neither the thread nor the display. It may fail to wake while another
    // thread has the display.
    virtual void Rest() = 0;
    bool Wake() { return Activate(); }

    const GlLimits& Limits() const { return m_limits; }
    virtual bool ShowsWindows() const { return false; }

    // Between these two framebuffer 0 is the window's own picture, which EndPicture shows. The interval is the least
    // number of screen refreshes from one to the next. Answers the picture's size: none when the window has gone.
    virtual SIZE BeginPicture(HWND, int /*interval*/) { return {}; }
    virtual void EndPicture(HWND) {}

    // The window that shows pictures takes the context from its thread when it ends: the next Use gives it back.
    static void OnWindowEnds() { s_current = nullptr; }

protected:
    GlContext() = default;
    virtual bool Activate() = 0;     // sets s_current

    static thread_local GlContext* s_current;

private:
    bool ReadLimits(std::string& missing);

    GlLimits m_limits;
};

// With the hidden window. Null without a display; null with a reason when it can't be opened or has no OpenGL.
std::unique_ptr<GlContext> GlCreateWithDisplay(std::string& missing);

#include "Win/Direct3D/GlContext.h"

#include <epoxy/egl.h>

#include <algorithm>
#include <limits>

thread_local GlContext* GlContext::s_current = nullptr;

namespace
{
constexpr int GL_VERSION_NEEDED = 33;
constexpr const char* EXTENSIONS_NEEDED[] = {
    "GL_ARB_clip_control",          // depth from 0 to 1
    "GL_ARB_ES2_compatibility",     // textures of 5, 6 and 5 bits
    "GL_EXT_texture_compression_s3tc",
};

class SurfacelessContext final : public GlContext
{
public:
    static std::unique_ptr<GlContext> Create(std::string& missing)
    {
        auto context = std::unique_ptr<SurfacelessContext>(new SurfacelessContext);
        if (!context->Open())
        {
            missing = "no display, and EGL offers no OpenGL 3.3 without one";
            return nullptr;
        }
        return context;
    }

    ~SurfacelessContext() override
    {
        if (!m_context)
            return;
        Rest();
        eglDestroyContext(m_display, m_context);
    }

    void Rest() override
    {
        if (s_current != this)
            return;
        eglMakeCurrent(m_display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
        s_current = nullptr;
    }

private:
    // The EGL display is shared by all contexts of the process and stays open.
    bool Open()
    {
        if (!epoxy_has_egl_extension(EGL_NO_DISPLAY, "EGL_MESA_platform_surfaceless"))
            return false;
        m_display = eglGetPlatformDisplayEXT(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
        if (!m_display || !eglInitialize(m_display, nullptr, nullptr) || !eglBindAPI(EGL_OPENGL_API))
            return false;
        const EGLint wanted[] = {EGL_SURFACE_TYPE, 0, EGL_RENDERABLE_TYPE, EGL_OPENGL_BIT, EGL_NONE};
        EGLConfig config;
        EGLint found = 0;
        if (!eglChooseConfig(m_display, wanted, &config, 1, &found) || !found)
            return false;
        const EGLint version[] = {
            EGL_CONTEXT_MAJOR_VERSION,           3,       EGL_CONTEXT_MINOR_VERSION, 3, EGL_CONTEXT_OPENGL_PROFILE_MASK,
            EGL_CONTEXT_OPENGL_CORE_PROFILE_BIT, EGL_NONE};
        m_context = eglCreateContext(m_display, config, EGL_NO_CONTEXT, version);
        return m_context && Activate();
    }

    bool Activate() override
    {
        if (!eglBindAPI(EGL_OPENGL_API) || !eglMakeCurrent(m_display, EGL_NO_SURFACE, EGL_NO_SURFACE, m_context))
            return false;
        s_current = this;
        return true;
    }

    EGLDisplay m_display = EGL_NO_DISPLAY;
    EGLContext m_context = EGL_NO_CONTEXT;
};
}

std::unique_ptr<GlContext> GlContext::Create(std::string& missing)
{
    std::unique_ptr<GlContext> context = GlCreateWithDisplay(missing);
    if (!context && missing.empty())
        context = SurfacelessContext::Create(missing);
    if (context && !context->ReadLimits(missing))
        context = nullptr;
    return context;
}

bool GlContext::ReadLimits(std::string& missing)
{
    const auto* renderer = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    m_limits.renderer = renderer ? renderer : "unknown";
    m_limits.isSoftware = m_limits.renderer.starts_with("llvmpipe") || m_limits.renderer.starts_with("softpipe");
    if (epoxy_gl_version() < GL_VERSION_NEEDED)
    {
        missing = m_limits.renderer + " lacks OpenGL 3.3";
        return false;
    }
    for (const char* extension : EXTENSIONS_NEEDED)
        if (!epoxy_has_gl_extension(extension))
        {
            missing = m_limits.renderer + " lacks " + extension;
            return false;
        }
    glGetIntegerv(GL_MAX_SAMPLES, &m_limits.samples);
    m_limits.size = std::numeric_limits<GLint>::max();
    for (const GLenum limit : {GL_MAX_TEXTURE_SIZE, GL_MAX_CUBE_MAP_TEXTURE_SIZE, GL_MAX_RENDERBUFFER_SIZE})
    {
        GLint size = 0;
        glGetIntegerv(limit, &size);
        m_limits.size = std::min(m_limits.size, size);
    }
    // In software, one picture may take seconds: the filter walks through all texels of far, flat ground.
    if (!m_limits.isSoftware && epoxy_has_gl_extension("GL_EXT_texture_filter_anisotropic"))
        glGetFloatv(GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT, &m_limits.anisotropy);
    return true;
}

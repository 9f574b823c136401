#include "Base/rtl/Str.h"
#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Win/Library.h"

namespace
{
// The runtime is loaded by name, so that the client starts on machines without it. It stays loaded for those who only
// ask about adapters, until the last device of the layer is gone.
struct Binding
{
    HMODULE library = nullptr;
    IDirect3D9* root = nullptr;
    uint32_t uses = 0;     // devices
};
constinit Binding s_binding;

// A later call goes on where a failed one stopped.
bool Dx9BindCreate()
{
    if (!s_binding.library)
        s_binding.library = LoadLibraryA("d3d9.dll");
    if (!s_binding.library)
        return false;
    const auto create =
        reinterpret_cast<decltype(&Direct3DCreate9)>(GetProcAddress(s_binding.library, "Direct3DCreate9"));
    if (!create)
        return false;
    s_binding.root = create(D3D_SDK_VERSION);
    if (!s_binding.root)
        return false;
    Dx9EnumBuildAdapters(s_binding.root);
    return true;
}

void Dx9BindDestroy()
{
    Dx9EnumFreeAdapters();
    Dx9ReleaseInterface(s_binding.root);
    if (HMODULE library = std::exchange(s_binding.library, nullptr))
        FreeLibrary(library);
}
}

IDirect3D9* Dx9BindGetInterface()
{
    return s_binding.root || Dx9BindCreate() ? s_binding.root : nullptr;
}

bool Dx9BindAcquire()
{
    ++s_binding.uses;
    return Dx9BindGetInterface();
}

void Dx9BindRelease()
{
    if (ED_CHECK(s_binding.uses > 0) && --s_binding.uses == 0)
        Dx9BindDestroy();
}

void Dx9CheckResult(HRESULT result, const char* file, int line)
{
    char text[64];
    StrPrintfA(text, sizeof text, "!FAILED(result), result = 0x%x", static_cast<uint32_t>(result));
    EdAssertFailed(text, EdSourceName(file), line);
}

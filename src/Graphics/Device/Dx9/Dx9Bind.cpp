#include "Base/rtl/Str.h"
#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Win/Direct3D8.h"
#include "Win/Library.h"

const Dx9Version DX9_VERSION_9 = {.number = 9,
                                  .library = "d3d9.dll",
                                  .create = "Direct3DCreate9",
                                  .sdkVersion = D3D_SDK_VERSION,
                                  .caps = 0,
                                  .sharedBufferSize = 0x40000,
                                  .hasPrograms = false,
                                  .unknownValue = 2};
const Dx9Version DX9_VERSION_8 = {.number = 8,
                                  .library = "d3d8.dll",
                                  .create = "Direct3DCreate8",
                                  .sdkVersion = D3D_SDK_VERSION_8,
                                  .caps = DDI_CAP_DIRECT3D_8 | DDI_CAP_BYTE_VERTICES,
                                  .sharedBufferSize = 0x100000,
                                  .hasPrograms = true,
                                  .unknownValue = 1};
const Dx9Version* g_dx9Version = &DX9_VERSION_9;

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
constinit Binding s_bindings[2];     // 9 and 8

Binding& Current()
{
    return s_bindings[g_dx9Version == &DX9_VERSION_8];
}

// A later call goes on where a failed one stopped.
bool Dx9BindCreate()
{
    Binding& binding = Current();
    if (g_dx9Version == &DX9_VERSION_8 && !WIN_HAS_DIRECT3D_8)
        return false;
    if (!binding.library)
        binding.library = LoadLibraryA(g_dx9Version->library);
    if (!binding.library)
        return false;
    const auto create =
        reinterpret_cast<decltype(&Direct3DCreate9)>(GetProcAddress(binding.library, g_dx9Version->create));
    if (!create)
        return false;
    binding.root = create(g_dx9Version->sdkVersion);
    if (!binding.root)
        return false;
    Dx9EnumBuildAdapters(binding.root);
    return true;
}

void Dx9BindDestroy()
{
    Dx9EnumFreeAdapters();
    Dx9ReleaseInterface(Current().root);
    if (HMODULE library = std::exchange(Current().library, nullptr))
        FreeLibrary(library);
}
}

IDirect3D9* Dx9BindGetInterface()
{
    return Current().root || Dx9BindCreate() ? Current().root : nullptr;
}

bool Dx9BindAcquire()
{
    ++Current().uses;
    return Dx9BindGetInterface();
}

void Dx9BindRelease()
{
    if (ED_CHECK(Current().uses > 0) && --Current().uses == 0)
        Dx9BindDestroy();
}

void Dx9CheckResult(HRESULT result, const char* file, int line)
{
    char text[64];
    StrPrintfA(text, sizeof text, "!FAILED(result), result = 0x%x", static_cast<uint32_t>(result));
    EdAssertFailed(text, EdSourceName(file), line);
}

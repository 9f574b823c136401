#include "Graphics/Core/GrMatConst.h"

#include "Base/rtl/Array.h"
#include "Base/rtl/Hash.h"
#include "Base/rtl/Log.h"

#include <string>

namespace
{
struct Constant
{
    std::string name;
    GrMatConst id;
    uint32_t registerCount;
    HashLink byName;

    const char* Name() const { return name.c_str(); }
};

struct Registry
{
    Hash<Constant, &Constant::byName, &Constant::Name, HashByTextA> byName;
    Array<Constant*> byId;     // constants live as long as the program: others keep their ids and names
};

Registry& Constants()
{
    static Registry& registry = *new Registry;
    return registry;
}
}

GrMatConst GrMatConstDefine(const char* name, uint32_t registerCount)
{
    Registry& registry = Constants();
    if (Constant* constant = registry.byName.Find(name))
    {
        if (constant->registerCount != registerCount)
        {
            LogPrint(LOG_FAILURE, "Constant %s already specified as %u registers not %u.", name,
                     constant->registerCount, registerCount);
            constant->registerCount = std::min(constant->registerCount, registerCount);
        }
        return constant->id;
    }

    const auto id = static_cast<GrMatConst>(registry.byId.Count());
    Constant* constant = registry.byId.Add(new Constant{name, id, registerCount, {}});
    registry.byName.Insert(*constant);
    return id;
}

GrMatConst GrMatConstDefineVector(const char* name)
{
    return GrMatConstDefine(name, 1);
}

const char* GrMatConstGetName(GrMatConst constant)
{
    const Array<Constant*>& all = Constants().byId;
    return IdNumber(constant) < all.Count() ? all[IdNumber(constant)]->Name() : "";
}

// What tests call of the system that they are written on, for the compiler that makes them for Windows.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>
#include <string_view>

inline int setenv(const char* name, const char* value, int)
{
    return _putenv_s(name, value);
}
inline int unsetenv(const char* name)
{
    return _putenv_s(name, "");
}

inline std::string WinTextToHost(std::u16string_view text)
{
    const std::u8string bytes = std::filesystem::path(text).u8string();
    return {bytes.begin(), bytes.end()};
}

// Files that name hosts, as the system has one: each line is an address and its names, and # begins a remark.
#pragma once

#include <algorithm>
#include <cctype>
#include <fstream>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

// The addresses of a name, which may be fully qualified: with a dot at its end.
inline std::vector<std::string> WinFindInHosts(const char* file, std::string_view name)
{
    const auto isSame = [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); };
    if (name.ends_with('.'))
        name.remove_suffix(1);
    std::vector<std::string> found;
    std::ifstream hosts(file);
    for (std::string line; std::getline(hosts, line);)
    {
        std::istringstream words(line.substr(0, line.find('#')));
        std::string address;
        words >> address;
        for (std::string known; words >> known;)
            if (std::ranges::equal(known, name, isSame))
            {
                found.push_back(address);
                break;
            }
    }
    return found;
}

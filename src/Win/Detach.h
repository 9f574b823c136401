// Threads beside those of the client, for what would keep it waiting.
#pragma once

#include <system_error>
#include <thread>
#include <utility>

// Starts one for which nobody waits. False when there is none to be had: there are as many as the user may have.
template <typename Body>
bool WinDetach(Body&& body)
try
{
    std::thread(std::forward<Body>(body)).detach();
    return true;
}
catch (const std::system_error&)
{
    return false;
}

// A key on its way through the input method, beside the same call to the same service and nothing else.
#include "../../tests/Support/TestRoot.h"
#include "Support/Figure.h"
#include "Win/InputMethod.h"

#include <atomic>
#include <cstring>
#include <filesystem>
#include <string>
#include <thread>

#include <csignal>
#include <dbus/dbus.h>
#include <sys/wait.h>
#include <unistd.h>

namespace
{
constexpr const char* SERVICE = "org.freedesktop.portal.IBus";
constexpr const char* CONTEXT_PATH = "/org/freedesktop/IBus/InputContext_1";

DBusConnection* Join(const std::string& address)
{
    DBusConnection* bus = nullptr;
    while (!bus)
        bus = dbus_connection_open_private(address.c_str(), nullptr);
    dbus_connection_set_exit_on_disconnect(bus, FALSE);
    Require(dbus_bus_register(bus, nullptr), "the bus");
    return bus;
}

// A bus with an input method that leaves every key as it is.
class Service
{
public:
    Service()
    {
        m_daemon = fork();
        if (m_daemon == 0)
        {
            const std::string listen = "--address=" + Address();
            execl("/usr/bin/dbus-daemon", "dbus-daemon", "--session", "--nofork", "--nopidfile", listen.c_str(),
                  nullptr);
            _exit(1);
        }
        m_bus = Join(Address());
        dbus_bus_request_name(m_bus, SERVICE, 0, nullptr);
        m_thread = std::thread(
            [this]
            {
                while (!m_ends)
                {
                    dbus_connection_read_write(m_bus, 5);
                    while (DBusMessage* message = dbus_connection_pop_message(m_bus))
                        Answer(message);
                }
            });
    }
    ~Service()
    {
        m_ends = true;
        m_thread.join();
        dbus_connection_close(m_bus);
        dbus_connection_unref(m_bus);
        kill(m_daemon, SIGTERM);
        waitpid(m_daemon, nullptr, 0);
        std::filesystem::remove_all(m_folder);
    }
    std::string Address() const { return "unix:path=" + (m_folder / "bus").string(); }

private:
    void Answer(DBusMessage* message)
    {
        if (dbus_message_get_type(message) == DBUS_MESSAGE_TYPE_METHOD_CALL && !dbus_message_get_no_reply(message))
        {
            const bool isKey = dbus_message_has_member(message, "ProcessKeyEvent");
            const bool isContext = dbus_message_has_member(message, "CreateInputContext");
            DBusMessage* answer = isKey || isContext ? dbus_message_new_method_return(message)
                                                     : dbus_message_new_error(message, DBUS_ERROR_NOT_SUPPORTED, "");
            const dbus_bool_t eaten = FALSE;
            if (isKey)
                dbus_message_append_args(answer, DBUS_TYPE_BOOLEAN, &eaten, DBUS_TYPE_INVALID);
            else if (isContext)
                dbus_message_append_args(answer, DBUS_TYPE_OBJECT_PATH, &CONTEXT_PATH, DBUS_TYPE_INVALID);
            dbus_connection_send(m_bus, answer, nullptr);
            dbus_message_unref(answer);
        }
        dbus_message_unref(message);
    }

    const std::filesystem::path m_folder = MakeTestFolder();
    pid_t m_daemon;
    DBusConnection* m_bus;
    std::thread m_thread;
    std::atomic<bool> m_ends = false;
};
}

BENCH(KeyThroughInputMethod)
{
    constexpr int SCAN_A = 0x1E, A_LONG_TIME_MS = 60'000;
    Service service;
    setenv("DBUS_SESSION_BUS_ADDRESS", service.Address().c_str(), true);
    WinInject::MethodPatience(A_LONG_TIME_MS);
    const WNDCLASSW windowClass = {.lpfnWndProc = DefWindowProcW, .lpszClassName = u"Typing"};
    RegisterClassW(&windowClass);
    const HWND window = CreateWindowExW(0, u"Typing", u"", WS_POPUP, 0, 0, 64, 64, 0, nullptr, nullptr, nullptr);
    ImmAssociateContext(window, ImmCreateContext());
    WinInject::Focus(window, true);
    MSG message = {};
    while (!WinMethodIsOpen())
        PeekMessage(&message, 0, 0, 0, PM_REMOVE);

    DBusConnection* const bus = Join(service.Address());
    const auto call = [bus]
    {
        const dbus_uint32_t words[] = {'a', SCAN_A, 0};
        DBusMessage* key =
            dbus_message_new_method_call(SERVICE, CONTEXT_PATH, "org.freedesktop.IBus.InputContext", "ProcessKeyEvent");
        dbus_message_append_args(key, DBUS_TYPE_UINT32, &words[0], DBUS_TYPE_UINT32, &words[1], DBUS_TYPE_UINT32,
                                 &words[2], DBUS_TYPE_INVALID);
        DBusMessage* answer = dbus_connection_send_with_reply_and_block(bus, key, A_LONG_TIME_MS, nullptr);
        Require(answer, "the call");
        dbus_message_unref(answer);
        dbus_message_unref(key);
    };
    const auto type = [&]
    {
        WinInject::Key(window, SCAN_A, true);
        WinInject::Text(window, u"a");
        while (!PeekMessage(&message, 0, WM_KEYDOWN, WM_KEYDOWN, PM_REMOVE))
            std::this_thread::yield();     // the service needs a processor, too
        message = {};
    };
    CompareSpeed("A key through the input method, beside the bare call", 1 / 1.5, type, call);
    dbus_connection_close(bus);
    dbus_connection_unref(bus);
    DestroyWindow(window);
}

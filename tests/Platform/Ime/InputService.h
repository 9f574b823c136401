// A desktop's input method as a test plays it: a message bus of its own, and a service on it that does what a script
// says with each key.
#pragma once

#include "Support/ChildProcess.h"
#include "Win/File.h"

#include <atomic>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <thread>

#include <dbus/dbus.h>

class InputService
{
public:
    struct Key
    {
        uint32_t symbol, code, state;
    };
    struct Mark
    {
        uint32_t type, start, end;
    };
    // Whether the key is eaten. Symbol 0 asks the method to forget what it has.
    using Script = std::function<bool(InputService& service, const Key& key)>;

    InputService(std::string engine, std::string language, Script script)
        : m_engine(std::move(engine)), m_language(std::move(language)), m_script(std::move(script))
    {
        const std::string socket = (m_folder / "bus").string();
        m_daemon.emplace(std::vector<std::string>{"/usr/bin/dbus-daemon", "--session", "--nofork", "--nopidfile",
                                                  "--address=unix:path=" + socket});
        while (!std::filesystem::exists(socket))
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        setenv("DBUS_SESSION_BUS_ADDRESS", ("unix:path=" + socket).c_str(), true);
        while (!m_bus)
            m_bus = dbus_connection_open_private(("unix:path=" + socket).c_str(), nullptr);
        EXPECT_TRUE(dbus_bus_register(m_bus, nullptr));
        dbus_connection_set_exit_on_disconnect(m_bus, FALSE);
        dbus_bus_request_name(m_bus, "org.freedesktop.portal.IBus", 0, nullptr);
        m_thread = std::thread(&InputService::Run, this);
    }
    ~InputService()
    {
        m_ends = true;
        m_thread.join();
        dbus_connection_close(m_bus);
        dbus_connection_unref(m_bus);
        unsetenv("DBUS_SESSION_BUS_ADDRESS");
        m_daemon.reset();
        std::filesystem::remove_all(m_folder);
    }

    // While it sleeps, calls wait, as those of a stopped program do.
    void Sleep(bool sleeps) { m_sleeps = sleeps; }
    // Takes up those that wait in another order than they came in, as services do that have a thread for each.
    void Mix() { m_mixes = true; }
    int Calls(const std::string& method)
    {
        const std::lock_guard guard(m_lock);
        return m_calls[method];
    }

    // Of the script: what the method shows.
    void Preedit(const std::u16string& text, uint32_t caret, std::vector<Mark> marks = {})
    {
        Signal signal("UpdatePreeditText");
        AddText(&signal.place, text, marks);
        Add(&signal.place, DBUS_TYPE_UINT32, caret);
        Add(&signal.place, DBUS_TYPE_BOOLEAN, dbus_bool_t{!text.empty()});
        Send(signal);
    }
    void Commit(const std::u16string& text)
    {
        Signal signal("CommitText");
        AddText(&signal.place, text, {});
        Send(signal);
    }
    void Auxiliary(const std::u16string& text)
    {
        Signal signal("UpdateAuxiliaryText");
        AddText(&signal.place, text, {});
        Add(&signal.place, DBUS_TYPE_BOOLEAN, dbus_bool_t{!text.empty()});
        Send(signal);
    }
    void Candidates(const std::vector<std::u16string>& texts, uint32_t pageSize, uint32_t selected)
    {
        Signal signal("UpdateLookupTable");
        Object(&signal.place, "IBusLookupTable",
               [&](DBusMessageIter* fields)
               {
                   Add(fields, DBUS_TYPE_UINT32, pageSize);
                   Add(fields, DBUS_TYPE_UINT32, selected);
                   Add(fields, DBUS_TYPE_BOOLEAN, dbus_bool_t{TRUE});
                   Add(fields, DBUS_TYPE_BOOLEAN, dbus_bool_t{FALSE});
                   Add(fields, DBUS_TYPE_INT32, dbus_int32_t{0});
                   Within(fields, DBUS_TYPE_ARRAY, "v",
                          [&](DBusMessageIter* list)
                          {
                              for (const std::u16string& text : texts)
                                  AddText(list, text, {});
                          });
                   Within(fields, DBUS_TYPE_ARRAY, "v", [](DBusMessageIter*) {});
               });
        Add(&signal.place, DBUS_TYPE_BOOLEAN, dbus_bool_t{!texts.empty()});
        Send(signal);
    }
    void Nonsense()
    {
        Signal signal("CommitText");
        Add(&signal.place, DBUS_TYPE_UINT32, uint32_t{7});
        Send(signal);
    }
    void Forward(const Key& key)
    {
        Signal signal("ForwardKeyEvent");
        for (const uint32_t word : {key.symbol, key.code, key.state})
            Add(&signal.place, DBUS_TYPE_UINT32, word);
        Send(signal);
    }

private:
    static constexpr const char* CONTEXT = "/org/freedesktop/IBus/InputContext_1";

    struct Signal
    {
        explicit Signal(const char* name)
            : message(dbus_message_new_signal(CONTEXT, "org.freedesktop.IBus.InputContext", name))
        {
            dbus_message_iter_init_append(message, &place);
        }
        DBusMessage* message;
        DBusMessageIter place;
    };

    template <typename T>
    static void Add(DBusMessageIter* place, int type, T value)
    {
        dbus_message_iter_append_basic(place, type, &value);
    }
    template <typename Fill>
    static void Within(DBusMessageIter* place, int type, const char* signature, Fill fill)
    {
        DBusMessageIter inner;
        dbus_message_iter_open_container(place, type, signature, &inner);
        fill(&inner);
        dbus_message_iter_close_container(place, &inner);
    }
    template <typename Fill>
    static void Object(DBusMessageIter* place, const char* name, Fill fill)
    {
        const std::string_view kind = name;
        const char* signature = kind == "IBusText"          ? "(sa{sv}sv)"
                                : kind == "IBusAttrList"    ? "(sa{sv}av)"
                                : kind == "IBusAttribute"   ? "(sa{sv}uuuu)"
                                : kind == "IBusLookupTable" ? "(sa{sv}uubbiavav)"
                                                            : "(sa{sv}ssss)";
        Within(place, DBUS_TYPE_VARIANT, signature,
               [&](DBusMessageIter* variant)
               {
                   Within(variant, DBUS_TYPE_STRUCT, nullptr,
                          [&](DBusMessageIter* fields)
                          {
                              Add(fields, DBUS_TYPE_STRING, name);
                              Within(fields, DBUS_TYPE_ARRAY, "{sv}", [](DBusMessageIter*) {});
                              fill(fields);
                          });
               });
    }
    static void AddText(DBusMessageIter* place, const std::u16string& text, const std::vector<Mark>& marks)
    {
        const std::string plain = WinTextToHost(text);
        Object(place, "IBusText",
               [&](DBusMessageIter* fields)
               {
                   Add(fields, DBUS_TYPE_STRING, plain.c_str());
                   Object(fields, "IBusAttrList",
                          [&](DBusMessageIter* list)
                          {
                              Within(list, DBUS_TYPE_ARRAY, "v",
                                     [&](DBusMessageIter* each)
                                     {
                                         for (const Mark& mark : marks)
                                             Object(
                                                 each, "IBusAttribute",
                                                 [&](DBusMessageIter* words)
                                                 {
                                                     for (const uint32_t word : {mark.type, 0u, mark.start, mark.end})
                                                         Add(words, DBUS_TYPE_UINT32, word);
                                                 });
                                     });
                          });
               });
    }
    void Send(const Signal& signal)
    {
        dbus_connection_send(m_bus, signal.message, nullptr);
        dbus_message_unref(signal.message);
    }

    void Run()
    {
        while (!m_ends)
        {
            dbus_connection_read_write(m_bus, 5);
            std::vector<DBusMessage*> messages;
            while (!m_sleeps && !m_ends)
            {
                DBusMessage* message = dbus_connection_pop_message(m_bus);
                if (!message)
                    break;
                messages.insert(m_mixes ? messages.begin() : messages.end(), message);
            }
            for (DBusMessage* message : messages)
            {
                if (dbus_message_get_type(message) == DBUS_MESSAGE_TYPE_METHOD_CALL)
                    Answer(message);
                dbus_message_unref(message);
            }
        }
    }
    void Answer(DBusMessage* message)
    {
        const std::string method = dbus_message_get_member(message);
        DBusMessage* answer = dbus_message_new_method_return(message);
        DBusMessageIter place;
        dbus_message_iter_init_append(answer, &place);
        if (method == "CreateInputContext")
            Add(&place, DBUS_TYPE_OBJECT_PATH, CONTEXT);
        else if (method == "GetEngine")
            Object(&place, "IBusEngineDesc",
                   [&](DBusMessageIter* fields)
                   {
                       for (const char* text : {m_engine.c_str(), "", "", m_language.c_str()})
                           Add(fields, DBUS_TYPE_STRING, text);
                   });
        else if (method == "ProcessKeyEvent")
        {
            constexpr uint32_t RELEASED = 1u << 30;
            Key key = {};
            dbus_message_get_args(message, nullptr, DBUS_TYPE_UINT32, &key.symbol, DBUS_TYPE_UINT32, &key.code,
                                  DBUS_TYPE_UINT32, &key.state, DBUS_TYPE_INVALID);
            Add(&place, DBUS_TYPE_BOOLEAN, dbus_bool_t{!(key.state & RELEASED) && m_script(*this, key)});
        }
        else if (method == "Reset")
            m_script(*this, {});
        if (!dbus_message_get_no_reply(message))
            dbus_connection_send(m_bus, answer, nullptr);
        dbus_message_unref(answer);
        const std::lock_guard guard(m_lock);
        ++m_calls[method];
    }

    static std::filesystem::path NewFolder()
    {
        std::string name = "/tmp/input-XXXXXX";
        return mkdtemp(name.data());
    }

    const std::filesystem::path m_folder = NewFolder();
    std::optional<ChildProcess> m_daemon;
    DBusConnection* m_bus = nullptr;
    const std::string m_engine, m_language;
    const Script m_script;
    std::thread m_thread;
    std::atomic<bool> m_ends = false;
    std::atomic<bool> m_sleeps = false;
    std::atomic<bool> m_mixes = false;
    std::mutex m_lock;
    std::map<std::string, int> m_calls;
};

// Holds a reference to an object of the core for as long as it lives.
#pragma once

#include <utility>

template <typename T>
class GrRef
{
public:
    GrRef() = default;
    explicit GrRef(T* object) : m_object(object)
    {
        if (m_object)
            m_object->AddRef();
    }
    GrRef(const GrRef& other) : GrRef(other.m_object) {}
    GrRef(GrRef&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}
    GrRef& operator=(GrRef other) noexcept
    {
        std::swap(m_object, other.m_object);
        return *this;
    }
    ~GrRef()
    {
        if (m_object)
            m_object->Release();
    }

    // Gives the object to the caller, who now owns the reference.
    T* Detach() { return std::exchange(m_object, nullptr); }

    T* Get() const { return m_object; }
    T* operator->() const { return m_object; }
    T& operator*() const { return *m_object; }
    explicit operator bool() const { return m_object; }
    bool operator==(const GrRef&) const = default;

private:
    T* m_object = nullptr;
};

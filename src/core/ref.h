// Handles that share objects by counting.
//   LVRef         any type; the count lives in a cell of its own
//   LVCountedRef  objects that carry their count: descendants of LVRefCounter, or records with a `refCount`
//   LVGuardedRef  the same, counting under the engine's reference mutex when a host has made one
// An object dies with its last handle. Handles are one pointer wide and passed by value.
#pragma once

#include <cstddef>
#include <cstdint>
#include <type_traits>
#include <utility>

#include "core/concurrency.h"

struct LVRefCell {
    int32_t count;
    void* object;
};

// Every empty LVRef points here; never freed.
extern constinit LVRefCell nullRefCell;

template <class T>
class LVRef {
public:
    LVRef() : _cell(&nullRefCell) { ++_cell->count; }
    explicit LVRef(T* object) : _cell(object ? new LVRefCell{1, object} : &nullRefCell)
    {
        if (!object)
            ++_cell->count;
    }
    LVRef(const LVRef& other) : _cell(other._cell) { ++_cell->count; }
    LVRef(LVRef&& other) noexcept : LVRef() { swap(other); }
    ~LVRef() { release(); }

    LVRef& operator=(LVRef other) noexcept
    {
        swap(other);
        return *this;
    }
    void swap(LVRef& other) noexcept { std::swap(_cell, other._cell); }
    void clear() { LVRef().swap(*this); }

    bool isNull() const { return !_cell->object; }
    explicit operator bool() const { return !isNull(); }
    T* get() const { return static_cast<T*>(_cell->object); }
    T* operator->() const { return get(); }
    T& operator*() const { return *get(); }
    bool operator==(const LVRef& other) const { return _cell->object == other._cell->object; }

private:
    void release()
    {
        static_assert(sizeof(T) != 0, "the destructor of an incomplete type would be skipped");
        if (--_cell->count == 0 && _cell != &nullRefCell) {
            delete get();
            delete _cell;
        }
    }

    LVRefCell* _cell;
};

// Base of the objects that carry their own count. A new object has none: its first handle makes it one.
class LVRefCounter {
public:
    LVRefCounter() = default;
    LVRefCounter(const LVRefCounter&) {}
    LVRefCounter& operator=(const LVRefCounter&) { return *this; }
    virtual ~LVRefCounter() = default;

    int32_t refCount = 0;
};

// The two kinds of handles on such objects: Lock is held while a count changes.
template <class T, class Lock>
class CountingRef {
public:
    CountingRef() = default;
    CountingRef(std::nullptr_t) {}
    CountingRef(T* object) : _object(object)
    {
        [[maybe_unused]] const Lock lock{};
        retain();
    }
    CountingRef(const CountingRef& other)
    {
        [[maybe_unused]] const Lock lock{};
        _object = other._object;
        retain();
    }
    CountingRef(CountingRef&& other) noexcept : _object(std::exchange(other._object, nullptr)) {}
    template <class Derived>
    requires std::is_convertible_v<Derived*, T*> CountingRef(const CountingRef<Derived, Lock>& other)
        : CountingRef(other.get())
    {
    }
    ~CountingRef() { release(); }

    CountingRef& operator=(CountingRef other) noexcept
    {
        std::swap(_object, other._object);
        return *this;
    }
    void clear() { release(); }

    bool isNull() const { return !_object; }
    explicit operator bool() const { return _object != nullptr; }
    T* get() const { return _object; }
    T* operator->() const { return _object; }
    T& operator*() const { return *_object; }
    bool operator==(const CountingRef& other) const { return _object == other._object; }

private:
    void retain()
    {
        if (_object)
            ++_object->refCount;
    }
    // The object is destroyed outside the lock: its destructor may release handles of its own.
    void release()
    {
        static_assert(sizeof(T) != 0, "the destructor of an incomplete type would be skipped");
        delete takeLast();
    }
    // The object, when this was its last handle; the handle is empty afterwards.
    T* takeLast()
    {
        [[maybe_unused]] const Lock lock{};
        T* object = std::exchange(_object, nullptr);
        return object && --object->refCount == 0 ? object : nullptr;
    }

    T* _object = nullptr;
};

struct NoRefLock {};

class RefMutexLock : public EngineMutexLock {
public:
    RefMutexLock() : EngineMutexLock(engineRefMutex) {}
};

template <class T>
using LVCountedRef = CountingRef<T, NoRefLock>;

template <class T>
using LVGuardedRef = CountingRef<T, RefMutexLock>;

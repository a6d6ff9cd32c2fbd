// The engine's growable arrays: LVValueArray of plain values, LVOwnedPtrList of objects that it deletes.
// Both grow by half, and end the process when memory runs out.
#pragma once

#include <algorithm>
#include <cassert>
#include <cstddef>
#include <cstdlib>
#include <memory>
#include <new>
#include <utility>

#include "core/fatal_error.h"

// The added 8 lets an empty array grow at all: capacities run 0, 8, 20, 38.
constexpr int grownArrayCapacity(int capacity)
{
    return capacity * 3 / 2 + 8;
}

// All _capacity slots hold constructed objects, not just the first _count, so T needs a default
// constructor and assignment. Slots that are given up are set back to T().
template <class T>
class LVValueArray {
public:
    LVValueArray() = default;
    // Starting from an empty array, append reserves exactly what is needed: a copy of 5 values has
    // a capacity of 5.
    LVValueArray(const LVValueArray& other) { append(other._data.get(), other._count); }
    LVValueArray(LVValueArray&& other) noexcept { swap(other); }
    // The parameter is already a copy or a moved value, so assigning an array to itself does no
    // harm, and the old values go when the parameter is destroyed.
    LVValueArray& operator=(LVValueArray other) noexcept
    {
        swap(other);
        return *this;
    }
    void swap(LVValueArray& other) noexcept
    {
        std::swap(_data, other._data);
        std::swap(_capacity, other._capacity);
        std::swap(_count, other._count);
    }

    int count() const { return _count; }
    int capacity() const { return _capacity; }
    bool isEmpty() const { return _count == 0; }
    T* data() { return _data.get(); }
    const T* data() const { return _data.get(); }
    T& operator[](int index)
    {
        // Checked only in builds that keep assert; elsewhere the caller alone answers for the
        // index.
        assert(index >= 0 && index < _count);
        return _data[size_t(index)];
    }
    const T& operator[](int index) const
    {
        assert(index >= 0 && index < _count);
        return _data[size_t(index)];
    }
    T* begin() { return data(); }
    T* end() { return data() + _count; }
    const T* begin() const { return data(); }
    const T* end() const { return data() + _count; }

    // Taken by value, so an element of this same array can be added: it is copied before reserve
    // gives up the old storage.
    void add(T value)
    {
        if (_count == _capacity)
            reserve(grownArrayCapacity(_capacity));
        _data[size_t(_count++)] = std::move(value);
    }
    void append(const T* values, int count)
    {
        assert(count >= 0);
        std::unique_ptr<T[]> before; // the values may be the array's own
        if (_count + count > _capacity) {
            LVValueArray grown;
            // An empty array gets just the room asked for, others at least the usual growth: 8
            // full slots and 2 more values give max(10, 20) = 20.
            grown.reserve(std::max(_count + count, _count ? grownArrayCapacity(_capacity) : 0));
            // Copied, not moved: `values` may point into the old storage, which must stay intact
            // until the copy_n below has read it. `before` keeps that storage alive until then.
            std::copy(begin(), end(), grown.data());
            before = std::exchange(_data, std::move(grown._data));
            _capacity = grown._capacity;
        }
        std::copy_n(values, count, end());
        _count += count;
    }
    void removeRange(int index, int count)
    {
        assert(index >= 0 && count >= 0 && index + count <= _count);
        // Removing 2 at index 1 from a b c d e moves d and e down, giving a d e. The two slots
        // left over are reset, so they don't hold on to resources. All this relies on the old
        // _count, which is therefore reduced last.
        std::move(begin() + index + count, end(), begin() + index);
        std::fill(end() - count, end(), T());
        _count -= count;
    }
    // Never shrinks. Every new slot is value-initialised, so plain numbers start as 0.
    void reserve(int capacity)
    {
        if (capacity <= _capacity)
            return;
        std::unique_ptr<T[]> grown(new (std::nothrow) T[size_t(capacity)]());
        if (!grown) {
            raiseFatalError(-2, "realloc failed");
            return;
        }
        std::move(begin(), end(), grown.get());
        _data = std::move(grown);
        _capacity = capacity;
    }
    // Gives the storage back as well, so the capacity returns to 0.
    void clear() { LVValueArray().swap(*this); }

private:
    std::unique_ptr<T[]> _data;
    int _capacity = 0;
    int _count = 0;
};

// Declaring the move operations rules out copying, so two lists can't end up deleting the same
// objects.
template <class T>
class LVOwnedPtrList {
public:
    LVOwnedPtrList() = default;
    LVOwnedPtrList(LVOwnedPtrList&& other) noexcept { swap(other); }
    // The objects held so far pass to `other` and live until it is cleared or destroyed.
    LVOwnedPtrList& operator=(LVOwnedPtrList&& other) noexcept
    {
        swap(other);
        return *this;
    }
    ~LVOwnedPtrList() { clear(); }
    void swap(LVOwnedPtrList& other) noexcept
    {
        std::swap(_items, other._items);
        std::swap(_capacity, other._capacity);
        std::swap(_count, other._count);
    }

    int count() const { return _count; }
    int capacity() const { return _capacity; }
    bool isEmpty() const { return _count == 0; }
    // An index outside the list ends the process.
    T* operator[](int index) const { return isInside(index) ? _items[index] : nullptr; }
    T* const* begin() const { return _items; }
    T* const* end() const { return _items + _count; }

    // The list takes the object over; an index outside 0 .. count appends.
    void add(T* object) { insert(_count, object); }
    void insert(int index, T* object)
    {
        if (index < 0 || index > _count)
            index = _count;
        if (_count == _capacity)
            reserve(grownArrayCapacity(_count));
        // The ranges overlap, so the pointers move up starting from the last; from the front, each
        // would overwrite the next one before it was read.
        std::copy_backward(_items + index, _items + _count, _items + _count + 1);
        _items[index] = object;
        ++_count;
    }
    void remove(int index) { delete take(index); }
    // Removes the object without deleting it: the caller owns it now.
    [[nodiscard]] T* take(int index)
    {
        // Null if the error call comes back; remove may delete that without effect.
        if (!isInside(index))
            return nullptr;
        T* object = _items[index];
        std::copy(_items + index + 1, _items + _count, _items + index);
        --_count;
        return object;
    }
    // Leaves the items 0 .. index.
    void dropAfter(int index)
    {
        // dropAfter(2) keeps three items, and any negative index empties the list. The last item
        // goes first, so nothing has to be shifted.
        while (_count > std::max(index + 1, 0))
            remove(_count - 1);
    }
    void clear()
    {
        // The list is made empty before the first object is deleted, so a destructor that reaches
        // back to it finds no half-deleted items. Objects go from last to first.
        T** items = std::exchange(_items, nullptr);
        int count = std::exchange(_count, 0);
        _capacity = 0;
        while (count > 0)
            delete items[--count];
        std::free(items);
    }
    void reserve(int capacity)
    {
        if (capacity <= _capacity)
            return;
        // Bare pointers can be moved as bytes, so the block may be reallocated; this is also why
        // clear uses std::free and not delete[].
        _items = static_cast<T**>(reallocateOrFail(_items, size_t(capacity) * sizeof(T*)));
        _capacity = capacity;
    }

private:
    bool isInside(int index) const
    {
        if (index >= 0 && index < _count)
            return true;
        raiseFatalError(-1, "Unknown fatal error");
        return false;
    }

    T** _items = nullptr;
    int _capacity = 0;
    int _count = 0;
};

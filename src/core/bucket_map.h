// A hash map of chains, for integer and string keys. It starts at the size its owner expects and doubles when full.
#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "core/text/string_classes.h"

// The bucket is this value modulo the bucket count.
inline uint32_t bucketHash(uint32_t key)
{
    return key * 1975317u + 164521u;
}

inline uint32_t bucketHash(int32_t key)
{
    return bucketHash(uint32_t(key));
}

template <class Unit>
uint32_t bucketHash(const BasicString<Unit>& key)
{
    return key.hashCode();
}

template <class Key, class Value>
class LVBucketMap {
public:
    explicit LVBucketMap(int bucketCount = 16) : _buckets(size_t(bucketCount > 0 ? bucketCount : 1)) {}
    LVBucketMap(const LVBucketMap& other) : _buckets(other._buckets.size())
    {
        other.forEach([this](const Key& key, const Value& value) { set(key, value); });
    }
    LVBucketMap(LVBucketMap&& other) noexcept : _buckets(1) { swap(other); }
    LVBucketMap& operator=(LVBucketMap other) noexcept
    {
        swap(other);
        return *this;
    }
    ~LVBucketMap() { clear(); }
    void swap(LVBucketMap& other) noexcept
    {
        std::swap(_buckets, other._buckets);
        std::swap(_count, other._count);
    }

    int count() const { return _count; }
    int bucketCount() const { return int(_buckets.size()); }

    // The stored value, or null; good until its key is removed.
    Value* find(const Key& key)
    {
        Node* node = *linkTo(key);
        return node ? &node->value : nullptr;
    }
    const Value* find(const Key& key) const { return const_cast<LVBucketMap*>(this)->find(key); }
    Value get(const Key& key, const Value& absent = Value()) const
    {
        const Value* value = find(key);
        return value ? *value : absent;
    }
    void set(const Key& key, Value value)
    {
        if (Value* present = find(key)) {
            *present = std::move(value);
            return;
        }
        if (_count >= bucketCount())
            resize(bucketCount() * 2);
        Node*& head = bucketOf(key);
        head = new Node{head, key, std::move(value)};
        ++_count;
    }
    bool remove(const Key& key)
    {
        Node** link = linkTo(key);
        Node* node = *link;
        if (!node)
            return false;
        *link = node->next;
        delete node;
        --_count;
        return true;
    }
    // Keeps the buckets.
    void clear()
    {
        for (Node*& head : _buckets) {
            while (Node* node = head) {
                head = node->next;
                delete node;
            }
        }
        _count = 0;
    }
    void resize(int bucketCount)
    {
        std::vector<Node*> old(size_t(bucketCount > 0 ? bucketCount : 1));
        old.swap(_buckets);
        for (Node* head : old) {
            while (Node* node = head) {
                head = node->next;
                Node*& newHead = bucketOf(node->key);
                node->next = newHead;
                newHead = node;
            }
        }
    }
    // Calls visit(key, value) bucket by bucket; the map must not change meanwhile.
    template <class Visitor>
    void forEach(Visitor visit) const
    {
        for (const Node* node : _buckets) {
            for (; node; node = node->next)
                visit(node->key, node->value);
        }
    }

private:
    struct Node {
        Node* next;
        Key key;
        Value value;
    };

    Node*& bucketOf(const Key& key) { return _buckets[bucketHash(key) % _buckets.size()]; }
    // The pointer that leads to the key's node, or the null one at the end of its chain.
    Node** linkTo(const Key& key)
    {
        Node** link = &bucketOf(key);
        while (*link && !((*link)->key == key))
            link = &(*link)->next;
        return link;
    }

    std::vector<Node*> _buckets;
    int _count = 0;
};

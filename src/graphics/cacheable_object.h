// Base of draw buffers and image sources: an id of its own and a call when it is destroyed, for hosts that keep
// something beside the object.
#pragma once

class CacheableObject {
public:
    using DestroyCallback = void (*)(void* context, int objectId);

    CacheableObject() : _objectId(++lastObjectId) {}
    virtual ~CacheableObject()
    {
        if (_onDestroy)
            _onDestroy(_destroyContext, _objectId);
    }
    CacheableObject(const CacheableObject&) = delete;
    CacheableObject& operator=(const CacheableObject&) = delete;

    int objectId() const { return _objectId; }
    void setDestroyCallback(DestroyCallback callback, void* context)
    {
        _onDestroy = callback;
        _destroyContext = context;
    }

private:
    inline static int lastObjectId = 1;

    DestroyCallback _onDestroy = nullptr;
    void* _destroyContext = nullptr;
    int _objectId;
};

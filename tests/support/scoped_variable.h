// Sets an environment variable for as long as it lives.
#pragma once

#include <cstdlib>
#include <optional>
#include <string>

class ScopedVariable {
public:
    ScopedVariable(const char* name, const std::string& value) : _name(name)
    {
        // Copied, because setenv() below may invalidate the pointer that getenv() returned.
        if (const char* before = getenv(name))
            _before = before;
        setenv(name, value.c_str(), 1);
    }

    ~ScopedVariable()
    {
        // A variable that was unset is removed again, not set to an empty text.
        if (_before)
            setenv(_name, _before->c_str(), 1);
        else
            unsetenv(_name);
    }

    ScopedVariable(const ScopedVariable&) = delete;
    ScopedVariable& operator=(const ScopedVariable&) = delete;

private:
    // The pointer alone is kept, so the name must outlive this object.
    const char* _name;
    std::optional<std::string> _before;
};

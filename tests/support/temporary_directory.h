// A new, empty folder for the files of one test; it goes with everything in it when the test ends.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>
#include <string_view>

class TemporaryDirectory {
public:
    TemporaryDirectory() : _path(std::filesystem::temp_directory_path() / "reader-test-XXXXXX")
    {
        if (!mkdtemp(_path.data()))
            throw std::runtime_error("cannot make a folder " + _path);
    }

    ~TemporaryDirectory()
    {
        std::error_code ignored;
        std::filesystem::remove_all(_path, ignored);
    }

    TemporaryDirectory(const TemporaryDirectory&) = delete;
    TemporaryDirectory& operator=(const TemporaryDirectory&) = delete;

    const std::string& path() const { return _path; } // without a closing "/"
    std::string file(std::string_view name) const { return (_path + "/").append(name); }

private:
    std::string _path;
};

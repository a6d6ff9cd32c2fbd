// Runs the real program on the stand-in for the device's library, in a fresh root, with a script for its input. The
// script's lines are told in platform/dravik/script.h, the device's facts in platform/dravik/environment.h.
//
//     Device device;
//     const std::string book = device.write("/mnt/ext1/Books/a.txt", longText);
//     const ReaderRun run = device.run(book, "shot first\n note turn\n key 25\n shot second");
//     ASSERT_TRUE(run.succeeded());
//     EXPECT_NE(run.shot("first"), run.shot("second"));
//     EXPECT_TRUE(run.after("note turn").logged("soft"));
//
// The same by hand:  printf 'key 25\nshot page.png\n' | DRAVIK_SCRIPT=/dev/stdin ./run BOOK
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "support/temporary_directory.h"

struct Screenshot {
    int width = 0;
    int height = 0;
    std::vector<uint8_t> pixels; // gray, 0 being black

    static Screenshot load(const std::string& pngPath); // empty when it is missing
    uint8_t at(int x, int y) const { return pixels.at(size_t(y) * size_t(width) + size_t(x)); }
    Screenshot part(int x, int y, int partWidth, int partHeight) const;
    int darkPixels() const;
    bool operator==(const Screenshot&) const = default;
};

void PrintTo(const Screenshot& shot, std::ostream* out);

struct ReaderRun {
    int status = 0;               // 128 + the signal that killed it
    std::vector<std::string> log; // the stand-in's
    std::string output;           // standard output and standard error
    std::map<std::string, Screenshot> shots;

    testing::AssertionResult succeeded() const;
    testing::AssertionResult logged(std::string_view start) const; // a line that begins like this
    std::vector<std::string> lines(std::string_view start) const;  // all of them
    // With only the log between a line that begins like this and the next "note".
    ReaderRun after(std::string_view start) const;
    const Screenshot& shot(const std::string& name) const { return shots.at(name); }
};

// A device whose files last from one run to the next. Paths are the device's own: "/mnt/ext1/...", "/dravik.ini",
// "/dictionaries/English.tsv".
class Device {
public:
    Device();

    std::string path(std::string_view devicePath) const { return _folder.file("root").append(devicePath); }
    std::string write(std::string_view devicePath, std::string_view bytes) const; // with its folders; gives path()
    std::string read(std::string_view devicePath) const;
    bool has(std::string_view devicePath) const;

    ReaderRun run(const std::string& book, std::string_view script) const;

    std::map<std::string, std::string> environment; // for the program, beyond the test's own

private:
    TemporaryDirectory _folder;
};

// Packs the program under a version of the test's choice: see tools/make_package.
[[nodiscard]] bool makePackage(const std::string& version, const std::string& folder);

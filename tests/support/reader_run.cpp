/*
 * Starts the program as a child process in a prepared root and gathers its exit status, log,
 * output and screenshots into a ReaderRun. Device owns the root, so files written there last
 * between runs, while each run gets new temporary folders for its script and results. All results
 * are loaded into memory before those folders go, and the checks of ReaderRun then work on the
 * copies.
 */
#include "support/reader_run.h"

#include <fcntl.h>
#include <png.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <sstream>

#include "support/texts.h"

namespace fs = std::filesystem;

namespace {

constexpr int kSignalStatus = 128;
constexpr size_t kShownOutput = 2000;
// Text, because it is handed to the timeout command as an argument. That command exits with 124
// when the time is up, so a run that hangs counts as failed.
constexpr char kLongestRunSeconds[] = "300";

// Gives the exit status.
int execute(std::vector<std::string> command, const std::string& outputPath)
{
    // The pointers lead into the strings of command, which must stay unchanged until the child has
    // started. The list has to end with a null pointer.
    std::vector<char*> arguments;
    for (std::string& word : command)
        arguments.push_back(word.data());
    arguments.push_back(nullptr);

    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    // An empty path leaves the child's output where the test's own goes.
    if (!outputPath.empty()) {
        posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, outputPath.c_str(), O_WRONLY | O_CREAT, 0644);
        // The order matters: standard error becomes a copy of standard output after that was
        // opened on the file, so both write to one file and share its position.
        posix_spawn_file_actions_adddup2(&actions, STDOUT_FILENO, STDERR_FILENO);
    }
    pid_t child;
    int status;
    // posix_spawnp gives 0 on success. Only then is child set and waited for, and only after a
    // successful wait may status be read.
    const bool hasRun = posix_spawnp(&child, arguments[0], &actions, nullptr, arguments.data(), environ) == 0 &&
                        waitpid(child, &status, 0) == child;
    posix_spawn_file_actions_destroy(&actions);
    if (!hasRun)
        throw std::runtime_error("cannot run " + command[0]);
    // A child killed by signal 9 gives 137, as in a shell.
    return WIFEXITED(status) ? WEXITSTATUS(status) : kSignalStatus + WTERMSIG(status);
}

std::vector<std::string> linesOf(const std::string& text)
{
    std::vector<std::string> lines;
    std::istringstream stream(text);
    for (std::string line; std::getline(stream, line);)
        lines.push_back(line);
    return lines;
}

} // namespace

// A file that is missing or can't be decoded gives a shot of 0 x 0, which equals any other empty
// shot.
Screenshot Screenshot::load(const std::string& pngPath)
{
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_file(&image, pngPath.c_str()))
        return {};
    // The format must be chosen between the two calls: the first has read the size from the
    // header, and PNG_IMAGE_SIZE depends on both.
    image.format = PNG_FORMAT_GRAY;
    Screenshot shot{int(image.width), int(image.height), std::vector<uint8_t>(PNG_IMAGE_SIZE(image))};
    // The row stride of 0 packs the rows without gaps, as at() expects.
    return png_image_finish_read(&image, nullptr, shot.pixels.data(), 0, nullptr) ? shot : Screenshot();
}

// The part must lie within the shot, because at() turns column and row into a single index.
Screenshot Screenshot::part(int x, int y, int partWidth, int partHeight) const
{
    Screenshot part{partWidth, partHeight, {}};
    for (int row = y; row < y + partHeight; ++row)
        for (int column = x; column < x + partWidth; ++column)
            part.pixels.push_back(at(column, row));
    return part;
}

int Screenshot::darkPixels() const
{
    return int(std::ranges::count_if(pixels, [](uint8_t gray) { return gray < 128; }));
}

void PrintTo(const Screenshot& shot, std::ostream* out)
{
    *out << shot.width << "x" << shot.height << " with " << shot.darkPixels() << " dark pixels";
}

testing::AssertionResult ReaderRun::succeeded() const
{
    return testing::AssertionResult(status == 0)
           << "status " << status << ", log " << testing::PrintToString(log) << ", output ending in\n"
           << output.substr(output.size() - std::min(output.size(), kShownOutput));
}

testing::AssertionResult ReaderRun::logged(std::string_view start) const
{
    return testing::AssertionResult(!lines(start).empty()) << "the log is " << testing::PrintToString(log);
}

std::vector<std::string> ReaderRun::lines(std::string_view start) const
{
    std::vector<std::string> found = log;
    std::erase_if(found, [start](const std::string& line) { return !line.starts_with(start); });
    return found;
}

// Uses the first line that matches and throws when there is none. The result has the same status
// and output but no shots.
ReaderRun ReaderRun::after(std::string_view start) const
{
    auto first = std::ranges::find_if(log, [start](const std::string& line) { return line.starts_with(start); });
    if (first == log.end())
        throw std::runtime_error("the log has no line " + std::string(start));
    // Stepping past the found line first matters when it is a note itself, since it would
    // otherwise end the range at once. From "note a", "x", "y", "note b" the lines x and y remain.
    const auto end = std::find_if(++first, log.end(), [](const std::string& line) { return line.starts_with("note"); });
    return {status, {first, end}, output, {}};
}

Device::Device()
{
    if (execute({TOOLS_FOLDER "/make_root", BUILD_FOLDER, path("")}, "") != 0)
        throw std::runtime_error("cannot make the root " + path(""));
}

// Returns the path on the host, which is what run() takes as its book.
std::string Device::write(std::string_view devicePath, std::string_view bytes) const
{
    fs::create_directories(fs::path(path(devicePath)).parent_path());
    writeFile(path(devicePath), bytes);
    return path(devicePath);
}

std::string Device::read(std::string_view devicePath) const
{
    return readFile(path(devicePath));
}

bool Device::has(std::string_view devicePath) const
{
    return fs::exists(path(devicePath));
}

ReaderRun Device::run(const std::string& book, std::string_view script) const
{
    const TemporaryDirectory files;
    // Apart from the other files, because everything in this folder is loaded as a screenshot. It
    // is the program's working folder.
    const TemporaryDirectory shots;
    writeFile(files.file("script"), script);

    std::vector<std::string> command{"env",
                                     "--chdir=" + shots.path(),
                                     "DRAVIK_ROOT=" + path(""),
                                     "DRAVIK_SCRIPT=" + files.file("script"),
                                     "DRAVIK_LOG=" + files.file("log"),
                                     "ZRQ_UPDATE_SERVER=",
                                     "ZRQ_ONLINE_PAGE=",
                                     "no_proxy=*"};
    // These come after the settings above, so a test can override them: env lets the last
    // assignment of a name win.
    for (const auto& [name, value] : environment)
        command.push_back(name + "=" + value);
    // From here on the words are the command that env starts. The time limit covers the emulator,
    // if there is one, and the program together.
    command.insert(command.end(), {"timeout", kLongestRunSeconds});
    if (!std::string_view(EMULATOR).empty())
        command.push_back(EMULATOR);
    command.insert(command.end(), {PROGRAM_FILE, book});

    ReaderRun run;
    run.status = execute(command, files.file("output"));
    run.log = linesOf(readFile(files.file("log")));
    run.output = readFile(files.file("output"));
    // Shots are stored under their file names, which is how shot() finds them.
    for (const fs::directory_entry& file : fs::directory_iterator(shots.path()))
        run.shots[file.path().filename()] = Screenshot::load(file.path());
    return run;
}

// False means that the tool ran and failed; if it can't be started at all, execute throws.
bool makePackage(const std::string& version, const std::string& folder)
{
#ifdef __SANITIZE_ADDRESS__
    const std::string program = BUILD_FOLDER "/libdravik.so"; // the instrumented program is too large for a package
#else
    const std::string program = PROGRAM_FILE;
#endif
    return execute(
               {"env", "STRIP=" STRIP, TOOLS_FOLDER "/make_package", program, BUILD_FOLDER "/data", version, folder},
               "") == 0;
}

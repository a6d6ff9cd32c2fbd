/*
 * Runs one download through libcurl's multi interface, so that a poll moves what is ready and
 * returns. start opens the target and the handles, poll drives them, and libcurl passes the data
 * through onData to store, which keeps the limit. Success, failure and cancelling all end in
 * close, which deletes an open file unless _succeeded is set; that flag must therefore be settled
 * first.
 */
#include "net/ota_transfer.h"

#include <cerrno>
#include <cstring>
#include <utility>

#include "net/curl_options.h"

namespace {

constexpr long kSecondsIntoFile = 600;
constexpr long kSecondsIntoMemory = 60;
constexpr long kStalledBytesPerSecond = 128;
constexpr long kStalledSeconds = 30;
constexpr long kFirstErrorStatus = 400;
constexpr char kTooLarge[] = "The server response exceeds the permitted size.";

std::string describeSaveFailure()
{
    return std::string("Could not save the download: ") + strerror(errno);
}

} // namespace

bool OtaTransfer::start(const std::string& url, const std::string& path, uint32_t limit)
{
    // Comes before the new path is stored, because close deletes an unfinished file by the old
    // one.
    close();
    _path = path;
    _limit = limit;
    _body.clear();
    _error.clear();
    _errorBuffer[0] = '\0';
    _received = _total = 0;
    _succeeded = false;

    // Tested before the file is opened, so a rejected address doesn't empty a file that is already
    // there.
    if (!url.starts_with("https://"))
        return fail("An insecure update URL was rejected.");
    if (!path.empty() && !(_file = fopen(path.c_str(), "wbe")))
        return fail(describeSaveFailure());
    if (web::curl()) {
        _easy = web::curl()->easyInit();
        _multi = web::curl()->multiInit();
    }
    if (!_easy || !_multi)
        return fail("Could not initialize the network connection.");
    applyOptions(url);
    if (web::curl()->multiAdd(_multi, _easy) != CURLM_OK)
        return fail("Could not start the network connection.");
    return true;
}

void OtaTransfer::applyOptions(const std::string& url)
{
    web::applyCommonOptions(_easy, url);
    web::curl()->setOption(_easy, CURLOPT_PROTOCOLS_STR, "https");
    web::curl()->setOption(_easy, CURLOPT_REDIR_PROTOCOLS_STR, "https");
    web::curl()->setOption(_easy, CURLOPT_ERRORBUFFER, _errorBuffer);
    web::curl()->setOption(_easy, CURLOPT_WRITEFUNCTION, onData);
    web::curl()->setOption(_easy, CURLOPT_WRITEDATA, this);
    // The open file decides the limit: ten minutes for a file, one for memory.
    web::curl()->setOption(_easy, CURLOPT_TIMEOUT, _file ? kSecondsIntoFile : kSecondsIntoMemory);
    web::curl()->setOption(_easy, CURLOPT_LOW_SPEED_LIMIT, kStalledBytesPerSecond);
    web::curl()->setOption(_easy, CURLOPT_LOW_SPEED_TIME, kStalledSeconds);
    // This works from the length the server announces; store counts the bytes that really come.
    web::curl()->setOption(_easy, CURLOPT_MAXFILESIZE_LARGE, curl_off_t(_limit));
    web::curl()->setOption(_easy, CURLOPT_USERAGENT, "Lorivanter/Quorvel OTA");
}

size_t OtaTransfer::onData(char* data, size_t, size_t count, void* transfer)
{
    return static_cast<OtaTransfer*>(transfer)->store(data, count); // libcurl's items are single bytes
}

// Taking less than was offered ends the transfer.
size_t OtaTransfer::store(const char* data, size_t count)
{
    // With a limit of 1000 and 900 received, 100 more bytes fit and 101 end the transfer. As
    // _received never passes _limit, the difference can't be negative.
    if (count > size_t(_limit - _received)) {
        _error = kTooLarge;
        return 0;
    }
    size_t stored = count;
    if (!_file)
        _body.append(data, count);
    else if ((stored = fwrite(data, 1, count, _file)) != count)
        _error = describeSaveFailure();
    _received += int64_t(stored);
    return stored;
}

bool OtaTransfer::poll()
{
    // A transfer that has ended, or never started, counts as done, so one poll too many does no
    // harm.
    if (!_multi)
        return true;
    int count;
    if (const CURLMcode code = web::curl()->multiPerform(_multi, &count); code != CURLM_OK) {
        fail(web::curl()->multiErrorText(code));
        return true;
    }
    curl_off_t length;
    // libcurl gives -1 for an unknown length, which must not replace the 0 that total() promises.
    if (web::curl()->getInfo(_easy, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length) == CURLE_OK && length > 0)
        _total = length;
    while (const CURLMsg* message = web::curl()->multiReadMessage(_multi, &count)) {
        if (message->msg == CURLMSG_DONE) {
            // The result is passed by value, since finish frees the handles and the message with
            // them; the loop must not go on after that.
            finish(message->data.result);
            return true;
        }
    }
    return false;
}

void OtaTransfer::finish(CURLcode result)
{
    _succeeded = result == CURLE_OK;
    // A text set by store is kept, because libcurl would report no more than a failed write.
    if (!_succeeded && _error.empty())
        _error = describeFailure(result);
    close();
}

// Reads the handle, so it must run before close. The status goes first: a 404 is named as such
// instead of in libcurl's words.
std::string OtaTransfer::describeFailure(CURLcode result) const
{
    long status = 0;
    web::curl()->getInfo(_easy, CURLINFO_RESPONSE_CODE, &status);
    if (status >= kFirstErrorStatus)
        return "The update server returned HTTP " + std::to_string(status) + ".";
    if (result == CURLE_FILESIZE_EXCEEDED)
        return kTooLarge;
    return _errorBuffer[0] ? _errorBuffer : web::curl()->easyErrorText(result);
}

void OtaTransfer::cancel()
{
    fail("Download cancelled.");
}

bool OtaTransfer::fail(const std::string& error)
{
    _succeeded = false;
    _error = error;
    close();
    return false;
}

void OtaTransfer::close()
{
    // The easy handle leaves the multi handle before either is freed, as libcurl requires.
    if (_easy && _multi)
        web::curl()->multiRemove(_multi, _easy);
    if (_easy)
        web::curl()->easyCleanup(std::exchange(_easy, nullptr));
    if (_multi)
        web::curl()->multiCleanup(std::exchange(_multi, nullptr));
    if (!_file)
        return;
    // fclose writes out what is still buffered, so a full disk may show only here; success is then
    // withdrawn and the file deleted below.
    if (fclose(std::exchange(_file, nullptr)) != 0) {
        _succeeded = false;
        _error = "Could not finish saving the download. Check free storage.";
    }
    if (!_succeeded)
        remove(_path.c_str());
}

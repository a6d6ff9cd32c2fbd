// One download of the updater, into memory or into a file. It never blocks: a timer polls it until it is done.
// It speaks only HTTPS, stores no byte beyond its limit, and leaves a file only when that is complete.
#pragma once

#include <curl/curl.h>

#include <cstdint>
#include <cstdio>
#include <string>

class OtaTransfer {
public:
    OtaTransfer() = default;
    ~OtaTransfer() { close(); }
    OtaTransfer(const OtaTransfer&) = delete;
    OtaTransfer& operator=(const OtaTransfer&) = delete;

    // An empty path receives into body().
    [[nodiscard]] bool start(const std::string& url, const std::string& path, uint32_t limit);
    bool poll(); // true when it is done
    void cancel();

    bool succeeded() const { return _succeeded; }
    const std::string& error() const { return _error; } // in words for the person
    const std::string& body() const { return _body; }
    int64_t received() const { return _received; }
    int64_t total() const { return _total; } // 0 while the server has not told it

private:
    static size_t onData(char* data, size_t size, size_t count, void* transfer);
    size_t store(const char* data, size_t count);
    void applyOptions(const std::string& url);
    void finish(CURLcode result);
    std::string describeFailure(CURLcode result) const;
    bool fail(const std::string& error);
    void close();

    CURL* _easy = nullptr;
    CURLM* _multi = nullptr; // null when it is done
    FILE* _file = nullptr;
    std::string _path;
    std::string _body;
    std::string _error;
    uint32_t _limit = 0;
    int64_t _received = 0;
    int64_t _total = 0;
    bool _succeeded = false;
    char _errorBuffer[CURL_ERROR_SIZE] = "";
};

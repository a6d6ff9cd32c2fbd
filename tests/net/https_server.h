// A web server on 127.0.0.1 that speaks real TLS, with a certificate that it makes for itself.
#pragma once

#include <map>
#include <mutex>
#include <string>
#include <thread>

#include "support/temporary_directory.h"

struct ssl_ctx_st;

class HttpsServer {
public:
    struct Answer {
        std::string body = "";
        int status = 200;
        std::string headers = ""; // each with its "\r\n"
        bool tellsLength = true;
        size_t missingBytes = 0; // told, but never sent
        bool stalls = false;     // keeps the connection open behind the body
    };

    // The certificate is for the given subject, by default the server's own address.
    explicit HttpsServer(const char* subject = "IP:127.0.0.1");
    ~HttpsServer();

    void serve(const std::string& path, Answer answer); // every other path is answered with 404
    std::string url(const std::string& path = "") const;
    std::string certificateFile() const { return _folder.file("certificate.pem"); }
    int requestCount(const std::string& path) const;

private:
    void answerConnection(int connection);
    Answer answerTo(const std::string& request);

    TemporaryDirectory _folder;
    ssl_ctx_st* _tls;
    int _listener;
    int _port = 0;
    mutable std::mutex _mutex;
    std::map<std::string, Answer> _answers;
    std::map<std::string, int> _requestCounts;
    std::thread _thread;
};

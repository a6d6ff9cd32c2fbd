/*
 * Runs a small HTTPS server for tests. The constructor makes a self-signed certificate, binds a
 * loopback port that the system picks and starts one thread, which accepts connections and answers
 * them one after another. Each connection carries one request and is then closed. The thread and
 * the test share the answers and the request counts, both guarded by the mutex.
 */
#include "net/https_server.h"

#include <netinet/in.h>
#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <sys/socket.h>
#include <unistd.h>

#include <csignal>

namespace {

constexpr long kHour = 3600;

// Issuer and subject are the same name and the key signs its own certificate, so a client that
// takes the written file as its list of authorities accepts this server.
void giveCertificate(SSL_CTX* tls, const char* subject, const std::string& path)
{
    EVP_PKEY* key = EVP_EC_gen("P-256");
    X509* certificate = X509_new();
    X509_set_version(certificate, X509_VERSION_3);
    X509_gmtime_adj(X509_getm_notBefore(certificate), -kHour);
    X509_gmtime_adj(X509_getm_notAfter(certificate), kHour);
    X509_NAME* name = X509_get_subject_name(certificate);
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const unsigned char*>("test"), -1, -1, 0);
    X509_set_issuer_name(certificate, name);
    X509_EXTENSION* alternativeName = X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, subject);
    X509_add_ext(certificate, alternativeName, -1);
    X509_set_pubkey(certificate, key);
    X509_sign(certificate, key, EVP_sha256());

    BIO* file = BIO_new_file(path.c_str(), "w");
    PEM_write_bio_X509(file, certificate);
    SSL_CTX_use_certificate(tls, certificate);
    SSL_CTX_use_PrivateKey(tls, key);

    // Freeing the BIO also closes the file, so the PEM text is complete before the constructor
    // returns. The context holds its own references to the certificate and key.
    BIO_free(file);
    X509_EXTENSION_free(alternativeName);
    X509_free(certificate);
    EVP_PKEY_free(key);
}

std::string bytesOf(const HttpsServer::Answer& answer)
{
    std::string head =
        "HTTP/1.1 " + std::to_string(answer.status) + " Status\r\nConnection: close\r\n" + answer.headers;
    // With the body "half" and 4 missing bytes the header tells 8. Without a told length, the end
    // of the connection ends the body.
    if (answer.tellsLength)
        head += "Content-Length: " + std::to_string(answer.body.size() + answer.missingBytes) + "\r\n";
    return head + "\r\n" + answer.body;
}

} // namespace

HttpsServer::HttpsServer(const char* subject)
    : _tls(SSL_CTX_new(TLS_server_method())), _listener(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0))
{
    signal(SIGPIPE, SIG_IGN); // clients hang up on what they refuse
    giveCertificate(_tls, subject, certificateFile());

    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    auto* general = reinterpret_cast<sockaddr*>(&address);
    // The port was left at 0, so bind picks a free one and getsockname writes it back into the
    // address.
    if (bind(_listener, general, size) != 0 || listen(_listener, 8) != 0 || getsockname(_listener, general, &size) != 0)
        throw std::runtime_error("cannot listen on 127.0.0.1");
    _port = ntohs(address.sin_port);

    _thread = std::thread([this] {
        // A stalled answer holds up the next clients, as connections are taken in turn.
        for (int connection; (connection = accept4(_listener, nullptr, nullptr, SOCK_CLOEXEC)) >= 0; close(connection))
            answerConnection(connection);
    });
}

HttpsServer::~HttpsServer()
{
    // This wakes the blocked accept4, whose failure ends the loop. Socket and context are released
    // only after the join, because the thread uses them until then. The join also waits for a
    // connection in hand, so a stalled client has to hang up first.
    shutdown(_listener, SHUT_RDWR);
    _thread.join();
    close(_listener);
    SSL_CTX_free(_tls);
}

void HttpsServer::serve(const std::string& path, Answer answer)
{
    const std::lock_guard lock(_mutex);
    _answers[path] = std::move(answer);
}

std::string HttpsServer::url(const std::string& path) const
{
    return "https://127.0.0.1:" + std::to_string(_port) + "/" + path;
}

int HttpsServer::requestCount(const std::string& path) const
{
    const std::lock_guard lock(_mutex);
    return _requestCounts.contains(path) ? _requestCounts.at(path) : 0;
}

void HttpsServer::answerConnection(int connection)
{
    SSL* session = SSL_new(_tls);
    SSL_set_fd(session, connection);
    std::string request;
    char byte;
    // After a failed handshake the request stays empty, so it is neither answered nor counted.
    if (SSL_accept(session) == 1)
        while (!request.ends_with("\r\n\r\n") && SSL_read(session, &byte, 1) == 1)
            request += byte;

    if (request.ends_with("\r\n\r\n")) {
        const Answer answer = answerTo(request);
        const std::string bytes = bytesOf(answer);
        SSL_write(session, bytes.data(), int(bytes.size()));
        if (answer.stalls)
            SSL_read(session, &byte, 1); // until the client hangs up
        SSL_shutdown(session);
    }
    SSL_free(session);
}

HttpsServer::Answer HttpsServer::answerTo(const std::string& request)
{
    // In "GET /told HTTP/1.1" start is 5 and the next space is at 9, which gives "told". Paths are
    // therefore registered without their leading slash.
    const size_t start = request.find('/') + 1;
    const std::string path = request.substr(start, request.find(' ', start) - start);
    const std::lock_guard lock(_mutex);
    ++_requestCounts[path];
    // The answer is returned as a copy, so the lock is not held while it is sent. Unknown paths
    // are counted too.
    return _answers.contains(path) ? _answers.at(path) : Answer{.status = 404};
}

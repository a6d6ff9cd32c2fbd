/*
 * Fetches from local HTTPS servers and checks how transfers and page fetches end when the answer
 * is whole, too large, cut short, redirected or stalled, or comes from a server that is not
 * trusted. The fixture points environment variables at its own folder and at its server's
 * certificate, and then drives one transfer object through start and poll. Its download helper
 * runs a transfer to the end and checks that success, error text and file agree.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "net/https_server.h"
#include "net/ota_transfer.h"
#include "net/page_fetch.h"
#include "support/scoped_variable.h"
#include "support/texts.h"

using namespace std::chrono_literals;

namespace {

constexpr uint32_t kLimit = 100'000;

class Transfers : public testing::Test {
protected:
    // Gives the error. A failure must leave no file.
    std::string download(const std::string& url)
    {
        // When start refuses, the error is already set and there is nothing to poll.
        if (_transfer.start(url, _file, kLimit))
            finish();
        EXPECT_EQ(_transfer.succeeded(), _transfer.error().empty());
        EXPECT_EQ(_transfer.succeeded(), std::filesystem::exists(_file));
        return _transfer.error();
    }

    void finish()
    {
        // A true poll means that the transfer has ended, well or badly.
        while (!_transfer.poll())
            std::this_thread::sleep_for(1ms);
    }

    HttpsServer _server;
    TemporaryDirectory _folder;
    const std::string _file = _folder.file("download");
    // The variables come after the server and the folder that supply their values, and before the
    // transfer. Members are destroyed in reverse, so the transfer goes first and the server last.
    ScopedVariable _root{"DRAVIK_ROOT", _folder.path()};
    ScopedVariable _trust{"SSL_CERT_FILE", _server.certificateFile()};
    ScopedVariable _direct{"no_proxy", "*"};
    OtaTransfer _transfer;
};

TEST_F(Transfers, TakeExactlyTheLimitIntoAFileOrIntoMemory)
{
    // 99,997 zero bytes and "end" make exactly 100,000. The zeros would expose code that treats
    // the body as a C string, and the tail shows that the last bytes arrive.
    const std::string body = std::string(kLimit - 3, '\0') + "end";
    _server.serve("told", {.body = body});
    _server.serve("untold", {.body = body, .tellsLength = false});
    _server.serve("moved", {.status = 302, .headers = "Location: /told\r\n"});

    EXPECT_EQ(download(_server.url("moved")), "");
    EXPECT_EQ(readFile(_file), body);
    EXPECT_EQ(_transfer.total(), kLimit);

    // An empty file name keeps the body in memory. The file of the earlier download is left alone,
    // as the last check shows.
    ASSERT_TRUE(_transfer.start(_server.url("untold"), "", kLimit));
    finish();
    EXPECT_TRUE(_transfer.succeeded());
    EXPECT_EQ(_transfer.body(), body);
    EXPECT_EQ(_transfer.received(), kLimit);
    // No length was told, so the total stays 0 although the whole body has come.
    EXPECT_EQ(_transfer.total(), 0);
    EXPECT_TRUE(std::filesystem::exists(_file));
}

TEST_F(Transfers, TellEveryFailureAndLeaveNoFile)
{
    // One byte above the limit, once with a length that gives it away and once without, where only
    // counting the received bytes can tell.
    _server.serve("told", {.body = std::string(kLimit + 1, 'x')});
    _server.serve("untold", {.body = std::string(kLimit + 1, 'x'), .tellsLength = false});
    _server.serve("cut", {.body = "half", .missingBytes = 4});
    _server.serve("plain", {.status = 302, .headers = "Location: http://127.0.0.1:1/\r\n"});
    _server.serve("round", {.status = 302, .headers = "Location: /round\r\n"});

    EXPECT_EQ(download("http://127.0.0.1:1/"), "An insecure update URL was rejected.");
    EXPECT_EQ(download(_server.url("missing")), "The update server returned HTTP 404.");
    EXPECT_EQ(download(_server.url("told")), "The server response exceeds the permitted size.");
    EXPECT_EQ(download(_server.url("untold")), "The server response exceeds the permitted size.");
    EXPECT_LE(_transfer.received(), kLimit);
    EXPECT_NE(download(_server.url("cut")), "");
    // The redirect leads from HTTPS to plain HTTP, and the error has to name that scheme.
    EXPECT_NE(download(_server.url("plain")).find("\"http\""), std::string::npos) << _transfer.error();
    EXPECT_NE(download(_server.url("round")), "");
    // The first request and five followed redirects make 6.
    EXPECT_EQ(_server.requestCount("round"), 6);

    // The parent folder does not exist, so start itself fails.
    EXPECT_FALSE(_transfer.start(_server.url("cut"), _folder.file("no/folder"), kLimit));
    EXPECT_EQ(_transfer.error(), "Could not save the download: No such file or directory");
}

TEST_F(Transfers, SpeakOnlyToATrustedServerOfThatName)
{
    HttpsServer stranger;
    HttpsServer ofAnotherName("DNS:elsewhere.invalid");
    for (HttpsServer* server : {&stranger, &ofAnotherName}) {
        const ScopedVariable trust("SSL_CERT_FILE", (server == &stranger ? _server : *server).certificateFile());
        server->serve("a", {.body = "a"});
        EXPECT_NE(download(server->url("a")).find("certificate"), std::string::npos) << _transfer.error();
        EXPECT_EQ(web::getPage(server->url("a")), "");
        // The handshake breaks off before a path is sent, so the server has counted nothing.
        EXPECT_EQ(server->requestCount("a"), 0);
    }
}

TEST_F(Transfers, DoNotWaitForASlowServerAndCanBeCancelled)
{
    // Ten bytes are told and five sent, then the server waits for the client to hang up. A poll
    // that blocked for more data would hang here.
    _server.serve("slow", {.body = "start", .missingBytes = 5, .stalls = true});
    ASSERT_TRUE(_transfer.start(_server.url("slow"), _file, kLimit));
    while (_transfer.received() < 5)
        ASSERT_FALSE(_transfer.poll());
    EXPECT_FALSE(_transfer.poll());
    EXPECT_EQ(_transfer.total(), 10);

    _transfer.cancel();
    EXPECT_TRUE(_transfer.poll());
    EXPECT_EQ(_transfer.error(), "Download cancelled.");
    EXPECT_FALSE(std::filesystem::exists(_file));
}

TEST_F(Transfers, APageFetchKeepsTheFirstMebibyteAndTheCookies)
{
    std::filesystem::create_directories(_folder.file("mnt/ext1/system/config/zrq"));
    _server.serve("page", {.body = "page", .headers = "Set-Cookie: visit=first; Max-Age=999\r\n"});
    _server.serve("huge", {.body = std::string(3 << 20, 'x')});

    EXPECT_EQ(web::getPage(_server.url("page")), "page");
    EXPECT_NE(readFile(_folder.file("mnt/ext1/system/config/zrq/zrq_cookies.txt")).find("first"), std::string::npos);
    // Of 3 MiB the first 1,048,576 bytes are kept. Unlike in a transfer, too large a body is cut
    // and not refused.
    EXPECT_EQ(web::getPage(_server.url("huge")).size(), 1u << 20);
    EXPECT_EQ(web::getPage(_server.url("missing")), "");
    // This file exists and can be read, so the empty result comes from the scheme.
    EXPECT_EQ(web::getPage("file://" + _server.certificateFile()), "");
}

} // namespace

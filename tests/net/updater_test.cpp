// The real program, updated from a real server.
#include <gtest/gtest.h>

#include <ctime>
#include <sstream>

#include "app/device_model.h"
#include "net/https_server.h"
#include "net/packages.h"
#include "support/reader_run.h"
#include "support/texts.h"

namespace {

// Runs the program on a test device against a local HTTPS server and checks what it shows,
// downloads and leaves on disk. The fixture prepares the key actions, the environment, a manifest
// and a package. A test then changes what the server or the device holds and passes a script of
// keys, timers and answers to run() or refusal(). Server and device live as long as the test, so
// request counts add up over its runs and a later run finds the files of an earlier one.
const std::string kManifest = "ota/quorvel-armv7-softfp-api.txt";
const std::string kPackage = "downloads/lorivanter-shared/1.0.7/lorivanter-quorvel-armv7-softfp.zip";
const std::string kStaging = "/mnt/ext1/system/share/zrq-ota-shared-new";
const std::string kDownload = "/mnt/ext1/.zrq-ota.zip";
const std::string kSchedule = "/mnt/ext1/system/config/zrq/ota-check.txt";

const std::string kCheck = "key 30\n await dialog\n";
// Built from kCheck, which therefore has to stand above it: strings of one file are initialised in
// the order of their definitions.
const std::string kCheckAndDownload = kCheck + "answer 1\n await dialog\n";
// The doubled backslash is meant: a logged dialog is one line, with each line break written as a
// backslash and an n.
const std::string kUnchanged = "\\nYour installation is unchanged.";

class Updates : public testing::Test {
protected:
    Updates()
    {
        _device.write("/dravik.ini", "key30=@KA_otau\nkey29=@KA_otad\n");
        // SSL_CERT_FILE makes the client accept the certificate of _server. A second HttpsServer
        // has one that is not in this file, so connections to it fail.
        _device.environment = {{"ZRQ_UPDATE_SERVER", _server.url()},
                               {"ZRQ_ONLINE_PAGE", _server.url("online")},
                               {"SSL_CERT_FILE", _server.certificateFile()}};
        _server.serve("online", {.body = std::string(200, 'x')});
        publish(_package);
    }

    // Keeps manifest and package in step. A test that wants them to disagree calls serve() for
    // only one of the two paths.
    void publish(const std::string& package)
    {
        _server.serve(kManifest, {.body = manifestOf(package)});
        _server.serve(kPackage, {.body = package});
    }

    // The book is written again for each run, but other files on the device stay. A failed run is
    // reported without ending the test, so the checks behind it still run.
    ReaderRun run(const std::string& script)
    {
        ReaderRun run = _device.run(_device.write("/mnt/ext1/book.txt", "A very short book.\n"), script);
        EXPECT_TRUE(run.succeeded());
        return run;
    }

    // Of the last dialog, the icon and the text. Nothing must be left of the update.
    std::string refusal(const std::string& script)
    {
        const std::vector<std::string> dialogs = run(script).lines("dialog");
        EXPECT_FALSE(_device.has(kStaging));
        EXPECT_FALSE(_device.has(kDownload));
        // back() of an empty vector is undefined, so a run without a dialog gets a text that no
        // expectation matches.
        if (dialogs.empty())
            return "no dialog";
        const std::string start = "dialog 1|Lorivanter OTA Update|";
        const std::string& line = dialogs.back();
        // Cuts out the title and the last field, the button. From "dialog 4|Lorivanter OTA
        // Update|Text|OK" it takes the two characters at 7, "4|", and what lies between 31 and the
        // last bar, "Text". This needs an icon of one digit and a dialog with a single button.
        return line.substr(strlen("dialog "), 2) + line.substr(start.size(), line.rfind('|') - start.size());
    }

    HttpsServer _server;
    Device _device;
    const std::string _package = zipPackage(soundPackageFiles());
};

TEST_F(Updates, TheReleasePackageIsStagedAndARestartAskedFor)
{
    const TemporaryDirectory release;
    ASSERT_TRUE(makePackage("1.0.7", release.path()));
    for (const std::string& path : {kManifest, kPackage})
        _server.serve(path, {.body = readFile(release.file(path))});

    // The second answer puts the restart off: the update is staged and marked ready, but
    // .zrqrestart must not exist yet.
    const ReaderRun first = run(kCheckAndDownload + "answer 2");
    EXPECT_TRUE(first.logged("dialog 1|Lorivanter OTA Update|Installed: 1.0.6\\nAvailable: 1.0.7"));
    EXPECT_TRUE(first.logged("progress 100|Downloading 1.0.7: "));
    EXPECT_TRUE(first.logged("dialog 1|Lorivanter OTA Update|Version 1.0.7 is verified and ready."));
    EXPECT_EQ(_device.read(kStaging + "/.ready"), "1.0.7\n");
    EXPECT_TRUE(_device.read(kStaging + "/bin/zrq-qv.app") ==
                readFile(release.file("system/share/zrq/bin/zrq-qv.app")));
    EXPECT_FALSE(_device.has(kDownload));
    EXPECT_FALSE(_device.has("/mnt/ext1/.zrqrestart"));
    for (const SupportedModel& model : kSupportedModels) {
        // The brackets make the right side a std::string first, so the sum also works where
        // modelNumber is a plain character pointer.
        const std::string entry = model.modelNumber + (" " + std::to_string(model.minFirmwareApi));
        EXPECT_NE(_device.read(kStaging + "/firmware-api-compatibility.txt").find(entry), std::string::npos) << entry;
        EXPECT_TRUE(_device.has(kStaging + "/skins/" + model.defaultSkinFile + ".zrqskin"));
    }

    // The staged update is found without asking the server, so the manifest count stays at the 1
    // of the first run. Answer 1 ends the program, and the note behind it is never reached.
    const ReaderRun second = run(kCheck + "answer 1\n note still running");
    EXPECT_EQ(_server.requestCount(kManifest), 1);
    EXPECT_EQ(_device.read("/mnt/ext1/.zrqrestart"), "x");
    EXPECT_FALSE(second.logged("note"));
}

TEST_F(Updates, NothingIsOfferedThatIsNotNewerOrNotForThisDevice)
{
    _server.serve(kManifest, {.body = manifestOf(_package, "1.0.6")});
    EXPECT_EQ(refusal(kCheck), "1|You have the latest version (1.0.6).");
    // The device is a 100A. A manifest that lists only another model counts as invalid, not as "no
    // update".
    _server.serve(kManifest, {.body = manifestOf(_package, "1.0.7", "200A 610")});
    EXPECT_TRUE(refusal(kCheck).starts_with("4|The update server returned invalid release information"));

    const std::string noUpdate =
        "3|No update for this model, firmware or channel.\\nModel: 100A\\nFirmware: U100A.6.11.1";
    EXPECT_EQ(refusal("key 29\n await dialog"), noUpdate);
    _device.environment.erase("ZRQ_UPDATE_SERVER");
    EXPECT_EQ(refusal("timer OTA_background\n" + kCheck),
              "1|This version of the reader was built without an update server.");
    // Four runs but two requests: the checks that go on to a manifest ask for the online page, the
    // other two runs do not.
    EXPECT_EQ(_server.requestCount("online"), 2);
}

TEST_F(Updates, ABadPackageIsNeverStaged)
{
    _server.serve(kPackage, {.body = _package + "x"});
    EXPECT_EQ(refusal(kCheckAndDownload),
              "4|Checksum mismatch. The download may be damaged. Please try again." + kUnchanged);

    // The server announces 64 MiB more than it sends, so the announced size alone is enough for a
    // refusal.
    _server.serve(kPackage, {.body = _package, .missingBytes = 64 << 20});
    EXPECT_EQ(refusal(kCheckAndDownload),
              "4|Could not download the update.\\nThe server response exceeds the permitted size." + kUnchanged);

    std::vector<ZipMember> files = soundPackageFiles();
    // Seen from the staging directory this path leads into the installed program. publish() makes
    // a matching manifest, so the checksum holds and the path itself has to be refused.
    files.push_back({"../zrq/evil", "x"});
    publish(zipPackage(files));
    EXPECT_EQ(refusal(kCheckAndDownload), "4|The update archive is invalid or contains unsafe paths." + kUnchanged);
    EXPECT_FALSE(_device.has("/mnt/ext1/system/share/zrq/evil"));
}

TEST_F(Updates, AServerThatIsNotTrustedIsNotAsked)
{
    const HttpsServer stranger;
    _device.environment["ZRQ_UPDATE_SERVER"] = stranger.url();
    EXPECT_TRUE(refusal(kCheck).starts_with("4|Could not check for updates.\\nSSL certificate problem"));
    // The handshake fails before a request is sent.
    EXPECT_EQ(stranger.requestCount(kManifest), 0);

    // The online page is asked for before the manifest, so now the connection is reported as the
    // failure.
    _device.environment["ZRQ_ONLINE_PAGE"] = stranger.url();
    EXPECT_TRUE(refusal(kCheck).starts_with("4|Couldn't connect to Wi-Fi."));
}

TEST_F(Updates, ADownloadThatIsCancelledOrLeftLeavesNothing)
{
    // 512 KB arrive of the announced 512 + 1536 = 2048 KB, which is 25%. The stall holds the
    // download there until the script cancels or quits.
    _server.serve(kPackage, {.body = std::string(512 << 10, 'x'), .missingBytes = 1536 << 10, .stalls = true});
    const std::string stalled = kCheck + "answer 1\n await progress 25|Downloading 1.0.7: 512 KB / 2048 KB (25%)\n";
    EXPECT_EQ(refusal(stalled + "cancel"), "1|Update cancelled. Your installation is unchanged.");
    run(stalled + "quit");
    EXPECT_FALSE(_device.has(kDownload));
}

TEST_F(Updates, TheBackgroundCheckOffersAVersionOnceADay)
{
    const time_t start = time(nullptr);
    // The lines are the next check, the last offer and its version. Times 200000 seconds ahead
    // exceed the 86400 the program adds itself, and they hold back neither check nor offer.
    _device.write(kSchedule, std::to_string(start + 200'000) + "\n" + std::to_string(start + 200'000) + "\n1.0.7\n");
    const ReaderRun first = run("timer OTA_background\n await dialog 1|Lorivanter OTA Update|Installed\n answer 2");
    EXPECT_TRUE(first.lines("dialog").at(0).ends_with("|Download|Later"));
    EXPECT_EQ(_server.requestCount("online"), 0);

    time_t nextCheck = 0, lastOffer = 0;
    std::string version;
    // Without a readable file the times stay 0 and the next expectation fails, as 0 is not 0 +
    // 86400.
    std::istringstream(_device.read(kSchedule)) >> nextCheck >> lastOffer >> version;
    EXPECT_EQ(nextCheck, lastOffer + 86400);
    EXPECT_GE(lastOffer, start);
    EXPECT_EQ(version, "1.0.7");

    const std::string check = "timer OTA_background\n settle";
    EXPECT_FALSE(run(check).logged("dialog"));
    EXPECT_EQ(_server.requestCount(kManifest), 1);

    // The check is due again, but 1.0.7 was offered less than a day ago: the manifest is fetched a
    // second time and no dialog follows.
    _device.write(kSchedule, "1\n" + std::to_string(lastOffer) + "\n1.0.7\n");
    EXPECT_FALSE(run(check).logged("dialog"));
    EXPECT_EQ(_server.requestCount(kManifest), 2);
}

TEST_F(Updates, TheBackgroundCheckFailsInSilenceAndCanBeSwitchedOff)
{
    _server.serve(kManifest, {.status = 503});
    EXPECT_FALSE(run("timer OTA_background\n settle\n timer OTA_background\n settle").logged("dialog"));
    // A failed check also counts as done for now, so the second timer sends nothing.
    EXPECT_EQ(_server.requestCount(kManifest), 1);

    // An empty schedule makes a check due. It has to stay empty, as a check that is switched off
    // does not even note a time.
    _device.write(kSchedule, "");
    _device.write("/mnt/ext1/system/config/zrq/zrq.ini", "zrq.ota.auto.check=0\n");
    run("timer OTA_background\n timer OTA_background");
    EXPECT_EQ(_device.read(kSchedule), "");
}

} // namespace

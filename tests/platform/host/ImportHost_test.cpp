/*
 * Runs the import plug-in as a host would, with its real windows on an offscreen platform. A
 * routine registered before the tests start gives each new application object a timer, and the
 * timer passes the modal window in front to the User of the running test. The fixture sets up that
 * User and points the home folders to a temporary one. The tests then look at what the host has
 * received and at what the plug-in leaves behind: libraries, memory, locale and the application
 * object.
 */
#include "platform/host/ImportHost.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <QApplication>
#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QTest>
#include <QTimer>
#include <clocale>
#include <future>
#include <set>

#include "VRF_ReadLib/cross/AdjustmentParameters.h"
#include "VRF_ReadLib/cross/ImageProcess.h"
#include "platform/host/HostMemory.h"
#include "tests/kit/ScriptedPlugin.h"

namespace {

constexpr char Plugin[] = PRODUCT_DIR "/vrf_import_plugin.dylib";

// Who sits before the plug-in's windows: chooses one file after the other until one opens, raises the fill light by
// 0.3, and takes the picture.
struct User {
    // Used up from the front. With none left, the user cancels the open panel.
    std::vector<std::string> files;
    int messages = 0;
    std::vector<std::string> folders, titles;  // of the open panel

    void ActOn(QWidget* window) {
        if (auto* panel = qobject_cast<QFileDialog*>(window)) {
            // Noted before the panel is answered, so that one which is cancelled is in the lists,
            // too.
            folders.push_back(panel->directory().path().toStdString());
            titles.push_back(panel->windowTitle().toStdString());
            if (files.empty()) return panel->reject();
            auto* name = panel->findChild<QLineEdit*>();
            name->setText(QString::fromStdString(files.front()));
            // Taken off the list before the key is pressed, so a panel that appears while the key
            // is being handled gets the next file.
            files.erase(files.begin());
            QTest::keyClick(name, Qt::Key_Return);
        } else if (qobject_cast<QMessageBox*>(window)) {
            ++messages;
            QTest::keyClick(window, Qt::Key_Return);
        } else if (auto* plus = window->findChild<QPushButton*>("plus")) {
            // Three clicks make the 0.3, so one click is a step of 0.1. The comparison with the
            // develop driver relies on this sum.
            for (int i = 0; i < 3; ++i) QTest::mouseClick(plus, Qt::LeftButton);
            QTest::mouseClick(window->findChild<QPushButton*>("ok"), Qt::LeftButton);
        } else {
            // Closes whatever else is shown, as a modal window that nobody answers would hold up
            // the test.
            window->close();
        }
    }
};
User* gUser = nullptr;
std::set<std::string> gNumbers;  // the host's locale for them whenever the toolkit starts

// The plug-in makes the toolkit's application itself, so the user comes with it.
const bool gWatching = [] {
    // Set while the program's globals are initialised, because the toolkit reads the platform when
    // its application is made.
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    setenv("LC_ALL", "C.UTF-8", 1);  // the user's, where this host keeps to "C"
    // Qt calls this each time an application object is constructed, so it also works for the
    // second and third import in one process.
    qAddPreRoutine([] {
        if (QCoreApplication::instance()->inherits("QApplication"))
            gNumbers.insert(std::setlocale(LC_NUMERIC, nullptr));
        // The application owns the timer, so both go together and none is left when the plug-in is
        // unloaded.
        auto* timer = new QTimer(QCoreApplication::instance());
        QObject::connect(timer, &QTimer::timeout, [] {
            QWidget* window = QApplication::activeModalWidget();
            if (gUser && window && window->isVisible()) gUser->ActOn(window);
        });
        timer->start(10);
    });
    return true;
}();

class WholeImport : public testing::Test {
protected:
    WholeImport() {
        // Set anew for each test, which also undoes what the one before did to these two
        // variables.
        for (const char* name : {"HOME", "XDG_DATA_HOME"}) setenv(name, folder.Path().c_str(), 1);
        gUser = &user;
    }
    // The timer must not find a User that is about to be destroyed with the fixture.
    ~WholeImport() override { gUser = nullptr; }

    TempFolder folder;
    User user;
};

// Red, green and blue of the develop driver, as planes.
std::vector<std::vector<uint8_t>> PlanesOf(const std::string& file, float fillLight, const std::string& temporary) {
    ImageProcess driver;
    EXPECT_EQ(driver.initDll(temporary, PRODUCT_DIR), 0);
    EXPECT_EQ(driver.setFile(file), 0);
    EXPECT_EQ(driver.process(E_BASE_DEFAULT, fillLight, E_DEVELOP_16BIT), 0);
    // A pixel has three samples of 2 bytes. The padding counts for finding the next row, but the
    // inner loop stops before it.
    const size_t rowBytes = size_t{6} * driver.developedWidth + driver.rowPadding;
    std::vector<std::vector<uint8_t>> planes(3);
    for (size_t y = 0; y < driver.developedHeight; ++y) {
        const uint8_t* row = driver.get16bitRGB().data() + y * rowBytes;
        // The driver stores blue first. Bytes 0 and 1 go to plane 2, bytes 2 and 3 to plane 1,
        // bytes 4 and 5 to plane 0, and byte 6 starts again with plane 2.
        for (size_t i = 0; i < size_t{6} * driver.developedWidth; ++i) planes[2 - i / 2 % 3].push_back(row[i]);
    }
    return planes;
}

TEST_F(WholeImport, GivesTheHostWhatTheEnginesMakeAndLeavesNothingLoaded) {
    TakePicture(folder, "first.vrf");
    TakePicture(folder, "second.vrf", SyntheticCamera(39));
    std::filesystem::create_directory(folder.Path("card"));
    std::ofstream(folder.Path("card/broken.vrf")) << "no picture";
    // The first picture comes once more after the second, so anything kept from an earlier import
    // would show in the planes.
    for (const char* name : {"first.vrf", "second.vrf", "first.vrf"}) {
        user = {};
        user.files = {folder.Path("card/broken.vrf"), folder.Path(name)};
        std::vector<ImportedDocument> documents;
        {
            // The host has a scope of its own, as the checks below are about what remains after it
            // has gone.
            ImportHost host(Plugin);
            ASSERT_EQ(host.Import(documents), 0);
        }
        // RTLD_NOLOAD gives a handle only for a library that is still loaded, so null means that
        // the plug-in has left the process.
        EXPECT_EQ(dlopen(Plugin, RTLD_NOW | RTLD_NOLOAD), nullptr);
        EXPECT_EQ(qApp, nullptr);
        EXPECT_EQ(HostBlocksInUse(), 0);
        EXPECT_EQ(user.messages, 1);
        // The panel opens a second time after the broken file, and then in the folder that this
        // file was chosen from.
        EXPECT_EQ(user.folders, (std::vector{folder.Path(), folder.Path("card")}));
        ASSERT_EQ(documents.size(), 1u);
        ImportedDocument& document = documents[0];
        EXPECT_GT(document.profile.size(), 128u);
        // Cuts the list down to the three colour planes, in case the document brings more.
        document.planes.resize(3);
        EXPECT_EQ(document.planes, PlanesOf(folder.Path(name), 0.3f, folder.Path("Spill")));
    }
}

TEST_F(WholeImport, EndsWithoutAMessageWhenTheUserCancels) {
    ImportHost host(Plugin);
    std::vector<ImportedDocument> documents;
    EXPECT_EQ(host.Import(documents), HostCancelled);
    EXPECT_EQ(user.messages, 0);
    host.About();
    EXPECT_EQ(qApp, nullptr);
}

// Hosts may name it relative to a folder that they leave.
TEST_F(WholeImport, FindsItsPartsWhereverTheHostHasGone) {
    namespace fs = std::filesystem;
    const fs::path before = fs::current_path(), product = PRODUCT_DIR;
    const std::string picture = TakePicture(folder, "a.vrf");
    fs::create_directory_symlink(product, folder.Path("link"));
    for (const auto& [from, name] :
         {std::pair<fs::path, const char*>(product, "./"), {product / "Sensor", "../"}, {folder.Path(), "link/"}}) {
        SCOPED_TRACE(name);
        // The relative name is valid only while the host is loaded from here. The import itself
        // runs after the folder has changed back, so the plug-in has to know its own place by
        // then.
        fs::current_path(from);
        ImportHost host(std::string(name) + "vrf_import_plugin.dylib");
        fs::current_path(before);
        user.files = {picture};
        std::vector<ImportedDocument> documents;
        EXPECT_EQ(host.Import(documents), 0);
    }
}

// Where nothing may be written, or somebody has put a link to other files.
TEST_F(WholeImport, NeedsAFolderOfItsOwnForTemporaryFiles) {
    const std::string keep = TakePicture(folder, "a.vrf");
    std::filesystem::create_directories(folder.Path("KESTA Plugin"));
    // The folder for temporary files is a link to the one that holds the picture. Clearing it
    // through the link would delete a.vrf, which is checked below.
    std::filesystem::create_directory_symlink(folder.Path(), folder.Path("KESTA Plugin/Temp"));
    ImportHost host(Plugin);
    std::vector<ImportedDocument> documents;
    user.files = {keep};
    EXPECT_EQ(host.Import(documents), HostCancelled);
    EXPECT_TRUE(std::filesystem::exists(keep));

    unsetenv("HOME");
    // Without HOME and with a relative data folder there is no place left for temporary files.
    setenv("XDG_DATA_HOME", "relative", 1);
    EXPECT_EQ(host.Import(documents), HostCancelled);
    EXPECT_EQ(user.files.size(), 1u);  // it was never asked for
}

TEST_F(WholeImport, ItsWindowsHaveOneLanguage) {
    ImportHost host(Plugin);
    std::vector<ImportedDocument> documents;
    for (const char* language : {"de", "pl"}) {
        // The language changes between two imports of one host, so it has to be read anew at each
        // start.
        setenv("LANGUAGE", language, 1);
        EXPECT_EQ(host.Import(documents), HostCancelled);
    }
    unsetenv("LANGUAGE");
    EXPECT_EQ(user.titles, (std::vector<std::string>{"Öffnen", "Open"}));  // there are no Polish texts
}

// With the user's it may write numbers with a comma, into its files, too.
TEST_F(WholeImport, TheHostKeepsItsLocale) {
    ImportHost host(Plugin);
    host.About();
    user.files = {TakePicture(folder, "a.vrf")};
    // Only the first step is called, so that the application is still there while the locale is
    // checked.
    ASSERT_EQ(host.Call(ImportPrepare), 0);
    EXPECT_STREQ(std::setlocale(LC_NUMERIC, nullptr), "C");
    // Covers the starts for About and for the import: the set would hold a second entry if one of
    // them had seen another locale.
    EXPECT_EQ(gNumbers, std::set<std::string>{"C"});
    EXPECT_STREQ(std::setlocale(LC_MESSAGES, nullptr), "C.UTF-8");  // for the desktop's own file panel
    host.Call(ImportFinalize);
    EXPECT_STREQ(std::setlocale(LC_ALL, nullptr), "C");
}

// The theme of many desktops brings GTK 3 with it, and the host would crash or hang.
TEST_F(WholeImport, BesideAnotherGtkTheToolkitTakesNoThemeOfTheDesktop) {
    for (const bool beside : {false, true}) {
        ImportHost host(Plugin);
        // Loaded after the plug-in but before the step that starts the toolkit, which is when the
        // decision has to be made.
        void* gtk = beside ? dlopen(OTHER_GTK, RTLD_LAZY) : nullptr;
        user.files = {TakePicture(folder, "a.vrf")};
        ASSERT_EQ(host.Call(ImportPrepare), 0);
        EXPECT_NE(QApplication::desktopSettingsAware(), beside);
        if (gtk) dlclose(gtk);
    }
}

// The toolkit would hang or crash, some of it only when the program ends.
TEST_F(WholeImport, RefusesCallsFromOtherThreads) {
    ImportHost host(Plugin);
    const auto callElsewhere = [&](int step) {
        // Waits for the thread to end, so the calls come from elsewhere but never at the same
        // time.
        return std::async(std::launch::async, [&] { return host.Call(static_cast<ImportStep>(step)); }).get();
    };
    user.files = {TakePicture(folder, "a.vrf")};
    // Refused before anything is prepared, and the same step then has to succeed from this thread.
    ASSERT_EQ(callElsewhere(ImportPrepare), HostFailure);
    ASSERT_EQ(host.Call(ImportPrepare), 0);
    for (int step = ImportAbout; step <= ImportFinalize; ++step) EXPECT_EQ(callElsewhere(step), HostFailure) << step;
    // The refused calls included ImportFinalize. That the import still starts and ends well shows
    // that they had no effect.
    EXPECT_EQ(host.Call(ImportStart), 0);
    EXPECT_EQ(host.Call(ImportFinalize), 0);
}

// The toolkit would end the process.
TEST_F(WholeImport, WhereNoWindowsCanBeShownTheHostLivesOn) {
    for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY"}) unsetenv(name);
    ImportHost host(Plugin);
    std::vector<ImportedDocument> documents;
    // The import answers HostCancelled in each of these cases, also when the user cancels, so the
    // text on stderr has to tell them apart.
    const auto told = [&] {
        testing::internal::CaptureStderr();
        EXPECT_EQ(host.Import(documents), HostCancelled);
        host.About();
        return testing::internal::GetCapturedStderr();
    };
    // Covers an empty name, platforms that need a screen, an unknown one, and a list in which no
    // entry can work.
    for (const char* platform : {"", "xcb", "wayland", "eglfs", "nonsense", "nonsense;xcb"}) {
        setenv("QT_QPA_PLATFORM", platform, 1);
        EXPECT_NE(told().find("no display"), std::string::npos) << platform;
    }
    // One usable entry in the list is enough: the windows open, and nothing is reported.
    setenv("QT_QPA_PLATFORM", "nonsense;offscreen", 1);
    EXPECT_EQ(told().find("VRF import"), std::string::npos);
    setenv("QT_QPA_PLATFORM", "offscreen", 1);

    // Qt keeps references to the count and the arguments, so they have to live as long as the
    // application object.
    int count = 1;
    char name[] = "editor";
    char* arguments[] = {name, nullptr};
    // This time the host already has an application object, one without widgets. The plug-in
    // cannot show windows with it and has to say so.
    const QCoreApplication withoutWidgets(count, arguments);
    EXPECT_NE(told().find("application object"), std::string::npos);
}

}  // namespace

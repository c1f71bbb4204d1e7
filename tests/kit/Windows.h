#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <QThreadPool>
#include <chrono>
#include <memory>
#include <semaphore>

// Windows for all tests of a program, without a screen: include this in one of its files.
class Windows : public testing::Environment {
public:
    void SetUp() override {
        setenv("QT_QPA_PLATFORM", "offscreen", 1);
        m_application = std::make_unique<QApplication>(m_count, m_arguments);
        m_application->setQuitOnLastWindowClosed(false);
    }
    void TearDown() override { m_application.reset(); }

private:
    int m_count = 1;
    char m_name[5] = "test";
    char* m_arguments[2] = {m_name, nullptr};
    std::unique_ptr<QApplication> m_application;
};
static testing::Environment* const gWindows = testing::AddGlobalTestEnvironment(new Windows);

// Whether `work` waits for Qt's own threads, which the system may refuse. They are busy with something else meanwhile.
template <class Work>
bool WaitsForThreadsOfQt(const Work& work) {
    QThreadPool& threads = *QThreadPool::globalInstance();
    const int count = threads.maxThreadCount();
    threads.setMaxThreadCount(1);
    std::binary_semaphore done{0};
    bool waited = false;
    threads.start([&] { waited = !done.try_acquire_for(std::chrono::seconds(20)); });
    work();
    done.release();
    threads.waitForDone();
    threads.setMaxThreadCount(count);
    return waited;
}

#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <memory>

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

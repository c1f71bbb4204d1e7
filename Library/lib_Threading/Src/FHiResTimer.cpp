/*
 * Adds up the time between Start and Stop on the steady clock, which never goes back; a second
 * Start or Stop in a row changes nothing.
 */
#include "Library/lib_Threading/Src/FHiResTimer.h"

#include <chrono>

namespace {

double Now() { return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count(); }

}  // namespace

void FHiResTimer::Start() {
    if (m_bRunning) return;
    // Equal marks make Interval 0 until the next Stop.
    m_dStart = m_dStop = Now();
    m_bRunning = true;
}

void FHiResTimer::Stop() {
    if (!m_bRunning) return;
    m_dStop = Now();
    m_dTotal += m_dStop - m_dStart;
    ++m_uiCount;
    m_bRunning = false;
}

double FHiResTimer::Elapsed() const { return Now() - m_dStart; }

double FHiResTimer::Total() const { return m_bRunning ? m_dTotal + Elapsed() : m_dTotal; }

double FHiResTimer::ClickFreq() const {
    double total = Total();
    return total == 0 ? 0 : m_uiClicks / total;
}

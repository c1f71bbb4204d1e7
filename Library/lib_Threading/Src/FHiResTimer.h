#pragma once

// A stopwatch in seconds, for one thread at a time.
class FHiResTimer {
public:
    void Clear() { *this = FHiResTimer(); }
    double Accuracy() const { return 0.001; }
    void Start();
    void Stop();
    double Elapsed() const;                                 // since the last Start
    double Interval() const { return m_dStop - m_dStart; }  // the last completed one
    double Total() const;                                   // of all intervals, the running one included
    double ClickFreq() const;

private:
    double m_dStart = 0;
    double m_dStop = 0;
    double m_dTotal = 0;
    unsigned int m_uiCount = 0;
    bool m_bRunning = false;
    unsigned int m_uiClicks = 0;
};

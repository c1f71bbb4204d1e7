/*
 * Shares a limited number of image managers among requests without threads of its own. Request
 * hands work to a free manager or queues it, and repeated calls of Idle move the work on and empty
 * the queue. One pool serves the program: CreatePool makes it on first use and SetPoolMaxSize(0)
 * deletes it.
 */
#include <deque>
#include <vector>

#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

uint32_t gpPoolMaxSize = 1;

// Gives each request to an idle manager, makes managers on demand up to the maximum, and queues the rest in arrival
// order. Everything runs on the caller's thread.
class FIPManagerPool : public FIPManager {
public:
    // The managers go first; requests still in the queue are then failed, as nothing is left to
    // run them.
    ~FIPManagerPool() override {
        for (FIPManager*& manager : m_aManagers) FIPManager::Destroy(manager);
        for (FIPManagerRequest* request : m_Queue) {
            FDebugPrintf("FIPManagerPool destroy: request 0x%x never handled.\n",
                         static_cast<unsigned int>(reinterpret_cast<uintptr_t>(request)));
            request->m_Status.Fail(ERROR_BUSY, "");
        }
    }

    bool IsBusy() override { return false; }  // callers wait for their request

    void Request(FIPManagerRequest* request) override {
        request->m_Status.m_uiState = FAsync::NotStarted;
        request->m_Status.m_uiErrorCode = ERROR_NONE;
        for (FIPManager* manager : m_aManagers) {
            if (!manager->IsBusy()) return HandOver(manager, request);
        }
        if (m_aManagers.size() < gpPoolMaxSize) {
            // The slot is made before the manager, so a failing push_back cannot leak one. If
            // Create throws, the slot is taken back and no null pointer stays in the list.
            m_aManagers.push_back(nullptr);
            try {
                m_aManagers.back() = FIPManager::Create();
            } catch (...) {
                m_aManagers.pop_back();
                throw;
            }
            return HandOver(m_aManagers.back(), request);
        }
        m_Queue.push_back(request);
        request->m_Status.m_uiState = FAsync::Busy;
    }

    void Idle() override {
        bool stepped = false;
        // One call steps at most one busy manager, and the next call goes on behind it, so they
        // take turns.
        while (!stepped && m_uiNext < m_aManagers.size()) {
            FIPManager* manager = m_aManagers[m_uiNext++];
            if (manager->IsBusy()) {
                manager->Idle();
                stepped = true;
            }
            // Asked again because the step may have just finished its request.
            if (!m_Queue.empty() && !manager->IsBusy()) {
                FIPManagerRequest* request = m_Queue.front();
                m_Queue.pop_front();
                HandOver(manager, request);
            }
        }
        if (m_uiNext >= m_aManagers.size()) m_uiNext = 0;
    }

private:
    static void HandOver(FIPManager* manager, FIPManagerRequest* request) {
        request->m_pManager = manager;
        manager->Request(request);
    }

    std::vector<FIPManager*> m_aManagers;
    size_t m_uiNext = 0;  // where the next Idle starts looking
    std::deque<FIPManagerRequest*> m_Queue;
};

FIPManagerPool* gpIPManagerPool = nullptr;  // ended by SetPoolMaxSize(0), while all it needs is still there

}  // namespace

FIPManager* FIPManager::CreatePool() {
    if (!gpIPManagerPool) gpIPManagerPool = new FIPManagerPool;
    return gpIPManagerPool;
}

void FIPManager::SetPoolMaxSize(uint32_t size) {
    // A lower maximum other than 0 stops new managers but keeps those already made.
    gpPoolMaxSize = size;
    if (size != 0) return;
    delete gpIPManagerPool;
    gpIPManagerPool = nullptr;
}

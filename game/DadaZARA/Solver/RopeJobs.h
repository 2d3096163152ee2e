#pragma once
#include <functional>

namespace engine {
class WorkerPool;
}

namespace DadaZARA {

// Shares a world's widest loops out among worker threads. Each item of such a loop writes only its own results and
// runs the very code that the main thread would, so a world moves the same to the last bit with any number of workers.
struct RopeJobs {
    // The application's pool has a worker.
    static bool JobsAvailable();

    bool UseContactJobs = true;
    engine::WorkerPool* pool = nullptr;  // none: the application's

    // From which size on a loop is shared. Waking the workers costs more than a whole pass over a level of ordinary
    // size; `./bench rope` prints both ways.
    int strandParticles = 4096, contactPairs = 16384, renderPairs = 32768, tubeParticles = 4096;

    // Calls `work` with the first item and the one behind the last, `batch` at a time, and waits for all of them.
    void Share(int count, int batch, const std::function<void(int begin, int end)>& work) const;
};

}  // namespace DadaZARA

/*
 * Runs the batches of a loop on a given worker pool or, if there is none, on the application's.
 */
#include "DadaZARA/Solver/RopeJobs.h"

#include "core/Application.h"
#include "core/WorkerPool.h"

namespace DadaZARA {

using engine::Application, engine::WorkerPool;

bool RopeJobs::JobsAvailable() {
    return Application::Current().Service<WorkerPool>().Workers() > 0;
}

void RopeJobs::Share(int count, int batch, const std::function<void(int, int)>& work) const {
    WorkerPool& workers = pool ? *pool : Application::Current().Service<WorkerPool>();
    // The pool gets only a reference to work, which stays valid because Complete waits before
    // Share returns.
    workers.Complete(workers.Schedule(count, batch, std::cref(work)));
}

}  // namespace DadaZARA

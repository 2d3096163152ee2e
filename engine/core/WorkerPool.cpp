#include "core/WorkerPool.h"

#include <algorithm>
#include <atomic>

#include "core/Application.h"
#include "core/Log.h"

namespace engine {

struct WorkerPool::Loop {
    int count, batch;
    std::function<void(int, int)> work;
    std::atomic<int> next = 0, left;
    std::mutex mutex;
    std::exception_ptr error;

    void Help() {
        for (int begin; (begin = next.fetch_add(batch)) < count;) {
            int end = std::min(begin + batch, count);
            try {
                work(begin, end);
            } catch (...) {
                std::lock_guard lock(mutex);
                error = std::current_exception();
            }
            if (left.fetch_sub(end - begin) == end - begin) left.notify_all();
        }
    }
};

WorkerPool::WorkerPool(int workers) {
    if (workers < 1) workers = std::max(2, static_cast<int>(std::thread::hardware_concurrency())) - 1;
    for (int i = 0; i < workers; ++i) threads.emplace_back([this] { Serve(); });
}

WorkerPool::~WorkerPool() {
    {
        std::lock_guard lock(mutex);
        ending = true;
    }
    wake.notify_all();
    for (auto& thread : threads) thread.join();
}

void WorkerPool::Serve() {
    std::unique_lock lock(mutex);
    while (true) {
        wake.wait(lock, [&] { return ending || !jobs.empty(); });
        if (ending) return;
        auto job = std::move(jobs.front());
        jobs.pop_front();
        ++working;
        lock.unlock();
        try {
            job();
        } catch (const std::exception& error) {
            Log::Error("[WorkerPool] a job failed: {}", error.what());
        } catch (...) {
            Log::Error("[WorkerPool] a job failed");
        }
        job = nullptr;  // what it holds ends outside the lock
        lock.lock();
        --working;
    }
}

bool WorkerPool::Busy() {
    std::lock_guard lock(mutex);
    return working > 0 || !jobs.empty();
}

void WorkerPool::Run(std::function<void()> job) {
    {
        std::lock_guard lock(mutex);
        jobs.push_back(std::move(job));
    }
    wake.notify_one();
}

void WorkerPool::Begin(std::shared_ptr<Job> job) {
    // The way back takes the worker's hold on the job along, so that the waiting task is only ever touched, and let
    // go, on the main thread.
    Run([job = std::move(job), &application = Application::Current()]() mutable {
        try {
            job->Compute();
        } catch (...) {
            job->error = std::current_exception();
        }
        application.Post([job = std::move(job)] { job->wait.Wake(); });
    });
}

std::shared_ptr<WorkerPool::Loop> WorkerPool::Schedule(int count, int batch, std::function<void(int, int)> work) {
    auto loop = std::make_shared<Loop>(std::max(count, 0), std::max(batch, 1), std::move(work));
    loop->left = loop->count;
    // The thread that completes the loop takes one share, so one batch needs no worker.
    int helpers = std::min(Workers(), (loop->count - 1) / loop->batch);
    if (helpers <= 0) return loop;
    {
        // In front of long jobs: somebody waits for this within the frame.
        std::lock_guard lock(mutex);
        for (int i = 0; i < helpers; ++i) jobs.push_front([loop] { loop->Help(); });
    }
    wake.notify_all();
    return loop;
}

void WorkerPool::Complete(const std::shared_ptr<Loop>& loop) {
    loop->Help();
    for (int left = loop->left; left > 0; left = loop->left) loop->left.wait(left);
    if (loop->error) std::rethrow_exception(loop->error);
}

}  // namespace engine

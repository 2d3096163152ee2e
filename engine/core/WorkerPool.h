#pragma once
#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "core/Task.h"

namespace engine {

// Threads for work that would hold up a frame. A job touches only what it was given: no nodes, no services, no
// reference counts of the main thread.
//
//     Board board = co_await Application::Current().Service<WorkerPool>().Compute([seed] { return Generate(seed); });
class WorkerPool {
public:
    // Without a number there is one thread for each processor but the main thread's.
    explicit WorkerPool(int workers = 0);
    // Waits for what is running; what has not begun is dropped.
    ~WorkerPool();
    int Workers() const { return static_cast<int>(threads.size()); }

    void Run(std::function<void()> job);
    bool Busy();  // a job waits or runs

    // What `work` returns or throws reaches the waiting task with the next frame. When the task is stopped, the work
    // still runs to its end and its result is dropped.
    template <class Work>
    TaskOf<std::invoke_result_t<Work&>> Compute(Work work) {
        auto job = std::make_shared<JobOf<Work>>(std::move(work));
        co_await Signalled{[&](Wait wait) {
            job->wait = std::move(wait);
            Begin(job);
        }};
        if (job->error) std::rethrow_exception(job->error);
        co_return std::move(*job->result);
    }

    // A loop over `count` items shared by all threads, `batch` items at a time: `work` gets the first item and the one
    // after the last. Items must not touch one another's data.
    struct Loop;
    std::shared_ptr<Loop> Schedule(int count, int batch, std::function<void(int begin, int end)> work);
    // Helps until the loop is through; throws what one of its batches threw.
    void Complete(const std::shared_ptr<Loop>& loop);

private:
    struct Job {
        virtual ~Job() = default;
        virtual void Compute() = 0;
        Wait wait;  // belongs to the main thread
        std::exception_ptr error;
    };
    template <class Work>
    struct JobOf : Job {
        explicit JobOf(Work work) : work(std::move(work)) {}
        void Compute() override { result.emplace(work()); }
        Work work;
        std::optional<std::invoke_result_t<Work&>> result;
    };
    void Begin(std::shared_ptr<Job> job);
    void Serve();

    std::mutex mutex;
    std::condition_variable wake;
    std::deque<std::function<void()>> jobs;
    int working = 0;
    bool ending = false;
    std::vector<std::thread> threads;
};

}  // namespace engine

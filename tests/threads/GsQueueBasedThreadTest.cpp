/*
 * Checks the order in which a request queue serves its lanes, and how threads built on it post,
 * send, serve each other and stop. With threading on, a post only queues while a send waits for
 * its answer, and a thread that waits goes on serving its own queue, so mutual sends do not hang.
 * Tests that need a fixed order park the worker in a request that waits on an atomic, queue what
 * they want behind it and then open that gate.
 */
#include "threads/GsQueueBasedThread.h"

#include "host/Spanlet.h"

#include <gtest/gtest.h>

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <thread>
#include <vector>

namespace {

using Queue = GsThreadRequestQueue;

class Named final : public GsThreadAsynchronousRequest {
public:
    explicit Named(int id) : id(id) {}
    void process() override {}
    const int id;
};

// Empties the queue and lists the ids as served. The cast holds only because nothing but Named is
// pushed into such a queue.
std::vector<int> drain(Queue& queue) {
    std::vector<int> ids;
    for (Queue::Request request; queue.tryPop(request);)
        ids.push_back(static_cast<Named&>(*request).id);
    return ids;
}

TEST(RequestQueue, ServesLanesAndKeysInOrder) {
    struct Post {
        int priority;
        uint8_t key;
    };
    struct Case {
        const char* what;
        std::vector<Post> posts; // the id is the position
        std::vector<int> served;
    };
    const std::vector<Post> twelve = {{3, 2},   {3, 5},   {3, 7},   {3, 255}, {3, 255}, {3, 255},
                                      {3, 255}, {3, 255}, {3, 255}, {3, 255}, {3, 255}, {3, 255}};
    auto withOneMore = [&](uint8_t key) {
        auto posts = twelve;
        posts.push_back({3, key});
        return posts;
    };
    // In the first case 7 and -1 both land in lane 3 and keep their order, between lanes 2 and 4.
    // Key 0 goes to the front, so of two such posts the later is served first. In the long lane
    // key 4 (id 12) swaps with key 5 (id 1), which sends id 1 to the very end and not one place
    // back; an equal key does not swap.
    const Case cases[] = {
        {"lower lanes first, unknown priorities in lane 3",
         {{4, 255}, {7, 255}, {-1, 255}, {2, 255}, {0, 255}},
         {4, 3, 1, 2, 0}},
        {"back and front", {{3, 255}, {3, 255}, {3, 0}, {3, 0}}, {3, 2, 0, 1}},
        {"a key trades places at the head of a long lane", withOneMore(4), {0, 12, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 1}},
        {"equal keys keep their order", withOneMore(5), {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}},
        {"the middle key is appended to a long lane", withOneMore(0x7F), {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}},
    };
    for (const Case& test : cases) {
        Queue queue;
        for (size_t i = 0; i < test.posts.size(); ++i)
            queue.push(test.posts[i].priority, test.posts[i].key, new Named(int(i)));
        EXPECT_EQ(drain(queue), test.served) << test.what;
    }
}

class Worker final : public GsRequestBasedThread {
public:
    explicit Worker(const char* name = "Worker") : GsRequestBasedThread(name, true) { release(); }
    // Stops here, so that the thread has ended before the object is taken apart.
    ~Worker() override { stop(); }
};

class Main final : public GsRequestBasedThread {
public:
    Main() : GsRequestBasedThread("Main", false) {}
};

class Threads : public testing::Test {
protected:
    void SetUp() override { Spanlet::global()->setThreaded(true); }
    void TearDown() override { Spanlet::global()->setThreaded(false); }
    Main main;
};

TEST_F(Threads, WithoutThreadingEverythingRunsInPlace) {
    Spanlet::global()->setThreaded(false);
    Worker worker;
    int runs = 0;
    worker.post("post", [&] { ++runs; });
    EXPECT_EQ(runs, 1);
    EXPECT_EQ(worker.send("send", [&] { return ++runs; }), 2);
    // The last argument forces queueing even on the own thread, so runs stays at 2 until main
    // serves this post and the foreign one: 2 + 2 = 4.
    worker.post(
        "forced", [&] { ++runs; }, 3, 255, true);
    EXPECT_EQ(runs, 2);
    // What another thread posts waits until this thread is served.
    std::thread([&] { worker.post("foreign", [&] { ++runs; }); }).join();
    EXPECT_EQ(runs, 2);
    while (main.serveOne()) {
    }
    EXPECT_EQ(runs, 4);
}

TEST_F(Threads, TheHeadOfTheLanesOvertakesWhatWaits) {
    Worker worker;
    std::vector<int> order;
    // Posting from inside the worker keeps it busy until all five wait; posted from outside, lane
    // 4 could be served before lane 0 is filled.
    worker.send("fill", [&] {
        for (int priority : {4, 3, 2, 1, 0})
            worker.post(
                "entry", [&order, priority] { order.push_back(priority); }, priority);
    });
    // Lane 4 is the last and its entry is already there, so this returns after all five.
    worker.send(
        "after all", [] {}, 4);
    EXPECT_EQ(order, (std::vector{0, 1, 2, 3, 4}));
}

TEST_F(Threads, PostsFromManyThreadsAllArriveInTheOrderOfTheirThread) {
    constexpr int kThreads = 6, kPosts = 2000;
    Worker worker;
    // Only requests on the worker touch next and wrong while it is busy, so plain integers will
    // do.
    std::array<int, kThreads> next{};
    int wrong = 0;
    std::vector<std::thread> posters;
    for (int t = 0; t < kThreads; ++t)
        posters.emplace_back([&, t] {
            // Each post expects its own index as the count so far. If post 5 got lost, 6 would
            // meet a count of 5, and so each later one would be wrong too.
            for (int i = 0; i < kPosts; ++i)
                worker.post("count", [&, t, i] { wrong += next[t]++ != i; });
            // A thread without a queue of its own can send, too.
            EXPECT_EQ(worker.send("check", [&] { return next[t]; }), kPosts);
        });
    for (std::thread& poster : posters)
        poster.join();
    worker.send("barrier", [] {});
    EXPECT_EQ(wrong, 0);
    for (int count : next)
        EXPECT_EQ(count, kPosts);
}

TEST_F(Threads, ThreadsThatSendToEachOtherServeEachOther) {
    Worker a("a"), b("b");
    int sum = 0; // only touched on this thread
    auto toMain = [&] { return main.send("main", [&] { return ++sum; }); };
    for (int i = 0; i < 500; ++i) {
        a.post("a to b", [&] { b.send("b", [&] { a.send("back to a", toMain); }); });
        b.post("b to a", [&] { a.send("a", [&] { b.send("back to b", toMain); }); });
        if (i % 16 == 0)
            a.send("main waits", toMain);
    }
    a.send(
        "a is done", [] {}, 4);
    b.send(
        "b is done", [] {}, 4);
    // 500 rounds with two calls to main make 1000; i % 16 is 0 for 0, 16 and so on up to 496,
    // which adds 32.
    while (sum < 1000 + 32)
        main.serveOne();
    EXPECT_EQ(sum, 1032);
}

TEST_F(Threads, StoppingDropsWhatWaitsAndFreesItsSenders) {
    // The waiting requests hold copies, so a use count of 1 at the end shows that the dropped ones
    // were destroyed as well.
    auto alive = std::make_shared<int>(0);
    std::atomic<int> ran{0}, answers{0}, sending{0};
    std::vector<std::thread> senders;
    std::atomic<bool> go{false};
    {
        std::atomic<bool> blocked{false};
        Worker worker;
        worker.post("block", [&] {
            blocked = true;
            go.wait(false);
        });
        while (!blocked)
            std::this_thread::yield();
        for (int i = 0; i < 50; ++i)
            worker.post("waits", [&, alive] { ++ran; });
        // Lane 0 is still served after the stop, while the 50 in the default lane are dropped: ran
        // ends at exactly 1000.
        worker.post(
            "urgent", [&, alive] { ran += 1000; }, 0);
        for (int i = 0; i < 4; ++i)
            senders.emplace_back([&] {
                ++sending;
                answers += worker.send("send", [&] { return 1; }) == 0;
            });
        while (sending < 4)
            std::this_thread::yield();
        std::this_thread::sleep_for(std::chrono::milliseconds(20)); // let the senders queue
        // stop() waits for the parked worker, so another thread has to open the gate, and only
        // after stop() has begun, or the waiting posts would run.
        std::thread release([&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            go = true;
            go.notify_all();
        });
        worker.stop();
        release.join();
        for (std::thread& sender : senders)
            sender.join();
    }
    EXPECT_EQ(ran, 1000);
    EXPECT_EQ(answers, 4);
    EXPECT_EQ(alive.use_count(), 1);
}

TEST_F(Threads, AThreadCanStopWhileItWaitsForTheStopper) {
    int served = 0;
    for (int i = 0; i < 100; ++i) {
        Worker worker;
        worker.post("ask", [&] { main.send("answer", [&] { ++served; }); });
        // An empty queue means the worker has taken the request. Stopped earlier, it could drop
        // it, and served would fall short of 100.
        while (!worker.queue().empty())
            std::this_thread::yield();
    } // the destructor waits for the worker, the worker for this thread
    EXPECT_EQ(served, 100);
}

TEST_F(Threads, AStopThatArrivesDuringASendEndsTheThreadAfterIt) {
    Worker other("other");
    std::atomic<bool> waiting{false}, go{false};
    bool finished = false;
    {
        Worker worker;
        worker.post("send", [&] {
            other.send("slow", [&] {
                waiting = true;
                go.wait(false);
            });
            finished = true;
        });
        while (!waiting)
            std::this_thread::yield();
        other.post("later", [] {});
        std::thread release([&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            go = true;
            go.notify_all();
        });
        worker.stop();
        release.join();
    }
    EXPECT_TRUE(finished);
}

TEST_F(Threads, ARequestCanBeTakenBack) {
    std::atomic<bool> go{false}, blocked{false};
    Worker worker; // ends before what its requests use
    // Keeps the worker from popping the request before it is taken back.
    worker.post("block", [&] {
        blocked = true;
        go.wait(false);
    });
    while (!blocked)
        std::this_thread::yield();
    GsPtr<GsThreadRequest> request(new Named(1));
    worker.postRequest(3, 255, request);
    EXPECT_TRUE(worker.queue().remove(request.get()));
    EXPECT_FALSE(worker.queue().remove(request.get()));
    EXPECT_EQ(request->refCount(), 1u);
    // Has to come before the worker's destructor, which would otherwise wait for the parked
    // request for good.
    go = true;
    go.notify_all();
}

} // namespace

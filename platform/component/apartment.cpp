#include "platform/component/apartment.h"

#include "platform/component/interface.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>
#include <vector>

namespace platform::component {

namespace {

constexpr Border kBorder = {.noMemory = E_OUTOFMEMORY, .unexpected = E_FAIL};

/// A failure must not be told with the text of an earlier one.
HRESULT runHere(Call call) noexcept {
    setErrorInfo(std::nullopt);
    return Border{E_OUTOFMEMORY, kComponentThrew}.statusOf(call);
}

} // namespace

/// What an apartment, its thread and its proxies share. It lives as long as the last of them.
class Home {
public:
    /// The life of the thread.
    void live(const std::function<Ref<IUnknown>()>& create) {
        const HRESULT created = kBorder.statusOf([&] {
            object_ = create();
            return object_ ? S_OK : E_FAIL;
        });
        std::unique_lock lock(mutex_);
        owner_ = std::this_thread::get_id();
        created_ = created;
        answered_.notify_all();
        serve(lock);

        lock.unlock();
        interfaces_.clear();
        object_ = {};
        lock.lock();
        ended_ = true;
        answered_.notify_all();
    }

    HRESULT awaitCreation(std::chrono::milliseconds patience) {
        std::unique_lock lock(mutex_);
        answered_.wait_for(lock, patience, [&] { return created_.has_value(); });
        return created_.value_or(E_FAIL);
    }

    /// True when the thread has ended in time.
    bool stop(std::chrono::milliseconds patience) {
        std::unique_lock lock(mutex_);
        stopping_ = true;
        for (Request* request : std::exchange(waiting_, {}))
            request->result = kDisconnected;
        asked_.notify_one();
        answered_.notify_all();
        return !isOwner() && created_ && answered_.wait_for(lock, patience, [&] { return ended_; });
    }

    HRESULT run(Call call) {
        setErrorInfo(std::nullopt);
        std::unique_lock lock(mutex_);
        if (stopping_) return kDisconnected;
        if (isOwner()) {
            lock.unlock();
            return runHere(call);
        }
        Request request{call, std::nullopt, std::nullopt};
        waiting_.push_back(&request);
        asked_.notify_one();
        answered_.wait(lock, [&] { return request.result.has_value(); });
        setErrorInfo(std::move(request.error));
        return *request.result;
    }

    /// On the owning thread. The interface is held until the end, so a proxy can go without asking anybody.
    HRESULT find(const InterfaceId& wanted, IUnknown*& found) {
        const HRESULT result = object_->QueryInterface(wanted, &found);
        if (failed(result)) return result;
        auto reference = Ref<IUnknown>::adopt(found);
        if (std::ranges::find(interfaces_, found, &Ref<IUnknown>::get) == interfaces_.end())
            interfaces_.push_back(std::move(reference));
        return found ? S_OK : E_NOINTERFACE;
    }

private:
    /// Lies on the stack of its caller, who waits until it has a result.
    struct Request {
        Call call;
        std::optional<HRESULT> result;
        std::optional<ErrorInfo> error;
    };

    bool isOwner() const { return owner_ == std::this_thread::get_id(); }

    void serve(std::unique_lock<std::mutex>& lock) {
        for (;;) {
            asked_.wait(lock, [&] { return stopping_ || !waiting_.empty(); });
            if (stopping_) return;
            Request& request = *waiting_.front();
            waiting_.pop_front();
            lock.unlock();
            const HRESULT result = runHere(request.call);
            lock.lock();
            request.error = takeErrorInfo();
            request.result = result;
            answered_.notify_all();
        }
    }

    // Only the owning thread touches these two.
    Ref<IUnknown> object_;
    std::vector<Ref<IUnknown>> interfaces_;

    std::mutex mutex_; // guards all below, and the results of the requests
    std::condition_variable asked_;
    std::condition_variable answered_;
    std::thread::id owner_;
    std::optional<HRESULT> created_;
    std::deque<Request*> waiting_;
    bool stopping_ = false;
    bool ended_ = false;
};

HRESULT callAtHome(Home& home, Call call) noexcept {
    return kBorder.statusOf([&] { return home.run(call); });
}

HRESULT queryAtHome(const std::shared_ptr<Home>& home, const InterfaceId& wanted, IUnknown** found) noexcept {
    if (!found) return E_POINTER;
    *found = nullptr;
    return kBorder.statusOf([&] {
        IUnknown* target = nullptr;
        const HRESULT result = home->run([&] { return home->find(wanted, target); });
        if (!failed(result)) *found = wanted.makeProxy(home, target);
        return result;
    });
}

Apartment::Apartment(std::function<Ref<IUnknown>()> create, Patience patience)
    : patience_(patience), home_(std::make_shared<Home>()),
      proxy_(Ref<IUnknown>::adopt(kInterfaceId<IUnknown>.makeProxy(home_, nullptr))) {
    thread_ = std::thread([home = home_, create = std::move(create)] { home->live(create); });
    if (const HRESULT created = home_->awaitCreation(patience_.toStart); failed(created)) {
        stop();
        throw Error{{created}, ""};
    }
}

Apartment::~Apartment() { stop(); }

void Apartment::stop() {
    if (home_->stop(patience_.toStop))
        thread_.join();
    else
        thread_.detach();
}

} // namespace platform::component

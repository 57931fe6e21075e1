// Issues the 32-bit numbers by which C callers name our objects. A call holds the object's
// shared_ptr while it runs, so closing a session under a running call is harmless.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <utility>

namespace platform {

template <typename T>
class HandleTable {
public:
    /// The first number issued; tables whose handles meet in one process start apart.
    explicit HandleTable(std::uint32_t first = 1) : next_(first) {}

    /// Numbers rise and wrap only after 2^32 issues, so a stale handle is not soon somebody else's.
    std::uint32_t add(std::shared_ptr<T> object) {
        std::lock_guard lock(mutex_);
        while (next_ == 0 || objects_.contains(next_))
            ++next_;
        objects_.emplace(next_, std::move(object));
        return next_++;
    }

    /// Null for a number that is not in use.
    std::shared_ptr<T> find(std::uint32_t handle) const {
        std::lock_guard lock(mutex_);
        auto found = objects_.find(handle);
        return found == objects_.end() ? nullptr : found->second;
    }

    /// Takes the object out; it is destroyed when the last call that holds it returns.
    std::shared_ptr<T> remove(std::uint32_t handle) {
        std::lock_guard lock(mutex_);
        auto node = objects_.extract(handle);
        return node.empty() ? nullptr : std::move(node.mapped());
    }

private:
    mutable std::mutex mutex_; // guards both members below
    std::map<std::uint32_t, std::shared_ptr<T>> objects_;
    std::uint32_t next_;
};

} // namespace platform

// What the numbers of the VISA interface stand for: resource managers, instrument sessions, lists of found
// resources and the context of an event while its handler runs. All share one table, so a number means one
// thing in the whole process.
#pragma once

#include "platform/handle_table.h"
#include "platform/visa/bench.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

namespace platform::visa {

class Object {
public:
    virtual ~Object() = default;
    /// The object has left the table; a call that still holds it finds it ended.
    virtual void close() {}

    /// Writes the value in the attribute's own width.
    virtual ViStatus attribute(ViAttr attribute, void* value) const;
    virtual ViStatus setAttribute(ViAttr attribute, ViAttrState value);

private:
    std::atomic<std::uint64_t> userData_ = 0;
};

HandleTable<Object>& objects();

template <typename T>
std::shared_ptr<T> find(ViObject handle) {
    return std::dynamic_pointer_cast<T>(objects().find(handle));
}

/// Closes with everything that was opened through it.
class Manager : public Object {
public:
    void close() override;
    ViStatus open(const char* resource, ViSession& session);
    ViStatus find(const char* expression, ViFindList& list, ViUInt32& count);

private:
    ViStatus add(std::shared_ptr<Object> object, ViObject& handle);

    const std::shared_ptr<Bench> bench_ = Bench::open();
    std::mutex mutex_; // guards both members below
    std::vector<ViObject> opened_;
    bool closed_ = false;
};

class FindList : public Object {
public:
    explicit FindList(std::vector<std::string> names) : names_(std::move(names)) {}
    ViStatus next(char name[VI_FIND_BUFLEN]);

private:
    std::mutex mutex_; // guards next_
    const std::vector<std::string> names_;
    std::size_t next_ = 0;
};

class SignalContext : public Object {
public:
    explicit SignalContext(std::uint16_t statusId) : statusId_(statusId) {}
    ViStatus attribute(ViAttr attribute, void* value) const override;

private:
    const std::uint16_t statusId_;
};

class Session : public Object {
public:
    explicit Session(Resource& resource);
    void close() override;

    ViStatus attribute(ViAttr attribute, void* value) const override;
    ViStatus setAttribute(ViAttr attribute, ViAttrState value) override;

    Clock::time_point deadline() const;
    Device& device() { return *device_; }
    SignalQueue& signals() { return *signals_; }

private:
    const ResourceName name_;
    const std::shared_ptr<Device> device_;
    const std::shared_ptr<SignalQueue> signals_ = std::make_shared<SignalQueue>();
    std::atomic<std::uint32_t> timeout_ = 2000; // milliseconds
    mutable std::mutex mutex_;                  // guards line_
    LineSettings line_;
};

} // namespace platform::visa

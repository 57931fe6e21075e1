#include "rig/instrument.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <stdexcept>

namespace rig {

namespace {

struct FaultName {
    std::string_view name;
    Fault fault;
};

constexpr FaultName kFaults[] = {{"refuse", Fault::refuse},
                                 {"timeout", Fault::timeOut},
                                 {"garbage", Fault::garbage},
                                 {"cut", Fault::cut},
                                 {"lost", Fault::lost}};

Fault faultNamed(std::string_view name) {
    for (const FaultName& row : kFaults)
        if (row.name == name) return row.fault;
    throw std::runtime_error("no fault (refuse, timeout, garbage, cut, lost): " + std::string(name));
}

} // namespace

std::string_view nameOf(Fault fault) {
    const auto* row = std::ranges::find(kFaults, fault, &FaultName::fault);
    return row == std::end(kFaults) ? "none" : row->name;
}

Instrument::Instrument(const BenchEntry& entry) : entry_(entry), logFile_(option("log", "")) {
    if (std::string fault = option("fail", ""); !fault.empty()) {
        std::size_t colon = std::min(fault.find(':'), fault.size());
        fail(faultNamed(fault.substr(0, colon)), fault.substr(std::min(colon + 1, fault.size())), kAlways);
    }
    if (!logFile_.empty()) {
        if (!std::ofstream(logFile_)) throw std::runtime_error("cannot write " + logFile_);
        isWatched_ = true;
    }
}

std::string Instrument::option(const std::string& name, std::string fallback) const {
    auto found = entry_.options.find(name);
    return found == entry_.options.end() ? fallback : found->second;
}

void Instrument::startLog() {
    std::lock_guard lock(watchMutex_);
    log_.clear();
    isWatched_ = isLogging_ = true;
}

std::vector<std::string> Instrument::log(std::string_view start) const {
    std::lock_guard lock(watchMutex_);
    std::vector<std::string> lines;
    std::ranges::copy_if(log_, std::back_inserter(lines), [&](const auto& line) { return line.starts_with(start); });
    return lines;
}

void Instrument::fail(Fault fault, std::string start, int times) {
    std::lock_guard lock(watchMutex_);
    failures_.push_back({fault, std::move(start), times});
    isWatched_ = true;
}

void Instrument::failAs(std::function<Fault(std::string_view)> choose) {
    std::lock_guard lock(watchMutex_);
    choose_ = std::move(choose);
    isWatched_ = true;
}

void Instrument::beforeCommands(std::function<void()> listener) {
    std::lock_guard lock(watchMutex_);
    listener_ = listener ? std::make_shared<std::function<void()>>(std::move(listener)) : nullptr;
    isWatched_ = true;
}

Fault Instrument::command(std::string_view text) {
    if (!isWatched_) return Fault::none;
    std::unique_lock lock(watchMutex_);
    if (const auto listener = listener_) {
        lock.unlock();
        (*listener)();
        lock.lock();
    }
    record(text);
    auto failure = std::ranges::find_if(failures_, [&](const Failure& f) { return text.starts_with(f.start); });
    if (failure == failures_.end()) return choose_ ? choose_(text) : Fault::none;
    Fault fault = failure->fault;
    if (failure->times != kAlways && --failure->times == 0) failures_.erase(failure);
    return fault;
}

void Instrument::harm(std::string_view what) {
    std::lock_guard lock(watchMutex_);
    record("harm: " + std::string(what));
    // Asked anew each time, since an instrument can outlive the test that made it.
    if (const char* file = std::getenv("K7300_HARM_LOG"))
        std::ofstream(file, std::ios::app) << entry_.resource << ": " << what << '\n';
}

void Instrument::record(std::string_view line) {
    if (isLogging_) log_.emplace_back(line);
    if (!logFile_.empty()) std::ofstream(logFile_, std::ios::app) << line << '\n';
}

} // namespace rig

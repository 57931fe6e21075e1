#include "platform/visa/bench.h"

#include "platform/library.h"
#include "platform/text.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <sstream>

namespace platform::visa {

namespace {

constexpr std::size_t kLargestFile = 1 << 20;
constexpr std::size_t kMostResources = 1000;
constexpr std::size_t kLongestWord = 255;
constexpr std::string_view kDevicePathPrefix = R"(\\.\)";

InstrumentLibrary& instruments() {
    // Never closed: instruments may still be at work when the process ends.
    static auto& file = *new std::shared_ptr<Library>;
    static std::mutex mutex; // guards file
    std::lock_guard lock(mutex);
    try {
        if (!file) file = Library::load("k7300rig");
    } catch (const LibraryError& error) {
        throw std::runtime_error(std::string("no simulated instruments here: ") + error.what());
    }
    auto entry = file->function<InstrumentLibraryEntry>("k7300_instrumentLibrary");
    if (!entry) throw std::runtime_error("no instrument library: " + file->file().string());
    return *entry();
}

std::string readFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    std::string text(kLargestFile + 1, '\0');
    file.read(text.data(), static_cast<std::streamsize>(text.size()));
    if (!file.is_open() || file.bad()) throw BenchError(path + ": cannot be read");
    text.resize(static_cast<std::size_t>(file.gcount()));
    if (text.size() > kLargestFile) throw BenchError(path + ": too large for a bench file");
    return text;
}

/// `RESOURCE MODEL option=value ...`; a real serial line has options only. False for a line without an entry.
bool parseLine(std::string_view line, BenchEntry& entry) {
    if (std::ranges::any_of(line, [](unsigned char c) { return (c < ' ' && c != '\t' && c != '\r') || c == 0x7F; }))
        throw std::runtime_error("not a text");
    std::istringstream words{std::string(line)};
    for (std::string word; words >> word && word.front() != '#';) {
        if (word.size() > kLongestWord) throw std::runtime_error("a word too long");
        std::size_t equals = word.find('=');
        if (entry.resource.empty())
            entry.resource = word;
        else if (equals == 0)
            throw std::runtime_error("an option without a name: " + word);
        else if (equals != word.npos) {
            if (!entry.options.emplace(word.substr(0, equals), word.substr(equals + 1)).second)
                throw std::runtime_error("an option twice: " + word);
        } else if (entry.model.empty() && entry.options.empty())
            entry.model = word;
        else
            throw std::runtime_error("neither a model nor an option: " + word);
    }
    return !entry.resource.empty();
}

} // namespace

Resource::Resource(ResourceName name, std::shared_ptr<Device> instrument)
    : name(std::move(name)), instrument_(std::move(instrument)) {
    instrument_->onSignal([signals = signals](std::uint16_t statusId) { signals->signal(statusId); });
}

Resource::Resource(ResourceName name, SerialPort port) : name(std::move(name)), port_(std::move(port)) {}

std::shared_ptr<Device> Resource::connect() {
    if (instrument_) return instrument_;
    std::lock_guard lock(mutex_);
    auto line = line_.lock();
    if (!line) line_ = line = std::make_shared<SerialLine>(*port_);
    return line;
}

std::shared_ptr<Bench> Bench::open() {
    struct Powered {
        std::mutex mutex; // guards the others
        std::string origin;
        std::string text;
        std::shared_ptr<Bench> bench;
    };
    static Powered& powered = *new Powered; // outlives every thread that may still use it at the end
    std::lock_guard lock(powered.mutex);
    if (powered.bench.use_count() > 1) return powered.bench;

    const char* path = std::getenv("K7300_BENCH");
    const bool isFile = path && *path;
    std::string origin = isFile ? path : "built-in bench";
    std::string text = isFile ? readFile(path) : instruments().builtInBench();
    if (!powered.bench || origin != powered.origin || text != powered.text) {
        powered.bench.reset(); // the old instruments go before the new ones come
        powered.bench = std::make_shared<Bench>(origin, text);
        powered.origin = std::move(origin);
        powered.text = std::move(text);
    }
    return powered.bench;
}

Bench::Bench(const std::string& origin, std::string_view text) {
    for (int number = 1; !text.empty(); ++number) {
        std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        try {
            BenchEntry entry{.resource = {}, .model = {}, .options = {}, .line = number};
            if (parseLine(line, entry)) entry.resource.starts_with(kDevicePathPrefix) ? addUsb(entry) : add(entry);
        } catch (const std::runtime_error& error) {
            throw BenchError(origin + ":" + std::to_string(number) + ": " + error.what());
        }
    }
}

void Bench::add(const BenchEntry& entry) {
    auto name = ResourceName::parse(entry.resource);
    if (!name) throw std::runtime_error("no name of a resource: " + entry.resource);
    if (resources_.size() == kMostResources) throw std::runtime_error("too many resources");
    if (find(*name)) throw std::runtime_error("a resource twice: " + name->text);
    if (entry.options.contains("tty")) {
        if (name->bus != ResourceName::Bus::serial || !entry.model.empty())
            throw std::runtime_error("only a serial resource without a model can be a real line");
        resources_.push_back(std::make_unique<Resource>(*name, SerialPort(entry)));
        return;
    }
    if (entry.model.empty()) throw std::runtime_error("no model for " + entry.resource);
    BenchEntry full = entry;
    full.resource = name->text;
    resources_.push_back(std::make_unique<Resource>(*name, instruments().device(full)));
}

void Bench::addUsb(const BenchEntry& entry) {
    if (findUsb(entry.resource)) throw std::runtime_error("a resource twice: " + entry.resource);
    if (entry.model.empty() && !(entry.options.size() == 1 && entry.options.contains("node")))
        throw std::runtime_error("a USB device has a model, or a node and nothing else");
    UsbResource& resource = usbResources_[lowerCase(entry.resource)];
    if (entry.model.empty())
        resource.node = entry.options.at("node");
    else
        resource.instrument = instruments().device(entry);
}

UsbResource* Bench::findUsb(std::string_view path) {
    const auto found = usbResources_.find(lowerCase(path));
    return found == usbResources_.end() ? nullptr : &found->second;
}

Resource* Bench::find(const ResourceName& name) const {
    auto found = std::ranges::find(resources_, name.text, [](const auto& resource) { return resource->name.text; });
    return found == resources_.end() ? nullptr : found->get();
}

} // namespace platform::visa

#include "rig/firmware/flash_cells.h"

#include <cstdio>
#include <fcntl.h>
#include <fstream>
#include <stdexcept>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace rig {

FlashCells::FlashCells(std::size_t size, const std::string& file, Factory factory)
    : size_(size), factory_(std::move(factory)) {
    if (file.empty()) return;
    struct stat status {};
    if (stat(file.c_str(), &status) != 0)
        makeFile(file);
    else if (static_cast<std::size_t>(status.st_size) != size)
        throw std::runtime_error(file + " is not this module's flash of " + std::to_string(size) + " bytes");

    const int descriptor = open(file.c_str(), O_RDWR | O_CLOEXEC);
    if (descriptor < 0) throw std::runtime_error("cannot write " + file);
    void* mapped = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, descriptor, 0);
    close(descriptor);
    if (mapped == MAP_FAILED) throw std::runtime_error("cannot map " + file);
    mapped_ = static_cast<std::uint8_t*>(mapped);
}

FlashCells::~FlashCells() {
    if (mapped_) munmap(mapped_, size_);
}

std::span<std::uint8_t> FlashCells::bytes() {
    if (mapped_) return {mapped_, size_};
    if (memory_.empty()) memory_ = fromFactory();
    return memory_;
}

std::vector<std::uint8_t> FlashCells::fromFactory() const {
    std::vector<std::uint8_t> bytes(size_, 0xFF);
    if (factory_) factory_(bytes);
    return bytes;
}

/// The file gets its name when it is whole.
void FlashCells::makeFile(const std::string& file) const {
    const std::string draft = file + ".new";
    std::ofstream stream(draft, std::ios::binary);
    stream.write(reinterpret_cast<const char*>(fromFactory().data()), static_cast<std::streamsize>(size_));
    stream.close();
    if (!stream || std::rename(draft.c_str(), file.c_str()) != 0) throw std::runtime_error("cannot write " + file);
}

} // namespace rig

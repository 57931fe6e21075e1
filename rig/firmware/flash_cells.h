// What a flash chip holds, as bytes. They lie in memory, made when they are first used, or in a file that has every
// change at once and so outlives a process that is killed.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <vector>

namespace rig {

class [[gnu::visibility("default")]] FlashCells {
public:
    /// Puts into an erased chip what the module leaves the factory with.
    using Factory = std::function<void(std::span<std::uint8_t>)>;

    /// A file that is missing is made; one of another size is refused with std::runtime_error.
    FlashCells(std::size_t size, const std::string& file, Factory factory);
    ~FlashCells();
    FlashCells(const FlashCells&) = delete;
    FlashCells& operator=(const FlashCells&) = delete;

    std::span<std::uint8_t> bytes();

private:
    std::vector<std::uint8_t> fromFactory() const;
    void makeFile(const std::string& file) const;

    const std::size_t size_;
    const Factory factory_;
    std::vector<std::uint8_t> memory_;
    std::uint8_t* mapped_ = nullptr;
};

} // namespace rig

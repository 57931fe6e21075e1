// The installation's settings. The registry key class and its error: one key held open, one value read or written at a
// time, every failure thrown as CErr. Also the product key, under which all settings of the system live,
// and the two number formats of those settings.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

/// Thrown by value. `code` is the number with which the registry operation failed.
class CErr {
public:
    CErr(std::int32_t code, const char* text, const char* file, std::int32_t line);

    std::int32_t code;
    char text[256];
    char file[256];
    std::int32_t line;
};

enum class RegRoot : std::uint32_t { localMachine = 0x80000002 };

enum class RegAccess : std::uint32_t { queryValue = 1, setValue = 2, allAccess = 0xF003F };

enum class RegDisposition : std::uint32_t { createdNewKey = 1, openedExistingKey = 2 };

/// After any failure the object holds no key.
class CWin32Reg {
public:
    CWin32Reg() = default;
    CWin32Reg(const CWin32Reg&) = delete;
    CWin32Reg& operator=(const CWin32Reg&) = delete;

    void RegOpenKeyExA(RegRoot root, const char* subKey, RegAccess access);
    void RegCloseKey();

    /// `size` goes in as the size of the buffer and comes out as that of the value. A text that fills the buffer still
    /// ends in a terminator.
    void RegQueryValueExA(const char* name, std::uint32_t* type, std::uint8_t* data, std::uint32_t* size);
    void RegEnumValueA(std::uint32_t index, std::uint32_t* type, char name[256], std::uint8_t* data,
                       std::uint32_t* size);

    void RegCreateKeyExA(const char* subKey, RegDisposition* disposition);
    void RegDeleteKeyA(const char* subKey);
    void RegSetValueExA(const char* name, std::uint32_t type, const std::uint8_t* data, std::uint32_t size);
    void RegDeleteValueA(const char* name);

private:
    void check(std::int32_t result, std::int32_t line);
    std::string below(const char* subKey) const { return path_ + "\\" + subKey; }

    bool isOpen_ = false;
    std::string path_;
};

inline constexpr char kProductKey[] = "SOFTWARE\\Corvane\\Corvane K7300/K7301\\";
inline constexpr char kDriverRevision[] = "C.01.00.01";
/// The product key with the first seven characters of the revision: directories of the installation.
inline constexpr char kVersionKey[] = "SOFTWARE\\Corvane\\Corvane K7300/K7301\\C.01.00";

// One value with its path in one step; paths lead from the local machine down. A read whose key is one of the
// product's own and is not there looks into the version key instead; writes and deletes never do. All throw CErr.
std::string readRegText(std::string_view path, const char* name);
std::int32_t readRegLong(std::string_view path, const char* name);
double readRegDouble(std::string_view path, const char* name);
void writeRegText(std::string_view path, const char* name, std::string_view text);
void writeRegLong(std::string_view path, const char* name, std::int32_t value);
void writeRegDouble(std::string_view path, const char* name, double value);
void deleteRegValue(std::string_view path, const char* name);
std::vector<std::string> regValueNames(std::string_view path);

/// The directory that a value of the version key names, as it is stored; `standard` when the value is missing, can't be
/// read or has more than `longest` characters.
std::string directorySetting(const char* name, std::string_view standard, std::size_t longest = std::string::npos);

void createRegKey(std::string_view path); // with the keys between; one that exists stays as it is
void deleteRegKey(std::string_view path);

// Numbers in the registry: 32 bits with the most significant byte first, and doubles in 8 bytes: the sign and a
// 31-bit count of 1e-9, a 24-bit count of 1e-16, a signed exponent of two.
std::array<std::uint8_t, 4> encodeRegLong(std::int32_t value);
std::int32_t decodeRegLong(std::span<const std::uint8_t, 4> bytes);
std::array<std::uint8_t, 8> encodeRegDouble(double value);
double decodeRegDouble(std::span<const std::uint8_t, 8> bytes);

} // namespace platform

// The registry key class of the system and its error: one key held open, one value read or written at a
// time, every failure thrown as CErr. Also the product key, under which all settings of the system live,
// and the two number formats that the settings use.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

/// Thrown by value. `code` is the number of the registry operation that failed.
class CErr {
public:
    CErr(std::int32_t code, const char* text, const char* file, std::int32_t line);

    std::int32_t code;
    char text[256];
    char file[256];
    std::int32_t line;
};

enum class RegRoot : std::uint32_t { localMachine = 0x80000002 };

enum RegAccess : std::uint32_t { kKeyQueryValue = 1, kKeySetValue = 2, kKeyAllAccess = 0xF003F };

/// After any failure the object holds no key.
class CWin32Reg {
public:
    CWin32Reg() = default;
    ~CWin32Reg() = default;
    CWin32Reg(const CWin32Reg&) = delete;
    CWin32Reg& operator=(const CWin32Reg&) = delete;

    void RegOpenKeyExA(RegRoot root, const char* subKey, std::uint32_t access);
    void RegCloseKey();

    /// `size` goes in as the buffer's size and comes out as the value's. A text that fills the buffer still ends in
    /// a terminator.
    void RegQueryValueExA(const char* name, std::uint32_t* type, std::uint8_t* data, std::uint32_t* size);
    void RegEnumValueA(std::uint32_t index, std::uint32_t* type, char name[256], std::uint8_t* data,
                       std::uint32_t* dataSize);

    void RegCreateKeyExA(const char* subKey, std::uint32_t* disposition);
    void RegDeleteKeyA(const char* subKey);
    void RegSetValueExA(const char* name, std::uint32_t type, const std::uint8_t* data, std::uint32_t size);
    void RegDeleteValueA(const char* name);

private:
    [[noreturn]] void fail(std::int32_t code, std::int32_t line);

    bool isOpen_ = false;
    std::uint32_t access_ = 0;
    std::string path_;
};

inline constexpr char kProductKey[] = "SOFTWARE\\Corvane\\Corvane K7300/K7301\\";
inline constexpr char kDriverRevision[] = "C.01.00.01";
/// The product key with the first seven characters of the revision: directories and calibration values.
inline constexpr char kVersionKey[] = "SOFTWARE\\Corvane\\Corvane K7300/K7301\\C.01.00";

/// Opens `path` under the local machine; when that fails, the version key.
void openProductRegKey(CWin32Reg& key, std::string_view path, std::uint32_t access);

/// Reads one text value below `path`, by way of openProductRegKey. Throws CErr when there is none.
std::string readProductRegString(std::string_view path, const char* name);

/// The installed value, or `fallback` when it is missing or empty.
std::string readProductRegString(std::string_view path, const char* name, std::string_view fallback);

// Numbers in the registry: 32 bits with the most significant byte first, and doubles as 8 bytes: sign and a
// 31-bit count of 1e-9, a 24-bit count of 1e-16, a signed exponent of two.
std::array<std::uint8_t, 4> encodeRegLong(std::int32_t value);
std::int32_t decodeRegLong(std::span<const std::uint8_t, 4> bytes);
std::array<std::uint8_t, 8> encodeRegDouble(double value);
double decodeRegDouble(std::span<const std::uint8_t, 8> bytes);

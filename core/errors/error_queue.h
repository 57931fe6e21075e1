// The queue of reported errors. All core objects of a process report into it and read from it.
#pragma once

#include "core/export.h"

#include <cstdint>

namespace core {

class TKR7300CORE_API CTestErrorQueue {
public:
    /// Queues a status, and throws it as a CTestErrorInfo when it is an error that ends an operation. 0 does nothing.
    /// A full queue notes once that something was lost.
    static void reportStatus(std::int32_t code, const char* desc, const char* file, const char* func,
                             std::int32_t line);

    /// Takes out the oldest entry; code 0 and "No Error." when there is none.
    static void query(std::int32_t& code, char (&text)[256]);

    static void deleteAll();
};

} // namespace core

#include "wave/errors.h"

#include <cstdio>
#include <cstring>
#include <new>

namespace {

struct Message {
    std::int32_t code;
    const char* text;
};

constexpr Message kMessages[] = {
    {0, "No Error"},
    {-1, "Invalid array size"},
    {-2, "Invalid parameter range"},
    {-3, "Invalid argument"},
    {-4, "Runtime error"},
    {-5, "Memory allocation error"},
    {-6, "Library internal error"},
    {-7, "can't find correlation peak."},
    {-8, "can't find valid clock rate."},
    {-9, "calcurated wave length is too short."},
    {-10, "can't find peak."},
    {-11, "can't find specified point."},
    {-12, "specified threshold is too high."},
    {-13, "specified threshold is too low."},
    {-14, "can't find main peak."},
};

} // namespace

trfold_errorinfo::trfold_errorinfo(std::int32_t code, const char* text) : code_(code), text_{} {
    std::strncpy(text_, text, sizeof text_ - 1);
}

std::string get_trfold_error_message(int code) {
    for (const Message& message : kMessages)
        if (message.code == code) return message.text;
    return "Unknown status";
}

namespace tracefold {
namespace {

ErrorCode codeOf(const cm_exception& e) {
    switch (e.kind()) {
    case -2:
        return kInvalidArgument;
    case -3:
        return kInvalidSize;
    case -4:
        return kInvalidRange;
    case -5:
        return kRuntimeError;
    default:
        return kInternalError;
    }
}

} // namespace

trfold_errorinfo currentError() {
    try {
        throw;
    } catch (const trfold_errorinfo& e) {
        return e;
    } catch (const cm_exception& e) {
        char text[256];
        std::snprintf(text, sizeof text, "Common Function Error : %s", e.what());
        return {codeOf(e), text};
    } catch (const std::bad_alloc&) {
        return {kOutOfMemory, "Memory Allocation Error"};
    } catch (...) {
        return {kInternalError, "Exception Error"};
    }
}

} // namespace tracefold

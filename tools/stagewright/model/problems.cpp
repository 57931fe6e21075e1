#include "tools/stagewright/model/problems.h"

#include "platform/component/classes.h"
#include "platform/component/error.h"

#include <cstdio>

namespace stagewright {

namespace {

using namespace platform::component;

std::string descriptionOf(const Error& error) {
    if (error.status == kUnknownClassName || error.status == kClassNotRegistered)
        return "The driver of the micro spinstand is not registered.\nRun \"k7300register vmxt7849_32\" once.";
    if (!error.description.empty()) return error.description;
    char text[sizeof "The driver failed with 0x00000000."];
    std::snprintf(text, sizeof text, "The driver failed with 0x%08X.", static_cast<unsigned>(error.status));
    return text;
}

} // namespace

bool attempt(const Report& report, const Action& work) {
    Message message;
    try {
        work();
        return true;
    } catch (const Error& error) {
        message = {.text = descriptionOf(error), .isFromDriver = true};
    } catch (const FieldError& error) {
        message = {error.what(), "error"};
    } catch (const std::exception& error) {
        message = {error.what()};
    }
    report(message);
    return false;
}

} // namespace stagewright

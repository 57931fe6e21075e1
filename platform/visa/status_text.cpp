#include "platform/visa/status_text.h"

#include "platform/code_table.h"
#include "platform/visa/visa.h"

namespace platform::visa {

namespace {

/// No operation here ends with it, but the drivers give it to aborted work and ask for its text.
constexpr auto kAborted = static_cast<ViStatus>(0xBFFF0030);

constexpr StatusText kTexts[] = {
    {VI_SUCCESS, "Operation completed successfully."},
    {VI_SUCCESS_MAX_CNT, "As many bytes were read as were asked for."},
    {VI_WARN_UNKNOWN_STATUS, "The status code could not be interpreted."},
    {VI_ERROR_SYSTEM_ERROR, "Unknown system error."},
    {VI_ERROR_INV_OBJECT, "The session or object reference is invalid."},
    {VI_ERROR_INV_EXPR, "Invalid expression for a search."},
    {VI_ERROR_RSRC_NFOUND, "The resource is not present in the system."},
    {VI_ERROR_INV_RSRC_NAME, "Invalid resource name."},
    {VI_ERROR_INV_ACC_MODE, "Invalid access mode."},
    {VI_ERROR_TMO, "Timeout expired before the operation completed."},
    {VI_ERROR_NSUP_ATTR, "The object has no such attribute."},
    {VI_ERROR_NSUP_ATTR_STATE, "The attribute does not take this value."},
    {VI_ERROR_ATTR_READONLY, "The attribute is read-only."},
    {VI_ERROR_INV_EVENT, "The object has no such event."},
    {VI_ERROR_INV_MECH, "Invalid event mechanism."},
    {VI_ERROR_HNDLR_NINSTALLED, "No handler is installed for the event."},
    {VI_ERROR_INV_HNDLR_REF, "No such handler is installed, or it is installed already."},
    {kAborted, "The operation was aborted. "},
    {VI_ERROR_BERR, "Bus error occurred during the transfer."},
    {VI_ERROR_INV_SETUP, "The description of the instruments is missing or faulty."},
    {VI_ERROR_ALLOC, "Insufficient system resources."},
    {VI_ERROR_INV_MASK, "Invalid buffer mask."},
    {VI_ERROR_IO, "I/O error."},
    {VI_ERROR_INV_FMT, "Invalid format."},
    {VI_ERROR_INV_SPACE, "Invalid address space."},
    {VI_ERROR_INV_OFFSET, "Invalid offset."},
    {VI_ERROR_NSUP_OPER, "The resource does not support this operation."},
    {VI_ERROR_USER_BUF, "A buffer is missing."},
    {VI_ERROR_RSRC_BUSY, "The resource is in use by another program."},
    {VI_ERROR_INV_PARAMETER, "Invalid parameter."},
};

} // namespace

const char* statusText(ViStatus status) { return lookUp(kTexts, status).value_or(nullptr); }

} // namespace platform::visa

// The backup of a controller's variables: a text with a command for each, "I128=160.000000" or "M4->Y:$FFC2,4", which
// a restore sends back. The PLC programs must be off meanwhile.
#pragma once

#include "tools/rigcom/service_link.h"
#include "tools/rigcom/text_file.h"

#include <span>

namespace rigcom {

/// Reads all variables and gives the text of the file.
std::string backupVariables(ServiceLink& link);

class PmacBackupFile {
public:
    /// Reads the file; throws kDataError for a line that is too long to be a command, for a file without variables,
    /// and for that of a program.
    explicit PmacBackupFile(std::string_view path);

    /// Of the values of M variables only those of `mValues` are sent. A line that the controller refuses is passed
    /// over. False when a variable has another value than the file for that.
    bool restoreVariables(ServiceLink& link, std::span<const int> mValues) const;
    /// Throws kVerifyError when an I variable or a definition differs. The others change as the spinstand works.
    void verifyVariables(ServiceLink& link) const;

private:
    Lines lines_;
};

} // namespace rigcom

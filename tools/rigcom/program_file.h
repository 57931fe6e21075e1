// A PLC or motion program as a file: the commands that put it into the controller, from "OPEN PLC 14 CLEAR" to
// "CLOSE". The PLC programs must be off while one is transferred.
#pragma once

#include "tools/rigcom/families.h"
#include "tools/rigcom/service_link.h"
#include "tools/rigcom/text_file.h"

namespace rigcom {

/// Has the controller list the program and gives the text of its file.
std::string uploadProgram(ServiceLink& link, Program program);

class PmacProgramFile {
public:
    /// Reads the file; throws kNumberMismatch when it opens another program.
    PmacProgramFile(Program program, std::string_view path);

    /// Throws kDataError for a line that the link would cut, and for a file that is empty or cut off.
    void requireSendable() const;
    /// Throws kDataError when the controller refuses a line. However it ends, the program's buffer is closed.
    void downloadProgram(ServiceLink& link) const;
    /// Throws kVerifyError unless an upload gives the same lines, comments and case apart.
    void verifyProgram(ServiceLink& link) const;

private:
    void send(ServiceLink& link) const;
    bool leavesBufferOpen() const;

    Program program_;
    Lines lines_;
};

} // namespace rigcom

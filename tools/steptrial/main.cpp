// Sets up the ramp and media load positions of a spinstand with a ramp loader, and tests them.
#include "tools/steptrial/main_window.h"
#include "tools/widgets/application.h"

#include <QLockFile>
#include <QStandardPaths>

#include <cstdio>
#include <cstdlib>

int main(int argc, char** argv) {
    widgets::Application application(argc, argv, "steptrial");

    // A second start would reset the spinstand under the first.
    QLockFile lock(QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/steptrial.lock");
    lock.setStaleLockTime(0); // only the end of its process frees it
    if (!lock.tryLock()) {
        std::fputs(lock.error() == QLockFile::LockFailedError ? "steptrial is running already\n"
                                                              : "steptrial can't make its lock file\n",
                   stderr);
        return EXIT_FAILURE;
    }

    steptrial::MainWindow window;
    window.show();
    return application.exec();
}

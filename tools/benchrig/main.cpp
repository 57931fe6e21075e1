// The service program for the motion controller of a spinstand.
#include "tools/benchrig/main_window.h"
#include "tools/benchrig/start.h"

#include <cstdlib>

int main(int argc, char** argv) {
    widgets::Application application(argc, argv, "benchrig");
    benchrig::Session session(benchrig::askToAbort);
    if (!benchrig::startUp(session)) return EXIT_FAILURE;
    benchrig::MainWindow window(session);
    window.show();
    return application.exec();
}

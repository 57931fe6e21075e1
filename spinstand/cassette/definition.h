// Cassettes that need no code of their own are described in XML definition files in one directory. Several
// cassettes may share a definition; the first file that defines a name, in a fixed order, counts.
#pragma once

#include "spinstand/cassette/geometry.h"

#include <string_view>

namespace cassette {

/// A kind of cassette by the texts of the definition files: who plans its moves, and how.
struct Kind {
    std::string_view baseTypeText;
    std::string_view referencePointText;
    const char* library;
    BaseType baseType;
    ReferencePoint referencePoint;
    bool reachesAround; // its outline goes on with outer points
};

struct Definition {
    const Kind* kind;
    Point offset;
    std::vector<Point> outline;
};

/// Throws kNotServed when no file defines the cassette.
Definition findDefinition(std::string_view cassetteName);

} // namespace cassette

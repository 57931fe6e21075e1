// What the three plug-ins that the spinstand driver loads have in common: each opens a session on a base
// library and lets it do the work. A plug-in defines openPlugin(); plugin_exports.cpp serves the driver's
// calls on what it returns.
#pragma once

#include "platform/imports.h"
#include "spinstand/cassette/geometry.h"
#include "spinstand/cassette/plugin.h"

#include <memory>
#include <string>

namespace cassette {

/// An open cassette of a base library, reached through the functions that the library exports.
class BaseLibrary {
public:
    /// `names` are those that the plug-in serves; without one, every name is served.
    BaseLibrary(const char* file, std::uint32_t driverSession, const char* cassetteName,
                std::initializer_list<const char*> names, BaseType baseType, ReferencePoint referencePoint);
    ~BaseLibrary();
    BaseLibrary(const BaseLibrary&) = delete;
    BaseLibrary& operator=(const BaseLibrary&) = delete;

    void moveHead(Point head, Point target, std::int16_t faceFlag);
    Point headOffset() const;
    std::string cassetteName() const;
    void setOutline(const std::vector<Point>& outline);
    void setOffset(Point offset);

private:
    struct Functions : platform::Imports {
        K7300_IMPORT(hcp_init);
        K7300_IMPORT(hcp_close);
        K7300_IMPORT(hcp_moveHead);
        K7300_IMPORT(hcp_offset_Q);
        K7300_IMPORT(hcp_hgaCassette_Q);
        K7300_IMPORT(hcp_hgaCassetteForm);
        K7300_IMPORT(hcp_hgaCassetteOffset);
    };

    const Functions library_;
    HcpHandle handle_ = 0;
};

class Plugin {
public:
    virtual ~Plugin() = default;

    virtual void moveHead(Point head, Point target, std::int16_t faceFlag) { base().moveHead(head, target, faceFlag); }
    Point headOffset() { return base().headOffset(); }
    std::string cassetteName() { return base().cassetteName(); }

protected:
    explicit Plugin(std::unique_ptr<BaseLibrary> base) : base_(std::move(base)) {}

    /// Every call goes through here, so that a plug-in can bring the base library up to date first.
    virtual BaseLibrary& base() { return *base_; }

private:
    std::unique_ptr<BaseLibrary> base_;
};

/// Throws kNotServed for a name that is not the plug-in's.
std::shared_ptr<Plugin> openPlugin(std::uint32_t driverSession, const char* cassetteName);

} // namespace cassette

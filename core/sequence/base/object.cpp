#include "core/sequence/base/object.h"

#include "core/sequence/base/environment.h"

namespace core {

CTestObjectHndl::CTestObjectHndl(CTestEnvironment* environment, ObjectType type)
    : environment_(environment), type_(type), handle_(environment->enlist(*this)) {}

CTestObjectHndl::~CTestObjectHndl() { environment_->delist(handle_); }

} // namespace core

#include "support/UserFolders.h"

#include <VObj/Modules/Module.h>

namespace Tests {
namespace {

/// Keeps all tests out of the user's own folders.
class CEnvironment final : public testing::Environment {
public:
    void SetUp() override { folders.emplace(); }
    void TearDown() override {
        VObj::ReleaseModules();
        folders.reset();
    }

private:
    std::optional<CUserFolders> folders;
};

[[maybe_unused]] const auto* const environment = testing::AddGlobalTestEnvironment(new CEnvironment);

}  // namespace
}  // namespace Tests

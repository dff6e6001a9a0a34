#pragma once

#include <VObj/Errors/MessageHandler.h>

#include <string>
#include <vector>

namespace Tests {

/// Collects the warnings of its thread while it lives.
class CWarnings final : public VObj::CMessageHandler {
public:
    void OnWarning(const std::exception& exception) override { texts.emplace_back(exception.what()); }

    std::vector<std::string> texts;

private:
    VObj::CMessageHandlerSwitcher switcher{this};
};

}  // namespace Tests

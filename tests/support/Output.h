#pragma once

#include <VObj/Files/FileSystem.h>

#include <gtest/gtest.h>

#include <cstdio>

namespace Tests {

/// What a command writes, which must succeed. It runs in the folder of the built programs.
inline VObj::CString OutputOf(const VObj::CString& command) {
    const VObj::CString folder = VObj::ToUtf8(VObj::FileSystem::GetBinariesDir());
    FILE* const pipe = popen(("cd '" + folder + "' && PATH=.:$PATH " + command).c_str(), "r");
    VObj::CString output;
    for (int next = std::fgetc(pipe); next != EOF; next = std::fgetc(pipe)) {
        output.push_back(static_cast<char>(next));
    }
    EXPECT_EQ(pclose(pipe), 0) << command;
    return output;
}

}  // namespace Tests

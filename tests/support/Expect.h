#pragma once

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/MemoryFile.h>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

/// Expects the statement to raise the error object, and shows what came instead.
#define EXPECT_RAISES(statement, error)                                  \
    EXPECT_THROW(                                                        \
        try { statement; } catch (const VObj::CCheckException& raised) { \
            EXPECT_TRUE(raised.Is(error)) << raised.what();              \
            throw;                                                       \
        },                                                               \
        VObj::CCheckException)

#define EXPECT_INTERNAL_ERROR(statement) EXPECT_THROW(statement, VObj::CInternalError)

/*
 * Checks that two successive requests for a sequence number give different numbers.
 */
#include "shr/bytes.h"

#include <gtest/gtest.h>

TEST(Bytes, SequenceNumbersDiffer) { EXPECT_NE(shr_new_sequence_number(), shr_new_sequence_number()); }

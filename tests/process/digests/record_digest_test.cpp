// The expected digests were computed with separate code.
#include "process/digests/record_digest.h"

#include <gtest/gtest.h>

using namespace global;

TEST(RecordDigest, CoversHeadersAndPayloads) {
    using K = TUNIVALKIND;
    TUNIVAL record(K::REC);
    EXPECT_EQ(Rec_Digest(record), "ba2b45bdc11e2a4a6e86aab2ac693cbb");
    EXPECT_EQ(Rec_Digest(TUNIVAL(K::ARR)), std::nullopt);

    const ValueHeader header{
        TVALUESTATUS(0x411), TLIMITSTATE::H_LIMIT, TPROCALARMTYPE::CHANGE, TOBJVALUETYPE::AI, {0x1234}, 1.5, 2.25,
        {1234, 0, -3}};
    const std::pair<K, PlainPayload> payloads[] = {{K::NAN_, {}},
                                                   {K::BO, std::uint8_t{1}},
                                                   {K::INT, -2},
                                                   {K::TMA, 0.1},
                                                   {K::AL, std::uint8_t{5}},
                                                   {K::QX, std::uint8_t{1}},
                                                   {K::TXT, "žena"},
                                                   {K::ARR, {}}};
    TARR& elements = record.record().elements;
    for (const auto& [kind, payload] : payloads) elements.Append({kind, payload, header});
    elements.Append({K::INT, 7}); // this value is not marked as valid
    EXPECT_EQ(Rec_Digest(record), "7bdb79f045079a6b92569a494693d948");

    elements.Append({K::PR, std::uint8_t{4}, header});
    EXPECT_THROW(Rec_Digest(record), errors::RANGE_ERROR);
}

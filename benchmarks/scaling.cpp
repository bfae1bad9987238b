// What the scaling of samples costs, beside the least that it can cost.
#include <benchmark/benchmark.h>

#include <vector>

#include "user/scale_map.h"
#include "user/zelutil.h"

namespace {

constexpr VRG_INFO kRange = {V_Neg10To10, 0, -10, 10};
constexpr uint32_t kBits = 16;

std::vector<uint16_t> samples()
{
    std::vector<uint16_t> codes(16384);
    for (size_t i = 0; i < codes.size(); i++) {
        codes[i] = uint16_t(i * 31);
    }
    return codes;
}

void multiplyAdd(benchmark::State& state)
{
    const std::vector<uint16_t> codes = samples();
    std::vector<double> values(codes.size());
    double offset = kRange.RangeLow;
    double slope = ANALOG_LSB_BITS(kRange.RangeLow, kRange.RangeHigh, kBits);
    benchmark::DoNotOptimize(offset);
    benchmark::DoNotOptimize(slope);
    for (auto _ : state) {
        for (size_t i = 0; i < codes.size(); i++) {
            values[i] = offset + slope * codes[i];
        }
        benchmark::ClobberMemory();
    }
}
BENCHMARK(multiplyAdd);

void onePieceMap(benchmark::State& state)
{
    const std::vector<uint16_t> codes = samples();
    std::vector<double> values(codes.size());
    SCALE_TABLE map;
    AiBuildMapFunc(&kRange, kBits, &map);
    for (auto _ : state) {
        for (size_t i = 0; i < codes.size(); i++) {
            values[i] = evaluateMap(map.Pieces, map.PieceCount, codes[i]);
        }
        benchmark::ClobberMemory();
    }
}
BENCHMARK(onePieceMap);

} // namespace

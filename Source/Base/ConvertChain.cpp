/*
 * Each step reads `latest` and writes `next`, and the two change places only after success, so a
 * failed step's output never reaches `output`.
 */
#include "Base/ConvertChain.h"

u32 ConvertChain(std::span<const u8> data, u32 first, u32 end, const ConvertProc* functions, void* context,
                 TArray<u8>* output) {
    TArray<u8> latest, next;
    latest.Assign(data);
    u32 step = first;
    for (; step < end && functions[step]; ++step) {
        next.Truncate(0);
        if (!functions[step](latest.Span(), context, &next)) break;
        latest.Swap(next);
    }
    output->Swap(latest);
    return step;
}

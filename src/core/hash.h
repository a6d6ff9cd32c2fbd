// How values are folded into a hash of 32 bits that only has to tell a change or spread keys. Cache files keep such
// hashes: it must stay as it is. Where an equal hash is taken for equal values, use core/fingerprint.h.
#pragma once

#include <cstdint>

// hash * 31 + term, for each term in turn.
template <class... Terms>
constexpr uint32_t mixHash(uint32_t hash, Terms... terms)
{
    ((hash = hash * 31 + uint32_t(terms)), ...);
    return hash;
}

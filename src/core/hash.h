// The one way in which values are folded into a hash. Cache files keep such hashes: it must stay as it is.
#pragma once

#include <cstdint>

// hash * 31 + term, for each term in turn.
template <class... Terms>
constexpr uint32_t mixHash(uint32_t hash, Terms... terms)
{
    ((hash = hash * 31 + uint32_t(terms)), ...);
    return hash;
}

// A document's table of styles as a block of its cache file:
//
//   "ZRSTYLES", u32 hash of the stylesheet, u32 number of slots in the table
//   for each slot in use: u32 its index, the StyleRecord
//   u32 0, "ZRSTYLES"
#pragma once

#include <cstdint>

class PackBuffer;
class StyleRefTable;

void packStyleBlock(PackBuffer& buffer, const StyleRefTable& table, uint32_t stylesheetHash);
[[nodiscard]] bool unpackStyleBlock(PackBuffer& buffer, StyleRefTable& table); // a failure leaves the table as it was

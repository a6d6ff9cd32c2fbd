// Makes small ZIP archives in memory, sound ones and the odd ones that real programs write.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct ZipMember {
    std::string name;
    std::string content = "";
    uint16_t method = 8;     // 8: deflated; every other method keeps the content as it is
    bool isStreamed = false; // written to a pipe: the sizes follow the data
    bool saysUtf8 = false;   // about its name
    uint8_t hostSystem = 3;  // 0: MS-DOS
    uint16_t localExtraLength = 0;
};

std::string makeZip(const std::vector<ZipMember>& members, const std::string& comment = "");

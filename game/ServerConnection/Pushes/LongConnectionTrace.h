#pragma once
#include <string>
#include <string_view>

// The words in which the push channel tells its story to those who trace the connection.
namespace ReZazerove::LongConnectionTrace {

void Warn(const std::string& text);
void Error(const std::string& text);

// What the server has said as it closed, and what its code usually means.
std::string DescribeClose(int code, std::string_view reason);

// What the server says about the connection itself. An offence ends what we say: three, and the player is banned.
struct ControlFrame {
    std::string_view action;
    bool isOffence;
    std::string_view meaning, advice;

    static const ControlFrame* Find(std::string_view action);  // none for any other frame
};

}  // namespace ReZazerove::LongConnectionTrace

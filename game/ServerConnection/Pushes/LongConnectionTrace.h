#pragma once
#include <string>
#include <string_view>

// The words in which the push channel tells its story to those who trace the connection.
namespace ReZazerove::LongConnectionTrace {

void Warn(const std::string& text);
void Error(const std::string& text);

// "1008(PolicyViolation)" and what it usually means.
std::string DescribeCloseCode(int code);

// What the server says about the connection itself. An offence ends what we say: three, and the player is banned.
struct ControlFrame {
    std::string_view action;
    bool isOffence;
    std::string_view meaning, advice;

    static const ControlFrame* Find(std::string_view action);  // none for any other frame
};

}  // namespace ReZazerove::LongConnectionTrace

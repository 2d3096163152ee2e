#pragma once
#include <atomic>
#include <string>

// What names lead to, in place of the system's word.
namespace engine {

extern std::string addressBefore;      // of "localhost", which has two then
extern std::atomic<bool> knowsNobody;  // who asks for "nobody.example" waits until it is false

}  // namespace engine

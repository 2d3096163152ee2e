/*
 * Stands in for the system's lookup of names throughout the test program, and passes on to it,
 * through `dlsym`, what `addressBefore` and `knowsNobody` do not bend.
 */
#include "net/Names.test.h"

#include <dlfcn.h>
#include <netdb.h>

namespace engine {

std::string addressBefore;
std::atomic<bool> knowsNobody = false;

}  // namespace engine

extern "C" int getaddrinfo(const char* name, const char* port, const addrinfo* hints, addrinfo** found) {
    static const auto systems = reinterpret_cast<decltype(&getaddrinfo)>(::dlsym(RTLD_NEXT, "getaddrinfo"));
    const std::string wanted = name ? name : "";
    if (wanted == "nobody.example") {
        engine::knowsNobody.wait(true);
        return EAI_NONAME;
    }
    if (wanted != "localhost" || engine::addressBefore.empty()) return systems(name, port, hints, found);
    const int result = systems(engine::addressBefore.c_str(), port, hints, found);
    return result != 0 ? result : systems("127.0.0.1", port, hints, &(*found)->ai_next);
}

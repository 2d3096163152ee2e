/*
 * Finds the members of described types by name, turns scalars and enums into text and back, and
 * looks classes up by module and name. Registrations link themselves into one list as they are
 * constructed; a TypeRegistry walks that list once, when it is made, so it misses later ones. The
 * parsers return false for text they refuse and then leave the value as it was.
 */
#include "core/reflection/Reflect.h"

#include <charconv>
#include <cmath>
#include <cstring>
#include <stdexcept>

#include "core/formats/Scan.h"

namespace engine {

template const ValueType& TypeOf<bool>();
template const ValueType& TypeOf<int32_t>();
template const ValueType& TypeOf<float>();
template const ValueType& TypeOf<std::string>();
template const ValueType& TypeOf<std::vector<std::string>>();

// A class is searched before its base, so its own field hides one of the same name further up.
const Field* TypeInfo::FindField(std::string_view name) const {
    for (auto* type = this; type; type = type->base)
        for (const Field& field : type->fields)
            if (field.name == name) return &field;
    return nullptr;
}

const Method* TypeInfo::FindMethod(std::string_view name) const {
    for (auto* type = this; type; type = type->base)
        for (const Method& method : type->methods)
            if (method.name == name) return &method;
    return nullptr;
}

std::string_view FullName(std::string_view function) {
    // "… NameOf() [with T = MainGame::UserData; std::string_view = …]"
    function.remove_prefix(function.find("T = ") + 4);
    // The name ends at ';' when another entry follows, otherwise at the closing bracket.
    return function.substr(0, function.find_first_of(";]"));
}

std::string_view ShortName(std::string_view function) {
    function = FullName(function);
    const size_t arguments = function.find('<');
    // Only the part before '<' is searched, so a::List<b::Item> gives List<b::Item> and not Item>.
    const size_t scope = function.substr(0, arguments).rfind("::");
    return scope == std::string_view::npos ? function : function.substr(scope + 2);
}

static int64_t LoadInteger(const ValueType& type, const void* value) {
    int64_t result = 0;
    std::memcpy(&result, value, type.size);
    // The bytes were copied to the low end, which holds on little-endian machines. Shifting up and
    // back down fills the rest with the sign: a signed byte 0xFF has 56 unused bits and becomes
    // -1, an unsigned one stays 255.
    const int unused = 64 - 8 * static_cast<int>(type.size);
    return type.isSigned || type.kind == Kind::Enum
               ? static_cast<int64_t>(static_cast<uint64_t>(result) << unused) >> unused
               : result;
}

// Authors may write the first letter small, as attributes are: fit="cover".
bool ParseEnum(const ValueType& type, void* value, std::string_view text) {
    const auto same = [&](std::string_view name) {
        return name == text || (!text.empty() && text[0] >= 'a' && text[0] <= 'z' && name[0] == text[0] - 'a' + 'A' &&
                                name.substr(1) == text.substr(1));
    };
    for (const auto& [name, number] : type.names)
        if (same(name)) {
            std::memcpy(value, &number, type.size);
            return true;
        }
    return false;
}

std::string PrintEnum(const ValueType& type, const void* value) {
    const int64_t number = LoadInteger(type, value);
    // If two names share a number, the first is printed. A number without a name comes out as
    // digits, which ParseEnum does not read.
    for (const auto& [name, known] : type.names)
        if (known == number) return std::string(name);
    return std::to_string(number);
}

bool detail::ParseBool(void* value, std::string_view text) {
    const bool on = text == "true", off = text == "false";
    if (on || off) *static_cast<bool*>(value) = on;
    return on || off;
}

bool detail::ParseInteger(const ValueType& type, void* value, std::string_view text) {
    int64_t number = 0;
    const auto end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, number);
    // Trailing characters are refused as well as numbers beyond 64 bits.
    if (error != std::errc() || stop != end) return false;
    const int bits = 8 * static_cast<int>(type.size) - (type.isSigned ? 1 : 0);
    // A signed byte has 7 bits and takes -128 to 127, an unsigned one 0 to 255. From 63 bits on
    // the shift would overflow, so INT64_MAX is the limit, for unsigned 64-bit values too.
    const int64_t most = bits >= 63 ? INT64_MAX : (int64_t(1) << bits) - 1, least = type.isSigned ? -most - 1 : 0;
    if (number < least || number > most) return false;
    std::memcpy(value, &number, type.size);
    return true;
}

bool detail::ParseReal(const ValueType& type, void* value, std::string_view text) {
    double number = 0;
    if (!ParseExactly(text, number)) return false;
    // Any real that does not have the size of a float is written as a double.
    if (type.size == sizeof(float))
        *static_cast<float*>(value) = static_cast<float>(number);
    else
        *static_cast<double*>(value) = number;
    return true;
}

std::string detail::PrintScalar(const ValueType& type, const void* value) {
    if (type.kind == Kind::Bool) return *static_cast<const bool*>(value) ? "true" : "false";
    // The shortest exact form of a double needs at most 24 characters and a 64-bit integer 20, so
    // the result's error code is not looked at.
    char text[64];
    std::to_chars_result result{};
    if (type.kind == Kind::Integer)
        result = std::to_chars(text, text + sizeof(text), LoadInteger(type, value));
    else if (type.size == sizeof(float))
        result = std::to_chars(text, text + sizeof(text), *static_cast<const float*>(value));
    else
        result = std::to_chars(text, text + sizeof(text), *static_cast<const double*>(value));
    return {text, result.ptr};
}

// Being inside a function, the head of the list exists before any static Registration uses it,
// whatever order the source files start in.
static const Registration*& FirstRegistration() {
    static const Registration* first = nullptr;
    return first;
}

// The module is what stands before the first "::", so MainGame::Ui::Row belongs to MainGame. The
// type function is only stored here and first called by a TypeRegistry.
Registration::Registration(std::string_view fullName, const TypeInfo& (*type)())
    : module(fullName.substr(0, fullName.find("::"))), type(type), next(std::exchange(FirstRegistration(), this)) {}

TypeRegistry::TypeRegistry() {
    for (auto* known = FirstRegistration(); known; known = known->next) Add(known->module, known->type());
}

// Classes are grouped by their short name, and the module tells namesakes apart. Adding the same
// description twice changes nothing; a different one with the same module and name throws.
void TypeRegistry::Add(std::string_view module, const TypeInfo& type) {
    std::vector<Entry>& namesakes = types[type.name];
    for (const Entry& entry : namesakes) {
        if (entry.type == &type) return;
        if (entry.module == module)
            throw std::logic_error("two component classes are called " + entry.module + "::" + std::string(type.name));
    }
    namesakes.push_back({std::string(module), &type});
}

const TypeInfo* TypeRegistry::Find(std::string_view module, std::string_view name) const {
    const size_t scope = name.find("::");
    const bool qualified = scope != std::string_view::npos;
    const auto namesakes = types.find(qualified ? name.substr(scope + 2) : name);
    if (namesakes == types.end()) return nullptr;
    const auto of = [&](std::string_view wanted) -> const TypeInfo* {
        for (const Entry& entry : namesakes->second)
            if (entry.module == wanted) return entry.type;
        return nullptr;
    };
    // A qualified name is strict: if that module lacks the class, no other is tried.
    if (qualified) return of(name.substr(0, scope));
    // The caller's own module comes first, so its class wins over a shared one of the same name.
    for (const std::string_view home : {module, std::string_view(), std::string_view("engine")})
        if (const TypeInfo* type = of(home)) return type;
    // Another module's class is taken only if it is the sole one of that name. With a Row in both
    // A and B, a search from C finds nothing instead of picking one by chance.
    return namesakes->second.size() == 1 ? namesakes->second[0].type : nullptr;
}

}  // namespace engine

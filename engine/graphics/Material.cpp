/*
 * Keeps shader values in three flat arrays: entries sorted by id, one run of floats after another,
 * and textures. An entry only says where its run starts, so a lookup is a binary search, and a
 * change of one run must be carried over to the entries behind it. Setting a value of the same
 * type and length writes in place; otherwise the old value is removed and the new one goes to the
 * end of its array. A material's getters ask these values first and the shader's defaults second.
 */
#include "graphics/Material.h"

#include <algorithm>

namespace engine {

const PropertyBlock::Entry* PropertyBlock::Find(PropertyId id) const {
    const auto found = std::ranges::lower_bound(entries, id, {}, &Entry::id);
    return found != entries.end() && found->id == id ? &*found : nullptr;
}

void PropertyBlock::Store(PropertyId id, ShaderProperty::Type type, const float* values, size_t count) {
    const Entry* entry = Find(id);
    if (entry && (entry->type != type || entry->count != count)) {
        // A run can't change its length in place. Remove also moves the entries, so the pointer is
        // dead after it.
        Remove(id);
        entry = nullptr;
    }
    if (!entry) {
        const auto place = std::ranges::lower_bound(entries, id, {}, &Entry::id);
        const auto first = static_cast<uint32_t>(numbers.size());
        entry = &*entries.insert(place, {id, type, first, static_cast<uint32_t>(count)});
        numbers.resize(numbers.size() + count);
    }
    std::copy_n(values, count, numbers.begin() + entry->first);
}

void PropertyBlock::Set(PropertyId id, std::shared_ptr<Texture> texture) {
    const Entry* entry = Find(id);
    if (entry && entry->type == ShaderProperty::Type::Texture) {
        textures[entry->first] = std::move(texture);
        return;
    }
    Remove(id);
    const auto place = std::ranges::lower_bound(entries, id, {}, &Entry::id);
    entries.insert(place, {id, ShaderProperty::Type::Texture, static_cast<uint32_t>(textures.size()), 1});
    textures.push_back(std::move(texture));
}

void PropertyBlock::Remove(PropertyId id) {
    const Entry* found = Find(id);
    if (!found) return;
    // A copy, because the erase below moves other entries into this place.
    const Entry entry = *found;
    entries.erase(entries.begin() + (found - entries.data()));
    const bool texture = entry.type == ShaderProperty::Type::Texture;
    if (texture)
        textures.erase(textures.begin() + entry.first);
    else
        numbers.erase(numbers.begin() + entry.first, numbers.begin() + entry.first + entry.count);
    // Runs behind the gap moved down with it: after a vector at 0 is removed, a float at 4 is at
    // 0. Textures are counted apart from numbers.
    for (Entry& other : entries)
        if ((other.type == ShaderProperty::Type::Texture) == texture && other.first > entry.first)
            other.first -= entry.count;
}

std::span<const float> PropertyBlock::Values(PropertyId id, ShaderProperty::Type type) const {
    const Entry* entry = Find(id);
    if (!entry || entry->type != type || type == ShaderProperty::Type::Texture) return {};
    // Points into `numbers`, so it holds only until a Set or Remove moves them.
    return {numbers.data() + entry->first, entry->count};
}

const std::shared_ptr<Texture>& PropertyBlock::TextureOf(PropertyId id) const {
    static const std::shared_ptr<Texture> none;
    const Entry* entry = Find(id);
    return entry && entry->type == ShaderProperty::Type::Texture ? textures[entry->first] : none;
}

std::span<const float> Material::ValuesOrDefaults(PropertyId id, ShaderProperty::Type type) const {
    if (const auto values = Values(id, type); !values.empty()) return values;
    const ShaderProperty* property = shader->Find(id);
    return property && property->type == type ? std::span<const float>(property->defaults) : std::span<const float>();
}

float Material::GetFloat(PropertyId id) const {
    const auto values = ValuesOrDefaults(id, ShaderProperty::Type::Float);
    return values.empty() ? 0 : values[0];
}

glm::vec4 Material::GetVector(PropertyId id) const {
    const auto values = ValuesOrDefaults(id, ShaderProperty::Type::Vector);
    return values.size() < 4 ? glm::vec4(0) : glm::vec4(values[0], values[1], values[2], values[3]);
}

}  // namespace engine

#pragma once

#include <filesystem>
#include <vector>

#include "contentbuild/Package.h"

namespace content {

// Sounds and music: every score below content/sounds, synthesised and compressed.
std::vector<Job> SoundJobs(const std::filesystem::path& content);

// Films: every scene below content/videos, drawn picture by picture. A <film> holds a score and an <svg> with things
// that move. <films> makes several alike: one for each row beside its <film>, with the row's attributes in place of
// {title} and the like. Where a file has Chinese words, its films have twins in Traditional Chinese, "繁體 NAME", and
// where it has elements with lang="en", in English, "English NAME": there they stand in place of those with lang="zh".
std::vector<Job> FilmJobs(const std::filesystem::path& content);

}  // namespace content

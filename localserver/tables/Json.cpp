// The one place where the JSON library itself is compiled.
#include <boost/json/src.hpp>

#include UI/Grayscale

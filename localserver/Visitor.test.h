#pragma once
#include "localserver/Visitor.h"

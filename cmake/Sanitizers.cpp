// Part of every checked program: what the sanitizers should know about libraries that are not ours.

// A graphics driver leaves a little memory behind when it is unloaded. Only while it stays loaded does the report know
// whose memory that is; so nothing is unloaded in tests, and the driver's leaks can be told from ours.
extern "C" int dlclose(void*) {
    return 0;
}

// On a desktop SDL also asks for the session's message bus, whose library keeps a buffer to the end.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:_dri.so\nleak:libdbus-1.so\n";
}

extern "C" const char* __lsan_default_options() {
    return "print_suppressions=0";
}

// Freed memory is kept from reuse up to this size. With the usual 256 MB a test spends its time on touching fresh
// pages; and so it does when memory goes back to the system between two tests.
extern "C" const char* __asan_default_options() {
    return "quarantine_size_mb=24:allocator_release_to_os_interval_ms=-1";
}

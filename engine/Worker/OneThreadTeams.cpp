#include <utility>

/// The recogniser's library spreads its loops over teams of threads. The engine confines each team to one, since
/// workers and their own threads share the machine already, but OpenMP's runtime still sets up teams and their
/// barriers, a seventh of the time that reading takes. These functions stand in the place of its own: they run
/// everything at once in the thread that asks. The program exports them, so they come before those of any library.
namespace {

/// The sections that a thread has in work. They may lie inside each other.
struct CSections {
    unsigned count = 0;
    unsigned begun = 0;
};
thread_local constinit CSections sections;

}  // namespace

extern "C" {

[[gnu::visibility("default")]] void GOMP_parallel(void (*run)(void*), void* data, unsigned, unsigned) {
    run(data);
}

[[gnu::visibility("default")]] void GOMP_parallel_sections(void (*run)(void*), void* data, unsigned, unsigned count,
                                                           unsigned) {
    const CSections outer = std::exchange(sections, {count, 0});
    run(data);
    sections = outer;
}

/// The number of the next one, from 1; 0 after the last one.
[[gnu::visibility("default")]] unsigned GOMP_sections_next() {
    return sections.begun < sections.count ? ++sections.begun : 0;
}

[[gnu::visibility("default")]] void GOMP_sections_end_nowait() {}
}

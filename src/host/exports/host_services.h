#pragma once

namespace rowvane {

class HostVm;

// What a program has set up for the `host` with which it compiles its definitions; null for nothing.
HostVm* servicesOf(void* host);

}  // namespace rowvane

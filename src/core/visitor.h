#pragma once

namespace rowvane {

class RVBand;
class RVGob;
class RVGroup;
class RVRowvane;

// A walk over a report. Layout and painting implement it; an object calls the operation of its own class.
class RVVisitor {
 public:
    virtual ~RVVisitor() = default;

    virtual int visitRowvane(RVRowvane&) { return 1; }
    virtual int visitGroup(RVGroup&) { return 1; }
    virtual int visitBand(RVBand&) { return 1; }
    // The kind of the object tells its class.
    virtual int visitGob(RVGob&) { return 1; }
};

}  // namespace rowvane

#include "rowvane/control_functions.h"
#include "rowvane/engine_functions.h"
#include "rowvane/graph_functions.h"

/* The interface compiles as C. */
int32_t rowCountFromC(RVHandle control);

int32_t rowCountFromC(RVHandle control) {
    return (int32_t)rvSendMessage(control, RV_MSG_ROW_COUNT, 0, 0);
}

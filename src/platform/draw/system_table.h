#pragma once

#include "platform/draw/image.h"

// The colors and sizes of the desktop. They are fixed, so that a report looks the same on every computer.
namespace rowvane {

struct DeviceFacts;

enum SystemColor : int {
    COLOR_SCROLLBAR = 0,
    COLOR_BACKGROUND = 1,
    COLOR_ACTIVECAPTION = 2,
    COLOR_INACTIVECAPTION = 3,
    COLOR_MENU = 4,
    COLOR_WINDOW = 5,
    COLOR_WINDOWFRAME = 6,
    COLOR_MENUTEXT = 7,
    COLOR_WINDOWTEXT = 8,
    COLOR_CAPTIONTEXT = 9,
    COLOR_ACTIVEBORDER = 10,
    COLOR_INACTIVEBORDER = 11,
    COLOR_APPWORKSPACE = 12,
    COLOR_HIGHLIGHT = 13,
    COLOR_HIGHLIGHTTEXT = 14,
    COLOR_BTNFACE = 15,
    COLOR_3DSHADOW = 16,
    COLOR_BTNSHADOW = COLOR_3DSHADOW,
    COLOR_GRAYTEXT = 17,
    COLOR_BTNTEXT = 18,
    COLOR_INACTIVECAPTIONTEXT = 19,
    COLOR_3DHILIGHT = 20,
    COLOR_BTNHIGHLIGHT = COLOR_3DHILIGHT,
    COLOR_3DDKSHADOW = 21,
    COLOR_3DLIGHT = 22,
    COLOR_INFOTEXT = 23,
    COLOR_INFOBK = 24,
    COLOR_HOTLIGHT = 26,
};

// Returns black for an invalid index, because definitions specify colors by number.
Color GetSysColor(int index);

enum SystemMetric : int {
    SM_CXSCREEN,
    SM_CYSCREEN,
    SM_CXVIRTUALSCREEN,
    SM_CYVIRTUALSCREEN,
    SM_CMONITORS,
    SM_CXVSCROLL,
    SM_CYHSCROLL,
    SM_CXBORDER,
    SM_CXFRAME,
    SM_CYFRAME,
    SM_CXSIZE,
    SM_CYSIZE,
};

constexpr int GetSystemMetrics(SystemMetric metric) {
    constexpr int values[] = {1024, 768, 1024, 768, 1, 16, 16, 1, 4, 4, 18, 18};
    return values[metric];
}

}  // namespace rowvane

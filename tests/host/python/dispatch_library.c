/* Simulates the client library of an application server. Writes all calls to the file that DISPATCH_LOG
 * names. */
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

enum { mostColumns = 16, done = 1000 };

static struct {
    int type;
    const void* value;
    const int* length;
    const short* isNull;
} bound[mostColumns + 1];
static int columns;
static FILE* out;

int MarInMarmot(void) {
    const char* name = getenv("DISPATCH_LOG");
    if (name && !out) out = fopen(name, "w");
    return out != NULL;
}

int MarBeginResults(int count) {
    columns = count;
    return count <= mostColumns ? done : 0;
}

int MarDescribeCol(int column, int unused, const char* name, int type, int length, int precision, int scale,
                   int one) {
    (void)unused, (void)precision, (void)one;
    fprintf(out, "%d %s type %d length %d scale %d\n", column, name, type, length, scale);
    return done;
}

int MarBindCol(int column, int unused, int type, void* value, int size, int* length, short* isNull) {
    (void)unused, (void)size;
    bound[column].type = type;
    bound[column].value = value;
    bound[column].length = length;
    bound[column].isNull = isNull;
    return done;
}

int MarSendData(void) {
    for (int column = 1; column <= columns; ++column) {
        const void* value = bound[column].value;
        if (*bound[column].isNull) {
            fprintf(out, "null ");
        } else if (bound[column].type == 10) {
            double number;
            memcpy(&number, value, sizeof number);
            fprintf(out, "%g ", number);
        } else if (bound[column].type == 12) {
            int32_t moment[2];
            memcpy(moment, value, sizeof moment);
            fprintf(out, "%d:%d ", (int)moment[0], (int)moment[1]);
        } else if (bound[column].type == 17) {
            fprintf(out, "%s ", (const char*)value);
        } else {
            fprintf(out, "'%.*s' ", *bound[column].length, (const char*)value);
        }
    }
    fprintf(out, "\n");
    return done;
}

int MarEndResults(int rows) {
    fprintf(out, "%d rows\n", rows);
    fclose(out);
    out = NULL;
    return done;
}

/* This server represents decimals as strings. */
int cs_ctx_global(int version, void** context) {
    *context = NULL;
    return version == 1100;
}
int cs_convert(void* context, const char* from, const void* source, const char* to, void* target,
               int* length) {
    (void)context, (void)from, (void)to, (void)length;
    strcpy(target, source);
    return 1;
}

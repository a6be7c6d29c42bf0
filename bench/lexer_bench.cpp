/*
 * Times splitting a generated definition into tokens, beside a plain loop over the same
 * characters. Both call countBytes at the end, so the results appear as bytes per second and can
 * be compared.
 */
#include <benchmark/benchmark.h>

#include <string>

#include "platform/text/lexer.h"
#include "tests/support/with_values.h"

using namespace rowvane;

namespace {

// Returns a definition of 1 MB: statements with numbers, words and quoted strings.
const std::u16string& definition() {
    static const std::u16string text = [] {
        std::u16string all = u"release 10.5;\n";
        // size() counts units of two bytes, so the loop ends at 500,000 units or slightly more,
        // after a complete statement.
        for (int i = 0; all.size() * sizeof(char16_t) < 1'000'000; ++i) {
            std::u16string name = u"amount_";
            // Digits are ASCII, so each char has the same value as a char16_t.
            for (char digit : std::to_string(i)) name += static_cast<char16_t>(digit);
            all += withValues({name}, uR"(
                column(band=detail id=12 alignment="1" tabsequence=10 border="0" color="33554432" x="1024"
                    y="8" height="76" width="329" format="[general]~t~"#,##0.00~"" name={} visible="1"
                    edit.limit=0 edit.case=any edit.autohscroll=yes font.face="Sans" font.height="-10"
                    font.weight="400" background.mode="1" background.color="536870912"))");
        }
        return all;
    }();
    return text;
}

void countBytes(benchmark::State& state) {
    state.SetBytesProcessed(
        static_cast<std::int64_t>(state.iterations() * definition().size() * sizeof(char16_t)));
}

void readTokens(benchmark::State& state) {
    for (auto _ : state) {
        TokenStream tokens(definition());
        std::size_t units = 0;
        // peek() tells the kind of the next token without taking it, and next() takes a token of
        // that kind. The sum of the sizes makes use of every token.
        for (TokenKind kind = tokens.peek(); kind != TokenKind::End; kind = tokens.peek()) {
            units += tokens.next(kind)->size();
        }
        benchmark::DoNotOptimize(units);
    }
    countBytes(state);
}
BENCHMARK(readTokens);

// Reads every character once, for comparison.
void loopOverCharacters(benchmark::State& state) {
    for (auto _ : state) {
        std::size_t blanks = 0;
        for (char16_t unit : definition()) {
            if (unit == u' ') ++blanks;
            // Standing inside the inner loop, this forces the count to be up to date after each
            // character, so the compiler can't handle many at once.
            benchmark::DoNotOptimize(blanks);
        }
    }
    countBytes(state);
}
BENCHMARK(loopOverCharacters);

}  // namespace

#include "xml/xml_reader.h"

#include <libxml/HTMLparser.h>
#include <libxml/parser.h>
#include <libxml/parserInternals.h>

#include <algorithm>
#include <array>
#include <exception>
#include <memory>

#include "platform/text/text.h"

namespace rowvane {

namespace {

std::string_view viewOf(const xmlChar* text) {
    return text ? reinterpret_cast<const char*>(text) : std::string_view();
}

// Ignores messages, since the parser stores the last one.
void ignoreMessage(void*, const char*, ...) {}

// Prevents the parser from printing messages. This is a setting of each thread.
class QuietParser {
 public:
    QuietParser() { xmlSetGenericErrorFunc(nullptr, ignoreMessage); }
    ~QuietParser() { xmlSetGenericErrorFunc(context_, before_); }
    QuietParser(const QuietParser&) = delete;

 private:
    const xmlGenericErrorFunc before_ = xmlGenericError;
    void* const context_ = xmlGenericErrorContext;
};

// Limits the number of attributes in a tag. The parser compares each attribute with all previous ones, so
// thousands of them would block it.
class TagWatch {
 public:
    // Checks the next bytes. Returns false if a tag has more attributes than any real document needs.
    bool allows(std::string_view bytes) {
        for (std::size_t at = 0; at < bytes.size(); ++at) {
            if (place_ == Place::Text) at = std::min(bytes.find('<', at), bytes.size() - 1);
            if (bytes[at] != '\0' && !pass(bytes[at])) return false;  // zeros are parts of wide characters
        }
        return true;
    }

 private:
    enum class Place : std::uint8_t { Text, Start, Declaration, Other, Tag, Value };
    static constexpr int mostAttributes = 10'000;

    bool pass(char byte) {
        switch (place_) {
            case Place::Text:
                if (byte == '<') place_ = Place::Start;
                return true;
            case Place::Start:
                attributes_ = 0;
                end_ = "?>";
                place_ = byte == '!' ? Place::Declaration : byte == '?' ? Place::Other : Place::Tag;
                return true;
            case Place::Declaration:
                end_ = byte == '-' ? "-->" : byte == '[' ? "]]>" : ">";
                place_ = Place::Other;
                return true;
            case Place::Other:
                last_ = {last_[1], last_[2], byte};
                if (byte == '>' && std::string_view(last_.data(), last_.size()).ends_with(end_))
                    place_ = Place::Text;
                return true;
            case Place::Tag:
                if (byte == '>') place_ = Place::Text;
                if (byte == '"' || byte == '\'') {
                    place_ = Place::Value;
                    quote_ = byte;
                }
                return byte != '=' || ++attributes_ <= mostAttributes;
            case Place::Value:
                if (byte == quote_) place_ = Place::Tag;
                return true;
        }
        return true;
    }

    Place place_ = Place::Text;
    std::string_view end_;  // the end of the current comment, instruction or CDATA section
    std::array<char, 3> last_{};
    char quote_ = 0;
    int attributes_ = 0;
};

class Reader {
 public:
    Reader(XmlEvents& events, const char* encoding) : events_(events) {
        xmlSAXHandler calls{};
        calls.startDocument = [](void* self) { of(self).declaration(); };
        calls.internalSubset = [](void* self, const xmlChar* name, const xmlChar*, const xmlChar*) {
            of(self).tell([&](XmlEvents& to) { to.documentType(viewOf(name)); });
        };
        calls.startElement = [](void* self, const xmlChar* name, const xmlChar** attributes) {
            of(self).open(viewOf(name), attributes);
        };
        calls.endElement = [](void* self, const xmlChar*) {
            if (--of(self).depth_ == 0) of(self).isWhole_ = true;
            of(self).tell([](XmlEvents& to) { to.close(); });
        };
        calls.characters = calls.ignorableWhitespace = [](void* self, const xmlChar* text, int length) {
            of(self).text(text, length, false);
        };
        calls.cdataBlock = [](void* self, const xmlChar* text, int length) {
            of(self).text(text, length, true);
        };
        calls.comment = [](void* self, const xmlChar* text) {
            if (of(self).parser_->inSubset) return;
            of(self).tell([&](XmlEvents& to) { to.comment(viewOf(text)); });
        };
        calls.processingInstruction = [](void* self, const xmlChar* target, const xmlChar* data) {
            if (of(self).parser_->inSubset) return;
            of(self).tell([&](XmlEvents& to) { to.instruction(viewOf(target), viewOf(data)); });
        };
        // Called for all entities except the predefined ones, even if the document declares them.
        calls.getEntity = [](void* self, const xmlChar*) -> xmlEntityPtr {
            if (!of(self).parser_->inSubset) of(self).stop(u"There is an entity that isn't known.");
            return nullptr;
        };
        calls.error = calls.warning = calls.fatalError = ignoreMessage;
        calls.initialized = 1;  // keep names as written, also with undeclared prefixes

        parser_.reset(xmlCreatePushParserCtxt(&calls, this, nullptr, 0, nullptr));
        if (!parser_) throw std::bad_alloc();
        // Allow long texts. They need no more memory than the document, and we limit its depth ourselves.
        xmlCtxtUseOptions(parser_.get(), XML_PARSE_NONET | XML_PARSE_HUGE | XML_PARSE_NOENT);
        if (encoding) readAs(encoding);
    }
    Reader(const Reader&) = delete;

    Status read(const XmlSource& source) {
        const QuietParser quiet;
        std::array<char, 1 << 16> buffer;
        std::string_view piece(buffer.data(), source(buffer));
        if (!knowsEncoding_) takeWideMark(piece);
        for (;; piece = {buffer.data(), source(buffer)}) {
            if (!tags_.allows(piece)) return Error{-1, u"An element has too many attributes."};
            const int outcome =
                xmlParseChunk(parser_.get(), piece.data(), static_cast<int>(piece.size()), piece.empty());
            if (failure_) std::rethrow_exception(failure_);
            if (outcome < 0 || outcome == XML_ERR_INVALID_ENCODING)
                stop(u"The text isn't in the encoding that it names.");
            if (piece.empty() || !reason_.empty() || !parser_->wellFormed) break;
        }
        if (!reason_.empty()) return Error{-1, place(line_) + reason_};
        if (parser_->wellFormed) return ok();
        const xmlError* error = xmlCtxtGetLastError(parser_.get());
        if (!error || !error->message) return Error{-1, u"It is no XML document."};
        if (error->code == XML_ERR_TAG_NAME_MISMATCH)
            return Error{-1, place(error->line) + u"An end tag doesn't fit its element."};
        if (error->code == XML_ERR_DOCUMENT_END && !isWhole_)
            return Error{-1, place(error->line) + u"The document ends too early."};
        return Error{-1, place(error->line) + std::u16string(trimSpace(fromUtf8(error->message)))};
    }

 private:
    // Limits the depth, because code that walks a tree calls itself for each level.
    static constexpr int deepest = 500;

    static Reader& of(void* self) { return *static_cast<Reader*>(self); }
    static std::u16string place(int line) { return u"Line " + fromUtf8(std::to_string(line)) + u": "; }

    // Ignores the encoding that the document declares.
    void readAs(const char* encoding) {
        knowsEncoding_ = true;
        xmlCtxtUseOptions(parser_.get(), parser_->options | XML_PARSE_IGNORE_ENC);
        xmlSwitchToEncoding(parser_.get(), xmlFindCharEncodingHandler(encoding));
    }
    // The parser mistakes the byte order mark of UTF-32 for that of UTF-16.
    void takeWideMark(std::string_view& start) {
        using namespace std::string_view_literals;
        constexpr struct {
            std::string_view mark, first;
            const char* encoding;
        } forms[] = {{"\xFF\xFE\0\0"sv, "<\0\0\0"sv, "UTF-32LE"},
                     {"\0\0\xFE\xFF"sv, "\0\0\0<"sv, "UTF-32BE"}};
        for (const auto& [mark, first, encoding] : forms) {
            const bool isMarked = start.starts_with(mark);
            if (isMarked || start.starts_with(first)) readAs(encoding);
            if (isMarked) start.remove_prefix(mark.size());
        }
    }

    void stop(std::u16string_view reason) {
        if (reason_.empty()) {
            reason_ = reason;
            line_ = xmlSAX2GetLineNumber(parser_.get());
        }
        xmlStopParser(parser_.get());
    }
    // Exceptions must not pass through the C code of the parser.
    template <typename Tell>
    void tell(Tell what) {
        if (failure_ || !reason_.empty()) return;
        try {
            what(events_);
        } catch (...) {
            failure_ = std::current_exception();
            xmlStopParser(parser_.get());
        }
    }
    void declaration() {
        constexpr int notDeclared = -1, notSaid = -2;
        const int standalone = parser_->standalone;
        if (standalone == notDeclared) return;
        tell([&](XmlEvents& to) {
            to.declaration(viewOf(parser_->version), standalone == notSaid ? "" : standalone ? "yes" : "no");
        });
    }
    void open(std::string_view name, const xmlChar** attributes) {
        if (++depth_ > deepest) return stop(u"There are too many elements inside each other.");
        attributes_.clear();
        for (; attributes && *attributes; attributes += 2)
            attributes_.emplace_back(viewOf(attributes[0]), viewOf(attributes[1]));
        tell([&](XmlEvents& to) { to.open(name, attributes_); });
    }
    void text(const xmlChar* text, int length, bool isCData) {
        const std::string_view part(reinterpret_cast<const char*>(text), static_cast<std::size_t>(length));
        tell([&](XmlEvents& to) { to.text(part, isCData); });
    }

    struct Free {
        void operator()(xmlParserCtxtPtr parser) const {
            if (parser->myDoc) xmlFreeDoc(parser->myDoc);
            xmlFreeParserCtxt(parser);
        }
    };

    XmlEvents& events_;
    std::unique_ptr<xmlParserCtxt, Free> parser_;
    TagWatch tags_;
    XmlEvents::Attributes attributes_;
    bool knowsEncoding_ = false;
    int depth_ = 0;
    bool isWhole_ = false;  // the root element has ended
    int line_ = 0;
    std::u16string reason_;  // why parsing was stopped
    std::exception_ptr failure_;
};

}  // namespace

Status readXml(const XmlSource& source, XmlEvents& events, const char* encoding) {
    return Reader(events, encoding).read(source);
}

Status readXml(std::u16string_view text, XmlEvents& events) {
    if (text.starts_with(u'\uFEFF')) text.remove_prefix(1);
    const std::string bytes = toUtf8(text);
    std::string_view rest = bytes;
    const auto source = [&rest](std::span<char> buffer) {
        const std::size_t length = rest.copy(buffer.data(), buffer.size());
        rest.remove_prefix(length);
        return length;
    };
    return readXml(source, events, "UTF-8");
}

char16_t htmlCharacter(std::u16string_view name) {
    const std::string key = toUtf8(name);
    const htmlEntityDesc* found = htmlEntityLookup(reinterpret_cast<const xmlChar*>(key.c_str()));
    return found ? static_cast<char16_t>(found->value) : u'\0';
}

}  // namespace rowvane

/*
 * Turns the text of a shader file into a ShaderFile with a list of readable faults, and later
 * turns compiler messages back into places in those files. One ShaderReader serves one reading:
 * Read walks the lines, Line acts on the first word of each, and code sections are taken out whole
 * and stored per pass. A fault is noted and the reading goes on, so one run can report several.
 * Includes between directives are spliced into the list of lines, while includes within code are
 * pasted into the stage's text. The numbers in the "#line" directives are places in
 * ShaderFile::files, which ExplainErrors looks up again, so that list must keep its order.
 */
#include "engine/graphics/device/shader_file.h"

#include <algorithm>
#include <cctype>
#include <fstream>
#include <iterator>
#include <set>

#include "engine/base/text.h"

namespace engine::gpu {
namespace {

using Words = std::vector<std::string>;

// Quotes hold a word with spaces together and are dropped: `property "Base Map" texture // x`
// gives property, Base Map and texture. A "//" counts only where a word would begin, so `a//b`
// stays one word.
Words WordsOf(std::string_view line) {
    Words words;
    for (size_t i = 0; i < line.size();) {
        // The cast matters: isspace is undefined for negative values, which a plain char can have
        // for bytes above 127. A carriage return counts as space and so vanishes here.
        if (std::isspace(uint8_t(line[i]))) {
            i++;
        } else if (line.substr(i, 2) == "//") {
            break;
        } else if (line[i] == '"') {
            // Without a closing quote the word runs to the end of the line; `i` then lands past
            // the end, which the loop's `<` allows for.
            size_t end = std::min(line.find('"', i + 1), line.size());
            words.emplace_back(line.substr(i + 1, end - i - 1));
            i = end + 1;
        } else {
            size_t end = i;
            while (end < line.size() && !std::isspace(uint8_t(line[end]))) end++;
            words.emplace_back(line.substr(i, end - i));
            i = end;
        }
    }
    return words;
}

// A word that a state takes and the number stored for it. Number compares without regard to case
// and lists the entries in this order when none fits.
struct Word {
    const char* text;
    float number;
};
constexpr Word kBlends[] = {{"zero", 0},
                            {"one", 1},
                            {"targetcolor", 2},
                            {"sourcecolor", 3},
                            {"oneminustargetcolor", 4},
                            {"sourcealpha", 5},
                            {"oneminussourcecolor", 6},
                            {"targetalpha", 7},
                            {"oneminustargetalpha", 8},
                            {"sourcealphasaturate", 9},
                            {"oneminussourcealpha", 10}};
constexpr Word kBlendOps[] = {{"add", 0}, {"subtract", 1}, {"reversesubtract", 2}, {"min", 3}, {"max", 4}};
constexpr Word kCompares[] = {{"off", 0},     {"never", 1},    {"less", 2},         {"equal", 3}, {"lessequal", 4},
                              {"greater", 5}, {"notequal", 6}, {"greaterequal", 7}, {"always", 8}};
// Also given to states that really take plain numbers, such as the stencil reference, since Number
// accepts any number before it looks at the names.
constexpr Word kSwitches[] = {{"off", 0}, {"on", 1}};
constexpr Word kCulls[] = {{"off", 0}, {"front", 1}, {"back", 2}};
constexpr Word kStencilOps[] = {{"keep", 0},           {"zero", 1},   {"replace", 2},       {"incrementclamp", 3},
                                {"decrementclamp", 4}, {"invert", 5}, {"incrementwrap", 6}, {"decrementwrap", 7}};

// Keeps the slash so that a name can be appended directly: "a/b.shader" gives "a/", and "b.shader"
// gives an empty string.
std::string FolderOf(const std::string& path) {
    size_t slash = path.rfind('/');
    return slash == std::string::npos ? "" : path.substr(0, slash + 1);
}

// Good for a single Read, which moves the results out. It keeps only a reference to the reader,
// which must outlive it.
class ShaderReader {
public:
    ShaderReader(const std::string& path, const TextReader& read, const std::string& includes)
        : reader_(read), includeFolder_(includes) {
        shader_.path = path;
        // The file itself has to be number 0, as Read marks its lines with that number.
        shader_.files.push_back(path);
        if (!includeFolder_.empty() && includeFolder_.back() != '/') includeFolder_ += '/';
    }

    ShaderReading Read(const std::string& text) {
        lines_ = Split(text, '\n');
        // `origins_` runs parallel to `lines_`; whatever inserts into one must insert the same
        // count into the other, or faults name the wrong place.
        for (uint32_t i = 0; i < lines_.size(); i++) origins_.push_back({0, i + 1});
        // The size is asked anew each round because Splice makes the list longer, and `at_` is a
        // member because Section moves it ahead over the code it takes.
        for (at_ = 0; at_ < lines_.size(); at_++) {
            auto words = WordsOf(lines_[at_]);
            if (!words.empty()) Line(words);
        }
        if (shader_.name.empty()) FaultAt({}, "no line: shader \"NAME\"");
        std::erase_if(shader_.passes, [&](const ShaderPass& pass) {
            bool whole = !pass.compute.empty() || (!pass.vertex.empty() && !pass.fragment.empty());
            if (!whole)
                FaultAt({pass.file, pass.line},
                        "the pass needs a vertex and a fragment section, or a compute one; left out");
            return !whole;
        });
        // The order matters. A pass without keywords takes over all of the shader's, whereas
        // "keywords none" leaves a list that isn't empty and is therefore not replaced; only then
        // is "none" removed. With A and B declared, the first kind of pass gets A and B, the
        // second gets nothing.
        for (auto& pass : shader_.passes) {
            if (pass.keywords.empty()) pass.keywords = shader_.keywords;
            std::erase(pass.keywords, Name{"none"});
        }
        if (shader_.passes.empty()) FaultAt({}, "no usable pass");
        return {std::move(shader_), std::move(faults_)};
    }

private:
    struct Origin {
        uint32_t file, line;
    };
    void FaultAt(Origin where, const std::string& text) {
        faults_.push_back(where.line ? Print("{}:{}: {}", shader_.files[where.file], where.line, text)
                                     : Print("{}: {}", shader_.path, text));
    }
    // After a section without "end", `at_` stands past the last line; the min keeps the index in
    // range.
    void Fault(const std::string& text) { FaultAt(origins_[std::min(at_, origins_.size() - 1)], text); }

    /// The lines of another file take the place of this one.
    void Splice(const std::string& name) {
        auto here = origins_[at_];
        std::string path;
        auto text = Find(name, here.file, path);
        if (!text) return Fault(Print("no file \"{}\" beside this one or in {}", name, includeFolder_));
        // Counts every splice of the whole reading, not the depth. Files that include each other
        // would otherwise make the list grow without end; the 51st splice is refused.
        if (++splices_ > 50) return Fault(Print("\"{}\": more than 50 files; do they include each other?", name));
        uint32_t file = NumberOf(path);
        auto added = Split(*text, '\n');
        std::vector<Origin> from;
        for (uint32_t i = 0; i < added.size(); i++) from.push_back({file, i + 1});
        // The lines go in behind the directive, which stays where it is, so the loop in Read steps
        // onto the first of them next. With `at_` 4 and three new lines, these become 5 to 7 and
        // the old 5 becomes 8.
        auto place = std::ptrdiff_t(at_) + 1;
        lines_.insert(lines_.begin() + place, added.begin(), added.end());
        origins_.insert(origins_.begin() + place, from.begin(), from.end());
    }

    // Gives a path its number, adding it on first use. For a new path the search ends at the end
    // of the list, which is just the place it is about to get.
    uint32_t NumberOf(const std::string& path) {
        auto known = std::find(shader_.files.begin(), shader_.files.end(), path);
        auto number = uint32_t(known - shader_.files.begin());
        if (known == shader_.files.end()) shader_.files.push_back(path);
        return number;
    }

    // Looks first in the folder of the including file, number `from`, then in the include folder.
    // Empty names, names with ".." and names that begin with a slash are refused before anything
    // is read. `path` is left at the last place tried, so it is of use only when text came back.
    std::optional<std::string> Find(const std::string& name, uint32_t from, std::string& path) {
        if (name.empty() || name.find("..") != std::string::npos || name[0] == '/') return std::nullopt;
        auto text = reader_(path = FolderOf(shader_.files[from]) + name);
        if (!text) text = reader_(path = includeFolder_ + name);
        return text;
    }

    // Reads word `i` as a property in brackets, a number or one of the known names, in that order.
    // "depth lessequal" and "depth 4" thus store the same, and "depth [Test]" refers to the
    // property Test. Properties are looked up among those read so far, so they must be declared
    // above their use.
    template <size_t N>
    void Number(StateNumber& to, const Words& words, size_t i, const Word (&known)[N]) {
        if (i >= words.size()) return Fault(Print("\"{}\" needs a value", words[0]));
        auto& word = words[i];
        // More than two characters, so that the name between the brackets is never empty; "[]"
        // falls through and is faulted as an unknown word.
        if (word.size() > 2 && word.front() == '[' && word.back() == ']') {
            to.property = Name{std::string_view(word).substr(1, word.size() - 2)};
            if (!shader_.Property(to.property))
                Fault(Print("no property \"{}\" is declared above", to.property.text()));
            return;
        }
        // Clears a property that an earlier line may have set, so the later plain value replaces
        // it.
        to.property = {};
        if (Parse(word, to.number)) return;
        std::vector<std::string> names;
        for (auto& entry : known) {
            if (EqualNoCase(entry.text, word)) {
                to.number = entry.number;
                return;
            }
            names.emplace_back(entry.text);
        }
        Fault(Print("\"{}\" takes {}, not \"{}\"", words[0], Join(names, ", "), word));
    }

    void Line(const Words& w) {
        auto& head = w[0];
        auto text = [&](size_t i) { return i < w.size() ? w[i] : std::string(); };
        // The pass opened last, or null before the first. Lines below a "pass" belong to it until
        // the next one.
        auto* pass = shader_.passes.empty() ? nullptr : &shader_.passes.back();
        if (head == "shader") {
            shader_.name = text(1);
        } else if (head == "property") {
            Property(w);
        } else if (head == "tag") {
            shader_.tags.emplace_back(text(1), text(2));
        } else if (head == "queue") {
            if (!Parse(text(1), shader_.queue)) Fault("queue needs a number");
        } else if (head == "instancing") {
            shader_.instancing = true;
        } else if (head == "own") {
            // A repeated name keeps its first place. When there are too many, the list is cut at
            // the end, so the places of those that remain don't shift.
            for (size_t i = 1; i < w.size(); i++)
                if (shader_.OwnPlace(Name{w[i]}) < 0) shader_.own.emplace_back(w[i]);
            if (shader_.own.size() > kMostOwn) Fault(Print("more than {} values of each object's own", kMostOwn));
            shader_.own.resize(std::min(shader_.own.size(), kMostOwn));
        } else if (head == "keywords") {
            // Above the first pass this declares keywords; within a pass it chooses among them, so
            // the declaration has to come first. "none" needs no declaration.
            auto& list = pass ? pass->keywords : shader_.keywords;
            for (size_t i = 1; i < w.size(); i++) {
                if (pass && w[i] != "none" &&
                    std::find(shader_.keywords.begin(), shader_.keywords.end(), Name{w[i]}) == shader_.keywords.end()) {
                    Fault(Print("the shader does not declare the keyword {}", w[i]));
                } else {
                    list.emplace_back(w[i]);
                }
            }
            if (shader_.keywords.size() > 60) Fault("more than 60 keywords");
        } else if (head == "#include") {
            Splice(text(1));
        } else if (head == "shared") {
            // Replaces an earlier shared section. Code pastes it at the moment a stage is read, so
            // it reaches only the stages below it.
            shared_ = Section();
        } else if (head == "pass") {
            shader_.passes.emplace_back();
            shader_.passes.back().tag = Name{text(1)};
            // Kept so that Read can point at this line if the pass turns out incomplete.
            shader_.passes.back().line = origins_[at_].line;
            shader_.passes.back().file = origins_[at_].file;
        } else if (!pass) {
            Fault(
                Print("\"{}\" is not known here; known are shader, property, own, tag, queue, keywords, instancing, "
                      "shared, pass",
                      head));
            // Skips the code of a section that has no pass; otherwise each of its lines would be
            // read as a directive and faulted.
            if (head == "vertex" || head == "fragment" || head == "compute") Section();
        } else if (head == "vertex") {
            pass->vertex = Code(Section(), "ENG_VERTEX");
        } else if (head == "fragment") {
            pass->fragment = Code(Section(), "ENG_FRAGMENT");
        } else if (head == "compute") {
            pass->compute = Code(Section(), "ENG_COMPUTE");
        } else {
            State(w, *pass);
        }
    }

    void State(const Words& w, ShaderPass& pass) {
        auto& head = w[0];
        if (head == "blend") {
            // Off is source times one plus target times zero, the numbers of "one" and "zero" in
            // `kBlends`.
            if (w.size() == 2 && w[1] == "off") {
                pass.source = pass.sourceAlpha = {1};
                pass.target = pass.targetAlpha = {0};
                return;
            }
            Number(pass.source, w, 1, kBlends);
            Number(pass.target, w, 2, kBlends);
            // Alpha follows color unless it is given: "blend sourcealpha oneminussourcealpha"
            // stores 5 and 10 for both. A third factor demands a fourth, or Number reports the
            // missing value.
            pass.sourceAlpha = pass.source;
            pass.targetAlpha = pass.target;
            if (w.size() > 3) Number(pass.sourceAlpha, w, 3, kBlends), Number(pass.targetAlpha, w, 4, kBlends);
        } else if (head == "blendop") {
            Number(pass.op, w, 1, kBlendOps);
            pass.opAlpha = pass.op;
            if (w.size() > 2) Number(pass.opAlpha, w, 2, kBlendOps);
        } else if (head == "depth") {
            Number(pass.depth, w, 1, kCompares);
        } else if (head == "write") {
            Number(pass.write, w, 1, kSwitches);
        } else if (head == "cull") {
            Number(pass.cull, w, 1, kCulls);
        } else if (head == "mask") {
            // Each letter sets a bit, r 1, g 2, b 4 and a 8, so "rgb" gives 7 and a repeated
            // letter changes nothing. Other words go to Number, which allows a plain number or a
            // property.
            if (w.size() > 1 && w[1].find_first_not_of("rgba") == std::string::npos) {
                pass.mask = {0};
                for (char c : w[1])
                    pass.mask.number = float(int(pass.mask.number) | (c == 'r' ? 1 : c == 'g' ? 2 : c == 'b' ? 4 : 8));
            } else {
                Number(pass.mask, w, 1, kSwitches);
            }
        } else if (head == "bias") {
            // Slope first, then depth: "bias 1 2" sets `slopeBias` to 1 and `depthBias` to 2. Both
            // are required.
            Number(pass.slopeBias, w, 1, kSwitches);
            Number(pass.depthBias, w, 2, kSwitches);
        } else if (head == "lines") {
            Number(pass.lines, w, 1, kSwitches);
        } else if (head == "stencil") {
            auto what = w.size() > 1 ? w[1] : "";
            if (what == "compare")
                Number(pass.stencilCompare, w, 2, kCompares);
            else if (what == "reference")
                Number(pass.stencilReference, w, 2, kSwitches);
            else if (what == "read")
                Number(pass.stencilRead, w, 2, kSwitches);
            else if (what == "write")
                Number(pass.stencilWrite, w, 2, kSwitches);
            else if (what == "pass")
                Number(pass.stencilPass, w, 2, kStencilOps);
            else if (what == "fail")
                Number(pass.stencilFail, w, 2, kStencilOps);
            else if (what == "depthfail")
                Number(pass.stencilDepthFail, w, 2, kStencilOps);
            else
                Fault("stencil takes compare, reference, read, write, pass, fail or depthfail");
        } else {
            // Holds words that Line handles too, because this list only feeds the suggestion for a
            // misspelled word in a pass.
            static const std::vector<std::string> known{"blend",  "blendop",  "depth",   "write",   "cull",
                                                        "mask",   "bias",     "lines",   "stencil", "keywords",
                                                        "vertex", "fragment", "compute", "pass",    "shared"};
            Fault(Print("\"{}\" is not known in a pass{}", head, DidYouMean(head, known)));
        }
    }

    // A bad number or texture name is faulted but the property is kept, so later uses of it raise
    // no further faults. An unknown kind or a repeated name drops it, and the first declaration
    // stands.
    void Property(const Words& w) {
        if (w.size() < 3) return Fault("a property needs a name and a kind");
        ShaderProperty p;
        p.name = Name{w[1]};
        // A missing word is no fault and leaves the default in `to`.
        auto number = [&](size_t i, float& to) {
            if (i < w.size() && !Parse(w[i], to)) Fault(Print("\"{}\" is not a number", w[i]));
        };
        auto& kind = w[2];
        using K = ShaderProperty::Kind;
        if (kind == "float" || kind == "int") {
            p.kind = kind == "int" ? K::Int : K::Float;
            number(3, p.value.x);
        } else if (kind == "range") {
            p.kind = K::Range;
            number(3, p.least);
            number(4, p.most);
            // Must follow the reading of `least`: "range 0.5 2" starts at 0.5, and "range 0 1 0.3"
            // starts at 0.3.
            p.value.x = p.least;
            number(5, p.value.x);
        } else if (kind == "color" || kind == "vector") {
            p.kind = kind == "color" ? K::Color : K::Vector;
            // Set before the numbers are read so that missing parts stay 1: "color 1 0 0" is
            // opaque red.
            if (p.kind == K::Color) p.value = {1, 1, 1, 1};
            for (int i = 0; i < 4; i++) number(size_t(3 + i), p.value[i]);
        } else if (kind == "texture" || kind == "cube" || kind == "array" || kind == "volume") {
            p.kind = K::Texture;
            p.textureKind = kind == "cube"     ? TextureKind::Cube
                            : kind == "array"  ? TextureKind::Array
                            : kind == "volume" ? TextureKind::Volume
                                               : TextureKind::Flat;
            p.texture = w.size() > 3 ? w[3] : "white";
            if (p.texture != "white" && p.texture != "black" && p.texture != "grey" && p.texture != "normal") {
                Fault(Print("a texture starts as white, black, grey or normal, not \"{}\"", p.texture));
                p.texture = "white";
            }
        } else {
            return Fault(Print(
                "no kind of property \"{}\"; there are float, int, range, color, vector, texture, cube, array, volume",
                kind));
        }
        if (shader_.Property(p.name)) return Fault(Print("the property {} is declared twice", w[1]));
        shader_.properties.push_back(std::move(p));
    }

    // Lines cut out of a file; line `i` of them has the number `first.line + i`.
    struct Text {
        Origin first{};
        std::vector<std::string> lines;
    };

    /// The lines up to the next "end"; `at` stands on that one afterwards.
    Text Section() {
        // The code begins one line below the word that opens the section. "end" must stand alone
        // on its line, so "end // done" doesn't close it.
        Text code{{origins_[at_].file, origins_[at_].line + 1}, {}};
        auto start = origins_[at_];
        while (++at_ < lines_.size()) {
            if (Trim(lines_[at_]) == "end") return code;
            code.lines.push_back(lines_[at_]);
        }
        // Points at the opening line, since `at_` has run past the last one by now. What was
        // gathered is still returned.
        FaultAt(start, "this section has no \"end\"");
        return code;
    }

    // Builds the text of one stage: its define, then the shared lines, then its own. The define
    // comes first so that shared code can test for the stage. One `taken` set covers both parts,
    // so a file included by the shared lines isn't pasted again by the section.
    ShaderCode Code(const Text& section, const char* stage) {
        ShaderCode code;
        std::set<std::string> taken;
        code.text = Print("#define {} 1\n", stage);
        Paste(code.text, shared_.lines, shared_.first, taken, 0);
        Paste(code.text, section.lines, section.first, taken, 0);
        return code;
    }

    void Paste(std::string& out, const std::vector<std::string>& text, Origin first, std::set<std::string>& taken,
               int depth) {
        if (text.empty()) return;
        out += Print("#line {} {}\n", first.line, first.file);
        for (uint32_t i = 0; i < text.size(); i++) {
            auto line = Trim(text[i]);
            if (!line.starts_with("#include")) {
                out += text[i];
                out += '\n';
                continue;
            }
            // Without two quotes the name stays empty, which Find refuses, so the include is
            // reported as a fault.
            size_t from = line.find('"'), to = line.rfind('"');
            auto name = std::string(from < to ? line.substr(from + 1, to - from - 1) : "");
            Include(out, name, {first.file, first.line + i}, taken, depth);
            // Sets the count back after the include, also when nothing was pasted, since the
            // include line itself leaves no line in the output. For `i` 3 and a first line of 10,
            // the next line is 14.
            out += Print("#line {} {}\n", first.line + i + 1, first.file);
        }
    }

    void Include(std::string& out, const std::string& name, Origin from, std::set<std::string>& taken, int depth) {
        std::string path;
        auto text = Find(name, from.file, path);
        if (!text || depth > 20) {
            FaultAt(from, Print("no file \"{}\" beside this one or in {}", name, includeFolder_));
            return;
        }
        // A path is pasted once per stage, which also ends circles of includes. It is marked
        // before its text is pasted, so a file that includes itself adds nothing the second time.
        if (taken.insert(path).second) Paste(out, Split(*text, '\n'), {NumberOf(path), 1}, taken, depth + 1);
    }

    const TextReader& reader_;
    std::string includeFolder_;
    std::vector<std::string> lines_;
    std::vector<Origin> origins_;  // of each line
    // The current place in `lines_`, moved by both the loop in Read and Section.
    size_t at_ = 0;
    int splices_ = 0;
    Text shared_;
    ShaderFile shader_;
    std::vector<std::string> faults_;
};
}  // namespace

// The reader returns nothing if the file can't be opened, but an empty string for an empty file.
// Binary mode leaves line endings as they are on disk.
TextReader ReadFromDisk() {
    return [](const std::string& path) -> std::optional<std::string> {
        std::ifstream in(path, std::ios::binary);
        if (!in) return std::nullopt;
        return std::string((std::istreambuf_iterator<char>(in)), {});
    };
}

// The pointer goes into `properties` and is void once that list grows or moves.
const ShaderProperty* ShaderFile::Property(Name name) const {
    for (auto& p : properties) {
        if (p.name == name) return &p;
    }
    return nullptr;
}

// The first of several equal tags wins; an absent one gives an empty Name.
Name ShaderFile::Tag(Name name) const {
    for (auto& [key, value] : tags) {
        if (key == name) return value;
    }
    return {};
}

int32_t ShaderFile::OwnPlace(Name name) const {
    for (size_t i = 0; i < own.size(); i++) {
        if (own[i] == name) return int32_t(i);
    }
    return -1;
}

// Gives the first pass with this tag, or -1.
int32_t ShaderFile::FindPass(Name tag) const {
    for (size_t i = 0; i < passes.size(); i++) {
        if (passes[i].tag == tag) return int32_t(i);
    }
    return -1;
}

ShaderReading ReadShader(const std::string& text, const std::string& path, const TextReader& reader,
                         const std::string& includeFolder) {
    return ShaderReader(path, reader, includeFolder).Read(text);
}

// Must be given the shader whose code was compiled, as the numbers refer to its `files`. With
// "lib/a.h" as file 1, "1:12(5): error: x" becomes "lib/a.h:12: error: x". Lines of another form
// are passed on as they are, and blank ones are dropped.
std::string ExplainErrors(const ShaderFile& shader, const std::string& compilerText) {
    std::vector<std::string> out;
    for (auto& line : Split(compilerText, '\n')) {
        // "FILE:LINE(COLUMN): words"
        size_t colon = line.find(':'), bracket = line.find('(');
        int32_t file = 0, number = 0;
        if (colon != std::string::npos && bracket != std::string::npos && colon < bracket &&
            Parse(line.substr(0, colon), file) && Parse(line.substr(colon + 1, bracket - colon - 1), number) &&
            file >= 0 && size_t(file) < shader.files.size()) {
            // The search starts at the bracket and takes the first match, so later colons stay
            // part of the message. Without a match, all from the bracket on is kept.
            size_t rest = line.find(": ", bracket);
            out.push_back(Print("{}:{}: {}", shader.files[size_t(file)], number,
                                rest == std::string::npos ? line.substr(bracket) : line.substr(rest + 2)));
        } else if (!Trim(line).empty()) {
            out.push_back(line);
        }
    }
    return Join(out, "\n");
}
}  // namespace engine::gpu

// Makes the configuration database that a new installation starts with, from the text files beside this one;
// README.md tells their forms.
//
//     make_database DATA_FOLDER HEADER_FOLDER OUTPUT

#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <map>
#include <regex>
#include <set>
#include <sstream>
#include <stdexcept>

#include "user/platform.h"
#include "userbase/sqlite_wrapper.h"
#include "userbase/value_text.h"
#include "zelkctrl.h"

namespace fs = std::filesystem;

namespace {

using Words = std::vector<std::string>;
using Enumerators = std::vector<std::pair<std::string, int32_t>>;

// ---------------------------------------------------------------------------------------------
// Reading text files

// A line that says something, without its comment.
struct Line {
    std::string place; // file and number
    std::string text;

    [[noreturn]] void refuse(const std::string& reason) const
    {
        throw std::runtime_error(place + ": " + reason + ": " + text);
    }

    // The name in `[name]`, or nothing.
    std::string heading() const
    {
        const bool found = text.front() == '[' && text.back() == ']';
        return found ? text.substr(1, text.size() - 2) : "";
    }
};

std::string trim(const std::string& text)
{
    const size_t first = text.find_first_not_of(" \t\n");
    const size_t last = text.find_last_not_of(" \t\n");
    return first == std::string::npos ? "" : text.substr(first, last - first + 1);
}

Words split(const std::string& text, char separator)
{
    Words parts;
    std::istringstream stream(text);
    for (std::string part; std::getline(stream, part, separator);) {
        parts.push_back(trim(part));
    }
    return parts;
}

Words words(const std::string& text)
{
    std::istringstream stream(text);
    return Words(std::istream_iterator<std::string>(stream), {});
}

std::string readFile(const fs::path& path)
{
    std::ifstream file(path);
    std::ostringstream text;
    text << file.rdbuf();
    if (!file) {
        throw std::runtime_error("cannot read " + path.string());
    }
    return text.str();
}

std::vector<Line> readLines(const fs::path& path)
{
    std::vector<Line> lines;
    int number = 0;
    for (const std::string& line : split(readFile(path), '\n')) {
        number++;
        const std::string text = trim(line.substr(0, line.find('#')));
        if (!text.empty()) {
            lines.push_back({path.string() + ":" + std::to_string(number), text});
        }
    }
    return lines;
}

// The enumerators of a header that stand there with their numbers, in order; of a row of eight events, the
// first.
Enumerators readEnumerators(const fs::path& header)
{
    static const std::regex pattern(R"((\w+) =\s+(?:ZEL_CODE\(\s*)?(-?\d\w*)\)?,)");
    static const std::regex eventRow(R"(ZEL_EVENTS_8\((\w+), (\d+)\))");
    const std::string text =
        std::regex_replace(readFile(header), eventRow, "$010 = $2"); // group 01, then a 0
    Enumerators enumerators;
    for (std::sregex_iterator match(text.begin(), text.end(), pattern), end; match != end; ++match) {
        enumerators.emplace_back(match->str(1), int32_t(std::stoll(match->str(2), nullptr, 0)));
    }
    return enumerators;
}

template <class Value>
const Value& find(const Line& line, const std::map<std::string, Value>& values, const std::string& name)
{
    const auto found = values.find(name);
    if (found == values.end()) {
        line.refuse("unknown name '" + name + "'");
    }
    return found->second;
}

// ---------------------------------------------------------------------------------------------
// Filling the database

template <class... Values>
void run(const std::string& sql, const Values&... values)
{
    if (Statement(sql, values...).finish() != Success) {
        throw std::runtime_error("refused by the database: " + sql);
    }
}

// `CFG_ScanClockRate` reads "Scan clock rate".
std::string propertyDescription(const std::string& symbol)
{
    const size_t start = symbol.find('_') + 1;
    std::string text(1, symbol[start]);
    for (const char letter : symbol.substr(start + 1)) {
        text += isupper(letter) ? std::string(" ") + char(tolower(letter)) : std::string(1, letter);
    }
    return text;
}

void addProperties(const fs::path& header, const fs::path& lists)
{
    for (const auto& [symbol, id] : readEnumerators(header)) {
        if (symbol.starts_with("CFG_")) {
            const PropertyAttribute access = symbol.starts_with("CFG_Feature") ? ReadOnly : Writable;
            // The first of two names for one number counts.
            run("INSERT OR IGNORE INTO prop_attr VALUES(?1, ?2, ?3, ?4, ?5, NULL)", id, symbol,
                propertyDescription(symbol), ValueU32, access);
        }
    }

    static const std::map<std::string, std::string> changes = {
        {"bytes", "Type = " + std::to_string(ValueU8)},
        {"doubles", "Type = " + std::to_string(ValueDouble)},
        {"ranges", "Type = " + std::to_string(ValueRanges)},
        {"text", "Type = " + std::to_string(ValueText)},
        {"read-only", "Attribute = " + std::to_string(ReadOnly)},
    };
    std::string change;
    for (const Line& line : readLines(lists)) {
        if (const std::string list = line.heading(); !list.empty()) {
            change = find(line, changes, list);
        } else if (!Statement("UPDATE prop_attr SET " + change + " WHERE Symbol = ?1 RETURNING ID",
                              "CFG_" + line.text)
                        .next()) {
            line.refuse("no such property");
        }
    }
}

// Numbers may stand in the files by their names in the public headers.
class Numbers {
public:
    explicit Numbers(std::initializer_list<fs::path> headers)
    {
        for (const fs::path& header : headers) {
            const Enumerators enumerators = readEnumerators(header);
            m_names.insert(enumerators.begin(), enumerators.end());
        }
    }

    // In digits. `Name+3` counts on from a name.
    std::string text(const Line& line, const std::string& word) const
    {
        const size_t plus = word.find('+');
        if (const auto found = m_names.find(word.substr(0, plus)); found != m_names.end()) {
            const int32_t index = plus == std::string::npos ? 0 : (*this)(line, word.substr(plus + 1));
            return std::to_string(found->second + index);
        }
        size_t length = 0;
        try {
            std::stod(word, &length);
        } catch (const std::logic_error&) {
        }
        if (word.empty() || length != word.size()) {
            line.refuse("'" + word + "' is neither a number nor a name in the public header");
        }
        return word;
    }

    int32_t operator()(const Line& line, const std::string& word) const
    {
        return int32_t(std::stoll(text(line, word), nullptr, 0));
    }

    // The first and the last of `4..7`, of `Name0..15`, where 15 counts on from the name, or of a single one.
    std::pair<int32_t, int32_t> row(const Line& line, const std::string& word) const
    {
        const size_t dots = word.find("..");
        const std::string start = word.substr(0, dots);
        const int32_t first = (*this)(line, start);
        if (dots == std::string::npos) {
            return {first, first};
        }
        const std::string end = word.substr(dots + 2);
        const bool countsOn = isalpha(start[0]) && isdigit(end[0]);
        const int32_t origin = countsOn ? (*this)(line, start.substr(0, start.find('+'))) : 0;
        const int32_t last = origin + (*this)(line, end);
        if (last < first) {
            line.refuse("'" + word + "' ends before it begins");
        }
        return {first, last};
    }

private:
    std::map<std::string, int32_t> m_names;
};

void addText(const std::string& category, int32_t id, const std::string& symbol, const Words& languages)
{
    run("INSERT INTO enum_string VALUES(?1, ?2, ?3, ?4, ?5, ?6)", category, id, languages.at(0),
        languages.at(1), languages.at(2), symbol);
}

// name | text in three languages, under headings with the category
void addTexts(const fs::path& path, const Numbers& number)
{
    std::string category;
    for (const Line& line : readLines(path)) {
        if (const std::string name = line.heading(); !name.empty()) {
            category = name;
            continue;
        }
        const Words field = split(line.text, '|');
        if (field.size() != 4) {
            line.refuse("not of the form: name | English | simplified Chinese | traditional Chinese");
        }
        const auto [first, last] = number.row(line, field[0]);
        for (int32_t id = first; id <= last; id++) {
            Words languages(field.begin() + 1, field.end());
            for (std::string& text : languages) {
                text = std::regex_replace(text, std::regex("%"), std::to_string(id - first));
            }
            addText(category, id, first == last ? field[0] : "", languages);
        }
    }
}

// name | low | high | sensor in three languages, under headings with the unit's name and sign
void addValueRanges(const fs::path& path, const Numbers& number)
{
    Words unit;
    for (const Line& line : readLines(path)) {
        if (const std::string heading = line.heading(); !heading.empty()) {
            unit = words(heading);
            unit.resize(2);
            continue;
        }
        Words field = split(line.text, '|');
        field.resize(6);
        const int32_t id = number(line, field[0]);
        const std::string limits = field[1] + " ~ " + field[2] + " " + unit.at(1);
        Words languages;
        for (size_t i = 3; i < field.size(); i++) {
            const std::string& sensor = field[i].empty() ? field[3] : field[i];
            languages.push_back(field[1].empty() ? sensor : trim(sensor + " " + limits));
        }
        run("INSERT INTO vrg_info VALUES(?1, ?2, ?3, ?4, ?5)", id, number(line, unit.at(0)), field[1],
            field[2], languages[0]);
        addText("ValueRange", id, field[0], languages);
    }
}

// ---------------------------------------------------------------------------------------------
// Products

// Elements stand between blanks: `16`, `V_0To10`, `24*1` for 24 equal ones, `SignalSlotStart0..15` for 16 in
// a row. For a property that is a range, `0.1..5` is one element.
std::string storedText(const Line& line, int32_t type, const std::string& value, const Numbers& number)
{
    static const std::regex repeated(R"((\d+)\*(.+))");
    static const std::regex range(R"((.+)\.\.(.+))");
    if (type == ValueText) {
        return value;
    }
    std::string text;
    for (const std::string& word : words(value)) {
        std::smatch match;
        if (type == ValueRanges) {
            if (!std::regex_match(word, match, range)) {
                line.refuse("not of the form low..high");
            }
            text += std::to_string(IntervalClosed) + "," + number.text(line, match[1]) + "," +
                    number.text(line, match[2]) + ";";
            continue;
        }
        if (std::regex_match(word, match, range)) {
            const auto [first, last] = number.row(line, word);
            for (int32_t element = first; element <= last; element++) {
                text += std::to_string(element) + ",";
            }
            continue;
        }
        const bool several = std::regex_match(word, match, repeated);
        const std::string element = number.text(line, several ? match.str(2) : word);
        for (int count = several ? std::stoi(match[1]) : 1; count > 0; count--) {
            text += element + ",";
        }
    }
    if (text.empty()) {
        line.refuse("no value");
    }
    text.pop_back();
    return text;
}

// Programs show the signals and ranges that a product offers by their texts.
void requireTexts(const Line& line, const std::string& property, const std::string& elements)
{
    static const std::map<std::string, std::regex> propertiesOf = {
        {"SignalDrop", std::regex(R"((?!.*Event).*(Sources?(OfCounter\w)?|ProgrammableSignals|Endpoints))")},
        {"ValueRange", std::regex(R"(FeatureVrgTypes|VrgTypeOfChannels|.*SourceVRG)")},
    };
    for (const auto& [category, properties] : propertiesOf) {
        if (!std::regex_match(property, properties)) {
            continue;
        }
        for (const std::string& element : split(elements, ',')) {
            const int32_t id = int32_t(std::stoll(element, nullptr, 0));
            if (!Statement("SELECT ID FROM enum_string WHERE Category = ?1 AND ID = ?2", category, id)
                     .next()) {
                line.refuse(category + " " + element + " has no text");
            }
        }
    }
}

// property = value, or := when each start-up writes the value into the device
void addStoredValue(const Line& line, uint32_t product, ModuleType module, const Numbers& number)
{
    static const std::regex pattern(R"((\w+)\s*(:?)=\s*(.*))");
    std::smatch match;
    if (!std::regex_match(line.text, match, pattern)) {
        line.refuse("not of the form: property = value");
    }
    Statement property("SELECT ID, Type FROM prop_attr WHERE Symbol = ?1", "CFG_" + match.str(1));
    if (!property.next()) {
        line.refuse("no such property");
    }
    const int32_t type = property.number("Type");
    const std::string text = storedText(line, type, match[3], number);
    requireTexts(line, match[1], text);
    const size_t size = type == ValueText ? 0 : valueFromText(type, text).size();
    run("INSERT OR REPLACE INTO " + productTable(product) + " VALUES(?1, ?2, ?3, ?4, ?5)", module,
        property.number("ID"), int32_t(match.length(2)), int32_t(size), text);
}

// product ProductKX123 KX-123 BUS
uint32_t addProduct(const Line& line, const std::string& driver, const Numbers& number)
{
    const Words field = words(line.text);
    if (field.size() != 4) {
        line.refuse("not of the form: product id model bus");
    }
    const uint32_t product = number(line, field[1]);
    if (Statement("INSERT INTO supp_product(Model, Name, Bus, DriverName) VALUES(?1, ?2, ?3, ?4)",
                  productModel(product), field[2], field[3], driver)
            .finish() != Success) {
        line.refuse("another product has this id");
    }
    run("CREATE TABLE " + productTable(product) +
        "(Category INTEGER, ID INTEGER, Replay INTEGER, Size INTEGER, Value TEXT,"
        " PRIMARY KEY(Category, ID)) WITHOUT ROWID");

    // Every device tells of changed properties; what hangs on a cable also of its leaving and coming back.
    const bool card = field[3].starts_with("PCI");
    const std::string events =
        card ? "EvtPropertyChanged" : "EvtDeviceRemoved EvtDeviceReconnected EvtPropertyChanged";
    addStoredValue({line.place, "DeviceSupportedEvents = " + events}, product, DaqDevice, number);
    return product;
}

void addDriver(const fs::path& path, const Numbers& number)
{
    static const std::map<std::string, ModuleType> modules = {
        {"device", DaqDevice}, {"analog input", DaqAi}, {"analog output", DaqAo},
        {"digital", DaqDio},   {"counter", DaqCounter},
    };
    std::vector<uint32_t> all;
    std::vector<uint32_t> concerned; // by the lines under a heading
    ModuleType module = DaqAny;

    for (const Line& line : readLines(path)) {
        if (line.text.starts_with("product ")) {
            all.push_back(addProduct(line, path.stem(), number));
        } else if (const std::string heading = line.heading(); !heading.empty()) {
            const Words part = split(heading, ':');
            module = find(line, modules, part[0]);
            concerned = all;
            if (part.size() > 1) {
                concerned.clear();
                for (const std::string& product : words(part[1])) {
                    concerned.push_back(number(line, product));
                }
            }
        } else {
            for (const uint32_t product : concerned) {
                addStoredValue(line, product, module, number);
            }
        }
    }
}

void fill(const fs::path& data, const fs::path& headers)
{
    run("BEGIN");
    for (const std::string& statement : split(readFile(data / "schema.sql"), ';')) {
        if (!statement.empty()) {
            run(statement);
        }
    }
    const Numbers number({headers / "product_id.h", headers / "zelk_enums.h", headers / "zelk_events.h",
                          headers / "zelk_ranges.h", headers / "zelk_records.h", headers / "zelk_results.h"});
    addProperties(headers / "property_id.h", data / "properties.txt");
    addValueRanges(data / "value_ranges.txt", number);
    addTexts(data / "texts.txt", number);
    const fs::directory_iterator products(data / "products");
    for (const fs::path& file : std::set<fs::path>(products, {})) {
        addDriver(file, number);
    }
    run("COMMIT");
}

} // namespace

int main(int argc, char** argv)
{
    if (argc != 4) {
        std::cerr << "usage: make_database DATA_FOLDER HEADER_FOLDER OUTPUT\n";
        return 2;
    }
    // An empty file is an empty database. It gets its name when it is complete.
    const std::string unfinished = std::string(argv[3]) + ".new";
    zelPlatform.configDatabase = unfinished.c_str();
    try {
        std::ofstream(unfinished, std::ios::trunc);
        fill(argv[1], argv[2]);
        SQLiteWrapper::instance().close();
        fs::rename(unfinished, argv[3]);
    } catch (const std::exception& error) {
        std::cerr << error.what() << "\n";
        return 1;
    }
    return 0;
}

// What the configuration database knows of products and of their properties: attributes, stored values and
// the text form of values.
#include <optional>
#include <vector>

#include "user/wide_text.h"
#include "user/zelutil.h"
#include "userbase/look_up.h"
#include "userbase/value_text.h"

namespace {

constexpr int kProductTexts = 9;

Statement attributesOf(uint32_t id)
{
    return Statement("SELECT * FROM prop_attr WHERE ID = ?1", int32_t(id));
}

Statement attributesOf(const char* symbol)
{
    return Statement("SELECT * FROM prop_attr WHERE Symbol = ?1", symbol);
}

Statement storedValue(uint32_t productId, uint32_t category, uint32_t id)
{
    return Statement("SELECT Size, Value FROM " + productTable(productId) +
                         " WHERE Category = ?1 AND ID = ?2",
                     int32_t(category), int32_t(id));
}

// `ValueTypeCount` for a property that has no row, or no known type.
ErrorCode findType(uint32_t id, ValueType& type)
{
    Statement row = attributesOf(id);
    type = row.next() ? ValueType(std::min<uint32_t>(row.number(PROPATTR_TYPE), ValueTypeCount))
                      : ValueTypeCount;
    return row.finish(ErrorPropNotSpted);
}

// Refuses to answer without a value or a database.
std::string encode(uint32_t id, uint32_t size, const void* value)
{
    if (!value || size == 0) {
        throw RefusedArgument{ErrorParamNotSpted};
    }
    ValueType type = ValueTypeCount;
    if (findType(id, type) != Success) {
        throw RefusedArgument{ErrorPropNotSpted};
    }
    return textFromValue(type, value, size);
}

// 0 is a text of any length. The statement has ended when this returns: beside one that stands on a row, an
// update would not wait for another process.
std::optional<uint32_t> storedSize(uint32_t productId, uint32_t category, uint32_t id)
{
    Statement row = storedValue(productId, category, id);
    return row.next() ? std::optional(uint32_t(row.number(0))) : std::nullopt;
}

// `length` counts characters, with the terminator.
template <class Character>
ErrorCode answerText(const std::basic_string<Character>& source, uint32_t& length, Character* text)
{
    const uint32_t capacity = std::exchange(length, uint32_t(source.size() + 1));
    if (!text) {
        return Success;
    }
    if (capacity < length) {
        return ErrorBufferTooSmall;
    }
    std::copy_n(source.c_str(), length, text);
    return Success;
}

} // namespace

ErrorCode EnumSupportedProductDB(SupportedProductCallback callback, void* user)
{
    return guarded([&] {
        if (!callback) {
            return ErrorParamNotSpted;
        }
        // The callback may wait for a thread that needs the database, so it runs after the walk.
        std::vector<std::string> texts;
        {
            Statement row("SELECT * FROM supp_product");
            while (row.next()) {
                for (int column = 0; column < kProductTexts; column++) {
                    texts.push_back(row.text(column));
                }
            }
            if (ErrorCode failure = row.finish(Success)) {
                return failure;
            }
        }
        for (size_t first = 0; first < texts.size(); first += kProductTexts) {
            const char* columns[kProductTexts];
            for (int column = 0; column < kProductTexts; column++) {
                columns[column] = texts[first + column].c_str();
            }
            if (callback(columns, user) != 0) {
                break;
            }
        }
        return Success;
    });
}

ErrorCode QueryDeviceBusTypeDB(uint32_t productId, uint32_t* size, char* text)
{
    return guarded([&] {
        return lookUpText(Statement("SELECT Bus FROM supp_product WHERE Model = ?1", productModel(productId)),
                          "Bus", ErrorParamNotSpted, size, text);
    });
}

ErrorCode QueryMiscField(const char* name, uint32_t* size, char* value)
{
    return guarded([&] {
        return lookUpText(Statement("SELECT Value FROM misc WHERE Name = ?1", name), "Value",
                          ErrorParamNotSpted, size, value);
    });
}

ErrorCode PropIdToAttrDB(uint32_t id, const char* field, uint32_t* size, char* text)
{
    return guarded([&] { return lookUpText(attributesOf(id), field, ErrorPropNotSpted, size, text); });
}

ErrorCode PropIdToAttrI32DB(uint32_t id, const char* field, uint32_t* value)
{
    return guarded([&] { return lookUpNumber(attributesOf(id), field, ErrorPropNotSpted, value); });
}

ErrorCode PropSymToAttrDB(const char* symbol, const char* field, uint32_t* size, char* text)
{
    return guarded([&] { return lookUpText(attributesOf(symbol), field, ErrorPropNotSpted, size, text); });
}

ErrorCode PropSymToAttrI32DB(const char* symbol, const char* field, uint32_t* value)
{
    return guarded([&] { return lookUpNumber(attributesOf(symbol), field, ErrorPropNotSpted, value); });
}

ErrorCode PropReadValueDB(uint32_t productId, uint32_t category, uint32_t id, uint32_t* size, void* buffer)
{
    return guarded([&] {
        Statement row = storedValue(productId, category, id);
        if (row.next()) {
            return PropStringToValueA(id, row.text(1).c_str(), size, buffer);
        }
        const ErrorCode failure = row.finish(ErrorPropNotSpted);
        return failure ? failure : ErrorPropNotSpted;
    });
}

ErrorCode PropWriteValueDB(uint32_t productId, uint32_t category, uint32_t id, uint32_t size,
                           const void* value)
{
    return guarded([&] {
        if (!value) {
            return ErrorBufferIsNull;
        }
        uint32_t attribute = PROPACCESS_READONLY;
        lookUpNumber(attributesOf(id), PROPATTR_ATTR, ErrorPropNotSpted, &attribute);
        if (!(attribute & PROPACCESS_READWRITE)) {
            return ErrorPropReadOnly;
        }
        const std::optional<uint32_t> stored = storedSize(productId, category, id);
        if (!stored) {
            return ErrorFuncNotSpted;
        }
        if (size < *stored) {
            return ErrorBufferTooSmall;
        }
        const std::string text = encode(id, *stored ? *stored : size, value);
        Statement update("UPDATE " + productTable(productId) +
                             " SET Value = ?1 WHERE Category = ?2 AND ID = ?3",
                         text, int32_t(category), int32_t(id));
        return update.finish() == Success ? Success : ErrorUndefined;
    });
}

ErrorCode PropEnumerateDB(uint32_t productId, uint32_t category, StoredPropertyCallback callback, void* user)
{
    return guarded([&] {
        if (!callback) {
            return ErrorParamNotSpted;
        }
        struct Stored {
            uint32_t id;
            int32_t replay;
            std::vector<uint8_t> value;
        };
        // As for products, the callback runs after the walk.
        std::vector<Stored> properties;
        {
            Statement row("SELECT * FROM " + productTable(productId) + " WHERE ?1 IN (-1, Category)",
                          int32_t(category));
            while (row.next()) {
                const uint32_t id = uint32_t(row.number(1));
                const std::string text = row.text(4);
                ValueType type = ValueTypeCount;
                if (ErrorCode failure = findType(id, type)) {
                    return failure;
                }
                if (type != ValueTypeCount && !text.empty()) {
                    properties.push_back({id, row.number(2), valueFromText(type, text)});
                }
            }
            if (ErrorCode failure = row.finish(Success)) {
                return failure;
            }
        }
        for (Stored& stored : properties) {
            callback(category, stored.id, stored.replay, uint32_t(stored.value.size()), stored.value.data(),
                     user);
        }
        return Success;
    });
}

ErrorCode PropStringToValueA(uint32_t id, const char* text, uint32_t* size, void* buffer)
{
    return guarded([&] {
        if (!size) {
            return ErrorBufferIsNull;
        }
        if (!text || !*text) {
            return ErrorParamNotSpted;
        }
        ValueType type = ValueTypeCount;
        if (ErrorCode failure = findType(id, type)) {
            return failure;
        }
        if (type == ValueTypeCount) {
            return ErrorPropNotSpted;
        }
        const std::vector<uint8_t> value = valueFromText(type, text);
        const uint32_t capacity = std::exchange(*size, uint32_t(value.size()));
        if (!buffer) {
            return Success;
        }
        // A short buffer receives the whole elements that fit.
        const uint32_t fitting = std::min(capacity - capacity % elementSize(type), *size);
        std::copy_n(value.begin(), fitting, static_cast<uint8_t*>(buffer));
        return fitting < *size ? ErrorBufferTooSmall : Success;
    });
}

ErrorCode PropStringToValue(uint32_t id, const wchar_t* text, uint32_t* size, void* buffer)
{
    return guarded([&] { return PropStringToValueA(id, toUtf8(text ? text : L"").c_str(), size, buffer); });
}

ErrorCode PropValueToStringA(uint32_t id, uint32_t size, const void* value, uint32_t* length, char* text)
{
    return guarded([&] {
        uint32_t& room = required(length);
        return answerText(encode(id, size, value), room, text);
    });
}

ErrorCode PropValueToString(uint32_t id, uint32_t size, const void* value, uint32_t* length, wchar_t* text)
{
    return guarded([&] {
        uint32_t& room = required(length);
        return answerText(toWide(encode(id, size, value)), room, text);
    });
}

#include "nonsense.h"

#include <google/protobuf/descriptor.h>
#include <google/protobuf/message.h>

#include <cmath>

#include "engine/base/text.h"

using google::protobuf::FieldDescriptor;

/// The message that belongs to a code: PICK_UP is a world.PickUp.
static const google::protobuf::Message* MessageOf(const google::protobuf::EnumValueDescriptor& code) {
    std::string name = "world.";
    for (const std::string& word : engine::Split(code.name(), '_')) name += word[0] + engine::ToLower(word.substr(1));
    const auto* type = google::protobuf::DescriptorPool::generated_pool()->FindMessageTypeByName(name);
    return google::protobuf::MessageFactory::generated_factory()->GetPrototype(type);
}

Nonsense::Nonsense() {
    const google::protobuf::EnumDescriptor& codes = *world::Code_descriptor();
    for (int i = 0; i < codes.value_count(); ++i) {
        const auto& code = *codes.value(i);  // the first words are for who doesn't play yet
        if (code.number() >= world::SPAWN || code.number() == world::REFUSED)
            kinds_.emplace_back(world::Code(code.number()), MessageOf(code));
    }
    kinds_.emplace_back(world::Code(4711), &world::Say::default_instance());
}

std::pair<world::Code, std::string> Nonsense::Next(const std::vector<uint64_t>& beings) {
    const auto& [code, kind] = kinds_[Chance(kinds_.size())];
    if (code == world::MAP && Chance(20) > 0) return Next(beings);  // they take long
    const std::unique_ptr<google::protobuf::Message> message(kind->New());
    Fill(*message, beings);
    if (code == world::REFUSED) static_cast<world::Refused&>(*message).set_yours(false);  // it would end the game
    std::string body = message->SerializeAsString();
    if (!body.empty() && Chance(20) == 0) body.resize(Chance(body.size()));
    return {code, body};
}

void Nonsense::Fill(google::protobuf::Message& message, const std::vector<uint64_t>& beings) {
    static const float numbers[] = {0, 1, -3, 20, 1e9f, -1e30f, INFINITY, NAN};
    static const char* const texts[] = {"", "town", "valley", "../town", "%s <b>", "安娜", "\n"};
    static const int32_t models[] = {0, 1, 2, 3, 101, 102, 20001, 30001, 30002, 30003, -1, INT32_MAX};
    const auto& fields = *message.GetReflection();
    for (int i = 0; i < message.GetDescriptor()->field_count(); ++i) {
        const FieldDescriptor* field = message.GetDescriptor()->field(i);
        if (Chance(5) == 0) continue;
        if (field->is_repeated()) {
            if (field->cpp_type() != FieldDescriptor::CPPTYPE_MESSAGE) continue;
            for (size_t left = Chance(4); left > 0; --left) Fill(*fields.AddMessage(&message, field), beings);
            continue;
        }
        switch (field->cpp_type()) {
            case FieldDescriptor::CPPTYPE_MESSAGE:
                Fill(*fields.MutableMessage(&message, field), beings);
                break;
            case FieldDescriptor::CPPTYPE_UINT64:
                fields.SetUInt64(&message, field,
                                 !beings.empty() && Chance(4) > 0 ? beings[Chance(beings.size())] : ~Chance(30));
                break;
            case FieldDescriptor::CPPTYPE_INT32:
                fields.SetInt32(&message, field, models[Chance(std::size(models))]);
                break;
            case FieldDescriptor::CPPTYPE_FLOAT:
                fields.SetFloat(&message, field,
                                Chance(2) ? float(Chance(40)) - 20 : numbers[Chance(std::size(numbers))]);
                break;
            case FieldDescriptor::CPPTYPE_STRING:
                fields.SetString(&message, field, texts[Chance(std::size(texts))]);
                break;
            case FieldDescriptor::CPPTYPE_ENUM:
                fields.SetEnumValue(&message, field, int(Chance(6)));
                break;
            case FieldDescriptor::CPPTYPE_BOOL:
                fields.SetBool(&message, field, Chance(2) == 1);
                break;
            default:
                break;
        }
    }
}

#include "nonsense.h"

#include <google/protobuf/descriptor.h>

#include <cmath>

using google::protobuf::FieldDescriptor;

std::pair<world::Code, std::string> Nonsense::Next(const std::vector<uint64_t>& beings) {
    // All that the client hears once it plays; maps seldom, as they take long.
    static const std::pair<world::Code, const google::protobuf::Message*> kinds[] = {
        {world::SPAWN, &world::Spawn::default_instance()},     {world::SPAWN, &world::Spawn::default_instance()},
        {world::MOVE, &world::Move::default_instance()},       {world::MOVE, &world::Move::default_instance()},
        {world::DESPAWN, &world::Despawn::default_instance()}, {world::RIDE, &world::Ride::default_instance()},
        {world::HIT, &world::Hit::default_instance()},         {world::HIT, &world::Hit::default_instance()},
        {world::BUFFS, &world::Buffs::default_instance()},     {world::SAY, &world::Say::default_instance()},
        {world::BAG, &world::Bag::default_instance()},         {world::SKILLS, &world::Skills::default_instance()},
        {world::REFUSED, &world::Refused::default_instance()}, {world::ORDER, &world::Order::default_instance()},
        {world::PAID, &world::Paid::default_instance()},       {world::LOOK, &world::Look::default_instance()},
        {world::TRAVEL, &world::Travel::default_instance()},   {world::WISH, &world::Wish::default_instance()},
        {world::SHARE, &world::Share::default_instance()},     {world::MAP, &world::Map::default_instance()},
        {world::Code(4711), &world::Say::default_instance()}};
    const auto& [code, kind] = kinds[Chance(std::size(kinds))];
    if (code == world::MAP && Chance(20) > 0) return Next(beings);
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

/*
 * Gives Objects their slots and memory, and makes handles on destroyed ones read as missing. A
 * constructor takes a slot; `End` raises that slot's generation, which outdates the handles at
 * once, and queues the object; `FreeEnded` deletes the queue later, when no `CallScope` stands on
 * this thread. The tables and memory lists are shared without a lock, so this belongs to one
 * thread.
 */
#include "engine/base/object.h"

#include <algorithm>
#include <new>
#include <stdexcept>
#include <vector>

#include "engine/base/live_objects.h"
#include "engine/base/log.h"

namespace engine {
namespace detail {
// Lets handles be tested before the first Object exists: a Ref of zeros compares its generation 0
// with this 1 and is missing.
static uint32_t firstGenerations[1] = {1};
uint32_t* generations = firstGenerations;

// The type must stand last in the text, between "T = " and the closing bracket; a second template
// parameter on `Missing` would spoil the cut.
void ThrowMissing(std::string_view function) {
    // "void engine::detail::Missing() [with T = engine::Camera]"
    std::string_view type = function.substr(function.find("T = ") + 4);
    type.remove_suffix(1);
    throw std::runtime_error(Print("the {} that is needed here is missing", type));
}
}  // namespace detail

namespace {
// Holds copies of the texts, as the object's memory may be gone when a report asks.
struct EndedRecord {
    uint32_t slot, generation;
    int64_t frame;
    std::string name, text;
};
struct SlotTable {
    std::vector<uint32_t> generations{1};
    std::vector<Object*> objects{nullptr};  // by slot
    std::vector<uint32_t> free;
    std::vector<Object*> ended;
    std::vector<EndedRecord> records;  // a ring: error messages name what was destroyed lately
    size_t nextRecord = 0;
    int64_t frame = 0;
    size_t live = 0;
};
// Never destroyed: objects in statics of other files may outlive it otherwise.
constinit SlotTable* slotTable = nullptr;
[[gnu::noinline]] void MakeSlotTable() {
    slotTable = new SlotTable;
}
[[gnu::always_inline]] inline SlotTable& Table() {
    if (!slotTable) [[unlikely]]
        MakeSlotTable();
    return *slotTable;
}
constexpr size_t keptRecords = 4096;
}  // namespace

#ifdef SANITIZED  // which want to see every piece of memory go
void* Object::operator new(size_t size) {
    return ::operator new(size);
}
void Object::operator delete(void* memory, size_t size) {
    ::operator delete(memory, size);
}
#else
namespace {
// The link lies in the freed memory itself, so the lists need no storage of their own.
struct FreePiece {
    FreePiece* next;
};
constexpr size_t line = 64, keptSizes = 32;  // in cache lines
FreePiece* freePieces[keptSizes];
char* block = nullptr;
size_t linesLeft = 0;  // in it
}  // namespace
void* Object::operator new(size_t size) {
    // Rounds up to whole cache lines: 100 bytes take 2. From 1985 bytes, which make 32, the
    // general allocator serves.
    size_t lines = (size + line - 1) / line;
    if (lines >= keptSizes) return ::operator new(size, std::align_val_t(line));
    if (FreePiece* piece = freePieces[lines]) {
        freePieces[lines] = piece->next;
        return piece;
    }
    // Whatever their sizes, neighbours in time are neighbours in memory: a monster's parts lie in one page or two.
    if (linesLeft < lines) {
        linesLeft = 1024;
        block = static_cast<char*>(::operator new(linesLeft* line, std::align_val_t(line)));
    }
    linesLeft -= lines;
    return std::exchange(block, block + lines * line);
}
void Object::operator delete(void* memory, size_t size) {
    // Must count and branch just as `operator new` does, or a piece would land in the wrong list.
    // The virtual destructor sees to it that `size` is that of the real class.
    size_t lines = (size + line - 1) / line;
    if (lines >= keptSizes) return ::operator delete(memory, std::align_val_t(line));
    auto* piece = static_cast<FreePiece*>(memory);
    piece->next = freePieces[lines];
    freePieces[lines] = piece;
}
#endif

Object::Object() {
    SlotTable& table = Table();
    if (table.free.empty()) {
        slot_ = uint32_t(table.generations.size());
        table.generations.push_back(1);
        table.objects.push_back(nullptr);
        // Growing may move the vector, and `IsLive` reads through this pointer; without the update
        // it would read freed memory.
        detail::generations = table.generations.data();
    } else {
        slot_ = table.free.back();
        table.free.pop_back();
    }
    // `LeaveSlot` has already raised the number of a reused slot, so handles on its former object
    // don't match the new one.
    generation_ = table.generations[slot_];
    table.objects[slot_] = this;
    ++table.live;
}

Object::~Object() {
    // An ended object has left its slot already, and another may live there; leaving again would
    // end that one.
    if (Alive()) LeaveSlot();
}

void Object::LeaveSlot() {
    SlotTable& table = Table();
    // A worn-out slot, whose generation is back at 0, never returns to the free list.
    if (++table.generations[slot_]) table.free.push_back(slot_);
    table.objects[slot_] = nullptr;
    --table.live;
}

void Object::End() {
    if (!Alive()) return;
    SlotTable& table = Table();
    if (nameWhenEnded_) {
        // Written before `LeaveSlot`, while the object still reads as alive to its virtual
        // `GetName` and `Describe`.
        EndedRecord record{slot_, generation_, table.frame, GetName(), Print("\"{}\" ({})", Describe(), slot_)};
        if (table.records.size() < keptRecords)
            table.records.push_back(std::move(record));
        else
            table.records[table.nextRecord++ % keptRecords] = std::move(record);
    }
    LeaveSlot();
    // Not deleted here, since callers further up the stack may still be inside the object.
    table.ended.push_back(this);
}

void Object::BeDestroyed(bool) {
    End();
}
void NameWhenEnded(const Object& object) {
    object.nameWhenEnded_ = true;
}

void Destroy(Object* object) {
    // The test for `Alive` makes a second call harmless as long as the memory is still there.
    if (object && object->Alive()) object->BeDestroyed(true);
}

void DestroyNow(Object* object) {
    if (object && object->Alive()) object->BeDestroyed(false);
}

void FreeEnded() {
    if (CallScope::depth) return;
    SlotTable& table = Table();
    // Destructors may end further objects. Taking the list out first keeps those additions from
    // disturbing the loop over it, and the next round frees them.
    while (!table.ended.empty()) {
        auto ended = std::move(table.ended);
        table.ended.clear();
        for (Object* object : ended) delete object;
    }
}

void SetFrameForReports(int64_t frame) {
    Table().frame = frame;
}

static const EndedRecord* RecordOf(uint32_t slot, uint32_t generation) {
    // Both numbers must match, because one slot can have records of several objects in turn. None
    // is found for an object that wasn't marked or whose record was overwritten.
    for (const auto& record : Table().records)
        if (record.slot == slot && record.generation == generation) return &record;
    return nullptr;
}
std::string DescribeEnded(uint32_t slot, uint32_t generation) {
    const EndedRecord* record = RecordOf(slot, generation);
    return record ? Print("{} was destroyed in frame {}", record->text, record->frame) : "the object was destroyed";
}
std::string NameOfEnded(uint32_t slot, uint32_t generation) {
    const EndedRecord* record = RecordOf(slot, generation);
    return record ? record->name : std::string();
}

size_t ObjectSlotCount() {
    // Slot 0 is reserved and not counted.
    return Table().generations.size() - 1;
}
std::vector<Object*> LiveObjects() {
    std::vector<Object*> all;
    all.reserve(Table().live);
    // The result is in order of slots, which reuse makes different from the order of creation.
    for (Object* object : Table().objects)
        if (object) all.push_back(object);
    return all;
}
size_t LiveObjectCount() {
    return Table().live;
}
}  // namespace engine

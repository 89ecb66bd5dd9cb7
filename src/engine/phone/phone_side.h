#pragma once
#include <atomic>
#include <condition_variable>
#include <functional>
#include <limits>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "engine/script/value.h"

/// The phone's own side: the activity with the SDKs in it, in a thread of its own. It knows the methods that the
/// activity has with the types of their arguments, records each call, answers from its phone file or as a phone
/// usually does, and calls the game back by name once the game's clock says so. Nothing that it is handed is executed.
///
/// Lifetime: `Phone` owns it. Threads: its state belongs to its thread. The game's thread waits while a call is
/// answered, as it does with a real phone; only `Receive` comes from any thread.
namespace engine {

/// The phone's side failed, or there is no activity to call.
struct PhoneError : std::runtime_error {
    using runtime_error::runtime_error;
};

/// What a player is asked to pay.
struct PhonePayment {
    std::string order, product;  // the product's name, or its number where the channel has no more
    double amount = 0;
};

/// A call from the game, as it arrived: texts, whole numbers, yes or no.
struct PhoneCall {
    std::string method;
    std::vector<Value> arguments;
    std::string types;  // one letter each: S text, i 32 bits, l 64 bits, b yes or no
    /// As a person reads it: SDKPay("6", "Hero", 3).
    std::string Text() const;
    std::optional<PhonePayment> Payment() const;
};

/// A call from the phone, with one text or none.
struct PhoneEvent {
    std::string method, text;
    bool hasText = false;
};

class PhoneSide {
public:
    PhoneSide();
    ~PhoneSide();
    PhoneSide(const PhoneSide&) = delete;

    /// Records the call. Raises PhoneError when the activity has no such method with such arguments.
    void Record(const std::string& method, const std::vector<Value>& arguments);
    /// Answers the call recorded last. `time` is the game's clock, on which later calls count.
    Value Answer(double time);
    /// The same when the game's side has worked out the answer.
    void TakeAnswer(double time, const Value& answer);

    /// `method` may name one of several with the number of its arguments: "SDKPay/13".
    void SetAnswer(const std::string& method, const Value& answer);
    void SetLater(const std::string& method, const PhoneEvent& event, float seconds);
    /// Where it keeps pictures; a folder of the game's data unless it is set.
    void SetPictures(const std::string& folder);
    std::string PicturesFolder() const;
    /// The payment service's book, for the game server to read: a line {"order", "amount", "paid"} for each payment.
    void SetPayments(const std::string& file);
    void SetReady();  // the game has heard OnFunc_SDKInit

    std::vector<PhoneCall> Calls() const;
    std::vector<PhoneCall> TakeCalls();

    /// A player sits at the phone: logins, payments and permissions wait for a yes or a no.
    void SetPerson(bool there);
    bool Asks() const { return asks_.load(std::memory_order_acquire) != 0; }
    /// What waits for an answer, the oldest first.
    std::vector<PhoneCall> Questions() const;
    void Decide(double time, bool yes);

    void Receive(PhoneEvent event);
    /// The calls that have come until now, in order.
    std::vector<PhoneEvent> Arrived(double time);

    static bool HasMethod(const std::string& method);  // with or without a number of arguments
    static std::vector<std::string> Methods();

private:
    struct Later {
        PhoneEvent event;
        float seconds = 0;
    };
    struct Due {
        double time;
        PhoneEvent event;
    };
    void Run();
    /// Runs it in the phone's thread and waits; what it throws is thrown here.
    void Do(const std::function<void()>& work) const;
    Value AnswerTo(const PhoneCall& call);
    void Follow(double time, const PhoneCall& call);
    void CallLater(double time, const Later& later);
    void Book(const PhoneCall& call, bool paid) const;
    const Later* LaterFor(const PhoneCall& call) const;
    static const Later* RefusalOf(const std::string& method);

    // The phone's thread.
    std::vector<PhoneCall> calls_, questions_;
    std::map<std::string, Value, std::less<>> answers_;
    std::map<std::string, Later, std::less<>> later_;
    std::vector<Due> due_;
    std::string pictures_, payments_;
    int brightness_ = 128;
    bool person_ = false, ready_ = false;

    // What the threads share.
    std::atomic<int> asks_ = 0;
    std::atomic<double> next_ = std::numeric_limits<double>::infinity();  // when the first of `due_` is due
    mutable std::mutex arrivals_;
    std::vector<PhoneEvent> arrived_;
    mutable std::mutex lock_;
    mutable std::condition_variable wake_, done_;
    mutable const std::function<void()>* work_ = nullptr;
    mutable std::exception_ptr failure_;
    bool ending_ = false;
    std::thread thread_;
};
}  // namespace engine

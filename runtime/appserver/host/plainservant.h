// Simple CORBA objects, whose operations take texts and a number, and return a few values. Clients may call
// them before they log in, so the arguments are limited in size.
#pragma once

#include <functional>

#include "../binding/recording.h"

namespace appserver {

struct plain_answer {
    recording values;
    void give_object(held_reference object) { values.add_object(object.get()); }
    void give_text(std::string_view text) { values.add_bytes<&orb::stream::write_string>(text); }
};

struct plain_arguments {
    std::vector<std::string> texts;
    std::uint32_t number = 0;
};

struct plain_operation {
    std::string name;
    std::size_t texts;
    std::function<orb::outcome(const plain_arguments& given, plain_answer& answer)> run;
    std::uint32_t (*read_number)(orb::stream& from) = nullptr;  // null when no number follows the texts
};

class plain_servant : public orb::servant {
  public:
    plain_servant(std::string repository_id, std::vector<plain_operation> operations)
        : repository_id_(std::move(repository_id)), operations_(std::move(operations)) {}

    std::string repository_id() const override { return repository_id_; }
    std::unique_ptr<orb::incoming_call> begin(std::string_view operation, const orb::caller&) override {
        for (const plain_operation& each : operations_)
            if (each.name == operation) return std::make_unique<call>(each);
        return nullptr;
    }

  private:
    // The servant outlives its calls.
    class call final : public orb::incoming_call {
      public:
        explicit call(const plain_operation& operation) : operation_(operation) {}
        std::size_t most_arguments() const override { return 1 << 16; }
        void read_arguments(orb::stream& from) override {
            while (given_.texts.size() < operation_.texts) given_.texts.push_back(from.read_string());
            if (operation_.read_number) given_.number = operation_.read_number(from);
        }
        orb::outcome run() override { return operation_.run(given_, answer_); }
        void write_reply(orb::stream& to) const override { answer_.values(to); }

      private:
        const plain_operation& operation_;
        plain_arguments given_;
        plain_answer answer_;
    };

    const std::string repository_id_;
    const std::vector<plain_operation> operations_;
};

}  // namespace appserver

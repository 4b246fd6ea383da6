// An ORB without a network, for tests of the code above platform/orb: it calls objects in the same process.
#pragma once

#include <atomic>
#include <cstring>
#include <map>
#include <mutex>

#include "orb/orb.h"

class memory_orb final : public orb::adapter {
  public:
    // Changes each message on its way, as a broken or hostile peer would. `is_reply` is false for requests.
    std::function<void(std::string& message, bool is_reply)> tamper;

    // Destroys all objects with this interface. Later calls to them fail.
    void end_all(const std::string& repository_id) {
        std::vector<std::shared_ptr<orb::servant>> ended;  // destroyed after the lock is released
        const std::scoped_lock lock(mutex_);
        for (const auto& [number, each] : handles_)
            if (each.object->made && each.object->made->repository_id() == repository_id)
                ended.push_back(std::exchange(each.object->made, nullptr));
    }

    orb::outcome start(const orb::settings&) override {
        if (!has_started_.exchange(true)) return {};
        return orb::refused(orb::failure::bad_inv_order);
    }
    orb::outcome set_ssl(const orb::ssl_settings&) override { return {}; }

    // Finds objects by `iiop://0:0/NAME`, by an address from address_of, or by a name in `names`.
    orb::outcome find(std::string_view address, orb::handle& found,
                      const orb::initial_references& names) override {
        found = 0;
        for (const auto& [name, meant] : names)
            if (name == address) return find(meant, found, {});
        if (address == "iiop://0:0") address = "iiop://0:0/SessionManager";
        const std::scoped_lock lock(mutex_);
        for (const auto& [text, object] : named_) {
            if (text != address) continue;
            found = add_handle(object);
            return {};
        }
        return {address.find(':') == address.npos ? orb::failure::bad_param : orb::failure::inv_objref,
                {},
                false};
    }
    std::string address_of(orb::handle object) override {
        const std::shared_ptr<target> found = at(object);
        const std::scoped_lock lock(mutex_);
        for (const auto& [text, named] : named_)
            if (found && named == found) return text;
        if (!found) return {};
        const std::string text = "IOR:" + std::to_string(named_.size());
        named_.emplace(text, found);
        return text;
    }

    orb::handle duplicate(orb::handle object) override {
        const std::scoped_lock lock(mutex_);
        const auto found = handles_.find(object);
        if (found == handles_.end()) return 0;
        ++found->second.count;
        return object;
    }
    void release(orb::handle object) override {
        const std::scoped_lock lock(mutex_);
        const auto found = handles_.find(object);
        if (found != handles_.end() && --found->second.count == 0) handles_.erase(found);
    }
    // Returns how many handles still have to be released.
    std::size_t handles() const {
        const std::scoped_lock lock(mutex_);
        return handles_.size();
    }
    orb::outcome is_a(orb::handle object, const std::string& repository_id, bool& answer) override {
        answer = false;
        const std::shared_ptr<orb::servant> called = servant_of(object);
        if (!called) return orb::refused(orb::failure::object_not_exist);
        answer = repository_id == "IDL:omg.org/CORBA/Object:1.0" ||
                 repository_id == called->repository_id() || called->is_a(repository_id);
        return {};
    }

    orb::outcome invoke(orb::handle object, const orb::request& call) override {
        if (!object) return orb::refused(orb::failure::inv_objref);
        const std::shared_ptr<orb::servant> called = servant_of(object);
        if (!called) return orb::refused(orb::failure::object_not_exist);
        message arguments(*this);
        if (call.arguments) call.arguments(arguments);
        if (arguments.status() != orb::failure::none) return orb::refused(arguments.status());
        message reply(*this);
        const orb::outcome result = serve(*called, call, arguments, reply);
        if (call.one_way) return {};
        if (result.status > orb::failure::user_exception) return result;
        if (tamper) tamper(reply.bytes, true);
        if (call.reply) call.reply(result, reply);
        const bool is_taken = result ? reply.ended() : reply.status() == orb::failure::none;
        return is_taken ? result : orb::outcome{reply.reason()};
    }

    orb::handle add(std::shared_ptr<orb::servant> made, const std::string& name) override {
        const auto object = std::make_shared<target>();
        object->made = std::move(made);
        const std::scoped_lock lock(mutex_);
        if (!name.empty() && !named_.emplace("iiop://0:0/" + name, object).second) return 0;
        return add_handle(object);
    }
    void remove(orb::handle own) override {
        const std::shared_ptr<target> object = at(own);
        if (!object) return;
        const std::scoped_lock lock(mutex_);
        std::erase_if(named_, [&](const auto& each) { return each.second == object; });
        object->made.reset();
    }
    std::string listens_at(bool) override { return "0:0"; }
    void stop_serving() override { is_stopped_ = true; }

    std::string pack(const orb::writer& values) override {
        message packed(*this);
        values(packed);
        return packed.status() == orb::failure::none ? packed.bytes : std::string();
    }
    orb::failure unpack(std::string_view packed, const std::function<void(orb::stream&)>& values) override {
        message from(*this);
        from.bytes = packed;
        values(from);
        return from.status();
    }

  private:
    struct target {
        std::shared_ptr<orb::servant> made;
    };
    struct reference {
        std::shared_ptr<target> object;
        int count = 1;
    };

    // The bytes of a request or reply: values with their natural alignment, as on the wire.
    class message final : public orb::stream {
      public:
        explicit message(memory_orb& owner) : owner_(owner) {}

        std::string bytes;
        bool ended() const {
            return status() == orb::failure::none && (place_ == bytes.size() || leaves_rest());
        }
        orb::failure reason() const {
            return status() == orb::failure::none ? orb::failure::marshal : status();
        }

        orb::handle read_object() override {
            const auto number = read<std::uint32_t>();
            const std::scoped_lock lock(owner_.mutex_);
            if (number > owner_.sent_.size()) fail(orb::failure::marshal);
            return number && status() == orb::failure::none ? owner_.add_handle(owner_.sent_[number - 1]) : 0;
        }
        void write_object(orb::handle value) override {
            const std::shared_ptr<target> object = owner_.at(value);
            const std::scoped_lock lock(owner_.mutex_);
            if (object) owner_.sent_.push_back(object);
            write(static_cast<std::uint32_t>(object ? owner_.sent_.size() : 0));
        }
        std::int16_t read_short() override { return read<std::int16_t>(); }
        void write_short(std::int16_t value) override { write(value); }
        std::uint16_t read_ushort() override { return read<std::uint16_t>(); }
        void write_ushort(std::uint16_t value) override { write(value); }
        std::int32_t read_long() override { return read<std::int32_t>(); }
        void write_long(std::int32_t value) override { write(value); }
        std::uint32_t read_ulong() override { return read<std::uint32_t>(); }
        void write_ulong(std::uint32_t value) override { write(value); }
        std::int64_t read_longlong() override { return read<std::int64_t>(); }
        void write_longlong(std::int64_t value) override { write(value); }
        float read_float() override { return read<float>(); }
        void write_float(float value) override { write(value); }
        double read_double() override { return read<double>(); }
        void write_double(double value) override { write(value); }
        bool read_boolean() override { return read<char>() != 0; }
        void write_boolean(bool value) override { write<char>(value ? 1 : 0); }
        std::uint8_t read_octet() override { return read<std::uint8_t>(); }
        void write_octet(std::uint8_t value) override { write(value); }
        std::string read_octets() override { return take(read_count(1)); }
        void write_octets(std::string_view value) override {
            write_count(static_cast<std::uint32_t>(value.size()));
            if (status() == orb::failure::none) bytes += value;
        }
        char read_char() override { return read<char>(); }
        void write_char(char value) override {
            if (value & 0x80) fail(orb::failure::data_conversion);
            write(value);
        }
        std::string read_string() override {
            std::string text = take(read_count(1));
            if (text.empty() || text.back() != 0) {
                fail(orb::failure::marshal);
                return {};
            }
            text.pop_back();
            return text;
        }
        void write_string(std::string_view value) override {
            if (value.find('\0') != value.npos) fail(orb::failure::bad_param);
            write_octets(std::string(value) + '\0');
        }
        std::uint32_t read_count(std::uint32_t item_size) override {
            const auto count = read<std::uint32_t>();
            if (count <= (bytes.size() - place_) / item_size) return count;
            fail(orb::failure::marshal);
            return 0;
        }

      private:
        template <typename T>
        T read() {
            T value{};
            const std::size_t begin = (place_ + sizeof(T) - 1) / sizeof(T) * sizeof(T);
            if (begin + sizeof(T) > bytes.size()) fail(orb::failure::marshal);
            if (status() != orb::failure::none) return value;
            std::memcpy(&value, bytes.data() + begin, sizeof(T));
            place_ = begin + sizeof(T);
            return value;
        }
        template <typename T>
        void write(T value) {
            if (status() != orb::failure::none) return;
            bytes.resize((bytes.size() + sizeof(T) - 1) / sizeof(T) * sizeof(T));
            bytes.append(reinterpret_cast<const char*>(&value), sizeof(T));
        }
        std::string take(std::size_t count) {
            place_ += count;
            return bytes.substr(place_ - count, count);
        }

        memory_orb& owner_;
        std::size_t place_ = 0;
    };

    orb::outcome serve(orb::servant& called, const orb::request& call, message& arguments, message& reply) {
        if (is_stopped_) return orb::refused(orb::failure::transient);
        if (tamper) tamper(arguments.bytes, false);
        try {
            const orb::caller from{{}, {}, call.contexts};
            const std::unique_ptr<orb::incoming_call> running = called.begin(call.operation, from);
            if (!running) return orb::refused(orb::failure::bad_operation);
            if (arguments.bytes.size() > running->most_arguments())
                return orb::refused(orb::failure::marshal);
            running->read_arguments(arguments);
            if (!arguments.ended()) return orb::refused(arguments.reason());
            orb::outcome result = running->run();
            message first(*this);  // a trial, before the call is settled, as the network's adapter does it
            if (result.status <= orb::failure::user_exception && !call.one_way) running->write_reply(first);
            if (first.status() != orb::failure::none) result = {first.status()};
            result = running->settle(result);
            if (result.status > orb::failure::user_exception) return result;
            running->write_reply(reply);
            return result;
        } catch (...) {
            return {orb::failure::unknown};
        }
    }

    // The caller has the lock.
    orb::handle add_handle(const std::shared_ptr<target>& object) {
        handles_.emplace(++last_, reference{object});
        return last_;
    }
    std::shared_ptr<target> at(orb::handle object) const {
        const std::scoped_lock lock(mutex_);
        const auto found = handles_.find(object);
        return found == handles_.end() ? nullptr : found->second.object;
    }
    std::shared_ptr<orb::servant> servant_of(orb::handle object) const {
        const std::shared_ptr<target> found = at(object);
        const std::scoped_lock lock(mutex_);
        return found ? found->made : nullptr;
    }

    mutable std::mutex mutex_;
    std::map<orb::handle, reference> handles_;
    std::map<std::string, std::shared_ptr<target>> named_;
    std::vector<std::shared_ptr<target>> sent_;  // messages name an object by its index here, from 1
    orb::handle last_ = 0;
    std::atomic<bool> has_started_ = false, is_stopped_ = false;
};

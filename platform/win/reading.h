// Reading from a socket while a thread waits for something else. What arrives there needs no other thread
// that receives it and wakes this one, which would take most of the time of a short exchange.
#pragma once

namespace win {

class waiting_reader {
  public:
    virtual ~waiting_reader() = default;
    // The socket to wait for, and an end() follows. Or -1, while another thread reads from it.
    virtual int begin() = 0;
    // Something can be read.
    virtual void read() = 0;
    virtual void end() = 0;
};

// While it lasts, this thread reads in its waits for objects and messages. Null for nothing to read.
class reading_scope {
  public:
    explicit reading_scope(waiting_reader* reader);
    ~reading_scope();
    reading_scope(const reading_scope&) = delete;
    reading_scope& operator=(const reading_scope&) = delete;

  private:
    waiting_reader* const outer_;
};

// Whether this thread is in a reader's read() now.
bool is_reading_in_wait();

}  // namespace win

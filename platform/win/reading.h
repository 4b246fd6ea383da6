// Lets a thread read from a socket while it waits for something else. Otherwise another thread would have to
// receive the bytes and wake this one, which would take most of the time of a short exchange.
#pragma once

namespace win {

class waiting_reader {
  public:
    virtual ~waiting_reader() = default;
    // Returns the socket to wait for, or -1 while another thread reads from it. If there was a socket, end()
    // is called after the wait.
    virtual int begin() = 0;
    // Called when the socket has something to read.
    virtual void read() = 0;
    virtual void end() = 0;
};

// In its scope, the thread's waits for objects and messages also read with this reader. Null turns that off.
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

global type herald from scribe
end type

public function string answer (string question)
    worker its_worker
    its_worker = create worker
    return its_worker.greet(question)
end function

// Reads a JSON document by hand into a tree of objects, and asks it for values by path.
global type documents from application
end type

event open
    reader r
    json tree
    string text
    long i, sum = 0
    text = '{"order": {"id": 17, "customer": "Ada", "lines": [{"article": "pen", "amount": 3}, {"article": "ink", "amount": 12}], "paid": true, "note": null}}'
    r = create reader
    for i = 1 to 25000
        tree = r.read(text)
        sum += Long(tree.at("order").at("id").text) + Long(tree.at("order").at("lines").items[2].at("amount").text)
    end for
    MessageBox("", String(sum) + " " + tree.at("order").at("customer").text + " " + tree.at("order").at("lines").items[1].at("article").text)
end event

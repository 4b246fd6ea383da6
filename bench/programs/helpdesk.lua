local function new_ticket(id, today)
  local t = {}
  t.id = id
  t.opened = today
  t.priority = id * 7 % 11
  t.status = "open"
  t.effort = id % 5 + 1
  return t
end
local tickets, next_id, closed, waited = {}, 1, 0, 0
local today = 0
for i = 1, 40 do
  tickets[i] = new_ticket(next_id, today)
  next_id = next_id + 1
end
for i = 1, 150000 do
  if i % 20 == 0 then today = today + 1 end
  local chosen = 0
  for k = 1, #tickets do
    if tickets[k].status == "open" then
      if chosen == 0 then chosen = k
      elseif tickets[k].priority > tickets[chosen].priority then chosen = k end
    end
  end
  tickets[chosen].effort = tickets[chosen].effort - 1
  if tickets[chosen].effort <= 0 then
    tickets[chosen].status = "closed"
    waited = waited + today - tickets[chosen].opened
    closed = closed + 1
    tickets[chosen] = new_ticket(next_id, today)
    next_id = next_id + 1
  end
end
print(closed, waited, next_id)

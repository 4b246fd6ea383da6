local pile = {}
pile.__index = pile
function pile:push(item)
  self.count = self.count + 1
  self.items[self.count] = item
end
function pile:pop()
  if self.count == 0 then return 0 end
  self.count = self.count - 1
  return self.items[self.count + 1]
end
local items, total = setmetatable({items = {}, count = 0}, pile), 0
for i = 1, 3000000 do
  items:push(i)
  if i % 3 == 0 then total = (total + items:pop() + items:pop()) % 1000003 end
end
print(total)

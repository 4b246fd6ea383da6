-- 1,500,000 lines cut into keys, which are looked for in a list
local self = { names = {}, counts = {}, last = "" }
function self:find(name)
  local names = self.names
  for i = 1, #names do
    if names[i] == name then return i end
  end
  names[#names + 1] = name
  return #names
end
local function key_of(line)
  return line:sub(1, line:find(";", 1, true) - 1):match("^ *(.-) *$"):lower()
end
local lines = { " Ada;1", "Grace ;22", "ALAN;333", "Edsger;4", " ada ;5", "Barbara;66", "Donald;7" }
local total = 0
for i = 1, 1500000 do
  self.last = key_of(lines[i % 7 + 1])
  local at = self:find(self.last)
  self.counts[at] = #self.last
  if self.last == "ada" or self.last == "alan" then total = total + 1
  elseif self.last == "grace" then total = total + self.counts[at] end
end
print(total)

local function make(cost, behind) return {cost = cost, next_one = behind} end
local total = 0
for r = 1, 2500 do
  local first
  for i = 1, 1000 do first = make(i, first) end
  local at = first
  while at do
    total = (total + at.cost) % 1000003
    at = at.next_one
  end
end
print(total)

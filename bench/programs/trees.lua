-- 100 trees of 16,383 objects, each walked three times
local Node = {}
Node.__index = Node
function Node:size()
  if not self.left then return 1 end
  return 1 + self.left:size() + self.right:size()
end
local function grow(depth)
  if depth == 0 then return setmetatable({}, Node) end
  return setmetatable({ left = grow(depth - 1), right = grow(depth - 1) }, Node)
end
local total = 0
for r = 1, 100 do
  local tree = grow(13)
  for i = 1, 3 do total = total + tree:size() end
end
print(total)

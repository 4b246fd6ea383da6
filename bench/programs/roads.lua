local Heap = {}
Heap.__index = Heap
function Heap.new() return setmetatable({count = 0}, Heap) end
function Heap:push(target, length)
  local i = self.count + 1
  self.count = i
  self[i] = {target = target, length = length}
  while i > 1 do
    local up = i // 2
    if self[up].length <= self[i].length then break end
    self[up], self[i] = self[i], self[up]
    i = up
  end
end
function Heap:pop()
  local first = self[1]
  self[1] = self[self.count]
  self[self.count] = nil
  self.count = self.count - 1
  local i, count = 1, self.count
  while i * 2 <= count do
    local child = i * 2
    if child < count and self[child + 1].length < self[child].length then child = child + 1 end
    if self[i].length <= self[child].length then break end
    self[i], self[child] = self[child], self[i]
    i = child
  end
  return first
end

local seed = 4711
local function chance(limit)
  seed = (seed * 421 + 54773) % 259200
  return seed % limit + 1
end
local function build(count)
  local towns = {}
  for i = 1, count do towns[i] = {} end
  for i = 1, count do
    for _ = 1, 3 do
      local other = chance(count)
      local length = chance(90) + 10
      table.insert(towns[i], {target = other, length = length})
      table.insert(towns[other], {target = i, length = length})
    end
  end
  return towns
end
local function distances(towns, start)
  local result, done, queue = {}, {}, Heap.new()
  for i = 1, #towns do result[i] = -1 end
  result[start] = 0
  queue:push(start, 0)
  while queue.count > 0 do
    local next = queue:pop()
    if not done[next.target] then
      done[next.target] = true
      for _, way in ipairs(towns[next.target]) do
        local length = next.length + way.length
        if result[way.target] < 0 or length < result[way.target] then
          result[way.target] = length
          queue:push(way.target, length)
        end
      end
    end
  end
  return result
end
local towns = build(1500)
local sum, unreached = 0, 0
for from = 1, 100 do
  for _, d in ipairs(distances(towns, from)) do
    if d < 0 then unreached = unreached + 1 else sum = sum + d end
  end
end
print("sum " .. sum .. ", not reached " .. unreached)

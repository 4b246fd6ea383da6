-- 5,000,000 rounds with a global function, global variables, a choice and two results in place of references
seed, counts, rounds = 1, { 0, 0, 0, 0, 0, 0 }, 0
function next_random()
  seed = (seed * 1103 + 12345) % 65536
  return seed
end
local function count(kind, small, large)
  if kind == 0 or kind == 1 then small = small + 1
  elseif kind >= 2 and kind <= 4 then large = large + kind
  else rounds = rounds + 1 end
  counts[kind + 1] = counts[kind + 1] + 1
  return small, large
end
local small, large = 0, 0
for i = 1, 5000000 do small, large = count(next_random() % 6, small, large) end
print(small + large + rounds + counts[3])

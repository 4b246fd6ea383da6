local function quicksort(names, low, high)
  if low >= high then return end
  local middle = names[(low + high) // 2]
  local left, right = low, high
  while left <= right do
    while names[left] < middle do left = left + 1 end
    while names[right] > middle do right = right - 1 end
    if left <= right then
      local kept = names[left]
      names[left] = names[right]
      names[right] = kept
      left = left + 1
      right = right - 1
    end
  end
  quicksort(names, low, right)
  quicksort(names, left, high)
end
local names, syllables = {}, {"ber", "gro", "lan", "mei", "sti", "vor", "wal", "zan", "ack", "hof"}
local seed, wrong = 21, 0
for turn = 1, 20 do
  for i = 1, 6000 do
    seed = (seed * 75 + 74) % 65537
    names[i] = syllables[seed % 10 + 1] .. syllables[seed // 10 % 10 + 1] .. syllables[seed // 100 % 10 + 1]
  end
  quicksort(names, 1, #names)
  for i = 2, #names do if names[i - 1] > names[i] then wrong = wrong + 1 end end
end
print(names[1], names[3000], names[6000], wrong)

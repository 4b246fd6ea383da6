local function merge_sorted(a, b)
  local merged, i, k, n = {}, 1, 1, 0
  while i <= #a or k <= #b do
    n = n + 1
    if k > #b then merged[n] = a[i]; i = i + 1
    elseif i > #a then merged[n] = b[k]; k = k + 1
    elseif a[i] <= b[k] then merged[n] = a[i]; i = i + 1
    else merged[n] = b[k]; k = k + 1 end
  end
  return merged
end
local function sorted(values)
  if #values < 2 then return values end
  local first, second, half = {}, {}, #values // 2
  for i = 1, #values do if i <= half then first[i] = values[i] else second[i - half] = values[i] end end
  return merge_sorted(sorted(first), sorted(second))
end
local classes, sum, seed = {}, 0, 77
for i = 1, 10 do classes[i] = 0 end
local hours = {}
for week = 1, 160 do
  for i = 1, 1500 do seed = (seed * 171 + 11213) % 53125; hours[i] = seed / 1000 + week % 4 end
  local ordered = sorted(hours)
  sum = sum + ordered[750] + ordered[1425]
  for i = 1, #ordered do local place = math.min(10, ordered[i] // 6 + 1); classes[place] = classes[place] + 1 end
end
print(string.format("median and 95%%: %.4f", sum / 160))
for i = 1, 10, 3 do print(i .. ": " .. classes[i]) end

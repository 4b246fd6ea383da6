local counts = {}
local text = "It was the best of times, it was the worst of times, it was the age of wisdom, " ..
  "it was the age of foolishness, it was the epoch of belief, it was the epoch of incredulity, "
for i = 1, 30000 do
  for word in (text .. "page" .. i * 7 % 200 .. "."):gmatch("%w+") do
    word = word:lower()
    counts[word] = (counts[word] or 0) + 1
  end
end
local words = {}
for word in pairs(counts) do words[#words + 1] = word end
table.sort(words)
local best = words[1]
for _, word in ipairs(words) do
  if counts[word] > counts[best] then best = word end
end
print(best .. " " .. counts[best] .. " of " .. #words)

local words, counts = {}, {}
local function count(word)
  local low, high = 1, #words
  while low <= high do
    local middle = (low + high) // 2
    if words[middle] == word then
      counts[middle] = counts[middle] + 1
      return
    end
    if words[middle] < word then low = middle + 1 else high = middle - 1 end
  end
  for i = #words, low, -1 do
    words[i + 1] = words[i]
    counts[i + 1] = counts[i]
  end
  words[low] = word
  counts[low] = 1
end
local function read(text)
  local start = 0
  for i = 1, #text do
    local letter = text:sub(i, i):lower()
    if (letter >= "a" and letter <= "z") or (letter >= "0" and letter <= "9") then
      if start == 0 then start = i end
    elseif start > 0 then
      count(text:sub(start, i - 1):lower())
      start = 0
    end
  end
end
local text = "It was the best of times, it was the worst of times, it was the age of wisdom, " ..
  "it was the age of foolishness, it was the epoch of belief, it was the epoch of incredulity, "
for i = 1, 30000 do read(text .. "page" .. i * 7 % 200 .. ".") end
local best = 1
for i = 2, #words do if counts[i] > counts[best] then best = i end end
print(words[best] .. " " .. counts[best] .. " of " .. #words)

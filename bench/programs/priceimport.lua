local function parse(line)
  local fields, field, quoted = {}, "", false
  for i = 1, #line do
    local letter = line:sub(i, i)
    if letter == '"' then quoted = not quoted
    elseif letter == "," and not quoted then fields[#fields + 1] = field; field = ""
    else field = field .. letter end
  end
  fields[#fields + 1] = field
  return fields
end
local codes, prices, lines = {}, {}, {}
for i = 1, 200 do codes[i] = string.format("X%03d", i * 2); prices[i] = i * 125 end
for i = 1, 30000 do
  local price = math.floor(i * 7 % 420 * 62.5 + (i % 3 - 1) * 100 + 0.5)
  lines[i] = string.format('X%03d,"Screw, size %d",%.2f,box', i * 7 % 420, i % 12, price / 100)
end
local text = table.concat(lines, "\n") .. "\n"
local up, down, same, fresh, fields = 0, 0, 0, 0
local start, finish = 1, text:find("\n", 1, true)
while finish do
  fields = parse(text:sub(start, finish - 1))
  local price, k = math.floor(tonumber(fields[3]) * 100 + 0.5), 1
  while k <= #codes and codes[k] ~= fields[1] do k = k + 1 end
  if k > #codes then fresh = fresh + 1
  elseif price > prices[k] then up = up + 1
  elseif price < prices[k] then down = down + 1
  else same = same + 1 end
  start = finish + 1
  finish = text:find("\n", start, true)
end
print("up " .. up .. ", down " .. down .. ", same " .. same .. ", new " .. fresh)
print(fields[2])

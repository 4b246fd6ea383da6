-- lines: write 3,000,000 lines to a file and read them back
local texts = { "4711;Ada Lovelace;12 St James's Square;London;1815-12-10", "4712;Jürgen Groß;Köln", "end" }
local file = io.open("lines.tmp", "w")
for i = 1, 3000000 do
  file:write(texts[i % 3 + 1], "\n")
end
file:close()
local total = 0
for line in io.lines("lines.tmp") do
  if line == "end" then total = total + 1 end
end
os.remove("lines.tmp")
print(total)

-- strings: build a list of 100 words piece by piece, then search it, cut it and change its case; 50,000 rounds
local words = { "alpha", "beta", "gamma", "delta", "epsilon", "zeta", "eta", "theta" }
local function run(rounds)
  local total = 0
  for r = 1, rounds do
    local s = ""
    for j = 1, 100 do
      s = s .. words[(r + j) % 8 + 1] .. ","
    end
    total = total + #s % 10
  end
  return total
end
print(run(50000))

// What a delivery costs: goods, freight by weight, and tax on both.
using System;

public class Delivery {
    const decimal TaxRate = 0.19m, FreightPerKilogram = 1.20m, FreeFrom = 500m;

    public decimal Goods { get; private set; }
    public decimal Weight { get; private set; }

    public void Add(int quantity, decimal price, decimal kilograms) {
        if (quantity <= 0) throw new ArgumentException("Nothing is delivered");
        Goods += quantity * price;
        Weight += quantity * kilograms;
    }

    public decimal Freight { get { return Goods >= FreeFrom ? 0 : decimal.Round(Weight * FreightPerKilogram, 2); } }
    public decimal Tax { get { return decimal.Round((Goods + Freight) * TaxRate, 2); } }
    public decimal Total { get { return Goods + Freight + Tax; } }
}

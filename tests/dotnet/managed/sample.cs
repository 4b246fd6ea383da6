// What the tests of .NET calls use, compiled by mcs.
using System;
using System.Collections.Generic;

public enum Colour : byte { Red = 1, Blue = 7 }

public struct Money {
    public decimal Amount;
    public decimal Doubled() { return Amount * 2; }
}

public abstract class Shape {}

// An exception that can't tell what is wrong.
public class Speechless : Exception {
    public override string Message { get { throw new InvalidOperationException("no words"); } }
}

public class Sample {
    public int Count;
    public readonly int Fixed = 7;
    public int[] Numbers = {4, 5, 6};
    public List<string> Words = new List<string> {"one", "two"};
    public int[,] Grid = {{1, 2, 3}, {4, 5, 6}};
    public string Name { get; set; }
    public Sample Other { get; set; }
    public string Locked { get { return Name; } }
    public int Broken { get { throw new InvalidOperationException("not now"); } }

    public Sample() {}
    public Sample(int a, int b, int c, int d, int e, int f, int g, int h, int i, int j, int k, int l, int m, int n,
                  int o, int p, int q, int r, int s, int t, int u, int last) {
        Count = last;
    }
    public Sample(string name, int count = 3) {
        Name = name;
        Count = count;
    }

    public int Add(int left, int right) { return left + right; }
    public int AddByReflection(int count) {
        object self = this;
        int sum = 0;
        for (int i = 0; i < count; ++i)
            sum = (int)self.GetType().GetMethod("Add").Invoke(self, new object[] {sum, 1});
        return sum;
    }
    public object Echo(object value) { return value; }
    public string ClassOf(object value) { return value == null ? "null" : value.GetType().Name; }
    public void Nothing() {}
    public void Collect() { GC.Collect(); }

    public string Pick(short value) { return "short"; }
    public string Pick(long value) { return "long"; }
    public string Pick(double value) { return "double"; }
    public string Pick(string value) { return "string"; }
    public string Pick(Sample value) { return "Sample"; }
    public string Pick(object value) { return "object"; }
    public string Pick(ref int value) { return "ref"; }

    public int? Maybe(int? value) { return value; }
    public Colour Paint(Colour value) { return value == Colour.Blue ? Colour.Red : value; }
    public byte Small(byte value) { return value; }
    public float Narrow(float value) { return value; }
    public Guid Id(Guid value) { return value; }
    public TimeSpan Span(TimeSpan value) { return value; }
    public ulong Huge() { return ulong.MaxValue; }
    public IntPtr Address(IntPtr value) { return value; }
    public Money Pay(decimal amount) { return new Money {Amount = amount}; }
    public string Optional(int first, Colour second = Colour.Blue, string third = "x") {
        return first + " " + second + " " + third;
    }

    public int ItemOf(int[,] values, int row, int column) { return values[row, column]; }
    public long Sum(IEnumerable<long> values) {
        long sum = 0;
        foreach (long one in values) sum += one;
        return sum;
    }
    public string[] NoWords() { return null; }
    public object[] Mixed() { return new object[] {1, "a", null, 2.5}; }
    public int[,,] Cube() { return new int[1, 1, 1]; }

    public void Change(ref int number, out string text, ref DateTime[] moments) {
        number *= 2;
        text = "changed";
        moments = new[] {moments[0].AddDays(1)};
    }

    // Another value of the same type.
    public void Advance(ref object value) {
        var array = value as Array;
        if (value is string) value += "!";
        else if (value is bool) value = !(bool)value;
        else if (value is char) value = (char)((char)value + 1);
        else if (value is DateTime) value = ((DateTime)value).AddDays(1);
        else if (value is byte[]) value = new byte[] {66, 0, 67};
        else if (array != null && array.Rank == 1) Array.Reverse(array);
        else if (array != null) array.SetValue(array.GetValue(0, 0), 1, 2);
        else if (value is IntPtr) value = new IntPtr(((IntPtr)value).ToInt64() + 1);
        else if (value != null) value = Convert.ChangeType(Convert.ToDecimal(value) + 1, value.GetType());
    }
    public void Clear(ref object value) { value = null; }
    public void Resize(ref int[] values, int count) {
        values = count < 0 ? null : new int[count];
        for (int i = 0; i < count; ++i) values[i] = i + 1;
    }
    public void Both(ref int first, ref int last) { first = 1; last = 2; }
    public void Fail() { throw new Speechless(); }
    public Sample Next() { return new Sample("next"); }
    public void Swap(ref Sample one) { one = new Sample("swapped"); }
    public Sample[] Two() { return new[] {this, Next()}; }

    public int Divide(int left, int right) { return left / right; }
    public int LengthOf(string value) { return value.Length; }
    public int At(int place) { return Numbers[place]; }
    public void Throw(string text) { throw new InvalidOperationException(text); }
    public int Recurse(int depth) { return Recurse(depth + 1) + Recurse(depth + 2); }
}

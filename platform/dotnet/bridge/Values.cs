// Values on their way between the language and .NET; dotnet.h says what a cell holds.
using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;

public unsafe struct Cell {
    public long Bits;
    public ushort Type;
    public ushort Flags;
    public uint Length;
}

unsafe struct Items {
    public Cell* Cells;
    public int First, Second;

    public int Count { get { return Second < 0 ? First : First * Second; } }
}

static class Kind {
    public const ushort Int16 = 1, Int32 = 2, Real = 3, Real64 = 4, Decimal = 5, Text = 6, Boolean = 7, UInt16 = 9,
                        UInt32 = 10, Blob = 11, Date = 12, Time = 13, DateTime = 14, Character = 18, Address = 19,
                        Int64 = 20, Byte = 21, Object = 0x4000;

    // A value of .NET becomes the first kind that is added with its class.
    static readonly Dictionary<Type, ushort> kinds = new Dictionary<Type, ushort>();
    static readonly Dictionary<ushort, Type> classes = new Dictionary<ushort, Type>();

    static void Add(ushort kind, params Type[] known) {
        classes[kind] = known[0];
        foreach (Type one in known)
            if (!kinds.ContainsKey(one)) kinds[one] = kind;
    }

    static Kind() {
        Add(Int16, typeof(short), typeof(sbyte));
        Add(Int32, typeof(int));
        Add(Real, typeof(float));
        Add(Real64, typeof(double));
        Add(Decimal, typeof(decimal), typeof(ulong));
        Add(Text, typeof(string), typeof(Guid), typeof(TimeSpan));
        Add(Boolean, typeof(bool));
        Add(UInt16, typeof(ushort));
        Add(UInt32, typeof(uint));
        Add(Blob, typeof(byte[]));
        Add(DateTime, typeof(DateTime));
        Add(Date, typeof(DateTime));
        Add(Time, typeof(DateTime));
        Add(Character, typeof(char));
        Add(Address, typeof(IntPtr), typeof(UIntPtr));
        Add(Int64, typeof(long));
        Add(Byte, typeof(byte));
        Add(Object, typeof(object));
    }

    public static ushort Of(Type wanted) {
        Type one = Nullable.GetUnderlyingType(wanted) ?? wanted;
        ushort kind;
        return kinds.TryGetValue(one.IsEnum ? Enum.GetUnderlyingType(one) : one, out kind) ? kind : Object;
    }

    public static Type Class(ushort kind) {
        Type found;
        if (classes.TryGetValue(kind, out found)) return found;
        throw new Refusal(Status.WrongArgument, "Values of this type can't be handed to .NET");
    }
}

// Memory that the machine's side keeps for the caller until that thread's next call.
static unsafe class Lent {
    public delegate IntPtr Function(long size);
    public static Function Lend;

    public static void* Memory(long size) {
        IntPtr block = Lend(size);
        if (block == IntPtr.Zero) throw new OutOfMemoryException();
        return (void*)block;
    }

    public static int Text(string value, char** text) {
        *text = (char*)Memory(2L * value.Length);
        for (int i = 0; i < value.Length; ++i) (*text)[i] = value[i];
        return value.Length;
    }
}

static unsafe class Values {
    public const int Null = 1, ByReference = 2, Array = 4;
    const int scaleShift = 8, negative = 0x8000;

    public static long Hold(object value) { return (long)GCHandle.ToIntPtr(GCHandle.Alloc(value)); }
    public static object Held(long held) { return GCHandle.FromIntPtr(new IntPtr(held)).Target; }

    // ---- to .NET

    // The class of a value before it is converted for a parameter; null for a null object or array.
    public static Type ClassOf(Cell* cell) {
        if ((cell->Flags & Array) != 0) {
            if ((cell->Flags & Null) != 0) return null;
            Type item = Kind.Class(cell->Type);
            return TwoDimensions(cell) ? item.MakeArrayType(2) : item.MakeArrayType();
        }
        if (cell->Type != 0 && cell->Type != Kind.Object) return Kind.Class(cell->Type);
        return (cell->Flags & Null) != 0 || cell->Type == 0 ? null : Held(cell->Bits).GetType();
    }

    // Whether the array, which must not be null, has two dimensions.
    public static bool TwoDimensions(Cell* cell) {
        return ((Items*)cell->Bits)->Second >= 0;
    }

    public static string TakeText(Cell* cell) {
        return (cell->Flags & Null) != 0 ? null : new string((char*)cell->Bits, 0, (int)cell->Length);
    }

    // Converts a cell to the type of a parameter.
    public static object Take(Cell* cell, Type wanted) {
        if ((cell->Flags & Null) != 0 || cell->Type == 0)
            return wanted.IsValueType ? Activator.CreateInstance(wanted) : null;
        if ((cell->Flags & Array) != 0) return TakeArray(cell, wanted);
        return Conversion.Convert(TakeSingle(cell), wanted);
    }

    static object TakeSingle(Cell* cell) {
        long bits = cell->Bits;
        switch (cell->Type) {
            case Kind.Int16: return (short)bits;
            case Kind.Int32: return (int)bits;
            case Kind.Real: return *(float*)&bits;
            case Kind.Real64: return *(double*)&bits;
            case Kind.Decimal:
                return new decimal((int)bits, (int)(bits >> 32), (int)cell->Length, (cell->Flags & negative) != 0,
                                   (byte)(cell->Flags >> scaleShift & 0x1F));
            case Kind.Text: return TakeText(cell);
            case Kind.Boolean: return bits != 0;
            case Kind.UInt16: return (ushort)bits;
            case Kind.UInt32: return (uint)bits;
            case Kind.Blob:
                var bytes = new byte[cell->Length];
                if (bytes.Length != 0) Marshal.Copy(new IntPtr(bits), bytes, 0, bytes.Length);
                return bytes;
            case Kind.Date:
            case Kind.DateTime: return new DateTime(bits);
            case Kind.Time: return Conversion.DayOfTimes.AddTicks(bits);
            case Kind.Character: return (char)bits;
            case Kind.Address: return new IntPtr(bits);
            case Kind.Int64: return bits;
            case Kind.Byte: return (byte)bits;
            case Kind.Object: return Held(bits);
            default: Kind.Class(cell->Type); return null;  // which refuses it
        }
    }

    static object TakeArray(Cell* cell, Type wanted) {
        var items = (Items*)cell->Bits;
        Type item = Conversion.ItemOf(wanted) ?? Kind.Class(cell->Type);
        int columns = Math.Max(items->Second, 0);
        System.Array result = items->Second < 0 ? System.Array.CreateInstance(item, items->First)
                                                : System.Array.CreateInstance(item, items->First, columns);
        for (int i = 0; i < items->Count; ++i) {
            object value = Take(items->Cells + i, item);
            // The first index runs fastest in the language, the last one in .NET.
            if (items->Second < 0)
                result.SetValue(value, i);
            else
                result.SetValue(value, i % items->First, i / items->First);
        }
        return result;
    }

    // ---- from .NET. Compiled calls choose the plain ones by the type of the result.

    static void Set(Cell* cell, ushort kind, long bits) {
        cell->Bits = bits;
        cell->Type = kind;
        cell->Flags = 0;
        cell->Length = 0;
    }

    public static void Give(Cell* cell, short value) { Set(cell, Kind.Int16, value); }
    public static void Give(Cell* cell, int value) { Set(cell, Kind.Int32, value); }
    public static void Give(Cell* cell, long value) { Set(cell, Kind.Int64, value); }
    public static void Give(Cell* cell, ushort value) { Set(cell, Kind.UInt16, value); }
    public static void Give(Cell* cell, uint value) { Set(cell, Kind.UInt32, value); }
    public static void Give(Cell* cell, byte value) { Set(cell, Kind.Byte, value); }
    public static void Give(Cell* cell, bool value) { Set(cell, Kind.Boolean, value ? 1 : 0); }
    public static void Give(Cell* cell, char value) { Set(cell, Kind.Character, value); }
    public static void Give(Cell* cell, float value) { Set(cell, Kind.Real, *(uint*)&value); }
    public static void Give(Cell* cell, double value) { Set(cell, Kind.Real64, *(long*)&value); }
    public static void Give(Cell* cell, DateTime value) { Set(cell, Kind.DateTime, value.Ticks); }

    public static void Give(Cell* cell, decimal value) {
        int[] parts = decimal.GetBits(value);
        Set(cell, Kind.Decimal, (uint)parts[0] | (long)parts[1] << 32);
        cell->Length = (uint)parts[2];
        cell->Flags = (ushort)((parts[3] >> 16 & 0x1F) << scaleShift | (parts[3] < 0 ? negative : 0));
    }

    public static void Give(Cell* cell, string value) {
        Set(cell, Kind.Text, 0);
        if (value == null) {
            cell->Flags = Null;
            return;
        }
        char* text;
        cell->Length = (uint)Lent.Text(value, &text);
        cell->Bits = (long)text;
    }

    public static void GiveObject(Cell* cell, object value) {
        Set(cell, Kind.Object, value == null ? 0 : Hold(value));
        if (value == null) cell->Flags = Null;
    }

    // Writes any value to a cell. For null, the member's declared type counts.
    public static void Give(Cell* cell, object value, Type declared) {
        if (value == null || value is DBNull) {
            GiveNull(cell, declared);
            return;
        }
        Type own = value.GetType();
        if (own.IsEnum) value = System.Convert.ChangeType(value, Enum.GetUnderlyingType(own));
        switch (Kind.Of(own)) {
            case Kind.Int16: Give(cell, System.Convert.ToInt16(value)); break;
            case Kind.Int32: Give(cell, (int)value); break;
            case Kind.Int64: Give(cell, (long)value); break;
            case Kind.UInt16: Give(cell, (ushort)value); break;
            case Kind.UInt32: Give(cell, (uint)value); break;
            case Kind.Byte: Give(cell, (byte)value); break;
            case Kind.Boolean: Give(cell, (bool)value); break;
            case Kind.Character: Give(cell, (char)value); break;
            case Kind.Real: Give(cell, (float)value); break;
            case Kind.Real64: Give(cell, (double)value); break;
            case Kind.Decimal: Give(cell, System.Convert.ToDecimal(value)); break;
            case Kind.DateTime: Give(cell, (DateTime)value); break;
            case Kind.Text: Give(cell, value.ToString()); break;
            case Kind.Address:
                Set(cell, Kind.Address, value is IntPtr ? (long)(IntPtr)value : (long)(ulong)(UIntPtr)value);
                break;
            case Kind.Blob: GiveBytes(cell, (byte[])value); break;
            default:
                if (IsPlainArray(own))
                    GiveArray(cell, (System.Array)value);
                else
                    GiveObject(cell, value);
                break;
        }
    }

    static void GiveNull(Cell* cell, Type declared) {
        bool array = declared != typeof(byte[]) && IsPlainArray(declared);
        Set(cell, Kind.Of(array ? declared.GetElementType() : declared), 0);
        cell->Flags = (ushort)(array ? Null | Array : Null);
    }

    // The language has arrays of one and two dimensions, and none of arrays but blobs.
    static bool IsPlainArray(Type type) {
        return type.IsArray && type.GetArrayRank() <= 2 &&
               (!type.GetElementType().IsArray || type.GetElementType() == typeof(byte[]));
    }

    static void GiveBytes(Cell* cell, byte[] value) {
        Set(cell, Kind.Blob, (long)Lent.Memory(value.Length));
        cell->Length = (uint)value.Length;
        Marshal.Copy(value, 0, new IntPtr(cell->Bits), value.Length);
    }

    static void GiveArray(Cell* cell, System.Array value) {
        Type item = value.GetType().GetElementType();
        var items = (Items*)Lent.Memory(sizeof(Items));
        items->First = value.GetLength(0);
        items->Second = value.Rank == 1 ? -1 : value.GetLength(1);
        items->Cells = (Cell*)Lent.Memory((long)value.Length * sizeof(Cell));
        int row = value.GetLowerBound(0), column = value.Rank == 1 ? 0 : value.GetLowerBound(1);
        for (int i = 0; i < value.Length; ++i) {
            object one = value.Rank == 1 ? value.GetValue(row + i)
                                         : value.GetValue(row + i % items->First, column + i / items->First);
            Give(items->Cells + i, one, item);
        }
        Set(cell, Kind.Of(item), (long)items);
        cell->Flags = Array;
    }
}

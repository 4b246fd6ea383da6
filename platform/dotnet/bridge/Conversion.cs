// Converts arguments to the types of parameters, and measures how well they fit.
using System;
using System.Globalization;

static class Conversion {
    // The date of a time of day alone, on which existing programs rely.
    public static readonly DateTime DayOfTimes = new DateTime(1900, 1, 1);

    // A number fits every type to the right of its own that has a sign if it has one.
    static readonly Type[] numbers = {typeof(byte),  typeof(sbyte), typeof(short), typeof(ushort),
                                      typeof(int),   typeof(uint),  typeof(long),  typeof(ulong),
                                      typeof(float), typeof(double), typeof(decimal)};

    static bool IsUnsigned(Type number) {
        return number == typeof(byte) || number == typeof(ushort) || number == typeof(uint) || number == typeof(ulong);
    }

    // The items' type of a parameter that takes an array; null for others.
    public static Type ItemOf(Type wanted) {
        if (wanted.IsArray) return wanted.GetElementType();
        if (!wanted.IsGenericType || !wanted.IsInterface) return null;
        Type[] named = wanted.GetGenericArguments();
        return named.Length == 1 && wanted.IsAssignableFrom(named[0].MakeArrayType()) ? named[0] : null;
    }

    const int impossible = -1, wider = 1, assignable = 100, anything = 200, narrower = 300;
    // Added for a variable that is passed by value, since another method might take it by reference.
    public const int ByValue = 50;

    // How far the given type is from the wanted one: 0 for the same, -1 when it can't be converted.
    public static int Distance(Type given, Type wanted) {
        if (given == null) return wanted.IsValueType ? narrower : 0;
        if (given == wanted) return 0;
        if (wanted == typeof(object)) return anything;
        if (wanted.IsAssignableFrom(given)) return assignable;
        if (given.IsArray && given != typeof(byte[])) return ArrayDistance(given, wanted);
        Type plain = Nullable.GetUnderlyingType(wanted) ?? wanted;
        if (plain != wanted) return Distance(given, plain) < 0 ? impossible : Distance(given, plain) + 1;
        if (plain.IsEnum) return IsWhole(given) ? narrower : impossible;
        int from = Array.IndexOf(numbers, given), to = Array.IndexOf(numbers, plain);
        if (from >= 0 && to >= 0) {
            bool fits = to > from && (IsUnsigned(given) || !IsUnsigned(plain)) && !(given == typeof(byte) && to == 1);
            return (fits ? wider : narrower) + Math.Abs(to - from);
        }
        return HasOwnWay(given, plain) ? narrower : impossible;
    }

    static bool IsWhole(Type given) {
        int place = Array.IndexOf(numbers, given);
        return place >= 0 && place < Array.IndexOf(numbers, typeof(float));
    }

    static int ArrayDistance(Type given, Type wanted) {
        Type item = ItemOf(wanted);
        if (item == null || (wanted.IsArray ? wanted.GetArrayRank() : 1) != given.GetArrayRank()) return impossible;
        // In an array of objects, only the items tell whether they fit.
        return given.GetElementType() == typeof(object) ? narrower : Distance(given.GetElementType(), item);
    }

    static bool HasOwnWay(Type given, Type wanted) {
        if (given == typeof(string))
            return wanted == typeof(char) || wanted == typeof(Guid) || wanted == typeof(TimeSpan);
        if (given == typeof(char)) return wanted == typeof(string);
        if (given == typeof(ushort)) return wanted == typeof(char);  // components pass letters as numbers
        if (given == typeof(DateTime)) return wanted == typeof(TimeSpan);
        if (given == typeof(IntPtr)) return wanted == typeof(long) || wanted == typeof(UIntPtr);
        return given == typeof(long) && wanted == typeof(IntPtr);
    }

    public static object Convert(object value, Type wanted) {
        if (wanted.IsInstanceOfType(value)) return value;
        Type plain = Nullable.GetUnderlyingType(wanted) ?? wanted;
        if (plain.IsInstanceOfType(value)) return value;
        try {
            if (plain.IsEnum) return Enum.ToObject(plain, Number(value, Enum.GetUnderlyingType(plain)));
            if (Array.IndexOf(numbers, value.GetType()) >= 0 && Array.IndexOf(numbers, plain) >= 0)
                return Number(value, plain);
            if (HasOwnWay(value.GetType(), plain)) return OwnWay(value, plain);
        } catch (FormatException) {
        } catch (OverflowException) {
        }
        throw new Refusal(Status.WrongArgument, "The value " + value + " does not fit the type " + wanted.FullName);
    }

    // Fractions may be rounded, since their digits differ between these types in any case.
    static object Number(object value, Type wanted) {
        object result = System.Convert.ChangeType(value, wanted, CultureInfo.InvariantCulture);
        bool fraction = !IsWhole(value.GetType());
        if (fraction && wanted == typeof(float) && float.IsInfinity((float)result) &&
            !double.IsInfinity(System.Convert.ToDouble(value)))
            throw new OverflowException();
        if (fraction && !IsWhole(wanted)) return result;
        object back = System.Convert.ChangeType(result, value.GetType(), CultureInfo.InvariantCulture);
        if (!back.Equals(value)) throw new OverflowException();
        return result;
    }

    static object OwnWay(object value, Type wanted) {
        if (wanted == typeof(string)) return value.ToString();
        if (wanted == typeof(char)) {
            if (value is ushort) return (char)(ushort)value;
            if (((string)value).Length != 1) throw new FormatException();
            return ((string)value)[0];
        }
        if (wanted == typeof(Guid)) return new Guid((string)value);
        if (wanted == typeof(TimeSpan))
            return value is DateTime ? ((DateTime)value).TimeOfDay
                                     : TimeSpan.Parse((string)value, CultureInfo.InvariantCulture);
        if (wanted == typeof(long)) return ((IntPtr)value).ToInt64();
        if (wanted == typeof(UIntPtr)) return new UIntPtr((ulong)((IntPtr)value).ToInt64());
        return new IntPtr((long)value);
    }
}

// Chooses among methods of one name, and compiles the call of one into a thunk: it reads the cells of the arguments,
// calls, and writes the result and the arguments by reference back.
using System;
using System.Collections.Generic;
using System.Linq;
using System.Reflection;
using System.Reflection.Emit;

static unsafe class Overloads {
    public static MethodBase Choose(MethodBase[] like, Cell* arguments, int count) {
        MethodBase best = null;
        int least = int.MaxValue;
        bool counted = false;
        foreach (MethodBase one in like) {
            ParameterInfo[] wanted = one.GetParameters();
            if (wanted.Length < count || wanted.Skip(count).Any(rest => !rest.IsOptional)) continue;
            counted = true;
            int distance = CanCall(one, wanted) ? Distance(wanted, arguments, count) : -1;
            if (distance < 0 || distance > least) continue;
            // A method that hides that of an ancestor goes first.
            if (distance == least && !one.DeclaringType.IsSubclassOf(best.DeclaringType)) continue;
            best = one;
            least = distance;
        }
        if (best != null) return best;
        if (!counted) throw new Refusal(Status.WrongCount, "Nothing of this name takes " + count + " arguments");
        throw new Refusal(Status.WrongArgument, "The arguments don't fit " + string.Join(" or ", like.Select(Text)));
    }

    static string Text(MethodBase method) {
        return method.Name + "(" + string.Join(", ", method.GetParameters().Select(one => one.ParameterType.Name)) + ")";
    }

    static bool CanCall(MethodBase method, ParameterInfo[] parameters) {
        if (method.ContainsGenericParameters) return false;
        var function = method as MethodInfo;
        return (function == null || !StaysOnStack(function.ReturnType) && !function.ReturnType.IsByRef) &&
               !parameters.Any(one => StaysOnStack(one.ParameterType));
    }

    // Pointers, and what only lives on .NET's stack.
    static bool StaysOnStack(Type type) {
        return type.IsPointer || type.IsValueType && type.GetCustomAttributes(false).Any(
                                                         one => one.GetType().Name == "IsByRefLikeAttribute");
    }

    static int Distance(ParameterInfo[] wanted, Cell* arguments, int count) {
        int sum = 0;
        for (int i = 0; i < count; ++i) {
            Type type = wanted[i].ParameterType;
            bool refers = (arguments[i].Flags & Values.ByReference) != 0;
            if (type.IsByRef && !refers) return -1;
            if (refers && !type.IsByRef) sum += Conversion.ByValue;
            if (wanted[i].IsOut) continue;
            int one = Conversion.Distance(Values.ClassOf(arguments + i), type.IsByRef ? type.GetElementType() : type);
            if (one < 0) return -1;
            sum += one;
        }
        return sum;
    }
}

static unsafe class Compiler {
    // How an argument is read when the parameter has its type. Cells hold whole numbers widened to 64 bits.
    static readonly Dictionary<Type, OpCode> reads = new Dictionary<Type, OpCode> {
        {typeof(byte), OpCodes.Ldind_U1},  {typeof(short), OpCodes.Ldind_I2},  {typeof(ushort), OpCodes.Ldind_U2},
        {typeof(int), OpCodes.Ldind_I4},   {typeof(uint), OpCodes.Ldind_U4},   {typeof(long), OpCodes.Ldind_I8},
        {typeof(float), OpCodes.Ldind_R4}, {typeof(double), OpCodes.Ldind_R8}, {typeof(bool), OpCodes.Ldind_U1},
        {typeof(char), OpCodes.Ldind_U2},
    };
    static readonly Type[] whole = {typeof(short), typeof(int), typeof(long)};

    // The thunk's own parameters: values for left-out arguments, the object, the arguments' cells, the result's.
    static readonly Type[] parameters = {typeof(object[]), typeof(object), typeof(Cell*), typeof(Cell*)};

    public static ThunkCode Compile(MethodBase method, Cell* arguments, int count) {
        var code = new DynamicMethod(method.Name, typeof(void), parameters, typeof(Compiler).Module, true);
        ILGenerator il = code.GetILGenerator();
        ParameterInfo[] wanted = method.GetParameters();
        var references = new LocalBuilder[wanted.Length];
        if (!method.IsConstructor) {
            il.Emit(OpCodes.Ldarg_1);
            if (method.DeclaringType.IsValueType) il.Emit(OpCodes.Unbox, method.DeclaringType);
        }
        for (int i = 0; i < wanted.Length; ++i) {
            Type type = wanted[i].ParameterType;
            Type plain = type.IsByRef ? type.GetElementType() : type;
            if (type.IsByRef) references[i] = il.DeclareLocal(plain);
            if (!wanted[i].IsOut || !type.IsByRef) {
                if (i < count)
                    Take(il, arguments + i, i, plain);
                else
                    TakeDefault(il, i, plain);
                if (type.IsByRef) il.Emit(OpCodes.Stloc, references[i]);
            }
            if (type.IsByRef) il.Emit(OpCodes.Ldloca, references[i]);
        }
        Call(il, method);
        for (int i = 0; i < count; ++i)
            if (references[i] != null) Give(il, references[i], () => Address(il, i));
        il.Emit(OpCodes.Ret);
        return (ThunkCode)code.CreateDelegate(typeof(ThunkCode), wanted.Select(DefaultOf).ToArray());
    }

    static void Call(ILGenerator il, MethodBase method) {
        if (method.IsConstructor) {
            il.Emit(OpCodes.Newobj, (ConstructorInfo)method);
            if (method.DeclaringType.IsValueType) il.Emit(OpCodes.Box, method.DeclaringType);
            LocalBuilder made = il.DeclareLocal(typeof(object));
            il.Emit(OpCodes.Stloc, made);
            il.Emit(OpCodes.Ldarg_3);
            il.Emit(OpCodes.Ldloc, made);
            il.Emit(OpCodes.Call, typeof(Values).GetMethod("GiveObject"));
            return;
        }
        var function = (MethodInfo)method;
        il.Emit(method.DeclaringType.IsValueType ? OpCodes.Call : OpCodes.Callvirt, function);
        if (function.ReturnType == typeof(void)) return;
        LocalBuilder result = il.DeclareLocal(function.ReturnType);
        il.Emit(OpCodes.Stloc, result);
        Give(il, result, () => il.Emit(OpCodes.Ldarg_3));
    }

    static void Address(ILGenerator il, int argument) {
        il.Emit(OpCodes.Ldarg_2);
        il.Emit(OpCodes.Ldc_I4, argument * sizeof(Cell));
        il.Emit(OpCodes.Add);
    }

    static void Type(ILGenerator il, Type type) {
        il.Emit(OpCodes.Ldtoken, type);
        il.Emit(OpCodes.Call, typeof(Type).GetMethod("GetTypeFromHandle"));
    }

    static void Take(ILGenerator il, Cell* given, int argument, Type wanted) {
        Address(il, argument);
        Type own = Values.ClassOf(given);
        OpCode read;
        if (own == wanted && reads.TryGetValue(wanted, out read)) {
            il.Emit(read);
        } else if (own == typeof(string) && wanted == typeof(string)) {
            il.Emit(OpCodes.Call, typeof(Values).GetMethod("TakeText"));
        } else if (Array.IndexOf(whole, own) >= 0 && Array.IndexOf(whole, wanted) > Array.IndexOf(whole, own)) {
            il.Emit(reads[wanted]);
        } else {
            Type(il, wanted);
            il.Emit(OpCodes.Call, typeof(Values).GetMethod("Take"));
            il.Emit(OpCodes.Unbox_Any, wanted);
        }
    }

    static void TakeDefault(ILGenerator il, int argument, Type wanted) {
        il.Emit(OpCodes.Ldarg_0);
        il.Emit(OpCodes.Ldc_I4, argument);
        il.Emit(OpCodes.Ldelem_Ref);
        il.Emit(OpCodes.Unbox_Any, wanted);
    }

    static object DefaultOf(ParameterInfo parameter) {
        if (!parameter.IsOptional) return null;
        object value = parameter.DefaultValue;
        if (value == System.Type.Missing || value is DBNull) value = null;
        Type type = parameter.ParameterType;
        return value == null && type.IsValueType ? Activator.CreateInstance(type) : value;
    }

    static void Give(ILGenerator il, LocalBuilder value, Action address) {
        Type type = value.LocalType;
        address();
        il.Emit(OpCodes.Ldloc, value);
        MethodInfo plain = typeof(Values).GetMethod("Give", new[] {typeof(Cell*), type});
        if (plain != null && plain.GetParameters()[1].ParameterType == type) {
            il.Emit(OpCodes.Call, plain);
            return;
        }
        if (type.IsValueType) il.Emit(OpCodes.Box, type);
        Type(il, type);
        il.Emit(OpCodes.Call, typeof(Values).GetMethod("Give", new[] {typeof(Cell*), typeof(object), typeof(Type)}));
    }
}

// The managed side of dotnet.h: Start fills a table of functions, and the machine calls these from then on.
// One assembly serves Mono and .NET.
using System;
using System.IO;
using System.Reflection;
using System.Runtime.InteropServices;

public sealed unsafe class Bridge {
    delegate int LoadFunction(char* path, int length, long* assembly);
    delegate int MakeFunction(long assembly, char* name, int length, Cell* arguments, int count, Cell* result);
    delegate int CallFunction(long target, int member, char* name, int length, int* bound, Cell* arguments,
                              int count, Cell* result);
    delegate void ReleaseFunction(long held);
    delegate int TextFunction(char** text);

    // Methods of an object: for a static one .NET would move all arguments of each call by one place.
    static readonly Bridge its = new Bridge();
    static readonly Delegate[] functions = {
        new LoadFunction(its.Load),       new MakeFunction(its.Make),  new CallFunction(its.Call),
        new ReleaseFunction(its.Release), new TextFunction(its.Error), new TextFunction(its.Version),
    };
    [ThreadStatic] static string error;

    public static int Start(IntPtr table, int size) {
        if (size != (functions.Length + 1) * IntPtr.Size) return -1;
        var places = (IntPtr*)table;
        Lent.Lend = (Lent.Function)Marshal.GetDelegateForFunctionPointer(places[0], typeof(Lent.Function));
        for (int i = 0; i < functions.Length; ++i)
            places[i + 1] = Marshal.GetFunctionPointerForDelegate(functions[i]);
        return 0;
    }

    int Load(char* path, int length, long* assembly) {
        try {
            string file = Path.GetFullPath(new string(path, 0, length));
            if (!File.Exists(file)) throw new FileNotFoundException("There is no file " + file);
            *assembly = Values.Hold(Packages.Load(file));
            return Status.Done;
        } catch (Exception thrown) {
            error = Describe(thrown);
            return thrown is OutOfMemoryException ? Status.NoMemory : Status.NoFile;
        }
    }

    int Make(long assembly, char* name, int length, Cell* arguments, int count, Cell* result) {
        try {
            *result = default(Cell);
            Type made = FindClass((Assembly)Values.Held(assembly), new string(name, 0, length));
            Binding.Find(made, Member.Constructor, "", arguments, count).Run(null, arguments, result);
            return Status.Done;
        } catch (Exception thrown) {
            return Failure(thrown, Member.Method);
        }
    }

    static Type FindClass(Assembly assembly, string name) {
        Type found;
        try {
            found = assembly.GetType(name, false) ?? assembly.GetType(name, false, true);
        } catch (Exception thrown) {  // its ancestor, for example, is in a file that is missing
            throw new Refusal(Status.NoClass, Describe(thrown));
        }
        if (found == null) throw new Refusal(Status.NoClass, "There is no class " + name + " in " + assembly.FullName);
        if (found.IsAbstract || found.ContainsGenericParameters)
            throw new Refusal(Status.NoClass, "No object can be made of the class " + found.FullName);
        return found;
    }

    int Call(long target, int member, char* name, int length, int* bound, Cell* arguments, int count,
                    Cell* result) {
        try {
            *result = default(Cell);
            object instance = Values.Held(target);
            Thunk thunk = Binding.Numbered(*bound);
            if (thunk == null || !thunk.Fits(instance.GetType(), member, arguments, count)) {
                thunk = Binding.Find(instance.GetType(), member, new string(name, 0, length), arguments, count);
                *bound = thunk.Number;
            }
            thunk.Run(instance, arguments, result);
            return Status.Done;
        } catch (Exception thrown) {
            return Failure(thrown, member);
        }
    }

    void Release(long held) { GCHandle.FromIntPtr(new IntPtr(held)).Free(); }

    int Error(char** text) { return Lent.Text(error ?? "", text); }

    int Version(char** text) { return Lent.Text(Environment.Version.ToString(), text); }

    static int Failure(Exception thrown, int member) {
        thrown = WithoutWrapper(thrown);
        error = Describe(thrown);
        var refusal = thrown as Refusal;
        if (refusal != null)
            return refusal.Status == Status.WrongArgument && member != Member.Method ? Status.WrongValue
                                                                                     : refusal.Status;
        if (thrown is DivideByZeroException) return Status.DividedByZero;
        if (thrown is NullReferenceException) return Status.NullReference;
        if (thrown is IndexOutOfRangeException) return Status.OutOfBounds;
        // Lists throw this for a wrong index.
        if (thrown is ArgumentOutOfRangeException && member >= Member.GetItem) return Status.OutOfBounds;
        if (thrown is OutOfMemoryException) return Status.NoMemory;
        return member == Member.Method ? Status.MethodThrew : Status.PropertyThrew;
    }

    static Exception WithoutWrapper(Exception thrown) {
        bool wraps = thrown is TargetInvocationException || thrown is TypeInitializationException;
        return wraps && thrown.InnerException != null ? thrown.InnerException : thrown;
    }

    static string Describe(Exception thrown) {
        thrown = WithoutWrapper(thrown);
        if (thrown is Refusal) return thrown.Message;
        string name = thrown.GetType().FullName;
        try {
            return name + ": " + thrown.Message;
        } catch (Exception) {  // the program's own exceptions may fail to give their message
            return name;
        }
    }
}

// The numbers of dotnet.h.
static class Status {
    public const int Done = 1, NoFile = -2, NoClass = -6, WrongArgument = -7, WrongCount = -8, NoMethod = -9,
                     MethodThrew = -10, NoProperty = -11, WrongValue = -13, DividedByZero = -14,
                     NullReference = -15, OutOfBounds = -16, PropertyThrew = -18, NoMemory = -47;
}

static class Member {
    public const int Method = 0, GetProperty = 1, SetProperty = 2, GetItem = 3, SetItem = 4, Any = 5;
    public const int Constructor = -1;
}

// Thrown where the bridge itself refuses a call.
class Refusal : Exception {
    public readonly int Status;
    public Refusal(int status, string text) : base(text) { Status = status; }
}

// Finds the member that a name means for an object and some arguments, and keeps it: the next call at the same
// place, with such arguments, goes straight to the compiled thunk.
using System;
using System.Collections.Generic;
using System.Linq;
using System.Reflection;

unsafe delegate void ThunkCode(object instance, Cell* arguments, Cell* result);

sealed unsafe class Thunk {
    public int Number;
    public ThunkCode Run;
    readonly Type owner;
    readonly int member;
    readonly uint[] kinds;
    readonly Type[] classes;  // of objects among the arguments

    public Thunk(Type owner, int member, Cell* arguments, int count) {
        this.owner = owner;
        this.member = member;
        kinds = new uint[count];
        classes = new Type[count];
        for (int i = 0; i < count; ++i) {
            kinds[i] = KindOf(arguments + i);
            if (arguments[i].Type == Kind.Object) classes[i] = Values.ClassOf(arguments + i);
        }
    }

    static uint KindOf(Cell* cell) {
        uint kind = cell->Type | (uint)(cell->Flags & (Values.Array | Values.ByReference)) << 16;
        if ((cell->Flags & Values.Array) == 0) return kind;
        // Null fits arrays of any kind.
        if ((cell->Flags & Values.Null) != 0) return kind | Values.Null << 16;
        return Values.TwoDimensions(cell) ? kind | 1u << 31 : kind;
    }

    public bool Fits(Type asked, int wanted, Cell* arguments, int count) {
        if (asked != owner || wanted != member || count != kinds.Length) return false;
        for (int i = 0; i < count; ++i) {
            if (KindOf(arguments + i) != kinds[i]) return false;
            if (arguments[i].Type == Kind.Object && Values.ClassOf(arguments + i) != classes[i]) return false;
        }
        return true;
    }
}

static unsafe class Binding {
    const BindingFlags members = BindingFlags.Public | BindingFlags.Instance;

    static readonly Dictionary<string, List<Thunk>> known = new Dictionary<string, List<Thunk>>();
    // Read without a lock: to grow, it is replaced by a longer array.
    static volatile Thunk[] numbered = new Thunk[64];
    static int last;  // 0 is no thunk

    public static Thunk Numbered(int number) {
        Thunk[] all = numbered;
        return (uint)number < (uint)all.Length ? all[number] : null;
    }

    public static Thunk Find(Type owner, int member, string name, Cell* arguments, int count) {
        string key = owner.TypeHandle.Value + " " + member + " " + name;
        lock (known) {
            List<Thunk> like;
            if (!known.TryGetValue(key, out like)) known[key] = like = new List<Thunk>();
            foreach (Thunk one in like)
                if (one.Fits(owner, member, arguments, count)) return one;
            var thunk = new Thunk(owner, member, arguments, count) {Run = Make(owner, member, name, arguments, count)};
            Keep(thunk);
            like.Add(thunk);
            return thunk;
        }
    }

    static void Keep(Thunk thunk) {
        thunk.Number = ++last;
        Thunk[] all = numbered;
        if (last == all.Length) Array.Resize(ref all, 2 * last);
        all[last] = thunk;
        numbered = all;
    }

    static ThunkCode Make(Type owner, int member, string name, Cell* arguments, int count) {
        switch (member) {
            case Member.Constructor:
                return Compiler.Compile(Overloads.Choose(owner.GetConstructors(), arguments, count), arguments, count);
            case Member.Method:
                MethodInfo[] like = Named(owner.GetMethods(members), name);
                if (like.Length == 0) throw Missing(Status.NoMethod, "method", owner, name);
                return Compiler.Compile(Overloads.Choose(like, arguments, count), arguments, count);
            case Member.GetItem:
            case Member.SetItem: return ItemOf(owner, member, name, count);
            case Member.Any:
                if (Named(owner.GetMembers(members), name).Length == 0)
                    throw Missing(Status.NoMethod, "member", owner, name);
                return (instance, given, result) => {};
        }
        FieldInfo field = Named(owner.GetFields(members), name).FirstOrDefault();
        if (field != null) return FieldOf(field, member);
        PropertyInfo property = PropertyOf(owner, name);
        MethodInfo way = member == Member.GetProperty ? property.GetGetMethod() : property.GetSetMethod();
        if (way == null)
            throw new Refusal(Status.PropertyThrew, "The property " + name + " of " + owner.FullName + " can't be " +
                                                        (member == Member.GetProperty ? "read" : "set"));
        return Compiler.Compile(Overloads.Choose(new[] {way}, arguments, count), arguments, count);
    }

    static Refusal Missing(int status, string what, Type owner, string name) {
        return new Refusal(status, "The class " + owner.FullName + " has no " + what + " " + name);
    }

    // Members with exactly this name, else those that differ in case alone.
    static T[] Named<T>(T[] all, string name) where T : MemberInfo {
        T[] exact = all.Where(one => one.Name == name).ToArray();
        return exact.Length != 0
                   ? exact
                   : all.Where(one => one.Name.Equals(name, StringComparison.OrdinalIgnoreCase)).ToArray();
    }

    static PropertyInfo PropertyOf(Type owner, string name) {
        PropertyInfo[] plain = owner.GetProperties(members).Where(one => one.GetIndexParameters().Length == 0).ToArray();
        PropertyInfo found = Named(plain, name).FirstOrDefault();
        if (found == null) throw Missing(Status.NoProperty, "property", owner, name);
        return found;
    }

    static ThunkCode FieldOf(FieldInfo field, int member) {
        if (member == Member.GetProperty)
            return (instance, arguments, result) => Values.Give(result, field.GetValue(instance), field.FieldType);
        if (field.IsInitOnly) throw new Refusal(Status.PropertyThrew, "The field " + field.Name + " can't be set");
        return (instance, arguments, result) => field.SetValue(instance, Values.Take(arguments, field.FieldType));
    }

    // Uses an item of what a property or field holds: an array, or an object that takes indexes itself.
    static ThunkCode ItemOf(Type owner, int member, string name, int count) {
        FieldInfo field = Named(owner.GetFields(members), name).FirstOrDefault();
        PropertyInfo property = field == null ? PropertyOf(owner, name) : null;
        return (instance, arguments, result) => {
            object holder = field != null ? field.GetValue(instance) : property.GetValue(instance, null);
            if (holder == null) throw new NullReferenceException(name + " is null");
            var array = holder as Array;
            if (array != null) {
                ArrayItem(array, member, arguments, count, result);
                return;
            }
            var indexed = (DefaultMemberAttribute)Attribute.GetCustomAttribute(holder.GetType(),
                                                                               typeof(DefaultMemberAttribute), true);
            if (indexed == null) throw new Refusal(Status.NoProperty, "The value of " + name + " has no items");
            string way = (member == Member.GetItem ? "get_" : "set_") + indexed.MemberName;
            Find(holder.GetType(), Member.Method, way, arguments, count).Run(holder, arguments, result);
        };
    }

    static void ArrayItem(Array array, int member, Cell* arguments, int count, Cell* result) {
        var place = new int[member == Member.GetItem ? count : count - 1];
        if (place.Length != array.Rank)
            throw new Refusal(Status.WrongCount, "The array has " + array.Rank + " dimensions");
        for (int i = 0; i < place.Length; ++i) place[i] = (int)Values.Take(arguments + i, typeof(int));
        Type item = array.GetType().GetElementType();
        if (member == Member.GetItem)
            Values.Give(result, array.GetValue(place), item);
        else
            array.SetValue(Values.Take(arguments + place.Length, item), place);
    }
}

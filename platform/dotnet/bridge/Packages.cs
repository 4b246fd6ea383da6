// Opens assemblies with the packages that they need. Mono looks beside the assembly by itself. For .NET, packages
// and their native libraries are listed in the assembly's *.deps.json; the classes that read it are unknown to
// Mono's compiler, so they are reached by name.
using System;
using System.Collections.Generic;
using System.Reflection;
using System.Runtime.InteropServices;

static class Packages {
    static readonly Assembly core = typeof(object).Assembly;
    static readonly Type contextClass = core.GetType("System.Runtime.Loader.AssemblyLoadContext");
    static readonly Type resolverClass = core.GetType("System.Runtime.Loader.AssemblyDependencyResolver");
    static readonly Dictionary<string, object> resolvers = new Dictionary<string, object>();
    static object context;  // the default one

    public static Assembly Load(string file) {
        if (resolverClass == null) return Assembly.LoadFrom(file);
        lock (resolvers) {
            if (context == null) Join();
            if (!resolvers.ContainsKey(file)) resolvers[file] = Activator.CreateInstance(resolverClass, file);
        }
        return Open(file);
    }

    static void Join() {
        object found = contextClass.GetProperty("Default").GetValue(null, null);
        Listen(found, "Resolving", "FindAssembly");
        Listen(found, "ResolvingUnmanagedDll", "FindLibrary");
        context = found;
    }

    static void Listen(object source, string name, string handler) {
        EventInfo happening = contextClass.GetEvent(name);
        MethodInfo method = typeof(Packages).GetMethod(handler, BindingFlags.Static | BindingFlags.NonPublic);
        happening.AddEventHandler(source, Delegate.CreateDelegate(happening.EventHandlerType, method));
    }

    static Assembly Open(string file) {
        try {
            return (Assembly)contextClass.GetMethod("LoadFromAssemblyPath").Invoke(context, new object[] {file});
        } catch (TargetInvocationException thrown) {
            throw thrown.InnerException;
        }
    }

    static string Resolve(string method, object wanted) {
        lock (resolvers) {
            foreach (object resolver in resolvers.Values) {
                var path = (string)resolverClass.GetMethod(method).Invoke(resolver, new object[] {wanted});
                if (path != null) return path;
            }
        }
        return null;
    }

    static Assembly FindAssembly(object asking, AssemblyName name) {
        string path = Resolve("ResolveAssemblyToPath", name);
        return path == null ? null : Open(path);
    }

    static IntPtr FindLibrary(Assembly asking, string name) {
        string path = Resolve("ResolveUnmanagedDllToPath", name);
        if (path == null) return IntPtr.Zero;
        Type libraries = core.GetType("System.Runtime.InteropServices.NativeLibrary");
        return (IntPtr)libraries.GetMethod("Load", new[] {typeof(string)}).Invoke(null, new object[] {path});
    }
}

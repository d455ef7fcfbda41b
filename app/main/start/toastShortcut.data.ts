/**
 * Holds the PowerShell scripts that read a shortcut and write one, both opening with the same
 * lines. Those make errors end the script, print in UTF-8 and take the request as JSON from an
 * environment variable, so no path or name is pasted into script text. JavaScript fills in only
 * what stands in a dollar sign with braces; the plain dollar names are left to PowerShell.
 */
const asked = `
$ErrorActionPreference = 'Stop'
[Console]::OutputEncoding = [Text.Encoding]::UTF8
$asked = $env:VANTORA_SHORTCUT | ConvertFrom-Json`;

/**
 * Prints one line of JSON with the target and the id. The path is split because the Windows shell
 * looks a file up by its name within its folder.
 */
export const readShortcutScript = `${asked}
$item = (New-Object -ComObject Shell.Application).NameSpace((Split-Path $asked.path)).ParseName((Split-Path $asked.path -Leaf))
@{ target = $item.GetLink.Path; appUserModelId = $item.ExtendedProperty('System.AppUserModel.ID') } | ConvertTo-Json -Compress`;

/** The scripting host cannot set the id; that takes the file's property store. 31 is the type of a text, 2 opens for writing. */
export const writeShortcutScript = `${asked}
$shortcut = (New-Object -ComObject WScript.Shell).CreateShortcut($asked.path)
$shortcut.TargetPath = $asked.target
$shortcut.Save()
Add-Type @'
using System;
using System.Runtime.InteropServices;
public static class ShortcutId {
  [StructLayout(LayoutKind.Sequential)] struct Key { public Guid Format; public int Id; }
  [StructLayout(LayoutKind.Explicit, Size = 24)] struct Value { [FieldOffset(0)] public short Type; [FieldOffset(8)] public IntPtr Text; }
  [ComImport, Guid("886D8EEB-8CF2-4446-8D02-CDBA1DBDCF99"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
  interface IPropertyStore {
    void GetCount(out int count);
    void GetAt(int index, out Key key);
    void GetValue(ref Key key, out Value value);
    void SetValue(ref Key key, ref Value value);
    void Commit();
  }
  [DllImport("shell32.dll", CharSet = CharSet.Unicode, PreserveSig = false)]
  static extern void SHGetPropertyStoreFromParsingName(string path, IntPtr context, int flags, ref Guid kind, out IPropertyStore store);
  public static void Set(string path, string id) {
    Guid kind = typeof(IPropertyStore).GUID;
    IPropertyStore store;
    SHGetPropertyStoreFromParsingName(path, IntPtr.Zero, 2, ref kind, out store);
    Key key = new Key { Format = new Guid("9F4C2855-9F79-4B39-A8D0-E1D42DE1D5F3"), Id = 5 };
    Value value = new Value { Type = 31, Text = Marshal.StringToCoTaskMemUni(id) };
    store.SetValue(ref key, ref value);
    store.Commit();
  }
}
'@
[ShortcutId]::Set($asked.path, $asked.appUserModelId)`;

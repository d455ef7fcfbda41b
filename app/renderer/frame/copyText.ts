/** Puts a text on the system's clipboard; answers whether it is there. */
export async function copyText(text: string): Promise<boolean> {
  try {
    // Missing in a browser tab, whose own clipboard does the same.
    if ('write' in desktop.clipboard) return (await desktop.clipboard.write(text)) !== false;
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return copyTextFallback(text);
  }
}

/** Without the right to the clipboard: the browser's own copy command, on a field that nobody sees. */
function copyTextFallback(text: string): boolean {
  const field = document.createElement('textarea');
  field.value = text;
  field.readOnly = true;
  field.style.cssText = 'position:fixed;left:0;top:0;width:1px;height:1px;opacity:0';
  const focused = document.activeElement as HTMLElement | null;
  document.body.append(field);
  try {
    field.select();
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    field.remove();
    focused?.focus();
  }
}

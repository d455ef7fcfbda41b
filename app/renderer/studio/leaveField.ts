/** For whoever needs all that was typed: a field gives its value when it loses the focus. */
export function leaveField(): void {
  if (document.activeElement?.matches('input, textarea')) (document.activeElement as HTMLElement).blur();
}

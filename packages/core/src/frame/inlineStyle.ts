/** Inline styles as they were, so that a change can be taken back to the letter. */
export function readInline(element: HTMLElement | SVGElement, properties: string[]): [string, string | null][] {
  return properties.map((name) => {
    const value = element.style.getPropertyValue(name);
    const priority = element.style.getPropertyPriority(name);
    return [name, value === '' ? null : priority ? `${value} !${priority}` : value];
  });
}

export function writeInline(element: HTMLElement | SVGElement, styles: [string, string | null][]) {
  for (const [name, value] of styles) {
    const plain = value?.replace(/\s*!important$/, '');
    if (plain === undefined) element.style.removeProperty(name);
    else element.style.setProperty(name, plain, plain === value ? '' : 'important');
  }
}

import { readInline, writeInline } from './inlineStyle.ts';

type Styled = HTMLElement | SVGElement;
type Values = Map<string, string | null>;

interface Held {
  /** As whoever the element belongs to has set them last. */
  owner: Values;
  wrote: Values;
  holds: number;
  hadStyle: boolean;
}

const held = new WeakMap<Styled, Held>();

/**
 * Borrows inline styles of an element for a show. What its owner sets meanwhile is theirs and stays; all else is as before
 * once every hold has been released.
 */
export function holdStyles(element: Styled, properties: string[]) {
  const entry: Held = held.get(element) ?? {
    owner: new Map(),
    wrote: new Map(),
    holds: 0,
    hadStyle: element.hasAttribute('style'),
  };
  held.set(element, entry);
  for (const [name, value] of readInline(element, properties)) {
    if (entry.owner.has(name)) continue;
    entry.owner.set(name, value);
    entry.wrote.set(name, value);
  }
  entry.holds += 1;
  const valuesNow = () => readInline(element, [...entry.owner.keys()]);
  let isOver = false;

  return {
    write(styles: [property: string, value: string | null][]): void {
      if (isOver) return;
      for (const [name, value] of valuesNow()) if (value !== entry.wrote.get(name)) entry.owner.set(name, value);
      writeInline(element, styles);
      entry.wrote = new Map(valuesNow());
    },
    release(): void {
      if (isOver) return;
      isOver = true;
      entry.holds -= 1;
      if (entry.holds > 0) return;
      held.delete(element);
      const own = valuesNow().filter(([name, value]) => value === entry.wrote.get(name));
      writeInline(
        element,
        own.map(([name]) => [name, entry.owner.get(name) ?? null]),
      );
      if (!entry.hadStyle && element.getAttribute('style') === '') element.removeAttribute('style');
    },
  };
}

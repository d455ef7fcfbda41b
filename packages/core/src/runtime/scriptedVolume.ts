/**
 * To a film's scripts `volume` is the clip's gain: it begins at `data-volume`, takes its place, and may be above 1. What
 * the element puts out has fades, group and the person's own volume in it as well.
 */
import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { parseNumeric } from '../contract/startExpression.ts';

const scripted = new WeakMap<Element, number>();
const driven = new WeakSet<Element>();
const output = globalThis.HTMLMediaElement && Object.getOwnPropertyDescriptor(HTMLMediaElement.prototype, 'volume');

export const writtenVolume = (element: Element) => Math.max(0, parseNumeric(element.getAttribute(names.volume)) ?? 1);
export const scriptedVolume = (element: Element) => scripted.get(element) ?? writtenVolume(element);

export function offerVolume(prototype: Element): void {
  Object.defineProperty(prototype, 'volume', {
    configurable: true,
    get(this: Element) {
      return scriptedVolume(this);
    },
    set(this: Element, value: unknown) {
      const gain = Math.max(0, Number(value) || 0);
      scripted.set(this, gain);
      if (this instanceof HTMLMediaElement && !driven.has(this)) output?.set?.call(this, Math.min(1, gain));
    },
  });
}

export function setOutputVolume(element: HTMLMediaElement, volume: number): void {
  driven.add(element);
  if (output?.get?.call(element) !== volume) output?.set?.call(element, volume);
}

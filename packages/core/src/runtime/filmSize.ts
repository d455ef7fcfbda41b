import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';

/** Its frame in pixels, and whether something in it filters the picture behind it. */
export function filmSize(page: Document, root: HTMLElement | null) {
  const side = (name: string, usual: number) => Number(root?.getAttribute(name)) || usual;
  const hasGlass =
    page.querySelector('[style*="backdrop-filter"]') !== null ||
    [...page.querySelectorAll('style')].some(({ textContent }) => textContent.includes('backdrop-filter'));
  return { width: side(names.width, 1920), height: side(names.height, 1080), hasGlass };
}

/** Runs in a website, and leaves what it has found in `__vnaSite`. */
import type { SiteFacts } from './messages.ts';

function readSite(): SiteFacts {
  // The cap comes before the test for visibility, so hidden elements count towards it too. It
  // bounds the work on very large pages.
  const shown = [...document.querySelectorAll<HTMLElement>('html, body, body *')]
    .slice(0, 20_000)
    .filter((element) => element.checkVisibility({ opacityProperty: true, visibilityProperty: true }));
  const pen = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!;
  // Keyed by the colour as the browser writes it; the same colour in other notations is merged
  // further down.
  const written = new Map<string, number>();
  const count = (colour: string, weight: number) => written.set(colour, (written.get(colour) ?? 0) + weight);
  const families = new Map<string, { letters: number; weights: Set<number> }>();
  const pictures = new Map<string, number>();
  // Attributes that are missing join as empty text. A link home within the header or navigation
  // counts as well, whatever its names.
  const isLogo = (element: Element) =>
    /logo|brand/i.test(['class', 'id', 'alt', 'aria-label', 'src'].map((name) => element.getAttribute(name)).join()) ||
    element.closest('header a[href="/"], nav a[href="/"]') !== null;

  for (const element of shown) {
    const style = getComputedStyle(element);
    const { width, height } = element.getBoundingClientRect();
    // Only text directly inside, so letters count once and not again for every element around
    // them.
    const own = [...element.childNodes].filter(({ nodeType }) => nodeType === Node.TEXT_NODE);
    const letters = own.reduce((sum, { textContent }) => sum + textContent!.trim().length, 0);
    // A button is small, and yet its colour is the brand's.
    count(style.backgroundColor, Math.sqrt(width * height) * (element.matches('a, button') ? 8 : 1));
    if (element instanceof SVGGeometryElement) count(style.fill, Math.sqrt(width * height));
    if (letters > 0) {
      // Size counts for more than length: 25 letters at 64 pixels weigh 320, 100 letters at 16
      // pixels only 160.
      count(style.color, Math.sqrt(letters) * Number.parseFloat(style.fontSize));
      const family = style.fontFamily
        .split(',')[0]!
        .trim()
        .replaceAll(/^["']|["']$/g, '');
      const use = families.get(family) ?? { letters: 0, weights: new Set() };
      families.set(family, { letters: use.letters + letters, weights: use.weights.add(Number(style.fontWeight)) });
    }
    // `currentSrc` is the address the browser chose among the offered sizes. Of several background
    // pictures, the first address is taken.
    const address =
      element instanceof HTMLImageElement ? element.currentSrc : /url\("(.+?)"\)/.exec(style.backgroundImage)?.[1];
    // Other pictures need more than the area of 100 by 100 pixels; a logo is taken at any size,
    // and Infinity ranks it first.
    if (address && (isLogo(element) || width * height > 10_000))
      pictures.set(address, isLogo(element) ? Infinity : width * height);
  }

  const colours = new Map<string, number>();
  for (const [colour, weight] of written) {
    // Without clearing, a colour that can be seen through would blend with the one drawn before
    // it.
    pen.clearRect(0, 0, 1, 1);
    pen.fillStyle = 'transparent'; // stays where what follows is no colour
    pen.fillStyle = colour;
    pen.fillRect(0, 0, 1, 1);
    const [red, green, blue, alpha] = pen.getImageData(0, 0, 1, 1).data;
    const hex = `#${[red, green, blue].map((part) => part!.toString(16).padStart(2, '0')).join('')}`;
    // Leaves out what is clearly see-through: half-transparent black has an alpha of about 128. A
    // fill of "none" leaves the pen transparent and drops out here too.
    if (alpha! > 200 && weight > 0) colours.set(hex, (colours.get(hex) ?? 0) + weight);
  }
  // Compares instead of subtracting, since two logos would give Infinity minus Infinity, which is
  // not a number.
  const ranked = (weights: Map<string, number>) =>
    [...weights].sort((one, other) => (other[1] > one[1] ? 1 : -1)).map(([name]) => name);
  // Repeated labels are merged before the cut, so the 30 are all different.
  const wordsOf = (selector: string) =>
    [...new Set(shown.filter((element) => element.matches(selector)).map(({ innerText }) => innerText.trim()))]
      .filter(Boolean)
      .slice(0, 30);

  // The text is read from the whole body, so the cap on elements does not shorten it, while
  // headings, buttons and drawings come from `shown`.
  return {
    title: document.title,
    description:
      document.querySelector<HTMLMetaElement>('meta[name=description], meta[property="og:description"]')?.content ?? '',
    fonts: [...families]
      .sort((one, other) => other[1].letters - one[1].letters)
      .map(([family, { weights }]) => ({ family, weights: [...weights].sort((one, other) => one - other) })),
    colors: ranked(colours).slice(0, 16),
    headings: wordsOf('h1, h2, h3'),
    buttons: wordsOf('button, [role=button], a[class*=btn], a[class*=button]'),
    text: document.body.innerText.slice(0, 50_000),
    pictures: ranked(pictures),
    drawings: shown
      .filter((element) => element.matches('svg') && isLogo(element))
      .slice(0, 4)
      .map((drawing) => new XMLSerializer().serializeToString(drawing)),
    height: document.documentElement.scrollHeight,
  };
}

// Reads at once when the script runs, so the page has to be laid out by then.
Object.assign(globalThis, { __vnaSite: readSite() });

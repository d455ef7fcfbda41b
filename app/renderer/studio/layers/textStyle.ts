import { parseCssColor } from '@vantora/kit/colour/cssColour.ts';

type Styles = Readonly<Record<string, string>>;

const WEIGHTS: Styles = { normal: '400', bold: '700' };
const SIDES: Styles = { start: 'left', end: 'right' };

/** What the tools for words show of an element, from its computed styles. `page` is the text that its typefaces stand in. */
export function readTextStyle(styles: Styles, page = '') {
  const { color = '', 'font-weight': weight = '', 'text-align': align = 'start' } = styles;
  const pixels = (name: string) => Number.parseFloat(styles[name] ?? '') || 0;
  const family = (styles['font-family'] ?? '')
    .split(',')[0]!
    .trim()
    .replaceAll(/^["']|["']$/g, '');
  return {
    family,
    size: Math.round(pixels('font-size')),
    sizeUnit: 'px',
    color,
    colorHex: cssColorToHex(color) ?? '#000000',
    weight: WEIGHTS[weight] ?? (weight || '400'),
    weights: fontFacesOf(page).flatMap((face) => (face.family === family ? face.weights : [])),
    align: SIDES[align] ?? align,
    /** As a multiple of the size; null where the typeface decides. */
    lineHeight: Math.round((pixels('line-height') / pixels('font-size')) * 100) / 100 || null,
    letterSpacing: pixels('letter-spacing'),
  };
}

/** The typefaces that a page brings along. */
export function fontFacesOf(page: string): { family: string; weights: number[]; address?: string }[] {
  return [...page.matchAll(/@font-face\s*\{([^}]*)\}/gi)].flatMap(([, rule = '']) => {
    const family = /font-family\s*:\s*(["']?)([^"';}]+)\1/i.exec(rule)?.[2]?.trim();
    const [, from = '400', to = from] = /font-weight\s*:\s*(\d+)(?:\s+(\d+))?/i.exec(rule) ?? [];
    const weights = [100, 200, 300, 400, 500, 600, 700, 800, 900].filter(
      (one) => one >= Number(from) && one <= Number(to),
    );
    const address = /url\((['"]?)([^'")]+)\1\)/.exec(rule)?.[2];
    return family ? [{ family, weights, ...(address && { address }) }] : [];
  });
}

/** "#" and six digits, without its transparency. What is written in another way is painted and read back. */
export function cssColorToHex(color: string): string | null {
  const read = parseCssColor(color);
  let channels = read && [read.red, read.green, read.blue];
  if (!channels) {
    const canvas =
      typeof OffscreenCanvas === 'undefined' || color === '' ? null : new OffscreenCanvas(1, 1).getContext('2d');
    if (!canvas) return null;
    canvas.fillStyle = color;
    canvas.fillRect(0, 0, 1, 1);
    channels = [...canvas.getImageData(0, 0, 1, 1).data.slice(0, 3)];
  }
  return `#${channels.map((part) => Math.round(part).toString(16).padStart(2, '0')).join('')}`;
}

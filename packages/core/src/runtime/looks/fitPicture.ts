import type { Size } from '@vantora/studio-contracts/units.ts';

/** The box that an element shows its picture in, and where it begins inside the element. Pixels of the page. */
export function pictureBox(style: CSSStyleDeclaration): Size & { left: number; top: number } {
  const number = (name: string) => Number.parseFloat(style.getPropertyValue(name)) || 0;
  const edge = (side: string) => number(`padding-${side}`) + number(`border-${side}-width`);
  const [left, top] = [edge('left'), edge('top')];
  const isBorderBox = style.boxSizing === 'border-box';
  return {
    left,
    top,
    width: number('width') - (isBorderBox ? left + edge('right') : 0),
    height: number('height') - (isBorderBox ? top + edge('bottom') : 0),
  };
}

/**
 * The transform that lays a canvas into the box as `object-fit` and `object-position` lay the picture there. `own`: the
 * picture's width, of which the canvas may hold fewer pixels.
 */
export function fitPicture(
  style: Pick<CSSStyleDeclaration, 'objectFit' | 'objectPosition'>,
  box: Size,
  { width, height }: Size,
  own = width,
): string {
  const across = box.width / width;
  const down = box.height / height;
  const contained = Math.min(across, down);
  const scales: Record<string, number> = {
    cover: Math.max(across, down),
    none: own / width,
    'scale-down': Math.min(contained, own / width),
  };
  const even = scales[style.objectFit] ?? contained;
  const [x, y] = style.objectFit === 'fill' ? [across, down] : [even, even];
  const [left = '50%', top = '50%'] = style.objectPosition.split(' ');
  return `translate(${offsetOf(left, box.width - width * x)}px, ${offsetOf(top, box.height - height * y)}px) scale(${x}, ${y})`;
}

/** Where a picture begins in its box: one part of `object-position`, of the room that the picture leaves. */
export const offsetOf = (place: string, room: number): number =>
  place.endsWith('%') ? (Number.parseFloat(place) / 100) * room : Number.parseFloat(place) || 0;

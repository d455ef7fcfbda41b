const MOST_SWELL = 0.12;
/** Pixels from the pointer at which an item is as it always is. */
const REACH = 150;

const falloff = (distance: number): number =>
  distance >= REACH ? 0 : (1 + Math.cos((Math.PI * distance) / REACH)) / 2;

interface Swollen {
  scale: string;
  shift: string;
}

/** How items of a row make room for those that swell: each moves by half of what grows on either side of it. */
export function dockSwells(items: readonly { centre: number; width: number }[], pointer: number | null): Swollen[] {
  const swells = items.map(({ centre }) => (pointer === null ? 0 : MOST_SWELL * falloff(Math.abs(centre - pointer))));
  const growths = items.map(({ width }, place) => swells[place]! * width);
  const total = growths.reduce((sum, growth) => sum + growth, 0);
  let before = 0;
  return growths.map((own, place) => {
    const shift = (before - (total - before - own)) / 2;
    before += own;
    return { scale: (1 + swells[place]!).toFixed(3), shift: `${(shift || 0).toFixed(1)}px` };
  });
}

/** The items of a row swell towards the mouse, and to whoever comes by the keyboard. Answers the stop. */
export function followInDock(row: HTMLElement): () => void {
  let frame = 0;
  function draw(pointer: number | null) {
    const items = [...row.children] as HTMLElement[];
    // Where they stand by themselves: what is drawn has moved already.
    const left = row.getBoundingClientRect().left - (items[0]?.offsetLeft ?? 0);
    const places = items.map(({ offsetLeft, offsetWidth: width }) => ({
      centre: left + offsetLeft + width / 2,
      width,
    }));
    for (const [place, { scale, shift }] of dockSwells(places, pointer).entries()) {
      const { style } = items[place]!;
      if (style.getPropertyValue('--dock-s') !== scale) style.setProperty('--dock-s', scale);
      if (style.getPropertyValue('--dock-x') !== shift) style.setProperty('--dock-x', shift);
    }
  }
  const ask = (pointer: number | null) => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => draw(pointer));
  };
  const move = ({ clientX, pointerType }: PointerEvent) => pointerType === 'mouse' && ask(clientX);
  const leave = () => ask(null);
  function focus({ target }: FocusEvent) {
    if (!(target as Element).matches(':focus-visible')) return;
    const { left, width } = (target as Element).getBoundingClientRect();
    ask(left + width / 2);
  }
  row.addEventListener('pointermove', move);
  row.addEventListener('pointerleave', leave);
  row.addEventListener('focusin', focus);
  row.addEventListener('focusout', leave);
  return () => {
    cancelAnimationFrame(frame);
    row.removeEventListener('pointermove', move);
    row.removeEventListener('pointerleave', leave);
    row.removeEventListener('focusin', focus);
    row.removeEventListener('focusout', leave);
  };
}

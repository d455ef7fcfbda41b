/** Pixels above the letter from which the sign falls. */
const DROP = 46;
const DROP_MS = 1700;

interface SignPlaces {
  /** From where the sign rests: on top of the letter, and at the letter's far shoulder. */
  onLetter: { x: number; y: number };
  shoulder: { x: number; y: number };
  /** In the sign's own box: it rolls about its middle. */
  origin: { x: number; y: number };
}

/** How high a letter and the sign are; a font that cannot be measured is taken for a usual one. */
function measureFont(title: HTMLElement, sign: string) {
  const { fontFamily, fontSize, fontWeight } = getComputedStyle(title);
  const size = Number.parseFloat(fontSize) || 48;
  const pen = document.createElement('canvas').getContext('2d');
  if (pen) pen.font = `${fontWeight} ${size}px ${fontFamily}`;
  const ascent = (letter: string) => pen?.measureText(letter).actualBoundingBoxAscent;
  return { letterHeight: ascent('x') || size * 0.5, signHeight: ascent(sign) || size * 0.7 };
}

function baselineOf(title: HTMLElement): number {
  const probe = document.createElement('span');
  probe.className = 'inline-block size-0 align-baseline';
  title.append(probe);
  const { top } = probe.getBoundingClientRect();
  probe.remove();
  return top;
}

function signPlaces(sign: HTMLElement, letter: HTMLElement, title: HTMLElement): SignPlaces {
  const { letterHeight, signHeight } = measureFont(title, sign.textContent);
  const own = sign.getBoundingClientRect();
  const other = letter.getBoundingClientRect();
  const centre = own.left + own.width / 2;
  return {
    onLetter: { x: other.left + other.width / 2 - centre, y: -letterHeight },
    shoulder: { x: other.right - centre - 0.35 * own.width, y: -0.92 * letterHeight },
    origin: { x: own.width / 2, y: baselineOf(title) - signHeight / 2 - own.top },
  };
}

function dropFrames({ onLetter, shoulder }: SignPlaces): Keyframe[] {
  const at = (x: number, y: number, turn: number) => ({ translate: `${x}px ${y}px`, rotate: `${turn}deg` });
  const above = (share: number) => at(onLetter.x, onLetter.y - share * DROP, 0);
  return [
    { offset: 0, ...above(1), easing: 'ease-in' },
    { offset: 0.07, ...above(0), easing: 'ease-out' },
    { offset: 0.11, ...above(0.2), easing: 'ease-in' },
    { offset: 0.15, ...above(0), easing: 'linear' },
    { offset: 0.22, ...above(0), easing: 'ease-in' },
    { offset: 0.48, ...at(shoulder.x, shoulder.y, 200), easing: 'ease-in' },
    { offset: 0.64, ...at(0, 0, 330), easing: 'ease-out' },
    { offset: 0.75, translate: '0 -0.16em', rotate: '350deg', easing: 'ease-in' },
    { offset: 0.85, ...at(0, 0, 360), easing: 'ease-out' },
    { offset: 0.92, translate: '0 -0.05em', rotate: '360deg', easing: 'ease-in' },
    { offset: 1, ...at(0, 0, 360) },
  ];
}

/** The last sign of a title falls onto the letter before it, rolls over its shoulder and settles. */
export function dropSign(title: HTMLElement, letter: HTMLElement, sign: HTMLElement): Animation {
  const places = signPlaces(sign, letter, title);
  sign.style.transformOrigin = `${places.origin.x}px ${places.origin.y}px`;
  delete sign.dataset.state;
  return sign.animate(dropFrames(places), { duration: DROP_MS, fill: 'backwards' });
}

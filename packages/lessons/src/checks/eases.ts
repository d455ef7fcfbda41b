type Ease = (progress: number) => number;

const powers: Record<string, Ease> = {
  ...Object.fromEntries([1, 2, 3, 4].map((power): [string, Ease] => [`power${power}`, (t) => t ** (power + 1)])),
  sine: (t) => 1 - Math.cos((t * Math.PI) / 2),
  circ: (t) => 1 - Math.sqrt(1 - t * t),
};

const towards: Record<string, (easeIn: Ease) => Ease> = {
  in: (easeIn) => easeIn,
  out: (easeIn) => (t) => 1 - easeIn(1 - t),
  inOut: (easeIn) => (t) => (t < 0.5 ? easeIn(2 * t) / 2 : 1 - easeIn(2 * (1 - t)) / 2),
};

/** How far a move is at each part of its time. Nothing for an ease that is not known here. */
export function parseEase(name: string): Ease | undefined {
  const written = name.trim();
  if (['none', 'linear', 'power0.none'].includes(written)) return (t) => t;
  const [, toBack, bracket] = /^back\.(in|out)(?:\(([\d.-]+)\))?$/.exec(written) ?? [];
  if (toBack) {
    const over = bracket === undefined ? 1.70158 : Number(bracket);
    return Number.isFinite(over) ? towards[toBack]!((t) => t * t * ((over + 1) * t - over)) : undefined;
  }
  const [, family, direction] = /^(power[1-4]|sine|circ)\.(in|out|inOut)$/.exec(written) ?? [];
  return family ? towards[direction!]!(powers[family]!) : undefined;
}

/** What a move does to the eye. These are the words in which a check asks for it, and tells it. */
export type EaseShape = 'speeds up' | 'slows down' | 'starts and ends softly' | 'keeps one speed' | 'overshoots';

export function easeShapeOf(name: string): EaseShape | undefined {
  const written = name.trim();
  if (['none', 'linear', 'power0.none'].includes(written)) return 'keeps one speed';
  const [, family, direction] = /^(power[1-4]|sine|circ|expo|back)\.(in|out|inOut)\b/.exec(written) ?? [];
  if (direction === 'in') return 'speeds up';
  if (direction === 'inOut') return 'starts and ends softly';
  if (direction === 'out') return family === 'back' ? 'overshoots' : 'slows down';
  return undefined;
}

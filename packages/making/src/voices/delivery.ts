/** How a text is said, as an agent asks for it. */
export interface Delivery {
  speed?: number | undefined;
  emotion?: string | undefined;
  /** From 0, the same each time, to 1. */
  expressiveness?: number | undefined;
}

/** Voices of the catalogue, and clones of either kind. */
type VoiceKind = 'catalog' | 'instant' | 'professional';
type Setting = Record<string, number | string>;

/** Of a professional clone. */
const [slowest, fastest] = [0.75, 1.25];

const settingsOf: Record<VoiceKind, { [Choice in keyof Delivery]?: (value: never) => Setting }> = {
  catalog: {
    speed: (speed: number) => ({ speed }),
    emotion: (emotion: string) => ({ emotion }),
  },
  instant: {
    speed: (speed: number) => ({ speed }),
    expressiveness: (expressiveness: number) => ({ expressiveness_boost: expressiveness }),
  },
  professional: {
    speed: (speed: number) => ({ speed: Math.min(fastest, Math.max(slowest, speed)) }),
    expressiveness: (expressiveness: number) => ({ stability: 1 - expressiveness }),
  },
};

/** What the service is told for it, and what there is to say where a voice cannot do all of it. */
export function deliverySettings(kind: string | undefined, delivery: Delivery): { settings: Setting; note?: string } {
  const taken = settingsOf[kind === 'instant' || kind === 'professional' ? kind : 'catalog'];
  const asked = (Object.entries(delivery) as [keyof Delivery, never][]).filter(([, value]) => value !== undefined);
  const lacking = asked.flatMap(([choice]) => (taken[choice] ? [] : [choice]));
  const settings: Setting = Object.assign({}, ...asked.map(([choice, value]) => taken[choice]?.(value)));
  const notes = [
    ...(lacking.length ? [`This voice doesn't take ${lacking.join(' or ')}, so it spoke without.`] : []),
    ...(delivery.speed !== undefined && settings.speed !== delivery.speed
      ? [`A professional clone speaks at 0.75 to 1.25, so speed was ${settings.speed}.`]
      : []),
  ];
  return { settings, ...(notes.length > 0 && { note: notes.join(' ') }) };
}

/** What lets voices of the catalogue speak with feeling; not everywhere yet. */
export const expressiveEngine = 'expressive';
export const isEngineRefused = (answer: string): boolean => /engine \S+ is not supported/i.test(answer);

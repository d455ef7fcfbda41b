/** The JSON of `data-fx-carve`, and what its one strength means. */
export interface CarveSettings {
  enabled: boolean;
  /** Ids of clips or audio groups whose voice the sound makes room for. */
  sources: string[];
  /** From 0 to 1. */
  strength: number;
}

const USUAL: CarveSettings = { enabled: true, sources: [], strength: 0.5 };
const share = (value: number) => Math.min(1, Math.max(0, value));

export function readCarveSettings(document: unknown): CarveSettings {
  if (typeof document !== 'object' || document === null) return { ...USUAL };
  const { enabled, sources, source, strength, maxCutDb } = document as Record<string, unknown>;
  const number = (value: unknown) => (typeof value === 'string' && value.trim() !== '' ? Number(value) : value);
  const [strong, cut] = [number(strength), number(maxCutDb)];
  const written = Number.isFinite(strong) ? strong : Number.isFinite(cut) ? ((cut as number) - 2) / 16 : USUAL.strength;
  const named = Array.isArray(sources) ? sources : [source];
  return {
    enabled: enabled !== false,
    sources: named.filter((id): id is string => typeof id === 'string' && id !== ''),
    strength: share(written as number),
  };
}

export interface CarveParameters {
  maxCutDb: number;
  bands: number;
  q: number;
  /** How much the tones that make words clear count, from 0 to 1. */
  intelligibilityBias: number;
  duckDb: number;
  headroomDb: number;
}

export function carveDuckParams(strength: number): CarveParameters {
  const s = Number.isFinite(strength) ? share(strength) : 0.5;
  const rounded = (value: number) => Math.round(value * 100) / 100;
  return {
    maxCutDb: rounded(2 + 16 * s),
    bands: Math.min(6, Math.max(1, Math.round(1 + 6 * s))),
    q: rounded(1.1 + 1.2 * s),
    intelligibilityBias: rounded(Math.min(1, 0.6 + 0.4 * s)),
    duckDb: rounded(24 * s),
    headroomDb: rounded(6 + 12 * s),
  };
}

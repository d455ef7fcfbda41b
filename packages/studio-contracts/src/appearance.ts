/**
 * Holds the choices for how the app looks, their defaults, and the readers that turn unknown data
 * into them. The lists are the single source: the types are derived from them and `oneOf` checks
 * against them, so a new entry is typed and accepted at once. `appearanceFrom` takes stored data
 * apart level by level and hands each theme to `themeFrom`, which can also be used alone.
 */
export const CHROMES = ['system', 'paper', 'night'] as const;
export const ACCENTS = ['mint', 'lagoon', 'sunset', 'straw', 'heather'] as const;
/** Faces of a person's own theme; "archivo" is the app's own. */
export const FACES = ['archivo', 'system', 'code'] as const;

export const GUIDE_EYES = ['dots', 'dashes', 'one', 'sleepy'] as const;
export const GUIDE_ENERGIES = ['calm', 'lively', 'bouncy'] as const;
export const GUIDE_SKINS = ['stock', 'velk', 'pearl', 'carbon', 'holo', 'leonida'] as const;
/**
 * Both ends are allowed. A size outside is not clamped but replaced by the default: 1.7 becomes 1.
 */
export const GUIDE_SIZES = { least: 0.6, most: 1.6 };

export type Chrome = (typeof CHROMES)[number];
/**
 * What is left once "system" has been settled; themes and window grounds exist for these two
 * alone.
 */
export type ResolvedChrome = Exclude<Chrome, 'system'>;
export type Accent = (typeof ACCENTS)[number];
export type Face = (typeof FACES)[number];

export const DEFAULT_CHROME: Chrome = 'system';

/** Colours are "#" and six hexadecimal digits. */
export interface Theme {
  background: string;
  foreground: string;
  accent: string;
  font: Face;
}

export interface GuideLook {
  body: string;
  eyes: (typeof GUIDE_EYES)[number];
  energy: (typeof GUIDE_ENERGIES)[number];
  /** Factor on the guide's normal size. */
  size: number;
  skin: (typeof GUIDE_SKINS)[number];
  /** The person chose the skin themselves. */
  picked: boolean;
}

export interface Appearance {
  chrome: Chrome;
  accent: Accent;
  agent: GuideLook;
  presence: { visible: boolean };
  /**
   * Undefined: the person has no theme of their own for that chrome.
   */
  themes: Record<ResolvedChrome, Theme | undefined>;
}

export const DEFAULT_APPEARANCE: Appearance = {
  chrome: DEFAULT_CHROME,
  accent: 'mint',
  agent: { body: '#3ce6ac', eyes: 'dots', energy: 'lively', size: 1, skin: 'stock', picked: false },
  presence: { visible: true },
  themes: { paper: undefined, night: undefined },
};

/** Window grounds while no page has painted yet. */
export const WINDOW_GROUNDS: Record<ResolvedChrome, string> = { paper: '#f2f0ed', night: '#201e1b' };

/** A theme may come from a stranger: only colours and a known face get through. */
export function themeFrom(value: unknown): Theme | undefined {
  const { background, foreground, accent, font } = record(value);
  // Colours are taken together or not at all: one bad colour drops the theme, while an unknown
  // font merely falls back.
  if (!isColour(background) || !isColour(foreground) || !isColour(accent)) return undefined;
  return { background, foreground, accent, font: oneOf(FACES, font, 'archivo') };
}

/** A whole record from anything that was stored; every bad field gives way to its default alone. */
export function appearanceFrom(stored: unknown): Appearance {
  // `record` gives an empty object for a missing part, so the nested reads below cannot throw,
  // even when nothing was stored.
  const { chrome, accent, agent, presence, themes } = record(stored);
  const { body, eyes, energy, size, skin, picked } = record(agent);
  const { visible } = record(presence);
  const { paper, night } = record(themes);
  const guide = DEFAULT_APPEARANCE.agent;
  // Settled first because `picked` may depend on it. Without a stored `picked`, "velk" counts as
  // chosen; an unknown skin turns into "stock" and does not.
  const wornSkin = oneOf(GUIDE_SKINS, skin, guide.skin);
  return {
    chrome: oneOf(CHROMES, chrome, DEFAULT_CHROME),
    accent: oneOf(ACCENTS, accent, DEFAULT_APPEARANCE.accent),
    agent: {
      body: isColour(body) ? body : guide.body,
      eyes: oneOf(GUIDE_EYES, eyes, guide.eyes),
      energy: oneOf(GUIDE_ENERGIES, energy, guide.energy),
      size: typeof size === 'number' && size >= GUIDE_SIZES.least && size <= GUIDE_SIZES.most ? size : guide.size,
      skin: wornSkin,
      picked: typeof picked === 'boolean' ? picked : wornSkin !== 'stock',
    },
    presence: { visible: typeof visible === 'boolean' ? visible : DEFAULT_APPEARANCE.presence.visible },
    themes: { paper: themeFrom(paper), night: themeFrom(night) },
  };
}

function record(value: unknown): Record<string, unknown> {
  // `typeof null` is "object", hence the second check. Arrays get through, but lack the named
  // fields and so end in defaults.
  return typeof value === 'object' && value ? (value as Record<string, unknown>) : {};
}

function oneOf<One extends string>(allowed: readonly One[], value: unknown, otherwise: One): One {
  return allowed.find((one) => one === value) ?? otherwise;
}

function isColour(value: unknown): value is string {
  // Capitals pass and are kept as written; short forms such as "#fff" and eight digits with alpha
  // do not.
  return typeof value === 'string' && /^#[\da-f]{6}$/i.test(value);
}

/** What the person chose about the app's looks. Stored whole; every field is there after `normaliseAppearance`. */
export interface Appearance {
  /** Zibbo, the guide. */
  agent: {
    body: string;
    eyes: (typeof eyeStyles)[number];
    energy: (typeof energies)[number];
    size: number;
    skin: (typeof skins)[number];
    /** The person chose the skin; else stages of the lessons may change it. */
    picked: boolean;
  };
  accent: (typeof accents)[number];
  chrome: ChromeChoice;
  presence: { visible: boolean };
  /** The person's own theme while the chrome is this one. */
  themes: Record<Chrome, Theme | null>;
}

/**
 * What a page can really have. 'system' is a choice but no chrome, so `themes` has no entry for
 * it.
 */
export type Chrome = 'paper' | 'night';
export type ChromeChoice = (typeof chromeChoices)[number];

export interface Theme {
  /** "#rrggbb" */
  background: string;
  foreground: string;
  accent: string;
  font: (typeof themeFonts)[number];
}

export const DEFAULT_CHROME = 'system';
/**
 * These lists give both the types and the values that `normaliseAppearance` accepts. An entry
 * added here widens the union and passes the check; one taken away makes stored records that hold
 * it fall back to the default.
 */
export const chromeChoices = ['paper', 'night', 'system'] as const;
export const accents = ['mint', 'lagoon', 'sunset', 'straw', 'heather'] as const;
export const eyeStyles = ['dots', 'dashes', 'one', 'sleepy'] as const;
export const energies = ['calm', 'easy', 'lively'] as const;
export const skins = ['stock', 'velk', 'pearl', 'carbon', 'holo', 'leonida'] as const;
export const themeFonts = ['app', 'system', 'code'] as const;
/**
 * Both ends are allowed sizes.
 */
export const guideSizes = { smallest: 0.6, usual: 1, largest: 1.6 };
export const defaultGuideBody = '#3ce6ac';

/**
 * Six digits in either case; the short form `#fff` and forms with alpha do not pass.
 */
const colour = /^#[0-9a-f]{6}$/i;

/** A bad field takes its default and leaves the others as they are. */
export function normaliseAppearance(stored: unknown): Appearance {
  // Anything that is not an object becomes an empty record, so a stored null ends as a full set of
  // defaults.
  const given = recordOf(stored);
  const agent = recordOf(given.agent);
  const themes = recordOf(given.themes);
  // Settled before `picked`, which falls back on it. A record without `picked` counts as picked
  // with the skin 'velk', but not with an unknown skin, which has become 'stock' by then.
  const skin = oneOf(skins, agent.skin, 'stock');
  // A size beyond the ends is not moved to the nearest one: 2 gives 1, not 1.6.
  const { smallest, usual, largest } = guideSizes;
  return {
    agent: {
      body: isColour(agent.body) ? agent.body : defaultGuideBody,
      eyes: oneOf(eyeStyles, agent.eyes, 'dots'),
      energy: oneOf(energies, agent.energy, 'easy'),
      size: typeof agent.size === 'number' && agent.size >= smallest && agent.size <= largest ? agent.size : usual,
      skin,
      picked: typeof agent.picked === 'boolean' ? agent.picked : skin !== 'stock',
    },
    accent: oneOf(accents, given.accent, 'mint'),
    chrome: oneOf(chromeChoices, given.chrome, DEFAULT_CHROME),
    presence: { visible: recordOf(given.presence).visible !== false },
    themes: { paper: readTheme(themes.paper), night: readTheme(themes.night) },
  };
}

export function readTheme(stored: unknown): Theme | null {
  const { background, foreground, accent, font } = recordOf(stored);
  // The three colours stand or fall together: one bad one drops the theme. An unknown font merely
  // becomes 'app'.
  if (!isColour(background) || !isColour(foreground) || !isColour(accent)) return null;
  return { background, foreground, accent, font: oneOf(themeFonts, font, 'app') };
}

function recordOf(value: unknown): Record<string, unknown> {
  // The second test keeps out null, whose `typeof` is 'object' as well. An array passes, but has
  // none of the named fields and so yields defaults.
  return typeof value === 'object' && value ? (value as Record<string, unknown>) : {};
}

function isColour(value: unknown): value is string {
  return typeof value === 'string' && colour.test(value);
}

function oneOf<Allowed extends string>(allowed: readonly Allowed[], value: unknown, fallback: Allowed): Allowed {
  // Strict equality, with no conversion or change of case: 'Night' is not 'night'. The answer
  // comes from the list itself, so it needs no cast.
  return allowed.find((one) => one === value) ?? fallback;
}

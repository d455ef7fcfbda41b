/** A guided way of working, as far as an agent may propose it in one project. */
export interface RecipeRules {
  name: string;
  /** All that it can consist of. */
  parts: readonly { k: string; name: string }[];
  /** What of it can run here. `req`: it always runs. `on`: it does unless it is switched off. Null: the recipe cannot be had. */
  available: readonly { k: string; name: string; req?: boolean; on?: boolean }[] | null;
  /** The part without which the recipe makes no sense. */
  needs?: string;
  /** Parts that stay in an offer's `on` though they are on anyway. */
  namedAnyway?: readonly string[];
  /** Allowed values. The name of a setting begins with its part's key and a point. */
  settings: Readonly<Record<string, readonly string[]>>;
}

export interface RecipeOffer {
  recipe: string;
  on: string[];
  off: string[];
  values: Record<string, string>;
}

const isKeys = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((key) => typeof key === 'string');
const listed = (keys: readonly string[]) => keys.join(', ');

/** What an agent proposes, without what goes without saying; or the first thing wrong with it, in a sentence for the agent. */
export function checkRecipeOffer(
  given: { recipe?: unknown; on?: unknown; off?: unknown; values?: unknown },
  recipes: ReadonlyMap<unknown, RecipeRules>,
): { offer: RecipeOffer } | { problem: string } {
  const { recipe, on = [], off = [] } = given;
  const offered = [...recipes].filter(([, rules]) => rules.available).map(([key]) => String(key));
  const rules = recipes.get(recipe);
  if (!rules) return { problem: `recipe is one of ${listed(offered)}.` };
  const { available, name, needs, parts, settings } = rules;
  if (!available) return { problem: `${name} is not available. Offer one of ${listed(offered)}.` };
  if (!isKeys(on) || !isKeys(off)) return { problem: 'on and off are each a list of part keys.' };

  for (const key of [...on, ...off]) {
    const part = available.find(({ k }) => k === key);
    const known = parts.find(({ k }) => k === key);
    if (part?.req) return { problem: `${part.name} always runs, so it is not switched on or off.` };
    if (!part && known) return { problem: `${known.name} is not available here.` };
    if (!part)
      return { problem: `${key} is not a part of ${name}. Its parts: ${listed(available.map(({ k }) => k))}.` };
  }
  const both = on.find((key) => off.includes(key));
  if (both !== undefined) return { problem: `${both} is in both on and off.` };
  const running = available.filter((part) => part.req || on.includes(part.k) || (part.on && !off.includes(part.k)));
  const runs = (key: string | undefined) => running.some(({ k }) => k === key);
  if (running.length === 0) return { problem: `That leaves nothing switched on in ${name}.` };
  if (needs !== undefined && !runs(needs)) return { problem: `${name} needs ${needs} on.` };

  const values = typeof given.values === 'object' && given.values !== null ? Object.entries(given.values) : [];
  for (const [key, value] of values) {
    const allowed = Object.hasOwn(settings, key) ? settings[key]! : [];
    const [part] = key.split('.');
    if (allowed.length === 0) return { problem: `${key} is not a setting of ${name}.` };
    if (!runs(part)) return { problem: `${key} sets ${part}, which is off in ${name}.` };
    if (typeof value === 'object' || !allowed.includes(String(value)))
      return { problem: `${key} is one of ${listed(allowed)}.` };
  }
  const isOn = (key: string) => available.some((part) => part.k === key && part.on === true);
  return {
    offer: {
      recipe: String(recipe),
      on: on.filter((key) => !isOn(key) || rules.namedAnyway?.includes(key)),
      off: off.filter(isOn),
      values: Object.fromEntries(values.map(([key, value]) => [key, String(value)])),
    },
  };
}

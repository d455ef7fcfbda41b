import { parseObject } from '@vantora/agents/parsers/parser.ts';
import { isAbsolute } from 'node:path';

const secretName = /KEY|TOKEN|SECRET|PASSWORD|PASSPHRASE|CREDENTIAL/i;
/** These only say where a secret lies. */
const placeName = /_(?:DIR|FILE|HOME|PATH)$/i;
/** Shorter values are switches and counts, and would be found in every other word. */
const shortest = 8;
/** A text that ends with this much of a secret's beginning was cut in the middle of it. */
const telling = 6;
const mask = '[secret]';

export function secretsOf(env: NodeJS.ProcessEnv): Set<string> {
  const named = Object.entries(env).filter(([name]) => secretName.test(name) && !placeName.test(name));
  return new Set(
    named.map(([, value = '']) => value).filter((value) => value.length >= shortest && !isAbsolute(value)),
  );
}

/** Where secrets stand in a text, in its order: whole, or begun at its very end. */
function placesOf(text: string, secrets: Iterable<string>): [start: number, end: number][] {
  const places: [number, number][] = [];
  // An agent may print JSON that holds one.
  const forms = new Set([...secrets].flatMap((secret) => [secret, JSON.stringify(secret).slice(1, -1)]));
  for (const form of forms) {
    const beginning = form.slice(0, telling);
    for (let at = form ? text.indexOf(beginning) : -1; at >= 0; at = text.indexOf(beginning, at + 1)) {
      const found = text.slice(at, at + form.length);
      if (form.startsWith(found)) places.push([at, at + found.length]);
    }
  }
  return places.toSorted(([a], [b]) => a - b);
}

/** `before`: what came right before this text, where it is a piece of a longer one. */
export function hideSecrets(text: string, secrets: Iterable<string>, before = ''): string {
  const whole = before + text;
  let hidden = '';
  let cursor = before.length;
  for (const [start, end] of placesOf(whole, secrets)) {
    if (end <= cursor) continue;
    hidden += whole.slice(cursor, Math.max(cursor, start)) + mask;
    cursor = end;
  }
  return hidden + whole.slice(cursor);
}

/** The app's own words and ids, by which a record is read again. A secret answer may happen to be one of them. */
const ownName = /^(?:k|kind|status|engine|projectPath|id|\w+Id)$/;

export function jsonWithout(secrets: Iterable<string>, value: unknown): string {
  const known = [...secrets];
  return JSON.stringify(value, (name, given: unknown) =>
    typeof given === 'string' && !ownName.test(name) ? hideSecrets(given, known) : given,
  );
}

/**
 * For the lines of one agent, in their order. Agents send their words a few letters at a time, each piece in a line of
 * JSON and under the same name, so no single line holds a secret that they say. At most its first letters are left.
 */
export function createStreamHider(secrets: () => Iterable<string>): (line: string) => string {
  const tails = new Map<string, string>();
  return (line) => {
    const known = [...secrets()];
    const record = known.length ? parseObject(line) : undefined;
    if (!record) return line;
    const kept = 2 * Math.max(...known.map(({ length }) => length));
    let isChanged = false;
    const hidden = JSON.stringify(record, (name, given: unknown) => {
      if (typeof given !== 'string') return given;
      const before = tails.get(name) ?? '';
      tails.set(name, (before + given.slice(-kept)).slice(-kept));
      const piece = hideSecrets(given, known, before);
      isChanged ||= piece !== given;
      return piece;
    });
    return isChanged ? hidden : line;
  };
}

import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { projectNameKey } from '@vantora/system/paths/pathKey.ts';

/** Room is left for a number and for what is put before a name meanwhile; file systems take 255 bytes. */
const longestBytes = 200;
const longestNumbered = 256;
/** Names of devices, which Windows takes for no file, with any ending. */
const deviceName = /^(con|prn|aux|nul|com\d|lpt\d)(\..*)?$/i;

/**
 * The name of a project and its folder, from what somebody typed. Projects travel between computers, so the rules of
 * all systems hold on each. Empty when nothing usable is left.
 */
export function folderNameFrom(typed: string): string {
  const clean = typed
    .normalize('NFC')
    .replace(/\s*:\s+/g, ' - ')
    .replace(/[/\\:]+/g, '-')
    // oxlint-disable-next-line no-control-regex -- no folder may hold them
    .replace(/[\u0000-\u001f\u007f*?"<>|]+/g, ' ')
    .replace(/\s+/g, ' ');
  let name = '';
  for (const character of clean) {
    if (Buffer.byteLength(name + character) > longestBytes) break;
    name += character;
  }
  // A leading dot hides a folder, a closing one or a blank is lost on Windows.
  name = name.replace(/^[\s.-]+/, '').replace(/[\s.]+$/, '');
  return deviceName.test(name) ? `${name} film` : name;
}

/** The same for a name that the person gave on purpose. */
export function typedProjectName(typed: unknown): string {
  const name = typeof typed === 'string' ? folderNameFrom(typed) : '';
  if (!name) throw new Refusal('Give the project a name with at least one letter or number.');
  return name;
}

/** The first name that is not taken: "Film", "Film 2", "Film 3". */
export function freeName(name: string, taken: (name: string) => boolean, numberFromBase = true): string {
  if (!taken(name)) return name;
  const numbered = numberFromBase ? /^(.+) [1-9]\d*$/.exec(name)?.[1] : undefined;
  const base = numbered !== undefined && taken(numbered) ? numbered : name;
  for (let number = 2; ; number++) {
    const ending = ` ${number}`;
    const start = numberFromBase
      ? Array.from(base)
          .slice(0, longestNumbered - ending.length)
          .join('')
      : base;
    if (!taken(start + ending)) return start + ending;
  }
}

/** A test for names that any of `names` takes, in whatever spelling. */
export function takenBy(names: Iterable<string>): (name: string) => boolean {
  const keys = new Set([...names].map(projectNameKey));
  return (name) => keys.has(projectNameKey(name));
}

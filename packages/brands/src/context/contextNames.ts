/** The rules of a kit, as a file among its others. */
export const RULES_FILE = 'rules.md';

/** What every system takes for a name, and none for a way out. */
const safePart = (part: string) =>
  part
    .replaceAll(/[\p{Cc}<>:"|?*]/gu, '_')
    .replace(/^[\s.]+/, '')
    .replace(/[\s.]+$/, '')
    .slice(0, 120);

/** Where a kit's files lie in the folder that agents read: whoever shares a kit has named them. None takes another's place. */
export function contextNames(names: readonly string[], isPdf: (name: string) => boolean): string[] {
  const taken = new Set([RULES_FILE]);
  const own = (name: string) => (isPdf(name) ? [name, `${name}.txt`] : [name]).map((one) => one.toLowerCase());
  // A folder and a file cannot have one name either.
  const isFree = (name: string) =>
    own(name).every((one) => !taken.has(one) && ![...taken].some((other) => other.startsWith(`${one}/`))) &&
    name.split('/').every((_, at, parts) => at === 0 || !taken.has(parts.slice(0, at).join('/').toLowerCase()));
  return names.map((name) => {
    const path = name.split(/[/\\]/).map(safePart).filter(Boolean).join('/') || 'file';
    const [, stem = path, ending = ''] = /^(.*?)(\.[^./]*)?$/s.exec(path) ?? [];
    let free = path;
    for (let count = 2; !isFree(free); count++) free = `${stem}-${count}${ending}`;
    for (const one of own(free)) taken.add(one);
    return free;
  });
}

import type { MediaKind } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { referencesIn, replaceTokens, writePillToken } from '../references/promptReference.ts';
import type { PromptReference } from '@vantora/studio-contracts/chat/promptReferences.ts';

interface Copy {
  /** None for what comes from another project. */
  file: File | undefined;
  copied?: Promise<ProjectPath>;
  path?: ProjectPath;
  failed?: true;
  address?: string;
}

const copies = new Map<string, Copy>();
/** A recording of hours may have to be converted first. */
const longestCopyMs = 60 * 60_000;

/** Names a file that is on its way into the project. Without `copied` it waits for a project. */
export function holdCopy(file: File | undefined, copied?: Promise<ProjectPath>): string {
  const id = crypto.randomUUID();
  const copy: Copy = { file };
  copies.set(id, copy);
  if (!copied) return id;
  copy.copied = new Promise<ProjectPath>((resolve, reject) => {
    const late = setTimeout(reject, longestCopyMs, new Refusal('Adding the file took too long. Try again.'));
    void copied.then(resolve, reject).finally(() => clearTimeout(late));
  });
  copy.copied.then(
    (path) => (copy.path = path),
    () => (copy.failed = true),
  );
  return id;
}

/** A token for such a file: the person writes on meanwhile. */
export function copyToken(what: File | { name: string; kind: MediaKind }, copied?: Promise<ProjectPath>): string {
  const [file, kind] = what instanceof File ? [what, kindOf(what.name)] : [undefined, what.kind];
  return writePillToken({ t: 'file', path: '', name: what.name, kind, copy: holdCopy(file, copied) });
}

export const heldFile = (copy: string): File | undefined => copies.get(copy)?.file;

/** Shows a file before it is in any project. */
export function heldAddress(id: string): string | undefined {
  const copy = copies.get(id);
  if (copy?.file) copy.address ??= URL.createObjectURL(copy.file);
  return copy?.address;
}

const copyOf = (reference: PromptReference): string | undefined =>
  reference.t === 'file' || reference.t === 'slot' ? reference.copy : undefined;

export const copiesIn = (words: string): string[] =>
  referencesIn(words).flatMap((reference) => copyOf(reference) ?? []);

export const isCopying = (words: string): boolean => copiesIn(words).length > 0;

/** Files that have arrived stand by their place; one that failed, or whose page was closed, is taken out. */
export function updateCopies(words: string): string {
  return replaceTokens(words, (reference) => {
    if ((reference.t !== 'file' && reference.t !== 'slot') || !reference.copy) return undefined;
    const { failed, path } = copies.get(reference.copy) ?? { failed: true };
    if (!failed && path === undefined) return undefined;
    const name = path?.slice(path.lastIndexOf('/') + 1);
    if (reference.t === 'slot') {
      const { v, paths } = path === undefined ? (reference.was ?? {}) : { v: name, paths: [path] };
      return writePillToken({ ...reference, copy: undefined, was: undefined, v, paths });
    }
    return path === undefined ? '' : writePillToken({ ...reference, copy: undefined, path, name: name! });
  });
}

/** Settles once the file is no longer on its way, whatever became of it. */
export async function copyEnded(id: string): Promise<void> {
  await copies.get(id)?.copied?.catch(() => {});
}

/** The words once all their files are in the project. Fails with the first copy that fails. */
export async function settleCopies(words: string): Promise<string> {
  await Promise.all(copiesIn(words).flatMap((id) => copies.get(id)?.copied ?? []));
  return updateCopies(words);
}

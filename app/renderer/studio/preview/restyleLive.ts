import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import type { PreviewLink } from '../../player/previewLink.ts';
import { fileOf } from '../clipKey.ts';

type Link = Pick<PreviewLink, 'request'>;
/** Null removes. */
type Values = Readonly<Record<string, string | null>>;
const KINDS = ['styles', 'attributes', 'html'] as const;

/** One property of one element that restyles hold. */
interface Held {
  /** What it is without any of them; undefined where the frame has not told. */
  own: Promise<string | null | undefined>;
  /** Oldest first. */
  values: { value: string | null }[];
}

const holdings = new WeakMap<Link, Map<string, Held>>();

/**
 * Changes an element of the running film for a while. Restyles of one property lie on top of each other: taking one back
 * shows the next below it, and the last one what the element was before the first.
 */
export function restyleLive(
  link: Link,
  handle: Handle,
  { html, ...values }: { styles?: Values; attributes?: Values; html?: string },
) {
  // What stands in it is one more property, without a name.
  const change = { ...values, html: (html === undefined ? {} : { '': html }) as Values };
  const held = holdings.get(link) ?? new Map<string, Held>();
  holdings.set(link, held);
  const [styles, attributes] = [Object.entries(change.styles ?? {}), Object.entries(change.attributes ?? {})];
  const answer = link.request('edit-element', { handle, styles, attributes, ...(html !== undefined && { html }) });

  const parts = KINDS.flatMap((kind) =>
    Object.entries(change[kind] ?? {}).map(([name, value]) => {
      const key = `${handle} ${kind} ${name}`;
      const holding = held.get(key) ?? { own: answer.then((told) => valueIn(told?.before[kind], name)), values: [] };
      const mine = { value };
      held.set(key, holding);
      holding.values.push(mine);
      return { kind, name, key, holding, mine };
    }),
  );

  async function leave({ kind, name, key, holding, mine }: (typeof parts)[number], stays: boolean) {
    const at = holding.values.indexOf(mine);
    if (at === -1) return;
    const wasShown = at === holding.values.length - 1;
    // What is in the file now covers all that came before it.
    if (stays) holding.own = Promise.resolve(mine.value);
    holding.values.splice(stays ? 0 : at, stays ? at + 1 : 1);
    const own = await holding.own;
    const value = holding.values.length > 0 ? holding.values.at(-1)!.value : own;
    if (holding.values.length === 0 && held.get(key) === holding) held.delete(key);
    if (wasShown && !stays && value !== undefined)
      await link.request('edit-element', { handle, [kind]: kind === 'html' ? value : [[name, value]] });
  }

  return {
    drawn: answer.then((told) => told?.applied === true),
    /** All of it, or these names alone. */
    restore(names?: readonly string[]): void {
      for (const part of parts) if (!names || names.includes(part.name)) void leave(part, false);
    },
    /** It was saved: there is nothing to go back to. */
    keep(): void {
      for (const part of parts) void leave(part, true);
    },
  };
}

export type Restyle = ReturnType<typeof restyleLive>;

function valueIn(pairs: unknown, name: string): string | null | undefined {
  const value: unknown = Array.isArray(pairs)
    ? pairs.find((pair) => Array.isArray(pair) && pair[0] === name)?.[1]
    : pairs;
  return typeof value === 'string' || value === null ? value : undefined;
}

/** What stands for an element of a file in the running film: one for each time that the file is mounted. */
export async function handlesOf(link: Link | undefined, target: PatchTarget): Promise<Handle[]> {
  const { vnaId, id, selector } = target;
  const wanted = vnaId ? `[data-vna-id="${CSS.escape(vnaId)}"]` : id ? `#${CSS.escape(id)}` : selector;
  const matches = (wanted && (await link?.request('query', wanted))?.matches) || [];
  const own = matches.filter(({ source }) => source === fileOf(target)).map(({ handle }) => handle);
  return vnaId || id ? own : own.slice(target.selectorIndex ?? 0).slice(0, 1);
}

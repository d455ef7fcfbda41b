/**
 * In a group, "half of my parent" and "as wide as there is room" would mean something else, so its members get their size in
 * pixels. The group remembers what they said before, and gives it back when it is dissolved.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { parseDeclarations } from '@vantora/parsers/css/classRules.ts';
import { setTagStyleProperty } from '@vantora/parsers/html/patchTag.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import { z } from 'zod';

export const SIDES = ['width', 'height'] as const;
type Side = (typeof SIDES)[number];

export interface SizedMember extends PatchTarget {
  /** Pixels. */
  box: Record<Side, number>;
  /** Sizes that come from hanging between two sides of the parent. It hangs on one from now on, so these stay in pixels. */
  stretched: readonly Side[];
}

const KEPT = 'data-vna-own-sizes';
const keptSizes = z.array(
  z.object({ vnaId: z.string(), side: z.enum(SIDES), own: z.string().nullable(), fixed: z.string() }),
);

export const fixedSize = (pixels: number): string => `${Math.ceil(pixels)}px`;

/** `before`: the page as it was without the group. */
export function keepOwnSizes(html: string, groupId: string, before: string, members: readonly SizedMember[]): string {
  const [source, old] = [openSource(html), openSource(before)];
  const kept = members.flatMap((member) => {
    const element = old.find(member);
    const vnaId = element?.getAttribute(names.editId);
    const styles = parseDeclarations(element?.getAttribute('style') ?? '');
    return SIDES.flatMap((side) => {
      const [own, fixed] = [styles.get(side) ?? null, fixedSize(member.box[side])];
      return vnaId && own !== fixed && !member.stretched.includes(side) ? [{ vnaId, side, own, fixed }] : [];
    });
  });
  if (kept.length > 0) source.setAttribute(source.find({ id: groupId })!, KEPT, JSON.stringify(kept));
  return source.text();
}

/** A size that somebody has changed since stays as they made it. */
export function giveSizesBack(html: string, target: PatchTarget): string {
  const source = openSource(html);
  const group = source.find(target);
  for (const { vnaId, side, own, fixed } of readKept(group?.getAttribute(KEPT))) {
    const member = source.find({ vnaId });
    if (member?.parentElement === group && parseDeclarations(member.getAttribute('style') ?? '').get(side) === fixed)
      source.editTag(member, (tag) => setTagStyleProperty(tag, side, own));
  }
  return source.text();
}

function readKept(text: string | null | undefined): z.infer<typeof keptSizes> {
  try {
    return keptSizes.parse(JSON.parse(text ?? '[]'));
  } catch {
    return []; // somebody has written over it: the sizes stay
  }
}

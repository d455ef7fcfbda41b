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

/** The offsets that a size can be stretched between. */
const ENDS = { width: ['left', 'right'], height: ['top', 'bottom'] } as const;

export interface SizedMember extends PatchTarget {
  /** Pixels, in the parent. */
  box: Record<Side | 'left' | 'top', number>;
  /** Sizes that come from hanging between two sides of the parent. In the group it hangs on one. */
  stretched: readonly Side[];
}

const KEPT = 'data-vna-own-sizes';
const written = z.string().nullable();
const keptSizes = z.array(
  z.object({
    vnaId: z.string(),
    side: z.enum(SIDES),
    own: written,
    fixed: z.string(),
    /** For a stretched size: where it began, in pixels, and what its two offsets said. */
    hung: z.object({ at: z.number(), ends: z.tuple([written, written]) }).optional(),
  }),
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
      const hung = member.stretched.includes(side) && {
        at: member.box[ENDS[side][0]],
        ends: ENDS[side].map((end) => styles.get(end) ?? null),
      };
      return vnaId && own !== fixed ? [{ vnaId, side, own, fixed, ...(hung && { hung }) }] : [];
    });
  });
  if (kept.length > 0) source.setAttribute(source.find({ id: groupId })!, KEPT, JSON.stringify(kept));
  return source.text();
}

/**
 * `grouped`: the page as it was with the group. A size that somebody has changed since stays as they made it; so does a
 * stretched one that was moved, which its old offsets would pull back.
 */
export function giveSizesBack(html: string, grouped: string, target: PatchTarget): string {
  const [source, old] = [openSource(html), openSource(grouped)];
  const group = old.find(target);
  for (const { vnaId, side, own, fixed, hung } of readKept(group?.getAttribute(KEPT))) {
    const member = old.find({ vnaId })?.parentElement === group && source.find({ vnaId });
    if (!member) continue;
    const styles = parseDeclarations(member.getAttribute('style') ?? '');
    const hasMoved = hung && !(Math.abs(Number.parseFloat(styles.get(ENDS[side][0]) ?? '') - hung.at) < 0.01);
    if (styles.get(side) !== fixed || hasMoved) continue;
    source.editTag(member, (tag) => setTagStyleProperty(tag, side, own));
    for (const [at, value] of hung?.ends.entries() ?? [])
      source.editTag(member, (tag) => setTagStyleProperty(tag, ENDS[side][at]!, value));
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

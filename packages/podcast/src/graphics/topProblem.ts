/*
 * Checks the outer fields of a written list and returns the first problem as a sentence to show,
 * or null. `items` is only checked for being a list, not for what is in it; `register` and
 * `accent` may be left out.
 */
import { graphicRegisters } from '@vantora/studio-contracts/podcast/graphicKinds.data.ts';
import { isHex } from './look/lookOf.ts';

/** What is wrong with a written list as a whole. */
export function topProblem({ accent, items, register }: { items: unknown; register?: unknown; accent?: unknown }) {
  if (!Array.isArray(items)) return 'items must be a list of graphics; write an empty one where the cut needs none';
  const registers = Object.keys(graphicRegisters);
  if (register !== undefined && !registers.includes(register as string))
    return `register "${String(register)}" is not a pace; use one of ${registers.join(', ')}`;
  if (accent !== undefined && !isHex(accent))
    return 'accent must be a colour like "#e5a93b"; leave it out for the footage’s own';
  return null;
}

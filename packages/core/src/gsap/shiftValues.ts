/** Moves all that a tween writes of a property by the same amount, in whichever form it is written. */
import type { AnyNode } from 'acorn';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import { keyOf } from './evaluate.ts';
import { patchTween, type ScriptPatch } from './scriptPatch.ts';

/** Values that are relative to others, such as "+=40", move along by themselves; the script itself where nothing is written. */
export function shiftTweenValues(script: string, id: string, by: Readonly<Record<string, number>>): string {
  return patchTween(script, id, (patch, { call }) => {
    const shifted = [call.varsArg, ...(call.fromArg ? [call.fromArg] : [])].map((part) => shiftIn(patch, part, by));
    return shifted.includes(true);
  });
}

const HOLDS_VALUES = /^(?:keyframes|motionPath|path|startAt|\s*[\d.]+\s*%\s*)$/;

function shiftIn(patch: ScriptPatch, node: AnyNode | null, by: Readonly<Record<string, number>>): boolean {
  if (node?.type === 'ArrayExpression') return node.elements.map((part) => shiftIn(patch, part, by)).includes(true);
  if (node?.type !== 'ObjectExpression') return false;
  const results = node.properties.map((entry) => {
    if (entry.type !== 'Property') return false;
    const key = keyOf(entry) ?? '';
    const amount = Object.hasOwn(by, key) ? by[key]! : 0;
    if (amount === 0) return HOLDS_VALUES.test(key) && shiftIn(patch, entry.value, by);
    const values = entry.value.type === 'ArrayExpression' ? entry.value.elements : [entry.value];
    return values.map((value) => shiftNumber(patch, value, amount)).includes(true);
  });
  return results.includes(true);
}

function shiftNumber({ text, script }: ScriptPatch, node: AnyNode | null, amount: number): boolean {
  const value =
    node && /^-?[\d.]+$/.test(script.slice(node.start, node.end)) ? Number(script.slice(node.start, node.end)) : NaN;
  if (!node || !Number.isFinite(value)) return false;
  text.overwrite(node.start, node.end, String(roundForSource(value + amount)));
  return true;
}

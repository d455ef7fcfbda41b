/**
 * Changes to a script as edits of its text. Only the spans that a change concerns are written; everything else keeps its
 * bytes. Offsets are those of the script that was read, however many edits have been made.
 */
import type { AnyNode, Property } from 'acorn';
import MagicString from 'magic-string';
import { keyOf } from './evaluate.ts';
import { parseGsapScriptAcornForWrite } from './parseScript.ts';
import type { GsapWriteParse, LocatedTween, TweenCall } from './types.ts';
import { keyText, textLiteral, valueText, type WrittenValue } from './writtenForms.ts';

export interface ScriptPatch {
  parse: GsapWriteParse;
  text: MagicString;
  script: string;
}

/** The changed script; the very same text where it does not parse or `change` answers false. */
export function patchScript(script: string, change: (patch: ScriptPatch) => boolean): string {
  const parse = parseForWrite(script);
  if (!parse) return script;
  const text = new MagicString(script);
  return change({ parse, text, script }) ? text.toString() : script;
}

/** An edit asks in turn about the script before it and the one after it, which the next edit begins with. */
let lastTwo: { script: string; parse: GsapWriteParse | null }[] = [];
export function parseForWrite(script: string): GsapWriteParse | null {
  const known = lastTwo.find((one) => one.script === script) ?? { script, parse: parseGsapScriptAcornForWrite(script) };
  lastTwo = [known, ...lastTwo.filter((one) => one !== known)].slice(0, 2);
  return known.parse;
}

/** By its id; one that has since become a "to" tween is found by its old id as well. */
export function findTween({ located }: GsapWriteParse, id: string): LocatedTween | null {
  return located.find((tween) => tween.id === id) ?? located.find((tween) => tween.id === idWithKeyframes(id)) ?? null;
}

/** What a tween is called once it has keyframes. */
export const idWithKeyframes = (id: string): string => id.replace(/-(?:from|fromTo|set)-(?=\d+$)/, '-to-');

/** A change of one tween, given by its id. */
export function patchTween(
  script: string,
  id: string,
  change: (patch: ScriptPatch, tween: LocatedTween) => boolean,
): string {
  return patchScript(script, (patch) => {
    const tween = findTween(patch.parse, id);
    return tween !== null && change(patch, tween);
  });
}

export function findEntry(record: AnyNode | undefined, key: string): Property | undefined {
  if (record?.type !== 'ObjectExpression') return undefined;
  // Where two entries have one name, the later one counts.
  return record.properties.findLast((entry): entry is Property => entry.type === 'Property' && keyOf(entry) === key);
}

/** Sets entries of an object that is written out. False where there is none, or nothing to write. */
export function setEntries(
  { text, script }: ScriptPatch,
  record: AnyNode,
  values: Record<string, WrittenValue>,
): boolean {
  if (record.type !== 'ObjectExpression') return false;
  const added: string[] = [];
  let changed = false;
  for (const [key, value] of Object.entries(values)) {
    const entry = findEntry(record, key);
    const written = valueText(value);
    if (!entry) added.push(`${keyText(key)}: ${written}`);
    else if (!says(script, entry.value, value) || entry.shorthand) {
      if (entry.shorthand) text.overwrite(entry.start, entry.end, `${keyText(key)}: ${written}`);
      else text.overwrite(entry.value.start, entry.value.end, written);
      changed = true;
    }
  }
  if (added.length === 0) return changed;
  const lastEntry = record.properties.at(-1);
  if (lastEntry) {
    const separator = `,${spaceBefore(script, lastEntry.start, record.start)}`;
    text.appendLeft(lastEntry.end, added.map((entry) => separator + entry).join(''));
  } else text.overwrite(record.start, record.end, `{ ${added.join(', ')} }`);
  return true;
}

/** The author's way to write a value, `.50` or `'none'`, stays while the value does. */
export function says(script: string, node: AnyNode, value: WrittenValue): boolean {
  return (node.type === 'Literal' && node.value === value) || script.slice(node.start, node.end) === valueText(value);
}

/** A new entry in an object that is written line by line gets a line of its own. */
function spaceBefore(script: string, entryStart: number, recordStart: number): string {
  const space = /\s*$/.exec(script.slice(recordStart + 1, entryStart))![0];
  return space.includes('\n') ? space.slice(space.lastIndexOf('\n')) : ' ';
}

export function removeEntries({ text, script }: ScriptPatch, record: AnyNode, keys: (key: string) => boolean): boolean {
  if (record.type !== 'ObjectExpression') return false;
  const { properties } = record;
  const gone = properties.map((entry) => entry.type === 'Property' && keys(keyOf(entry) ?? ''));
  if (!gone.includes(true)) return false;
  if (!gone.includes(false)) {
    // Up to the brace: a comma behind the last entry must not stay alone.
    text.remove(properties[0]!.start, record.end - 1);
    return true;
  }
  const firstKept = gone.indexOf(false);
  for (const [index, entry] of properties.entries()) {
    if (!gone[index]) continue;
    // One on a line of its own goes with that line; remarks on the lines around it are the others'.
    const lineStart = script.lastIndexOf('\n', entry.start);
    const rest = /^[ \t]*,[ \t]*(?:\/\/.*)?\r?(?=\n)/.exec(script.slice(entry.end, record.end));
    const isAlone = rest && lineStart > record.start && script.slice(lineStart, entry.start).trim() === '';
    if (isAlone && gone.lastIndexOf(true) === gone.indexOf(true))
      text.remove(lineStart + 1, entry.end + rest[0].length + 1);
    // Up to the next entry in front of the first one that stays, else from the end of the one before.
    else if (index < firstKept) text.remove(entry.start, properties[index + 1]!.start);
    else text.remove(properties[index - 1]!.end, entry.end);
  }
  return true;
}

export function setPosition({ text, script }: ScriptPatch, call: TweenCall, position: number | string): boolean {
  if (call.global) return false;
  const written = valueText(position);
  if (!call.positionArg) text.appendLeft(call.varsArg.end, `, ${written}`);
  else if (!says(script, call.positionArg, position)) {
    text.overwrite(call.positionArg.start, call.positionArg.end, written);
  } else return false;
  return true;
}

export function setTarget({ text }: ScriptPatch, { node }: TweenCall, selector: string): true {
  const target = node.arguments[0]!;
  text.overwrite(target.start, target.end, textLiteral(selector));
  return true;
}

/** Makes a "to" of a "from" or a "fromTo"; its values are the caller's. */
export function makeToCall({ text }: ScriptPatch, { node, method, fromArg, varsArg }: TweenCall): void {
  if (fromArg) text.remove(fromArg.start, varsArg.start);
  if (method === 'to' || node.callee.type !== 'MemberExpression') return;
  text.overwrite(node.callee.property.start, node.callee.property.end, 'to');
}

/** Takes a statement out together with its line, where nothing else stands on that. */
export function removeStatement({ text, script }: ScriptPatch, { start, end }: { start: number; end: number }): void {
  const lineStart = script.lastIndexOf('\n', start - 1) + 1;
  const lineEnd = script.indexOf('\n', end);
  const alone =
    script.slice(lineStart, start).trim() === '' && lineEnd !== -1 && script.slice(end, lineEnd).trim() === '';
  // In a script without semicolons, a bracket after it would go on with the statement before it.
  const joins = /^\s*[([`]/.test(script.slice(end)) && /[^;{]$/.test(script.slice(0, start).trimEnd());
  if (joins) text.overwrite(start, end, ';');
  else if (alone) text.remove(lineStart, lineEnd + 1);
  else text.remove(start, end);
}

/** The blank space that a line begins with. */
export function indentAt(script: string, offset: number): string {
  return /^[ \t]*/.exec(script.slice(script.lastIndexOf('\n', offset - 1) + 1))![0];
}

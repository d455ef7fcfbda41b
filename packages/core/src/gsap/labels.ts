/*
 * Adds, moves and removes the labels of a script's timeline by small changes of its text. Each
 * edit first looks the label up by its name, and then touches just the call that was found.
 */
import { readScript } from './locateTweens.ts';
import { readLabels, type PlacedLabel } from './positions.ts';
import { patchScript, removeStatement } from './scriptPatch.ts';
import { insertTweenStatement } from './writeTweens.ts';
import { textLiteral, valueText } from './writtenForms.ts';

/** Adds a label, or moves the one that has this name. */
export function addLabelToScript(script: string, name: string, position: number | string): string {
  const label = findLabel(script, name);
  if (!label) {
    const write = (timeline: string) => `${timeline}.addLabel(${textLiteral(name)}, ${valueText(position)});`;
    return insertTweenStatement(script, write).script;
  }
  const [written, place] = label.call.arguments;
  return patchScript(script, ({ text }) => {
    // A label may be written with its name alone; the position then goes in behind the name.
    if (place) text.overwrite(place.start, place.end, valueText(position));
    else text.appendLeft(written!.end, `, ${valueText(position)}`);
    return true;
  });
}

export function removeLabelFromScript(script: string, name: string): string {
  const { call, statement } = findLabel(script, name) ?? {};
  // Also the way out for a name that no label has, since `call` is undefined then.
  if (call?.callee.type !== 'MemberExpression') return script;
  const { object } = call.callee;
  return patchScript(script, (patch) => {
    // Within a chain only the link is cut: `tl.addLabel("a", 1).to(…)` becomes `tl.to(…)`.
    if (statement) removeStatement(patch, statement);
    else patch.text.remove(object.end, call.end);
    return true;
  });
}

function findLabel(script: string, name: string): PlacedLabel | undefined {
  const read = readScript(script);
  return read ? readLabels(read).find((label) => label.name === name) : undefined;
}

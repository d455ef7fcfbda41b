/*
 * Searches script text, without parsing it, for an id selector followed by a volume property
 * before the surrounding call ends. Comments are blanked first, so that code in them does not
 * count.
 */
import { keepFor, type ScriptBlock } from './codeBlocks.ts';

const LONGEST_CALL = 2000;

/** Whether a script names the element and, within the same call, a `volume`. */
export function tweensVolumeOf(scripts: readonly ScriptBlock[], id: string): boolean {
  const text = textOf(scripts);
  const named = `#${id}`;
  for (let at = text.indexOf(named); at !== -1; at = text.indexOf(named, at + 1)) {
    const from = at + named.length;
    // Skips longer ids: `#clip` must not match in `#clip-2`.
    if (/[\w-]/.test(text[from] ?? '')) continue;
    if (/\bvolume\s*:/.test(restOfCall(text.slice(from, from + LONGEST_CALL)))) return true;
  }
  return false;
}

function restOfCall(text: string): string {
  // The text starts inside a call, so a closing bracket at depth 0 ends it, while those of inner
  // calls such as `f(1)` only lower the depth.
  let depth = 0;
  for (let at = 0; at < text.length; at += 1) {
    if (text[at] === '(') depth += 1;
    else if (depth === 0 && (text[at] === ')' || text[at] === ';')) return text.slice(0, at);
    else if (text[at] === ')') depth -= 1;
  }
  return text;
}

const textOf = keepFor((scripts: readonly ScriptBlock[]) =>
  scripts.map(({ content }) => withoutComments(content)).join('\n'),
);

/** Quoted texts stay: an address holds what looks like a comment. */
function withoutComments(script: string): string {
  return script.replace(
    /("(?:\\.|[^"\\\n])*"|'(?:\\.|[^'\\\n])*'|`(?:\\[^]|[^`\\])*`)|\/\*[^]*?(?:\*\/|$)|\/\/[^\n]*/g,
    (_, text?: string) => text ?? ' ',
  );
}

import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { parseComposition } from '../contract/parseComposition.ts';

export type SubCompositionUsability =
  | { ok: true }
  | { ok: false; reason: 'empty' | 'no-content' | 'no-composition-root'; detail: string };

/** Whether a file can be mounted as a scene. Any text is some page, so none is refused for how it is written. */
export function checkSubCompositionUsability(text: string | null): SubCompositionUsability {
  if (!text?.trim()) {
    return { ok: false, reason: 'empty', detail: 'the file is empty (0 bytes or whitespace-only)' };
  }
  const page = parseComposition(text);
  if (page.querySelector(`[${ATTRIBUTE.compositionId}]`)) return { ok: true };
  const content = page.querySelector('template') ?? page.body;
  if (!content || content.innerHTML.trim() === '') {
    const detail = 'the file has no <template> or <body> content to render';
    return { ok: false, reason: 'no-content', detail };
  }
  const detail = "the file's resolved content has no element with a data-composition-id attribute";
  return { ok: false, reason: 'no-composition-root', detail };
}

/*
 * Builds the CodeMirror extension that completes "@" in the prompt. Typing runs the finder, which
 * checks the text before the cursor, asks the caller for the mentions and turns each into a
 * completion. Choosing one replaces the typed text with the token of its reference, so the name is
 * only what is seen and searched.
 */
import { autocompletion, type Completion, type CompletionContext } from '@codemirror/autocomplete';
import type { Extension } from '@codemirror/state';
import { EditorView, tooltips } from '@codemirror/view';
import { writeToken, type PromptReference } from '../references/promptReference.ts';

export interface Mention {
  name: string;
  /** What it is, in a word: "Picture". */
  kind: string;
  reference: PromptReference;
}

/** "@" offers what a prompt can name. `list` is asked anew for each menu. */
export function mentionMenu(list: () => Promise<Mention[]>): Extension {
  async function find(context: CompletionContext) {
    const typed = context.matchBefore(/@[\p{L}\p{M}\p{N}._-]*/u);
    const before = typed && context.state.sliceDoc(typed.from - 1, typed.from);
    // The "@" of a mail address begins nothing.
    if (!typed || (before && /[\p{L}\p{N}]/u.test(before))) return null;
    // A list that fails to load is logged and counts as empty, so the error does not reach the
    // editor.
    const mentions = await list().catch((failure: unknown) => {
      console.warn('[mentions]', failure);
      return [];
    });
    return { from: typed.from, options: mentions.map(optionOf), validFor: /^@[\p{L}\p{M}\p{N}._ -]*$/u };
  }
  return [
    autocompletion({ override: [find], icons: false, maxRenderedOptions: 60, tooltipClass: () => 'prompt-mentions' }),
    // The box scrolls; its menu must not be cut off with it.
    tooltips({ parent: document.body, position: 'fixed' }),
    look,
  ];
}

/**
 * The place is the index in the list: the first gets 99, the second 98, and from index 198 on all
 * stay at -99, the lowest boost CodeMirror takes.
 */
function optionOf({ kind, name, reference }: Mention, place: number): Completion {
  return {
    // Keeps the order of the list; by itself the menu sorts by letters.
    boost: Math.max(-99, 99 - place),
    label: `@${name}`,
    displayLabel: name,
    detail: kind,
    apply(view, _completion, from, to) {
      // The space ends the token, and the cursor lands after it: with from 5 and 12 characters
      // inserted it stands at 17.
      const insert = `${writeToken(reference)} `;
      view.dispatch({ changes: { from, to, insert }, selection: { anchor: from + insert.length }, userEvent: 'input' });
    },
  };
}

const look = EditorView.theme({
  '&.cm-tooltip, .cm-tooltip': { border: 'none', backgroundColor: 'transparent', zIndex: 'var(--layer-floating)' },
  '.cm-tooltip-autocomplete.prompt-mentions > ul': {
    maxHeight: '240px',
    minWidth: '220px',
    padding: '4px',
    borderRadius: 'var(--r-panel)',
    backgroundColor: 'var(--raised)',
    color: 'var(--ink)',
    boxShadow: 'var(--lift-pop)',
    font: '420 var(--t-tool) / var(--l-tool) var(--face)',
  },
  '.cm-tooltip-autocomplete.prompt-mentions > ul > li': {
    display: 'flex',
    alignItems: 'center',
    gap: '12px',
    height: 'var(--h-control)',
    padding: '0 9px',
    borderRadius: 'var(--r-control)',
  },
  '.cm-tooltip-autocomplete.prompt-mentions > ul > li[aria-selected]': {
    backgroundColor: 'var(--hover)',
    color: 'var(--ink)',
  },
  '.cm-completionLabel': { flex: '1', minWidth: '0', overflow: 'hidden', textOverflow: 'ellipsis' },
  '.cm-completionMatchedText': { textDecoration: 'none', fontWeight: '620' },
  '.cm-completionDetail': { margin: '0', fontStyle: 'normal', color: 'var(--ink-3)' },
});

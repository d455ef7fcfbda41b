import type { EditorView } from '@codemirror/view';

/** At the caret, apart from the words beside it. */
export function insertTokens(view: EditorView, tokens: readonly string[]): void {
  if (tokens.length === 0) return;
  const { from, to } = view.state.selection.main;
  const before = view.state.sliceDoc(from - 1, from);
  const insert = `${before && !/\s/.test(before) ? ' ' : ''}${tokens.join(' ')} `;
  view.dispatch({
    changes: { from, to, insert },
    selection: { anchor: from + insert.length },
    scrollIntoView: true,
    userEvent: 'input',
  });
  view.focus();
}

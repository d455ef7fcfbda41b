import type { EditorView } from '@codemirror/view';

/** In the place of `range` or at the caret, apart from the words beside it. */
export function insertTokens(
  view: EditorView,
  tokens: readonly string[],
  { from, to }: { from: number; to: number } = view.state.selection.main,
): void {
  if (tokens.length === 0) return;
  const before = view.state.sliceDoc(Math.max(0, from - 1), from);
  const insert = `${before && !/[\s([]/.test(before) ? ' ' : ''}${tokens.join(' ')} `;
  view.dispatch({
    changes: { from, to: view.state.sliceDoc(to, to + 1) === ' ' ? to + 1 : to, insert },
    selection: { anchor: from + insert.length },
    scrollIntoView: true,
    userEvent: 'input',
  });
  view.focus();
}

import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { draftOf } from '../composer/draft/draftStore.ts';

/** Puts what is chosen above the chat's text box, where the person says what should become of it. */
export function askAbout(project: Folder, { selector, label }: DomEditSelection, moment: Seconds): void {
  if (!selector) return;
  const draft = draftOf(project);
  const { rows } = draft.getState();
  const isStaged = rows.some(({ target }) => target?.kind === 'element' && target.selector === selector);
  if (!isStaged) {
    const target = { kind: 'element' as const, selector, label };
    draft.setState({ rows: [...rows, { id: crypto.randomUUID(), label, instruction: label, target, moment }] });
  }
  document.querySelector<HTMLElement>('.chat-input')?.focus();
}

import type { ProjectChat } from '@vantora/studio-contracts/chat/projectChat.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { showChat } from '../studio/layout/layout.ts';
import { removeRow } from './comments/stageComment.ts';
import { isAgentReady } from './connect/connectAgent.ts';
import { draftOf } from './draft/draftStore.ts';
import { claimComposer, focusComposer } from './draft/inlineComposer.ts';
import { withoutMarks } from './references/promptReference.ts';
import { hasWords } from './references/wordsAndTools.ts';
import { sendDraft } from './send/sendDraft.ts';
import { openRow } from './staged/openRow.ts';

/** How the rest of the page reaches the chat of a project, open or not. */
export function projectChat(project: Folder): ProjectChat {
  const store = draftOf(project);
  const rows = () => store.getState().rows;
  return {
    draft: {
      read: () => store.getState().words,
      write: (words) => store.setState({ words }),
      add(piece, onSent) {
        const { asked, words } = store.getState();
        store.setState({ words: (hasWords(words) ? `${words.trimEnd()}\n` : words) + withoutMarks(piece) });
        if (!onSent) return;
        const tellBoth = () => [asked?.onSent, onSent].forEach((tell) => tell?.());
        store.setState({ asked: { ...asked, onSent: tellBoth, hasOwn: true } });
      },
      ask(text, hint, onSent) {
        const { asked, words } = store.getState();
        if (hasWords(words) && (!asked || asked.hasOwn)) return false;
        store.setState({ words: withoutMarks(text), asked: { hint, onSent } });
        focusComposer();
        return true;
      },
      subscribe: (listener) => store.subscribe((now, before) => now.words !== before.words && listener()),
    },
    rows: {
      list: rows,
      add: (added) =>
        store.setState({ rows: [...new Map([...rows(), ...added].map((row) => [row.id, row])).values()] }),
      remove(id) {
        for (const row of rows()) if (row.id === id) removeRow(project, row);
      },
      open: (id) => openRow(project, id),
      decide: (ids, as) =>
        store.setState({
          rows: rows().flatMap((row) => {
            if (!ids.includes(row.id) || !row.suggested) return row;
            return as === 'cut' ? { ...row, suggested: undefined } : [];
          }),
        }),
    },
    send: () => sendDraft(project),
    whenReady: () => isAgentReady(project),
    editing: () => store.getState().editing?.jobId ?? null,
    claim: claimComposer,
    focus: focusComposer,
  };
}

/** Puts a request of the app's into the chat, or beside what the person has begun to write there. */
export function askInChat(project: Folder, words: string, hint?: string): void {
  const { draft } = projectChat(project);
  if (!draft.ask(words, hint)) draft.add(words);
  turnToChat();
}

/** The person goes on writing there. */
export function turnToChat(): void {
  showChat();
  requestAnimationFrame(focusComposer); // the chat may have been folded until now
}

/** Of a request to look into something that failed. */
export const lookIntoIt = "Send it and I'll look into it.";

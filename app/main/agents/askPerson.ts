import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import type { Host } from '../host.ts';

interface Question {
  kind?: 'question' | 'warning';
  message: string;
  detail: string;
  yes: string;
}

/**
 * A window's page cannot press for the person: the question is the system's own, and closing it means no. A browser tab
 * has no window to ask on; a link to the whole app is the person's alone, and its page has shown what will happen.
 */
export function createAskPerson({ shell }: Pick<Host, 'shell'>) {
  return async ({ kind = 'question', yes, ...words }: Question, sender?: CallEvent['sender']): Promise<boolean> => {
    if (sender?.kind === 'tab') return sender.projectPath === undefined;
    const window = shell.windows.all().find(({ id }) => !sender || id === sender.windowId);
    if (!window) return false;
    const { button } = await inDialog(() =>
      shell.dialogs.message({ kind, ...words, buttons: ['Cancel', yes], cancel: 0, window }),
    );
    return button === 1;
  };
}

export type AskPerson = ReturnType<typeof createAskPerson>;

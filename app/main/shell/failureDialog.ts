import type { AppWindow, Shell } from '@vantora/shell/types.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

export interface FailureDialogParts {
  dialogs: Pick<Shell['dialogs'], 'message'>;
  canShow: () => boolean;
  /** To the terminal, where there is nothing else. */
  say: (sentence: string) => void;
  window: () => AppWindow | undefined;
  quitting: () => boolean;
  log: (line: string) => void;
}

/** Tells the person what went wrong and what to do; never fails, and never holds up an app that is closing. */
export function createFailureDialog({ dialogs, canShow, say, window, quitting, log }: FailureDialogParts) {
  return async (title: string, message: string, { error, place }: { error?: unknown; place?: string } = {}) => {
    if (error !== undefined && place !== undefined) noteError(error, place);
    log(`[dialog] ${title}: ${message}${quitting() ? ' (not shown: the app is quitting)' : ''}`);
    if (quitting()) return;
    if (!canShow()) return say(`${title}. ${message}`);
    const parent = window();
    await inDialog(() =>
      dialogs.message({ kind: 'error', message: title, detail: message, ...(parent && { window: parent }) }),
    ).catch((failure: unknown) => noteError(failure, 'failureDialog'));
  };
}

export type TellFailure = ReturnType<typeof createFailureDialog>;

/*
 * Relays what the overlay wants to the app's page and waits for the page's answer. Each ask gets a
 * fresh id; `relay` emits it and `answered` settles the promise kept under that id. Picked files
 * come back as paths, which `tilesOf` swaps for random tokens before the overlay hears of them. A
 * send turns those tokens into paths again, so a pick has to come before a send with files.
 */
import type { AppWindow } from '@vantora/shell/types.ts';
import type { PresenceAnswer, PresenceAsk } from '@vantora/studio-contracts/bridge/areas/presence.ts';
import type { ComposeAction, ComposeAnswer } from '@vantora/studio-contracts/bridge/areas/presenceOverlay.ts';
import { wasHanded } from '@vantora/projects/handedPaths.ts';
import { tilePicture } from '@vantora/projects/pictures/tilePicture.ts';
import { randomUUID } from 'node:crypto';
import { basename } from 'node:path';
import type { Emit } from '../../host.ts';

type Sent = Exclude<ComposeAnswer, { kind: 'files' }>;

export interface ComposeParts {
  /** The overlay's window, once its page is loaded; nothing where none can open. */
  window: () => Promise<Pick<AppWindow, 'on' | 'closed'> | undefined>;
  emit: (...told: Parameters<Emit>) => void;
  /** The project that the overlay was opened for. */
  target: () => { token: string; projectPath: string } | undefined;
}

const gone = 'Vantora stopped before sending this request.';

/** The overlay has no composer of its own: the app's page picks the files and sends the words. */
export function createComposeActions({ window, emit, target }: ComposeParts) {
  // From token to path. A token stays good after a send, so the same files can be sent again if
  // the page went away.
  const picked = new Map<string, string>();
  // Asks still open, by id. An answer whose id is no longer here is dropped.
  const relays = new Map<string, (answer: PresenceAnswer) => void>();

  async function relay(ask: PresenceAsk, signal: AbortSignal): Promise<PresenceAnswer> {
    const { id } = ask;
    const page = await window();
    // Opening the page can take a while, so the signal is looked at after the wait. An abort
    // before this point would not reach the listener added below.
    if (!page || page.closed || signal.aborted)
      return { kind: 'error', id, message: signal.aborted ? 'Stopped.' : gone };
    const { promise, resolve } = settleLater<PresenceAnswer>();
    const stop = () => {
      if (!page.closed) emit('presence:cancel', id, page as AppWindow);
      resolve({ kind: 'error', id, message: 'Stopped.' });
    };
    // Without these the promise would stay open when the page goes. A page that has loaded anew
    // counts as gone too, since it no longer knows the ask.
    const leaves = (['closed', 'crashed', 'loaded'] as const).map((name) =>
      page.on(name, () => resolve({ kind: 'error', id, message: gone })),
    );
    signal.addEventListener('abort', stop);
    // Has to come before the emit: a page may answer at once, and that answer would find nobody.
    relays.set(id, resolve);
    emit('presence:ask', ask, page as AppWindow);
    // However it ends, the listeners and the entry go. A later second `resolve` does nothing, as a
    // promise settles once.
    return promise.finally(() => {
      for (const leave of leaves) leave();
      signal.removeEventListener('abort', stop);
      relays.delete(id);
    });
  }

  async function tilesOf(paths: string[], signal: AbortSignal): Promise<ComposeAnswer> {
    // One path that was not handed over spoils the whole pick.
    if (!paths.every(wasHanded)) return { kind: 'error', message: 'Pick those files again.' };
    const files = [];
    for (const path of paths) {
      // A picture that fails becomes null and the file is still listed by name. An abort may look
      // the same, so the signal is checked before the token is kept.
      const [token, picture] = [randomUUID(), await tilePicture(path, signal).catch(() => null)];
      if (signal.aborted) return { kind: 'error', message: 'Stopped.' };
      picked.set(token, path);
      files.push({ token, name: basename(path), picture });
    }
    return { kind: 'files', files };
  }

  return {
    /** The page's "presence:answer". */
    answered: (answer: PresenceAnswer) => relays.get(answer.id)?.(answer),

    /** The overlay knows files and the project only by tokens. */
    async act(action: ComposeAction, signal: AbortSignal): Promise<ComposeAnswer> {
      const id = randomUUID();
      if (action.kind === 'pick-files') {
        const answer = await relay({ kind: 'pick-files', id }, signal);
        return answer.kind === 'files' ? tilesOf(answer.files, signal) : answer;
      }
      const { words } = action;
      // An unknown token adds nothing, so the list comes out shorter: three tokens with one
      // unknown give two paths, and the request is refused rather than sent without a file.
      const files = action.files.flatMap((each) => picked.get(each) ?? []);
      if (files.length < action.files.length) return { kind: 'error', message: 'Pick those files again.' };
      if (action.kind === 'new-video') return relay({ kind: 'new-video', id, words, files }, signal) as Promise<Sent>;
      // The project may have changed since the overlay was drawn. Comparing tokens keeps the words
      // from going to a project other than the one the person saw.
      const to = target();
      if (to?.token !== action.token) return { kind: 'error', message: 'Open Compose again to choose the project.' };
      return relay({ kind: 'send', id, words, files, projectPath: to.projectPath }, signal) as Promise<Sent>;
    },
  };
}

function settleLater<Value>() {
  let resolve: (value: Value) => void = () => {};
  const promise = new Promise<Value>((settle) => (resolve = settle));
  return { promise, resolve };
}

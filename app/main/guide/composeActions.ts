/*
 * Carries the overlay's requests to the app's page and brings the answers back. act checks the
 * request and turns file tokens into paths, relay sends it and waits, and tilesOf turns picked
 * paths into new tokens. Two maps tie this together: one from tokens to paths, one from waiting
 * requests to their resolvers.
 */
import type { AppWindow } from '@vantora/shell/types.ts';
import type { PresenceAnswer, PresenceAsk } from '@vantora/studio-contracts/bridge/areas/presence.ts';
import { wasHanded } from '@vantora/projects/handedPaths.ts';
import { tilePicture } from '@vantora/projects/pictures/tilePicture.ts';
import { randomUUID } from 'node:crypto';
import { basename } from 'node:path';
import type { Emit } from '../host.ts';

/** What the guide's overlay asks for. It knows files and the project only by tokens. */
export interface ComposeAction {
  kind: string;
  words?: string;
  /**
   * Tokens from an earlier 'pick-files' answer, not paths.
   */
  files?: string[];
  /**
   * Compared with the target's token, for 'send' only.
   */
  token?: string;
}

/**
 * The page's answer, except that files carry a token, name and picture in place of their paths.
 */
type ComposeAnswer =
  | Exclude<PresenceAnswer, { kind: 'files' }>
  | { kind: 'files'; files: { token: string; name: string; picture: string | null }[] };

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
  // From token to path. Nothing is taken out, so a token can serve several requests.
  const picked = new Map<string, string>();
  // By request id, and only while relay waits: an answer that comes late finds no entry and is
  // dropped.
  const relays = new Map<string, (answer: PresenceAnswer) => void>();

  async function relay(ask: PresenceAsk, signal: AbortSignal): Promise<PresenceAnswer> {
    const { id } = ask;
    const page = await window();
    // The signal is checked after the wait for the window, because an abort during that wait would
    // not reach a listener added later.
    if (!page || page.closed || signal.aborted)
      return { kind: 'error', id, message: signal.aborted ? 'Stopped.' : gone };
    // The answer, an abort and the page's end all call the same resolve; the first one counts and
    // the others do nothing.
    const { promise, resolve } = settleLater<PresenceAnswer>();
    const stop = () => {
      if (!page.closed) emit('presence:cancel', id, page as AppWindow);
      resolve({ kind: 'error', id, message: 'Stopped.' });
    };
    // A page that loads anew has lost the request too, so 'loaded' ends the wait just as a crash
    // does.
    const leaves = (['closed', 'crashed', 'loaded'] as const).map((name) =>
      page.on(name, () => resolve({ kind: 'error', id, message: gone })),
    );
    signal.addEventListener('abort', stop);
    // Must come before the emit, so that even the quickest answer finds its resolver.
    relays.set(id, resolve);
    emit('presence:ask', ask, page as AppWindow);
    return promise.finally(() => {
      for (const leave of leaves) leave();
      signal.removeEventListener('abort', stop);
      relays.delete(id);
    });
  }

  async function tilesOf(id: string, paths: string[], signal: AbortSignal): Promise<ComposeAnswer> {
    // One path that fails the check refuses the whole pick, before any token is made.
    if (!paths.every(wasHanded)) return { kind: 'error', id, message: 'Pick those files again.' };
    const files = [];
    for (const path of paths) {
      // A failed picture becomes null, and the file still gets its tile.
      const [token, picture] = [randomUUID(), await tilePicture(path, signal).catch(() => null)];
      if (signal.aborted) return { kind: 'error', id, message: 'Stopped.' };
      picked.set(token, path);
      files.push({ token, name: basename(path), picture });
    }
    return { kind: 'files', files };
  }

  return {
    /** The page's "presence:answer". */
    answered: (answer: PresenceAnswer) => relays.get(answer.id)?.(answer),

    async act(
      { kind, words = '', files: tokens = [], token }: ComposeAction,
      signal: AbortSignal,
    ): Promise<ComposeAnswer> {
      const id = randomUUID();
      if (kind !== 'pick-files' && kind !== 'new-video' && kind !== 'send') throw new Error(`Unknown action: ${kind}`);
      // Unknown tokens drop out, so the shorter list gives them away: three tokens with one
      // unknown leave two files, and the request is refused.
      const files = tokens.flatMap((each) => picked.get(each) ?? []);
      if (files.length < tokens.length) return { kind: 'error', id, message: 'Pick those files again.' };
      // The target is read at the moment of sending. If it has changed since the overlay got its
      // token, the words are not sent to the other project.
      const to = kind === 'send' ? target() : undefined;
      if (kind === 'send' && (!to || to.token !== token)) {
        return { kind: 'error', id, message: 'Open Compose again to choose the project.' };
      }
      // A pick needs no words or files, and only 'send' has a project path to pass on.
      const ask =
        kind === 'pick-files' ? { kind, id } : { kind, id, words, files, ...(to && { projectPath: to.projectPath }) };
      const answer = await relay(ask as PresenceAsk, signal);
      return answer.kind === 'files' ? tilesOf(id, answer.files, signal) : answer;
    },
  };
}

function settleLater<Value>() {
  let resolve: (value: Value) => void = () => {};
  // The promise runs its function at once, so the real resolve is in place before the return.
  const promise = new Promise<Value>((settle) => (resolve = settle));
  return { promise, resolve };
}

import type { KeptDraft } from '@vantora/studio-contracts/bridge/areas/drafts.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';

/** Typing costs a message to the main process no more often than this. Milliseconds. */
const KEPT_EVERY = 300;

const waiting = new Map<string, () => void>();

addEventListener('pagehide', () => waiting.forEach((keep) => keep()));

/**
 * A text that outlives a reload, and a crash: the browser writes its storage down only after some seconds, so the main
 * process keeps the text too. `project`: null for what belongs to none.
 */
export function keptText(name: string, project: Folder | null) {
  const place = project === null ? name : `${name}:${project}`;
  const timePlace = `vna-kept-at:${place}`;
  const own = () => Number(localStorage.getItem(timePlace) ?? 0);

  function put({ text, at }: KeptDraft) {
    if (text === null) localStorage.removeItem(place);
    else localStorage.setItem(place, text);
    localStorage.setItem(timePlace, String(at));
  }

  function keep() {
    waiting.delete(place);
    const draft = { text: localStorage.getItem(place), at: own() };
    send(() => desktop.drafts.keep(name, project, draft));
  }

  return {
    read: () => localStorage.getItem(place),
    write(text: string | null): void {
      if (text === localStorage.getItem(place)) return;
      put({ text, at: Date.now() });
      if (waiting.has(place)) return;
      waiting.set(place, keep);
      setTimeout(() => waiting.get(place)?.(), KEPT_EVERY);
    },
    /** Calls back when the main process has a later text than this page's storage. */
    onLater(hear: (text: string | null) => void): void {
      const begun = own();
      send(async () => {
        const draft = await desktop.drafts.read(name, project);
        if (!draft || draft.at <= begun || own() !== begun) return; // nothing is put over what is typed now
        put(draft);
        hear(draft.text);
      });
    },
  };
}

/** A draft that cannot be kept twice is kept once. */
function send(call: () => Promise<unknown>): void {
  new Promise((settle) => settle(call())).catch(() => undefined);
}

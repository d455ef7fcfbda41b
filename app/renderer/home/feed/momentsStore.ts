import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import type { PromptTemplate } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { create } from 'zustand';
import { neighbour } from '../../composer/neighbours.ts';
import { bindChatHost, type ChatHost } from '../../frame/hosts/hosts.ts';
import { failureSentence } from '../../frame/reports.ts';
import { promptMomentOf } from '../../inspirations/promptMomentOf.ts';
import { noteTaken } from './taste.ts';

interface Library {
  moments: readonly Moment[];
  templates: readonly PromptTemplate[];
  state: { at: 'reading' } | { at: 'failed'; sentence: string } | { at: 'ready' };
  /** There is a library for this person, as far as the last answer told. */
  isThere: boolean;
}

const place = 'vna-library';

/** What the maker's library offers to begin from. Without it there is nothing here, and nothing that asks for it. */
export const useLibrary = create<Library>(() => ({
  moments: [],
  templates: [],
  state: { at: 'reading' },
  isThere: localStorage.getItem(place) !== null,
}));

/** The same ideas wherever somebody writes. */
const ideas: ChatHost['ideas'] = {
  moments: () => useLibrary.getState().moments.map(promptMomentOf),
  templates: () => [...useLibrary.getState().templates],
  momentPicked: ({ id }) => noteTaken(id),
};

let reads = 0;

export async function readLibrary(): Promise<void> {
  const read = ++reads;
  useLibrary.setState({ state: { at: 'reading' } });
  const keep = (library: Partial<Library>) => {
    if (read === reads) useLibrary.setState(library);
    return read === reads;
  };
  try {
    const [moments, templates] = await Promise.all([desktop.moments.list(), readTemplates()]);
    const isThere = moments.length + templates.length > 0;
    if (!keep({ moments, templates, isThere, state: { at: 'ready' } })) return;
    if (isThere) localStorage.setItem(place, 'there');
    else localStorage.removeItem(place);
    if (isThere) bindChatHost({ ideas });
  } catch (failure) {
    const sentence = failureSentence(failure, "Couldn't load the videos.");
    keep({ isThere: true, state: { at: 'failed', sentence } });
  }
}

/** Whoever signs in or out has another library. */
export function followLibrary(): () => void {
  void readLibrary();
  let owner: string | undefined;
  return desktop.account.onEvent((account) => {
    const next = account.state === 'signed-in' ? `${account.email} ${account.space?.space_id}` : account.state;
    if (account.state === 'signing-in' || next === owner) return;
    owner = next;
    void readLibrary();
  });
}

/** Compositions of the catalogue, where there is one, that show how they look when they are filled. */
async function readTemplates(): Promise<PromptTemplate[]> {
  const items = (await neighbour('catalog')?.list()) ?? [];
  return items.flatMap(({ name, poster, section, title, type, video }) =>
    type === 'template' && typeof section === 'string' && typeof poster === 'string'
      ? [{ name, title, section, poster, ...(typeof video === 'string' && { video }) }]
      : [],
  );
}

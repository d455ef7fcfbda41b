import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import type { PromptTemplate } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { create } from 'zustand';
import { neighbour } from '../../composer/neighbours.ts';
import { bindChatHost, type ChatHost } from '../../frame/hosts/hosts.ts';
import { failureSentence } from '../../frame/reports.ts';
import { promptMomentOf } from './promptMomentOf.ts';
import { noteTaken } from './taste.ts';

interface Library {
  moments: readonly Moment[];
  templates: readonly PromptTemplate[];
  state: { at: 'reading' } | { at: 'failed'; sentence: string } | { at: 'ready' };
}

/** What the maker's library offers to begin from. Without it there is nothing here, and nothing that asks for it. */
export const useLibrary = create<Library>(() => ({ moments: [], templates: [], state: { at: 'reading' } }));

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
  const keep = (library: Partial<Library>) => read === reads && useLibrary.setState(library);
  try {
    const [moments, templates] = await Promise.all([desktop.moments.list(), readTemplates()]);
    keep({ moments, templates, state: { at: 'ready' } });
    if (moments.length + templates.length > 0) bindChatHost({ ideas });
  } catch (failure) {
    keep({ state: { at: 'failed', sentence: failureSentence(failure, "Couldn't load the videos.") } });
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

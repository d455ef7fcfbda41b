import type { Inspiration, SavedInspirations } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import type { PromptReference } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { useEffect } from 'react';
import { create } from 'zustand';
import { failureSentence } from '../frame/reports.ts';
import { promptMomentOf } from './promptMomentOf.ts';

interface Saved extends SavedInspirations {
  /** Nothing is known before it is "ready". */
  state: { at: 'reading' } | { at: 'failed'; sentence: string } | { at: 'ready' };
}

const useStore = create<Saved>(() => ({ state: { at: 'reading' }, inspirations: [], folders: [] }));

const keep = (list: SavedInspirations) => useStore.setState({ ...list, state: { at: 'ready' } });
let reading: Promise<void> | undefined;

/** Once for the page, when somebody first wants to know; changes in other windows come by themselves. */
export function readSaved(): Promise<void> {
  if (reading) return reading;
  const stop = desktop.inspirations.onChanged(keep);
  return (reading = desktop.inspirations.list().then(keep, (failure: unknown) => {
    stop();
    reading = undefined;
    useStore.setState({ state: { at: 'failed', sentence: failureSentence(failure, "Couldn't read what you saved.") } });
  }));
}

/** What the person keeps to make films from, the latest first. */
export function useSaved(): Saved {
  useEffect(() => void readSaved(), []);
  return useStore();
}

export const savedNow = (): Saved => useStore.getState();

/** The same as that of the idea in the library, where it comes from there. */
export const savedKey = ({ id, moment, template }: Pick<Inspiration, 'id' | 'moment' | 'template'>): string =>
  moment ? `moment:${moment.id}` : template ? `template:${template.name}` : `saved:${id}`;

/** The id under which an idea of the library is saved. */
export const useSavedId = (key: string): string | undefined =>
  useStore(({ inspirations }) => inspirations.find((one) => savedKey(one) === key)?.id);

export const pictureOf = ({ moment, poster, template }: Inspiration): string | undefined =>
  poster || moment?.tile || moment?.still || template?.poster || undefined;

export const clipOf = ({ clip, moment, template }: Inspiration): string | undefined =>
  clip || moment?.clip || template?.video || undefined;

/** How a prompt names it. */
export function referenceOf(saved: Inspiration): PromptReference {
  if (saved.moment) return { t: 'moment', ...promptMomentOf(saved.moment) };
  if (saved.template) return { t: 'template', ...saved.template };
  const [still, clip] = [pictureOf(saved), clipOf(saved)];
  return {
    t: 'inspiration',
    id: saved.id,
    name: saved.title || 'Untitled',
    ...(still && { still }),
    ...(clip && { clip }),
    ...(saved.url && { url: saved.url }),
  };
}

/** Those in a folder; null: all there are, "": those in none. */
export const inFolder = (saved: readonly Inspiration[], folder: string | null): readonly Inspiration[] =>
  folder === null
    ? saved
    : saved.filter(({ folders }) => (folder === '' ? folders.length === 0 : folders.includes(folder)));

import type { Presenter } from '@vantora/studio-contracts/bridge/areas/presenters.ts';
import { useEffect, useState } from 'react';
import { create } from 'zustand';
import { failureSentence } from '../../frame/reports.ts';
import { avatarsIn, useOwnAvatars } from './ownAvatars.ts';

export type Person = Pick<Presenter, 'id' | 'looks' | 'name'>;

interface Stock {
  presenters: readonly Presenter[];
  /** The page after these; null: there is none. */
  next: number | null;
  /** Why they could not be read. */
  refusal: string | null;
  /** A key of the person's own would change that. */
  needsKey: boolean;
  reading: boolean;
}

const useStock = create<Stock>(() => ({ presenters: [], next: 0, refusal: null, needsKey: false, reading: false }));

async function readMore(): Promise<void> {
  const { next, reading } = useStock.getState();
  if (reading || next === null) return;
  useStock.setState({ reading: true, refusal: null, needsKey: false });
  const answer = await desktop.presenters
    .list(next)
    .catch((failure: unknown) => ({ at: 'refused' as const, need: undefined, message: failureSentence(failure) }));
  if (answer.at === 'refused')
    return useStock.setState({ reading: false, refusal: answer.message, needsKey: answer.need === 'key' });
  useStock.setState(({ presenters }) => ({
    ...{ presenters: [...presenters, ...answer.value], next: answer.next ?? null, reading: false },
  }));
}

/** Who can speak a script: the person's own avatars, and those that the service has for everybody. */
export function usePresenters(wanted: boolean) {
  const own = avatarsIn(useOwnAvatars((state) => state.answer)).filter(({ state }) => state === 'ready');
  const stock = useStock();
  useEffect(() => {
    if (wanted && useStock.getState().presenters.length === 0) void readMore();
  }, [wanted]);
  const all: { label: string; avatars: readonly Person[] }[] = [
    { label: 'Yours', avatars: own },
    { label: 'Zentrik’s', avatars: stock.presenters },
  ];
  return { ...stock, sources: all.filter(({ avatars }) => avatars.length > 0), more: () => void readMore() };
}

const pictures = new Map<string, Promise<string | null>>();

/** Their face, or how they look in one of their looks. */
export function useFace(id: string, look?: string): string | null {
  const [face, setFace] = useState<string | null>(null);
  useEffect(() => {
    let isGone = false;
    const key = look ?? id;
    const known = pictures.get(key) ?? (look ? desktop.avatarLooks.picture(look) : desktop.presenters.picture(id));
    pictures.set(key, known);
    known.then(
      (picture) => isGone || setFace(picture),
      () => pictures.delete(key),
    );
    return () => void (isGone = true);
  }, [id, look]);
  return face;
}

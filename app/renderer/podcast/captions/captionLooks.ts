import type { CaptionLook } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import { speakerCaptionStyles, usualCaptionStyle } from '@vantora/studio-contracts/podcast/speakerCaptions.data.ts';
import type { EpisodeCaptions } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { create } from 'zustand';
import { useEffect } from 'react';

/** Whoever waits longer chooses by name. Milliseconds. */
const LONGEST_WAIT = 5_000;

/** Stands in for a library that does not answer. */
const byName = Object.entries(speakerCaptionStyles).map(([id, title]): CaptionLook => ({
  ...{ id, title, looks: '', tags: [], facets: {}, picture: null },
  own: { text: '#ffffff', highlight: '#ffffff', font: 'Inter' },
}));

const useLooks = create<{ looks: readonly CaptionLook[]; at: 'none' | 'loading' | 'there' }>(() => ({
  looks: [],
  at: 'none',
}));

async function load(): Promise<void> {
  if (useLooks.getState().at !== 'none') return;
  useLooks.setState({ at: 'loading' });
  // A later opening tries again.
  const fail = () => useLooks.setState(({ looks }) => ({ at: 'none', looks: looks.length > 0 ? looks : byName }));
  const timer = setTimeout(fail, LONGEST_WAIT);
  try {
    const { entries } = await desktop.captions.library();
    if (entries.length > 0) useLooks.setState({ looks: entries, at: 'there' });
    else fail();
  } catch (failure) {
    console.warn('[podcast] no caption looks:', failure);
    fail();
  } finally {
    clearTimeout(timer);
  }
}

/** All looks that captions can have; none before the library has answered. */
export function useCaptionLooks(): readonly CaptionLook[] {
  useEffect(() => void load(), []);
  return useLooks(({ looks }) => looks);
}

/** A look with one colour takes one; the other ones mark the word that is said. */
export const hasHighlight = ({ own }: CaptionLook): boolean => own.highlight.toLowerCase() !== own.text.toLowerCase();

/** The colours of words in this look, where `picked` go over its own. */
export function coloursIn(look: CaptionLook | undefined, picked: Omit<EpisodeCaptions, 'style'> = {}) {
  const { highlight, text } = look?.own ?? { text: '#ffffff', highlight: '#ffffff' };
  if (look && hasHighlight(look)) return { text: picked.text ?? text, highlight: picked.highlight ?? highlight };
  const one = picked.text ?? picked.highlight ?? text;
  return { text: one, highlight: one };
}

export const episodeCaptions = (pick: EpisodeCaptions | null | undefined): EpisodeCaptions =>
  pick ?? { style: usualCaptionStyle };

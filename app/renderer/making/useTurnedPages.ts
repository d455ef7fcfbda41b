import { useEffect, useEffectEvent, useRef } from 'react';
import type { VoiceList } from './useVoices.ts';

/** Pages that a search may turn by itself, and after which pause in the typing. */
const mostTurned = 4;
const pauseMs = 400;
const enough = 4;

/** Whether a voice is meant by these words: they begin words of its name, or of what is known of it. */
export function voiceMatcher(words: string) {
  const parts = words.toLowerCase().split(/\s+/).filter(Boolean);
  return ({ gender, language, name }: { name: string; gender?: unknown; language?: unknown }): boolean => {
    const told = [name, gender, language].filter((fact) => typeof fact === 'string').join(' ');
    const facts = told.toLowerCase().split(/[\s()]+/);
    return parts.every((part) => facts.some((fact) => fact.startsWith(part)));
  };
}

/** Reads on in the voices that everybody has while a search finds next to nothing. Answers which list goes on. */
export function useTurnedPages({ known, more }: VoiceList, words: string, found: number): string | undefined {
  const turned = useRef({ words: '', pages: 0 });
  const next = ['public', 'library'].find((type) => known?.next[type]);
  const isSparse = words.trim() !== '' && found < enough && next !== undefined;
  const turnPage = useEffectEvent(() => {
    turned.current.pages += 1;
    if (next) void more(next);
  });
  const read = known?.voices.length ?? 0;
  useEffect(() => {
    if (turned.current.words !== words) turned.current = { words, pages: 0 };
    if (!isSparse || turned.current.pages >= mostTurned) return;
    const timer = setTimeout(() => turnPage(), pauseMs);
    return () => clearTimeout(timer);
    // Looked at anew with each page that has come.
  }, [read, isSparse, words]);
  return next;
}

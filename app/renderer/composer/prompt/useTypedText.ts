import { useEffect, useState } from 'react';
import { reducedMotion } from '../../frame/motionPreference.ts';

const BEFORE = 150;

/** A text is typed once; whoever comes back finds it there. */
const typed = new Set<string>();

/** As much of it as has been typed so far, as if by a hand; all of it unless it `isTyped`. */
export function useTypedText(text: string, isTyped: boolean): string {
  const [typedLength, setLength] = useState(() => (typed.has(text) || reducedMotion() ? text.length : 0));
  const length = isTyped ? typedLength : text.length;
  useEffect(() => {
    if (isTyped && length >= text.length) typed.add(text);
    if (length >= text.length) return undefined;
    const next = Math.min(text.length, length + 2 + Math.floor(Math.random() * 3));
    const timer = setTimeout(setLength, length === 0 ? BEFORE : pauseAfter(text[length - 1]!), next);
    return () => clearTimeout(timer);
  }, [isTyped, length, text]);
  return text.slice(0, length);
}

/** Milliseconds. */
function pauseAfter(letter: string): number {
  if (letter === '.' || letter === ',') return 110 + Math.random() * 60;
  return letter === ' ' && Math.random() < 0.3 ? 40 + Math.random() * 40 : 12 + Math.random() * 16;
}

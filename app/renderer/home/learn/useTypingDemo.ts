import { useEffect, useRef, useState } from 'react';
import { useMotionPreference } from '../../frame/motionPreference.ts';

type Beat = 'typing' | 'pressed' | 'sent';

/** Milliseconds. */
const letterMs = 42;
const restMs = 900;
const pressMs = 180;
const clearMs = 1_400;

/** The next step of a demo, and how long the present one lasts before it. `typed` counts as the text's length does. */
export function demoStep(text: string, { beat, typed }: { beat: Beat; typed: number }) {
  if (beat === 'pressed') return { after: pressMs, next: { beat: 'sent' as const, typed } };
  if (beat === 'sent') return { after: clearMs, next: { beat: 'typing' as const, typed: 0 } };
  if (typed >= text.length) return { after: restMs, next: { beat: 'pressed' as const, typed } };
  const letter = text.codePointAt(typed)! > 0xffff ? 2 : 1;
  return { after: letterMs, next: { beat, typed: typed + letter } };
}

/** Types a text, sends it and begins again, for as long as somebody can see it. `ref` goes to what shows it. */
export function useTypingDemo<Place extends HTMLElement>(text: string) {
  const ref = useRef<Place>(null);
  const still = useMotionPreference() === 'still';
  const [seen, setSeen] = useState(false);
  const [state, setState] = useState<{ beat: Beat; typed: number }>({ beat: 'typing', typed: 0 });

  useEffect(() => {
    let inView = false;
    const look = () => setSeen(inView && document.visibilityState === 'visible');
    const observer = new IntersectionObserver(([entry]) => {
      inView = entry!.isIntersecting;
      look();
    });
    observer.observe(ref.current!);
    document.addEventListener('visibilitychange', look);
    return () => {
      observer.disconnect();
      document.removeEventListener('visibilitychange', look);
    };
  }, []);
  useEffect(() => {
    if (still || !seen) return undefined;
    const { after, next } = demoStep(text, state);
    const timer = setTimeout(setState, after, next);
    return () => clearTimeout(timer);
  }, [seen, state, still, text]);

  return { ref, still, ...(still ? { beat: 'typing' as const, typed: text.length } : state) };
}

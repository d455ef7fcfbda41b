import { COMPOSITION_SCRIPT_ERROR_PREFIX, SCENE_CALLBACK_ERROR_PREFIX } from '@vantora/core/marks.ts';

const mostFailures = 3;
const longestWords = 160;

/** The film goes on when one of its scripts fails, and what that should have moved stands still. Answers the first failures. */
export function hearFailures(): () => string[] {
  const heard = new Set<string>();
  const hear = (failure: unknown) => {
    const words = failure instanceof Error ? failure.message : String(failure);
    if (heard.size < mostFailures) heard.add(words.split('\n')[0]!.slice(0, longestWords));
  };
  addEventListener('error', ({ error }) => error && hear(error));
  // Scenes and callbacks are guarded, and their guards write to the console.
  const write = console.error;
  console.error = (...words: unknown[]) => {
    write.apply(console, words);
    const first = typeof words[0] === 'string' ? words[0] : '';
    if (first.startsWith(COMPOSITION_SCRIPT_ERROR_PREFIX) || first.startsWith(SCENE_CALLBACK_ERROR_PREFIX))
      hear(words.at(-1));
  };
  return () => [...heard];
}

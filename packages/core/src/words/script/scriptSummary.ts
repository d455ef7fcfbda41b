/*
 * Counts the cuts and silences in a film's words and joins them with the change in length into one
 * line, leaving out each part that is zero.
 */
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { ScriptBlock } from '@vantora/studio-contracts/words/script.ts';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';

/** What word edits have made of the film; empty where there are none. `seconds`: by how much it is shorter. */
export function scriptSummary(blocks: readonly Pick<ScriptBlock, 'words'>[], seconds: Seconds): string {
  // A word counts only where the one before it in its block does not match: cut, cut, kept, cut
  // makes 2. A run that goes on into the next block counts again there.
  const runs = (is: (word: ScriptWord) => boolean) =>
    blocks.reduce(
      (sum, { words }) => sum + words.filter((word, at) => is(word) && !(at > 0 && is(words[at - 1]!))).length,
      0,
    );
  const [cuts, silenced] = [runs(({ cut }) => cut), runs((word) => word.silenced)];
  const isSame = Math.abs(seconds) < 0.05;
  const silence = silenced > 0 ? `${silenced} silenced` : '';
  if (cuts === 0 && isSame) return silence && `${silence}, video length unchanged`;
  const length = isSame ? '' : `${durationText(Math.abs(seconds))} ${seconds > 0 ? 'shorter' : 'longer'}`;
  return [cuts > 0 && `${cuts} ${cuts === 1 ? 'cut' : 'cuts'}`, silence, length].filter(Boolean).join(', ');
}

export function durationText(seconds: Seconds): string {
  // From 9.95 on, one decimal would print "10.0", so whole seconds take over. Rounding comes
  // before the split into minutes: 59.6 gives "1:00", not "60 s".
  if (seconds < 9.95) return `${seconds.toFixed(1)} s`;
  const whole = Math.round(seconds);
  return whole < 60 ? `${whole} s` : `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}

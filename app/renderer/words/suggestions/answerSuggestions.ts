import type { SuggestedCut } from '@vantora/studio-contracts/bridge/areas/script.ts';
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { ScriptBlock } from '@vantora/studio-contracts/words/script.ts';
import { SNAP_S } from '@vantora/studio-contracts/words/wordTime.ts';
import { projectChat } from '../../composer/projectChat.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { noteError } from '../../frame/reports.ts';
import type { Film } from '../../studio/film.ts';
import { useSideColumn } from '../../studio/layout/sideColumn.ts';
import { scriptOf } from '../filmScript.ts';
import { wordTarget, type WordTarget } from '../stageWords.ts';

/** The main process waits three seconds for an answer. */
const LONGEST_READ = 2_500;

/** Each use of the words that the film still plays; a named take is that one alone. */
function targetsOf(blocks: readonly ScriptBlock[], { src, from, to, take }: SuggestedCut): WordTarget[] {
  return blocks.flatMap((block) => {
    if (block.src !== src || (take !== undefined && block.family !== take)) return [];
    const words = block.words.filter(
      ({ cut, source }) => !cut && source.start >= from - SNAP_S && source.end <= to + SNAP_S,
    );
    return (words.length > 0 && wordTarget(words, block)) || [];
  });
}

/** An agent suggests cuts of the open film: they wait for the person's word, also while the Script is closed. */
export function answerSuggestions(film: Film): () => void {
  async function answer(suggestions: SuggestedCut[]): Promise<{ ok: boolean; reason?: string }> {
    const blocks = await scriptOf(film).read(LONGEST_READ);
    if (!blocks) return { ok: false };
    const targets = suggestions.map((one) => ({ ...one, found: targetsOf(blocks, one) }));
    const gone = targets.find(({ found }) => found.length === 0);
    if (gone)
      return {
        ok: false,
        reason: `The open Script no longer plays "${gone.text}" (${gone.src}), so nothing was suggested.`,
      };
    const rows = targets.flatMap(({ found, why }) =>
      found.map((target): EditRow => ({
        // The same words are suggested once, however often an agent does.
        id: `suggested ${target.src} ${target.from} ${target.to} ${target.take}`,
        label: target.text,
        instruction: '',
        target,
        words: { action: 'cut' },
        suggested: { why },
      })),
    );
    projectChat(film.path).rows.add(rows);
    if (useSideColumn.getState().open !== 'script')
      noticeChannel('agent').showNotice(
        rows.length === 1 ? 'Your agent suggests a cut.' : `Your agent suggests ${rows.length} cuts.`,
        'info',
        {
          label: 'Show in the Script',
          run(dismiss) {
            useSideColumn.setState({ open: 'script' });
            dismiss(); // it would lie over what it leads to
          },
        },
      );
    return { ok: true };
  }
  return desktop.script.onSuggest(({ id, project, suggestions }) => {
    if (project !== film.path) return;
    answer(suggestions).then(
      (answered) => desktop.script.suggested({ id, ...answered }),
      (failure: unknown) => {
        noteError(failure, 'script');
        desktop.script.suggested({ id, ok: false });
      },
    );
  });
}

/*
 * Offers a way out when nothing passes, as a sentence or as a button at the foot of the panel.
 * Both ask bestRemoval first and fall back to clearing the words only if lifting no single pick
 * would help. The numbers shown are counted beforehand, from the same view and picks that the
 * click then changes.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import type { FilterLineProps } from './AppliedFilters.tsx';
import { bestRemoval, labelOf, without } from './wallView.ts';

interface NoMatchesProps extends FilterLineProps {
  /** Missing where nobody can search. */
  onClearWords?: (() => void) | undefined;
}

/** Nothing passes: says so, with the one change that would bring something back. */
export function NoMatchesLine({ onClearWords, onPicks, picks, view }: NoMatchesProps) {
  // Counted with the words still in force, whereas `wordless` below is counted with all picks in
  // force. This line does not check view.count itself; that is up to whoever renders it.
  const best = bestRemoval(view, picks);
  return (
    <p role="status" className="text-body text-ink-2">
      Nothing matches these words and filters.{' '}
      {best ? (
        <TextButton onClick={() => onPicks(without(picks, best.condition))}>
          Remove “{labelOf(best.condition)}” to see {best.count.toLocaleString('en-US')}.
        </TextButton>
      ) : (
        onClearWords &&
        view.wordless > 0 && <TextButton onClick={onClearWords}>Clear the words to see {view.wordless}.</TextButton>
      )}
    </p>
  );
}

/** The same at the foot of the panel with all filters. */
export function FilterFooter({ onClearWords, onPicks, picks, view }: NoMatchesProps) {
  // The panel renders the footer whenever it is open, so the check is made here. With no ideas at
  // all there is nothing to bring back.
  if (view.count > 0 || view.everything.length === 0) return null;
  const best = bestRemoval(view, picks);
  const change = best
    ? {
        words: `Remove ${best.condition.out ? 'without ' : ''}${best.condition.value}`,
        count: best.count,
        // Takes out this one value; other values of the same facet stay picked.
        run: () => onPicks(without(picks, best.condition)),
      }
    : onClearWords && view.wordless > 0 && { words: 'Clear the words', count: view.wordless, run: onClearWords };
  if (!change) return null;
  return (
    <Button kind="line" size="home" className="w-full flex-none" onClick={change.run}>
      <span className="truncate">{change.words}</span>
      <span className="figures text-tool text-ink-3">{change.count.toLocaleString('en-US')}</span>
    </Button>
  );
}

/*
 * Opens the lessons, through a hook that answers either a function or nothing, and a button for
 * the feed that is drawn only when there is a function.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { track } from '../../frame/reports.ts';
import { useAppParts } from '../../frame/screens/AppPartsContext.ts';

/** Leads to the lessons; nothing where the app has none. */
export function useStepByStep() {
  const { homePages } = useAppParts();
  if (!homePages.academy) return undefined;
  // `from` goes into the report alone; the page that opens is the same for each caller.
  return (from: 'feed' | 'banner') => {
    track(`step_by_step_opened:${from}`);
    void navigateTo({ kind: 'academy' });
  };
}

/**
 * Where the hook answers undefined, so does this, and React draws nothing.
 */
export function StepByStep() {
  const openLessons = useStepByStep();
  return (
    openLessons && (
      <button
        type="button"
        title="New to this? Take the step by step"
        onClick={() => openLessons('feed')}
        className="flex min-w-0 items-center gap-1 rounded-control text-read text-ink-2 transition-colors hover:text-ink"
      >
        <span className="truncate">
          New to this? <b className="font-strong">Take the step by step</b>
        </span>
        <Icon name="chevronRight" size={13} />
      </button>
    )
  );
}

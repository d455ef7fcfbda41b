import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { FilterButton } from './narrow/FilterButton.tsx';
import { useStepByStep } from './useStepByStep.ts';

export function FeedHead() {
  const openLessons = useStepByStep();
  return (
    <div data-riff-head className="mb-2.5 flex h-8 items-center gap-4">
      <h2 className="text-body font-strong">Inspiration</h2>
      {openLessons && (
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
      )}
      <span className="ml-auto flex">
        <FilterButton />
      </span>
    </div>
  );
}

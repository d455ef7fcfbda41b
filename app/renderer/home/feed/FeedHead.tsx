import { FilterButton } from './narrow/FilterButton.tsx';
import { StepByStep } from './StepByStep.tsx';

export function FeedHead() {
  return (
    <div data-riff-head className="mb-2.5 flex h-8 items-center gap-4">
      <h2 className="text-body font-strong">Inspiration</h2>
      <StepByStep />
      <span className="ml-auto flex">
        <FilterButton />
      </span>
    </div>
  );
}

/** The same beside the tabs of Home's column, where there is less room. */
export function FeedTools() {
  return (
    <>
      <span className="contents max-[1250px]:hidden">
        <StepByStep />
      </span>
      <FilterButton />
    </>
  );
}

/*
 * Lets the person add a logo to the project and says where it was put or why that failed.
 * `desktop.lessons.chooseLogo` does the choosing; what it placed is remembered in this component
 * only, so a sheet opened anew offers both buttons again.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useRef, useState } from 'react';
import { useHere } from '../useLesson.ts';

/** The person's own logo, or a sample of one. A page in a browser cannot ask for a file of this computer. */
export function OwnLogo() {
  const { project } = useHere();
  const [added, setAdded] = useState<ProjectPath>();
  const [problem, setProblem] = useState<string>();
  const first = useRef<HTMLButtonElement>(null);
  // Stands after the hooks, since React needs them called in the same order on each render.
  if (!('chooseLogo' in desktop.lessons)) return null;
  async function choose(sample: boolean) {
    setProblem(undefined);
    try {
      const placed = await desktop.lessons.chooseLogo(project, sample);
      // Null means that nothing was placed, so a logo added before stays shown.
      if (placed === null) return;
      setAdded(placed);
      // The button for the sample goes.
      first.current?.focus();
    } catch (failure) {
      // A thrown value that is no Error has no message to rely on, hence the fixed sentence.
      setProblem(failure instanceof Error ? failure.message : 'Could not add that logo.');
    }
  }
  return (
    <section aria-label="Your logo" className="grid justify-items-start gap-1.5">
      <h4 className="font-strong text-ink">Your logo</h4>
      <div className="flex flex-wrap gap-1">
        <Button ref={first} size="tool" kind="line" onClick={() => void choose(false)}>
          {added ? 'Choose a different logo' : 'Choose your logo'}
        </Button>
        {!added && (
          <Button size="tool" onClick={() => void choose(true)}>
            I don't have one: use a sample
          </Button>
        )}
      </div>
      {added && <p role="status">Added as {added}.</p>}
      {problem && (
        <p role="alert" className="text-failed">
          {problem}
        </p>
      )}
    </section>
  );
}

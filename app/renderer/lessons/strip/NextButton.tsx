/*
 * Picks one button for the way on, by the first case that fits: the check while that step is shut,
 * the next layer once the present one is built, and otherwise the next step.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { requestLessonChecks } from '../checks/lessonChecks.ts';
import { nextOpens } from '../lessonSteps.ts';
import { useHere } from '../useLesson.ts';
import { goToNextLayer, goToStep } from './goToStep.ts';

/** The way on while the person makes something. */
export function NextButton({ describedBy }: { describedBy: string }) {
  const here = useHere();
  const { at, built, checking, layer, lesson, project, results, step, steps } = here;
  const isOpen = nextOpens(step.id, here);
  const nextLayer = lesson.makeIt.layers?.[layer + 1];
  const next = steps[at + 1];
  if (step.id === 'check' && !isOpen) {
    // Once something is to be mended, sending that comes first.
    return (
      <Button kind={results ? 'line' : 'go'} busy={checking} onClick={() => requestLessonChecks(project, lesson, true)}>
        {checking ? 'Checking…' : 'Check my piece'}
      </Button>
    );
  }
  // Layers come before the next step. With two layers and layer 0 built, nextLayer is the second
  // and this returns even if nextOpens says yes; at layer 1 there is none left, and the button
  // below takes over.
  if (step.id === 'make' && built && nextLayer) {
    return (
      <Button kind="go" onClick={() => void goToNextLayer(here)}>
        Next layer: {nextLayer.title} ›
      </Button>
    );
  }
  if (!next) return null;
  return (
    <Button
      kind={isOpen ? 'go' : 'line'}
      disabled={!isOpen}
      aria-describedby={describedBy}
      onClick={() => void goToStep(here, at + 1)}
    >
      Next: {next.label} ›
    </Button>
  );
}

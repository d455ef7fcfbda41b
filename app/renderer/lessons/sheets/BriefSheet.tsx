/*
 * Shows what the lesson asks for: the request of the current layer, the intro, the logo picker and
 * the facts of the brief. All of it comes from `useHere`, and `built` decides the order: it moves
 * the request from the top to the bottom, and the advice on what to look at from the end of the
 * facts to their start.
 */
import type { Lesson } from '@vantora/studio-contracts/lessons/lesson.ts';
import { PlainList } from '../steps/PlainList.tsx';
import { ReadFirst } from '../steps/ReadFirst.tsx';
import { useHere } from '../useLesson.ts';
import { OwnLogo } from './OwnLogo.tsx';
import { TryIt } from './TryIt.tsx';

/**
 * The order of the keys is the order of the rows; a key that the brief leaves empty gets no row.
 */
const labels: Record<keyof Lesson['makeIt']['brief'], string> = {
  what: 'You will make',
  length: 'Length',
  shape: 'Shape',
  words: 'Words',
  look: 'Look',
  sound: 'Sound',
};

/** What to make. Before it is built the request comes first; afterwards, what to look at. */
export function BriefSheet() {
  const { built, layer, lesson } = useHere();
  const { intro, makeIt, ownIt, traps = [], unaided } = lesson;
  // Undefined for a lesson without layers, which then shows no layer title, request or `lookAt`.
  const current = makeIt.layers?.[layer];
  const lookAt = current && <Fact label="Look at">{current.lookAt}</Fact>;
  return (
    <div className="grid gap-3.5">
      {current && <h4 className="-mb-2 font-strong text-ink">{current.title}</h4>}
      {current && !built && <TryIt layer={current} />}
      {intro && <ReadFirst intro={intro} />}
      {ownIt && <OwnLogo />}
      <dl className="grid grid-cols-[92px_1fr] gap-x-2.5 gap-y-1.5">
        {built && lookAt}
        {(Object.keys(labels) as (keyof typeof labels)[]).map(
          (key) =>
            makeIt.brief[key] && (
              <Fact key={key} label={labels[key]}>
                {makeIt.brief[key]}
              </Fact>
            ),
        )}
        {!built && lookAt}
      </dl>
      {current && built && <TryIt layer={current} />}
      {traps.length > 0 && !unaided && <PlainList title="If something goes wrong" lines={traps} />}
    </div>
  );
}

function Fact({ children, label }: { label: string; children: string | undefined }) {
  return (
    <>
      <dt className="text-ink-3">{label}</dt>
      <dd className="text-ink">{children}</dd>
    </>
  );
}

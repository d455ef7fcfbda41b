/*
 * Draws a prompt whose blanks are select boxes and saves each choice in the session's quiz. After
 * a save it asks `requestOf` for the request; only when there is one does it go into the message
 * box, which then gets the focus.
 */
import { Select } from '@vantora/kit/controls/Select.tsx';
import { Fragment } from 'react';
import { focusComposer } from '../../composer/draft/inlineComposer.ts';
import { placeHere, requestOf } from '../lessonPrompts.ts';
import { saveLessonSession } from '../lessonSession.ts';
import { filledSlots, slotKey } from '../lessonSteps.ts';
import { useHere } from '../useLesson.ts';

/** A request with blanks. With the last of them filled it stands in the message box. */
export function FillSheet() {
  const here = useHere();
  const { lesson, project, session } = here;
  const fillIt = lesson.fillIt;
  if (!fillIt) return null;
  const { slots, text } = fillIt;
  async function fill(place: number, choice: number) {
    const saved = await saveLessonSession(project, { quiz: { [slotKey(place)]: choice } });
    // Built from the session that the save gives back, as `session` from this render does not hold
    // the new choice yet.
    const request = saved && requestOf(lesson, saved);
    if (!request) return;
    placeHere(here, request);
    focusComposer();
  }
  return (
    <div className="grid gap-2.5">
      <p className="text-body leading-[28px]! whitespace-pre-line text-ink">
        {text.split(/\{([^{}]+)\}/).map((piece, at) => {
          // The pattern has one group, so `split` puts the names at the odd places: 'A {x} B'
          // gives 'A ', 'x', ' B'.
          if (at % 2 === 0) return <Fragment key={at}>{piece}</Fragment>;
          // The answer is kept under the slot's index in `slots`, not its place in the text. A
          // name that no slot has gives -1 and is shown with its braces.
          const place = slots.findIndex(({ name }) => name === piece);
          const slot = slots[place];
          if (!slot) return <Fragment key={at}>{`{${piece}}`}</Fragment>;
          return (
            <span key={at} className="inline-block rounded-control bg-sunk align-baseline">
              <Select
                bare
                label={slot.label}
                placeholder={slot.label}
                value={String(session.quiz[slotKey(place)] ?? '')}
                options={slot.options.map((label, choice) => ({ value: String(choice), label }))}
                onChange={(choice) => void fill(place, Number(choice))}
              />
            </span>
          );
        })}
      </p>
      <p className="figures text-ink-3">
        {filledSlots(lesson, session)} of {slots.length} chosen
      </p>
    </div>
  );
}

/*
 * Asks one multiple-choice question and tells what the chosen answer was worth. A click is
 * reported and saved to the session under a key made from the kind of question and its place. The
 * pick is then read back from the session, so the marks and the verdict show what is stored, and
 * they are there again when the question is next shown.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { LessonQuestion } from '@vantora/studio-contracts/lessons/lesson.ts';
import { saveLessonSession } from '../lessonSession.ts';
import { questionKey, type QuestionItem } from '../lessonSteps.ts';
import { tellLesson } from '../tellLesson.ts';
import { useHere } from '../useLesson.ts';

interface QuestionProps {
  question: LessonQuestion;
  item: QuestionItem;
  /** Its place among the questions of its kind. */
  n: number;
}

/** One question. A wrong answer says so and leaves the others to be tried. */
export function Question({ item, n, question }: QuestionProps) {
  const { lesson, project, session } = useHere();
  const { answer, ask, options } = question;
  const key = questionKey(item, n);
  const pick = session.quiz[key];
  function choose(choice: number) {
    // The right answer closes the question. Pressing the same wrong option again is neither
    // reported nor saved.
    if (pick === answer || pick === choice) return;
    // `first_try` holds only for a right choice with nothing picked before. With answer 1, picking
    // 2 and then 1 reports false both times.
    tellLesson('item_attempt', {
      lesson: lesson.id,
      item,
      n,
      pick: choice,
      first_try: choice === answer && pick === undefined,
    });
    void saveLessonSession(project, { quiz: { [key]: choice } });
  }
  return (
    <section aria-label={ask} data-question={key}>
      <h4 className="mb-1.5 font-strong text-ink">{ask}</h4>
      <div className="grid gap-1">
        {options.map((option, place) => {
          // Only the picked option gets a mark. With answer 1 and pick 2, option 2 is a miss and
          // option 1 stays plain, so the solution is not given away.
          const state = place !== pick ? undefined : pick === answer ? 'right' : 'miss';
          return (
            <button
              key={option}
              type="button"
              aria-pressed={place === pick}
              data-answer={state}
              onClick={() => choose(place)}
              className="flex min-h-row items-center gap-2 rounded-control bg-sunk px-2.5 py-1.5 text-left text-tool font-[520] text-ink transition-colors hover:inset-ring hover:inset-ring-line-strong data-[answer=miss]:text-ink-3 data-[answer=right]:bg-accent-soft data-[answer=right]:text-accent-ink"
            >
              <span className="flex-1">{option}</span>
              {state && (
                <Icon
                  name={state === 'right' ? 'check' : 'close'}
                  size={14}
                  className={state === 'miss' ? 'text-failed' : ''}
                />
              )}
            </button>
          );
        })}
      </div>
      <ChoiceVerdict key={pick} question={question} pick={pick} />
    </section>
  );
}

/** What the answer was worth. */
function ChoiceVerdict({ pick, question }: { question: LessonQuestion; pick: number | undefined }) {
  if (pick === undefined) return null;
  const { answer, explain, misses } = question;
  // `misses` is read by the place of the picked option. If it has no entry there, the general
  // sentence stands alone, and a right answer without an explanation shows nothing.
  const words =
    pick === answer ? explain : ['Not quite yet. Give it another try.', misses?.[pick]].filter(Boolean).join(' ');
  return (
    words && (
      <p role="status" className="mt-2 text-tool text-ink-2">
        {words}
      </p>
    )
  );
}

/*
 * Builds the steps in which the person looks at clips and answers questions about them. SeeStep
 * compares clips and then opens the practice, WordsStep shows the terms and their quiz, and
 * LookStep puts both in one step. They keep no state of their own: answers reach the session
 * through Question, and SeeStep reads them there.
 */
import { isAnswered } from '../lessonSteps.ts';
import { useHere } from '../useLesson.ts';
import { LessonVisual } from './LessonVisual.tsx';
import { Practice } from './Practice.tsx';
import { Question } from './Question.tsx';

/** Two clips and what makes the difference between them; then clips to find the fault in. */
export function SeeStep() {
  const { lesson, session } = useHere();
  const { fixIt, practiceOnly, seeIt } = lesson;
  // The practice stays away until the comparison's question is answered. It has nothing to wait
  // for if the lesson has no comparison or is practice only.
  const isNext = practiceOnly || !seeIt || isAnswered('predict', [seeIt], session);
  return (
    <div className="grid gap-5">
      {seeIt && (
        <div className="grid gap-3">
          <div className="grid grid-cols-2 gap-2">
            {seeIt.clips.map((clip) => (
              <div key={clip.label} className="grid gap-1">
                <LessonVisual visual={clip} />
                <b className="text-tool font-strong">{clip.label}</b>
              </div>
            ))}
          </div>
          <Question question={seeIt} item="predict" n={0} />
        </div>
      )}
      {fixIt && isNext && <Practice />}
    </div>
  );
}

/**
 * An answer is stored by the question's place in the quiz, so a new order would attach saved
 * answers to other questions.
 */
export function WordsStep() {
  const { look, nameIt } = useHere().lesson;
  return (
    <div className="grid gap-4">
      {look && <LessonVisual visual={look} />}
      {nameIt && (
        <dl className="grid gap-2.5">
          {nameIt.terms.map(({ plain, tag, visual }) => (
            <div key={tag} className="flex items-start gap-2.5">
              {visual && <LessonVisual size="row" visual={visual} />}
              <div>
                <dt className="font-strong text-ink">{tag}</dt>
                <dd>{plain}</dd>
              </div>
            </div>
          ))}
        </dl>
      )}
      {nameIt?.quiz.map((question, n) => (
        <Question key={question.ask} question={question} item="word" n={n} />
      ))}
    </div>
  );
}

/** A shot, the words for it, and what to see in it. */
export function LookStep() {
  const { fixIt, seeIt } = useHere().lesson;
  return (
    <div className="grid gap-5">
      <WordsStep />
      {(seeIt ?? fixIt) && <SeeStep />}
    </div>
  );
}

/*
 * Offers the wordings of one request as buttons and puts the chosen one into the project's message
 * box. The choice lives in the session, so the pressed button follows what was saved and not the
 * click. The storyboard is a list of timed lines, while the other two wordings are quoted as they
 * are.
 */
import { lessonRungs, type LessonRung } from '@vantora/studio-contracts/lessons/lessonSession.ts';
import { placePrompt, promptOfRung } from '../lessonPrompts.ts';
import { saveLessonSession } from '../lessonSession.ts';
import { useHere } from '../useLesson.ts';

const names: Record<LessonRung, string> = { vibe: 'Vibe', vocabulary: 'Vocabulary', storyboard: 'Storyboard' };

/** Three ways to ask for the same shot. The one that is chosen waits in the message box. */
export function AskItStep() {
  const { lesson, project, session } = useHere();
  const askIt = lesson.askIt!;
  async function choose(rung: LessonRung) {
    // The box is filled only after a successful save, so a failed one leaves the earlier prompt in
    // place.
    if (await saveLessonSession(project, { rung })) placePrompt(project, promptOfRung(askIt, rung));
  }
  return (
    <div className="grid gap-2">
      {lessonRungs.map((rung) => (
        <button
          key={rung}
          type="button"
          data-rung={rung}
          aria-pressed={session.rung === rung}
          onClick={() => void choose(rung)}
          className="rounded-panel bg-hover px-3 py-2.5 text-left text-ink-2 transition-colors hover:bg-press aria-pressed:bg-raised aria-pressed:inset-ring-2 aria-pressed:inset-ring-ink"
        >
          <b className="block font-strong text-ink">{names[rung]}</b>
          {rung === 'storyboard'
            ? askIt.storyboard.map((line) => <StoryboardLine key={line} line={line} />)
            : `“${askIt[rung]}”`}
        </button>
      ))}
    </div>
  );
}

/** "0–2 s: the door opens" */
function StoryboardLine({ line }: { line: string }) {
  // "0–2 s: the door opens" gives "0–2 s" and "the door opens". A line with no such time in front
  // keeps all its text as words, beside an empty time.
  const [, time, words] = /^([\d\s:.,–-]+s?)\s*:\s+(.*)$/s.exec(line) ?? [undefined, '', line];
  return (
    <span className="grid grid-cols-[66px_1fr]">
      <span className="figures whitespace-nowrap text-ink-3">{time}</span>
      <span>{words}</span>
    </span>
  );
}

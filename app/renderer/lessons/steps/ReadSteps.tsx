/*
 * Holds the opening steps of a lesson: one to read, with the film on request, and one to watch,
 * with the film at once. Both list the film's key points below it, so the content is there without
 * playing it. The reading step may also offer a way straight to the last of several connected
 * lessons.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useState } from 'react';
import { useLessons } from '../lessonList.ts';
import { startLesson } from '../startLesson.ts';
import { tellLesson } from '../tellLesson.ts';
import { useHere } from '../useLesson.ts';
import { ExplainerPlayer } from './ExplainerPlayer.tsx';
import { PlainList } from './PlainList.tsx';
import { ReadFirst } from './ReadFirst.tsx';

export function ReadStep() {
  const { explainer, id, intro } = useHere().lesson;
  // The player is mounted only after the press, so its autoplay answers that press, unless the
  // person prefers stillness.
  const [isWatching, setWatching] = useState(false);
  return (
    <div className="grid justify-items-start gap-4">
      {explainer &&
        (isWatching ? (
          <ExplainerPlayer explainer={explainer} />
        ) : (
          <Button kind="line" icon={<Icon name="play" size={13} />} onClick={() => setWatching(true)}>
            Watch how it works
          </Button>
        ))}
      {explainer && <PlainList data-recap title="The key points" lines={explainer.recap} />}
      <ReadFirst intro={intro!} />
      <SkipAhead lesson={id} />
    </div>
  );
}

/**
 * Relies on the lesson having an explainer, for the film as well as for the list.
 */
export function WatchStep() {
  const { explainer } = useHere().lesson;
  return (
    <div className="grid gap-3">
      <ExplainerPlayer explainer={explainer!} />
      <PlainList data-watch-recap lines={explainer!.recap} />
    </div>
  );
}

/** Of several lessons that lead up to the person's own piece, whoever knows the first takes the last. */
function SkipAhead({ lesson }: { lesson: string }) {
  const last = useLessons(({ path }) => {
    const entries = path?.stages.flatMap((stage) => stage.lessons);
    // Only an entry that begins with this lesson matches, so the later parts offer no skip.
    // Without a path the list is empty and no link appears.
    const parts = entries?.find((entry) => entry.parts[0] === lesson)?.parts ?? [];
    // Parts a, b and c give c. Two parts give nothing, since the last is then simply the next one.
    return parts.length >= 3 ? parts.at(-1) : undefined;
  });
  if (last === undefined) return null;
  function skip() {
    tellLesson('skip_ahead', { lesson, to: last });
    startLesson(last!).catch((failure: unknown) => console.warn('[lessons]', failure));
  }
  return <TextButton onClick={skip}>I know this, take me to my own</TextButton>;
}

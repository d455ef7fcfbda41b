/*
 * Shows the lessons about single shots as a grid of clip cards. Each card looks up its lesson's
 * moment in the library store for the picture, the clip and the name, so a card can be drawn
 * before the library has that moment and fills in when it comes. The button on a card hands the
 * lesson's id to `onStart`, and a failed start returns from the page as `error`.
 */
import type { Lesson } from '@vantora/studio-contracts/lessons/lesson.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { ClipCard } from '../feed/cards/ClipCard.tsx';
import { useLibrary } from '../feed/momentsStore.ts';

interface MomentLessonsProps {
  /**
   * Its length is also the number in the sentence above the grid. The page draws this section only
   * when there is at least one.
   */
  lessons: readonly Lesson[];
  /**
   * Null when there is nothing to tell; otherwise the sentence itself, read out as an alert.
   */
  error: string | null;
  onStart: (id: string) => void;
}

/** Lessons about one shot each. */
export function MomentLessons({ error, lessons, onStart }: MomentLessonsProps) {
  return (
    <section data-learn-moments aria-labelledby="learn-moments">
      <h3 id="learn-moments" className="text-body font-strong">
        Learn a moment
      </h3>
      <p className="text-read text-ink-2">
        Pick a shot you like and learn how to ask for it. {lessons.length} {lessons.length === 1 ? 'is' : 'are'} ready;
        the rest of the library is coming soon.
      </p>
      {error && (
        <p role="alert" className="mt-1 text-read text-failed">
          {error}
        </p>
      )}
      <div className="mt-3 grid grid-cols-[repeat(auto-fill,minmax(260px,1fr))] gap-x-3 gap-y-4">
        {lessons.map((lesson) => (
          <LessonCard key={lesson.id} lesson={lesson} onStart={onStart} />
        ))}
      </div>
    </section>
  );
}

function LessonCard({ lesson, onStart }: { lesson: Lesson; onStart: (id: string) => void }) {
  const { id, minutes, momentId, title } = lesson;
  // Undefined when no moment has this id. The selector answers the store's own object, so the card
  // renders again only when that object changes.
  const moment = useLibrary(({ moments }) => moments.find((one) => one.id === momentId));
  // `filter(Boolean)` drops what is missing before the join, so no dot is left over: 5 minutes and
  // the name "Slow push" give "5 min · Slow push", and 0 minutes give "Slow push" alone.
  const facts = [minutes && `${minutes} min`, moment?.name].filter(Boolean).join(' · ');
  // The title is drawn from the lesson, so the card can be read and started without its moment.
  return (
    <ClipCard
      id={id}
      still={moment?.still}
      clip={moment?.clip}
      shape={16 / 9}
      restAction
      action={
        <button
          type="button"
          data-learn-start={id}
          aria-label={`Learn ${title}`}
          onClick={() => onStart(id)}
          className="flex h-control items-center gap-1.5 rounded-pill bg-film px-3 text-tool font-strong text-on-film shadow-pop"
        >
          <Icon name="play" size={13} /> Learn
        </button>
      }
    >
      <p className="mx-0.5 mt-1.5 line-clamp-2 text-read">{title}</p>
      <p className="figures mx-0.5 truncate text-tool text-ink-3">{facts}</p>
    </ClipCard>
  );
}

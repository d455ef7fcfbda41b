/*
 * Renders what one build has brought: an optional film, the title, a line of facts, a summary and
 * the notes by group. ReleaseNotes takes the day from releaseDay, whose empty answer for an
 * unreadable date drops out of the line of facts, and hands a group to NoteList only if it has
 * notes.
 */
import type { ChangelogEntry } from '@vantora/studio-contracts/updates/updateStatus.ts';
import { dayOf } from '../../frame/relativeTime.ts';
import { filmOf, ReleaseFilm } from './ReleaseFilm.tsx';

/**
 * The keys are also the fields that are read from the entry, and their order is the order on the
 * page.
 */
const sections = { new: 'New', improved: 'Improved', fixed: 'Fixed' } as const;

/** "today", "19 Dec" */
export function releaseDay(date: string): string {
  // Noon without a zone is read as local time, so the day stays as written; a bare date would mean
  // midnight UTC, which is still the day before to the west of it.
  const then = Date.parse(`${date}T12:00`);
  if (Number.isNaN(then)) return '';
  return new Date(then).toDateString() === new Date().toDateString() ? 'today' : dayOf(then);
}

/** What one build has brought: its film, if it has one, and the words. */
export function ReleaseNotes({ entry, meta = '' }: { entry: ChangelogEntry; meta?: string }) {
  // `false` when the list is empty, so that the filter below drops it; ['b117', 'b118'] gives
  // "also b117, b118".
  const also = entry.also.length > 0 && `also ${entry.also.join(', ')}`;
  return (
    <article data-changelog-notes={entry.build}>
      {!entry.kind && <ReleaseFilm src={filmOf(entry.build)} />}
      <h3 className="cut-wide mt-3.5 text-title">{entry.title}</h3>
      <p className="figures text-ink-3">
        {[entry.build, releaseDay(entry.date), meta, also].filter(Boolean).join(' · ')}
      </p>
      {entry.summary && <p className="mt-2">{entry.summary}</p>}
      {Object.entries(sections).map(([name, title]) => {
        const notes = entry[name as keyof typeof sections];
        return (
          notes.length > 0 && (
            <section key={name}>
              <h4 className="mt-2.5 font-strong">{title}</h4>
              <NoteList notes={notes} />
            </section>
          )
        );
      })}
    </article>
  );
}

/**
 * The text of a note is its key too, so the notes within one list have to differ.
 */
export const NoteList = ({ notes }: { notes: readonly string[] }) => (
  <ul>
    {notes.map((note) => (
      <li
        key={note}
        className="relative py-0.5 pl-4 text-ink-2 before:absolute before:top-2.5 before:left-[3px] before:size-1 before:rounded-full before:bg-ink-3"
      >
        {note}
      </li>
    ))}
  </ul>
);

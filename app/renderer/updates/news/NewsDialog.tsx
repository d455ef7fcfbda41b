/*
 * Shows one dialog with either the film after an installation or the notes of a new build,
 * depending on what the news store holds. The dialog has no open state of its own: the close
 * button and the dialog's own closing both go through closeNews, and it is gone once the store
 * shows nothing.
 */
import { Fold } from '@vantora/kit/controls/Fold.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import type { ChangelogEntry } from '@vantora/studio-contracts/updates/updateStatus.ts';
import { reducedMotion } from '../../frame/motionPreference.ts';
import { closeNews, useNews } from './newsStore.ts';
import { ReleaseFilm } from './ReleaseFilm.tsx';
import { releaseDay, ReleaseNotes } from './ReleaseNotes.tsx';

const MOST = 4;

/** What is new since the person's last build; after the first start, how the app came here. */
export function NewsDialog() {
  const news = useNews(({ shown }) => shown);
  if (!news) return null;
  // The presence of 'installed' tells the two kinds of news apart. The same test picks the content
  // below, so title and body have to change together.
  const title = 'installed' in news ? `${news.installed} is installed` : `What’s new in ${news.build}`;
  return (
    <Dialog
      open
      onOpenChange={(isOpen) => isOpen || closeNews()}
      title={
        <span className="flex items-center justify-between pb-3">
          {title}
          <IconButton label="Close" onClick={closeNews}>
            <Icon name="close" />
          </IconButton>
        </span>
      }
      className="w-[600px] text-read!"
    >
      {'installed' in news ? (
        <ReleaseFilm src={`/install-film/${reducedMotion() ? '?reduced=1' : ''}`} />
      ) : (
        <>
          <ReleaseNotes entry={news} />
          {news.since && <Since entries={news.since} />}
        </>
      )}
    </Dialog>
  );
}

/**
 * Folds away the updates between the person's last build and this one. The list is cut from the
 * front, so entries at its end are only counted.
 */
function Since({ entries }: { entries: readonly ChangelogEntry[] }) {
  // Seven entries show four and "and 3 earlier updates"; five end in "and 1 earlier update". With
  // four or fewer this is zero or negative, and the line is left out.
  const more = entries.length - MOST;
  return (
    <div data-whats-new-since className="mt-3">
      <Fold label="Also since your last update">
        {entries.slice(0, MOST).map(({ build, date, summary, title }) => (
          <p key={build} className="py-1 text-ink-2">
            <b className="figures font-strong text-ink">{build}</b>{' '}
            <span className="figures text-ink-3">{releaseDay(date)}</span> {title}
            {summary && <span className="block truncate text-ink-3">{summary}</span>}
          </p>
        ))}
        {more > 0 && <p className="text-ink-3">{`and ${more} earlier update${more === 1 ? '' : 's'}`}</p>}
      </Fold>
    </div>
  );
}

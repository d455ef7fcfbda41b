/*
 * Shows a note once names have been saved, for as long as `justNamed` is set in the podcast store.
 * `WhoQuestion` sets that flag after a save, so the two meet only through the store. With an
 * episode already there the note offers to make it again; without one it merely explains what
 * comes next.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { makeEpisode } from '../act/makeEpisode.ts';
import { changePodcast, usePodcast } from '../podcastStore.ts';
import { Told } from '../Told.tsx';

/** What follows from the names that were just saved. */
export function SavedNote({ hasEpisode, project }: { project: Folder; hasEpisode: boolean }) {
  const isShown = usePodcast(project, ({ justNamed }) => justNamed);
  if (!isShown) return null;
  // Clears the flag in the store and not in local state, so the note stays away when it is mounted
  // again.
  const hide = () => changePodcast(project, { justNamed: false });
  return (
    <Told
      data-podcast-who-saved
      title="Saved: the close-ups know who is who."
      actions={
        hasEpisode ? (
          <>
            <Button size="tool" kind="solid" onClick={() => void makeEpisode(project)}>
              Make the episode again with close-ups
            </Button>
            <Button size="tool" onClick={hide}>
              Not now
            </Button>
          </>
        ) : (
          <Button size="tool" kind="line" onClick={hide}>
            Got it
          </Button>
        )
      }
    >
      <p className="text-ink-2">
        {hasEpisode
          ? 'The episode you already made was cut before this, so it is still on the wide. Make it again to cut between the close-ups.'
          : 'The episode you make next will cut to whoever is talking.'}
      </p>
    </Told>
  );
}

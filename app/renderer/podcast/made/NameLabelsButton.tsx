/*
 * Offers to put a name label where each person introduces themselves, by drafting a chat request
 * that lists every name with its time. It draws nothing when the episode has no introductions or
 * counts as edited.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { EpisodeRecord } from '@vantora/studio-contracts/podcast/episode.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { askInChat } from '../../composer/projectChat.ts';
import { track } from '../../frame/reports.ts';

/** People are introduced in the talk itself: their names can stand there, too. Nothing runs before the person sends it. */
export function NameLabelsButton({ episode, project }: { project: Folder; episode: EpisodeRecord | undefined }) {
  // The default for edited is true, so a missing episode, or a record that does not say, hides the
  // button.
  const { edited = true, introductions = [] } = episode ?? {};
  if (edited || introductions.length === 0) return null;
  const who = introductions.map(({ at, name }) => `${name} at ${filmTime(at, 0)}`).join(', ');
  return (
    <Button
      size="tool"
      kind="line"
      data-podcast-name-labels
      className="mb-2"
      onClick={() => {
        track('podcast_ui:ask_labels');
        askInChat(project, `Add a name label where each person is introduced: ${who}.`, 'Send it and Zibbo adds them.');
      }}
    >
      Add name labels
    </Button>
  );
}

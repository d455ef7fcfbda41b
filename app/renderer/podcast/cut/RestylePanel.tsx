/*
 * Lets the person cut a finished episode again with other settings. useCutSettings gives the
 * settings in force, which are the picks in the store laid over how the episode was made, and
 * `restyle` hands them to makeEpisode. An episode that has been edited goes through RestyleWarning
 * first, while an unedited one is made again at once. Both ways out close the panel, but only
 * `leave` empties the picks.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { makeEpisode } from '../act/makeEpisode.ts';
import { changePodcast, usePodcast, type DoneStatus } from '../podcastStore.ts';
import { CutChoices } from './CutChoices.tsx';
import { useCutSettings } from './cutSettings.ts';
import { RestyleWarning } from './RestyleWarning.tsx';

interface RestylePanelProps {
  project: Folder;
  status: DoneStatus;
  onClose: () => void;
}

/** Cuts the episode in another way. Its words, its people and its clips stay. */
export function RestylePanel({ onClose, project, status }: RestylePanelProps) {
  const isFootage = status.workflow === 'edit-footage';
  const isMaking = usePodcast(project, ({ making }) => making);
  const [asks, setAsks] = useState(false);
  const { settings, was } = useCutSettings(project);
  // True when no pick differs from how the episode was made, so also when nothing is picked at
  // all. It is false without an episode to compare with. It changes the words and the data
  // attribute of the warning's button, not what the button does.
  const isSame =
    was !== undefined && Object.entries(was).every(([name, value]) => settings[name as keyof typeof was] === value);
  const restyle = () => {
    onClose();
    void makeEpisode(project, settings);
  };
  // Without emptying the picks, a choice given up here would still lie over the episode's own
  // settings the next time they are read.
  const leave = () => {
    changePodcast(project, { picks: {} });
    onClose();
  };
  return (
    <div data-episode-changing className="pt-1 pb-2">
      <CutChoices project={project} status={status} />
      <p className="my-2 text-ink-3">
        {isFootage
          ? 'The transcript and the look stay as they are.'
          : "The transcript, who's who and the clips stay as they are."}
      </p>
      {asks ? (
        <RestyleWarning>
          <Button
            size="tool"
            kind="line"
            {...{ [isSame ? 'data-podcast-remake' : 'data-podcast-restyle']: true }}
            onClick={restyle}
          >
            {isSame ? 'Remake with this anyway' : 'Restyle anyway'}
          </Button>
          <Button size="tool" onClick={leave}>
            Keep my edits
          </Button>
        </RestyleWarning>
      ) : (
        <div className="flex gap-1">
          <Button
            kind="solid"
            size="tool"
            busy={isMaking}
            data-podcast-restyle
            onClick={() => (status.episode?.edited ? setAsks(true) : restyle())}
          >
            {isFootage ? 'Recut' : 'Restyle the episode'}
          </Button>
          <Button size="tool" onClick={leave}>
            Cancel
          </Button>
        </div>
      )}
    </div>
  );
}

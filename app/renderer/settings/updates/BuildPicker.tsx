/*
 * Offers the known builds in a list and asks the desktop bridge to switch to one or to return to
 * the latest. The choice in the list changes nothing until the button is pressed, and until a
 * choice is made the list follows the pinned build. A successful pick tells the parent through
 * onPicked.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Select } from '@vantora/kit/controls/Select.tsx';
import { buildNumber } from '@vantora/studio-contracts/updates/buildNumber.ts';
import type { ChangelogEntry, UpdateBuilds, UpdateStatus } from '@vantora/studio-contracts/updates/updateStatus.ts';
import { useState } from 'react';
import { releaseDay } from '../../updates/news/ReleaseNotes.tsx';
import { SettingRow } from '../rows/SettingRow.tsx';

const LATEST = 'latest';

interface BuildPickerProps extends UpdateBuilds {
  changelog: readonly ChangelogEntry[];
  status: UpdateStatus;
  onPicked: () => void;
}

/** For the makers: another build, to stay on. The app asks before it switches, and says why it cannot. */
export function BuildPicker({ builds, changelog, onPicked, pinned = LATEST, running, status }: BuildPickerProps) {
  // Undefined means that nothing was chosen yet, which lets a changed pin show through.
  const [chosen, setChosen] = useState<string>();
  const selected = chosen ?? pinned;
  // Null asks for the latest. It also results when the selection is the pinned build itself, so a
  // person who stays on a pinned build sees "Back to latest" right away.
  const switchesTo = selected === pinned || selected === LATEST ? null : selected;
  // The hint is for a build that is not pinned; 'latest' matches no build and gets none.
  const entry = selected === pinned ? undefined : changelog.find(({ build }) => build === selected);
  // A name without a readable number counts as 0. Older builds lose the words "Coming in".
  const isOlder = (buildNumber(selected) ?? 0) < (buildNumber(running) ?? 0);
  // The first build is taken for the newest and stands behind 'latest', so the list must not be
  // empty.
  const [newest, ...others] = builds;
  return (
    <SettingRow label="Version" hint={entry && `${isOlder ? '' : 'Coming in '}${entry.build}: ${entry.title}`}>
      <div data-build-picker className="flex items-center gap-2">
        <Select
          label="Version"
          value={selected}
          onChange={setChosen}
          options={[
            { value: LATEST, label: `Latest (${newest!.build})` },
            ...others.map(({ bad, build, date, holds, title }) => {
              // Leaves out an empty day, so no separator is left hanging after the build.
              const label = [build, releaseDay(date)].filter(Boolean).join(' · ');
              const more = `${title}${holds ? '' : ' · until the app quits'}`;
              return { value: build, label, disabled: bad, content: `${label} · ${more}` };
            }),
          ]}
        />
        {(selected !== pinned || pinned !== LATEST) && (
          <Button
            kind="line"
            disabled={status.state === 'installing' || status.state === 'checking'}
            onClick={() => void desktop.update.pick(switchesTo).then(onPicked, () => undefined)}
          >
            {switchesTo ? `Switch to ${switchesTo}` : 'Back to latest'}
          </Button>
        )}
      </div>
    </SettingRow>
  );
}

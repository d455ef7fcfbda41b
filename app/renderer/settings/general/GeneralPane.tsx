/*
 * Puts the general settings together: the skip distance, the setup list and the open source
 * licenses.
 */
import { Slider } from '@vantora/kit/controls/Slider.tsx';
import { setSkipSeconds, SKIPS, useSkipSeconds } from '../../player/controls/skipSeconds.ts';
import { OpenSourceRow } from './OpenSourceRow.tsx';
import { SettingRow } from '../rows/SettingRow.tsx';
import { SetupList } from '../setup/SetupList.tsx';

export function GeneralPane() {
  // The pane keeps no copy of its own. Slider and figure both show this value, and the slider
  // calls setSkipSeconds while it is dragged as well as on release, so there is no separate step
  // for saving.
  const seconds = useSkipSeconds();
  return (
    <>
      <SettingRow setting="skipDistance">
        <div id="settings-skip-seconds" className="flex items-center gap-4">
          <Slider
            label="Skip distance"
            min={SKIPS.least}
            max={SKIPS.most}
            value={seconds}
            valueText={(value) => `${value} s`}
            onPreview={setSkipSeconds}
            onCommit={setSkipSeconds}
            className="w-[170px]"
          />
          <span className="figures w-10 text-right">{seconds} s</span>
        </div>
      </SettingRow>
      <SetupList />
      <div className="pt-8">
        <OpenSourceRow />
      </div>
    </>
  );
}

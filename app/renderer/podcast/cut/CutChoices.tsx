/*
 * Lays out the settings of a cut as pickers and switches, for use both before and after an episode
 * exists. Each control shows a value from `useCutSettings` and sends its change through
 * `pickSettings`, so no choice is held in the components here. Earlier settings, where there are
 * any, serve only to mark what differs. Footage projects get just the pauses and fillers, and any
 * rows passed as children.
 */
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { Switch } from '@vantora/kit/controls/Switch.tsx';
import {
  fillerSettings,
  silenceSettingOf,
  silenceSettings,
} from '@vantora/studio-contracts/podcast/cutSettings.data.ts';
import { cutStyleOf } from '@vantora/studio-contracts/podcast/cutStyles.data.ts';
import type { EpisodeSettings } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { ReactNode } from 'react';
import { useFlag } from '../../frame/flags.ts';
import { noiseHint } from '../lines/toolLines.ts';
import { pickSettings, useCutSettings } from './cutSettings.ts';
import { Changed, SettingField } from './SettingField.tsx';
import { StylePicker } from './StylePicker.tsx';
import { useLastSettings } from './lastSettings.ts';
import type { DoneStatus } from '../podcastStore.ts';

interface CutChoicesProps {
  project: Folder;
  status: DoneStatus;
  /** More rows of switches. */
  children?: ReactNode;
}

/**
 * Turns a settings table into options for `Segmented`, with each key as the value. The option
 * equal to `was` is flagged; with `was` undefined, none is.
 */
const optionsOf = <Name extends string>(table: Record<Name, { label: string }>, was: string | undefined) =>
  (Object.keys(table) as Name[]).map((value) => ({
    value,
    label: table[value].label,
    was: value === was,
    'data-option': value,
  }));

/** Nothing is sent before the cut is made. */
export function CutChoices({ children, project, status }: CutChoicesProps) {
  // `was` is undefined when there is nothing to compare with, and then no field is marked as
  // changed.
  const { settings, was } = useCutSettings(project);
  // With this flag off the noise switch is not drawn, whatever `settings.noise` holds.
  const cleansNoise = useFlag('desktop-podcast-noise');
  // Undefined when there are no last settings; it goes to `noiseHint` as it is.
  const pace = useLastSettings()?.noiseRate;
  const isFootage = status.workflow === 'edit-footage';
  // Every control passes only its own field, so one pick never carries a stale copy of the others.
  const pick = (change: Partial<EpisodeSettings>) => pickSettings(project, change);
  // Compares with the earlier settings, not with the last click. If `production` was 'keep',
  // picking 'cut' marks the row, and picking 'keep' again takes the mark away.
  const isChanged = (name: keyof EpisodeSettings) => was !== undefined && was[name] !== settings[name];
  // The episode's own length once there is one, otherwise that of the recording. It matters only
  // for the hint under the noise switch.
  const length = status.episode?.seconds ?? status.recording;
  return (
    <>
      {!isFootage && (
        <SettingField label="Camera" changed={isChanged('style')} note={cutStyleOf(settings.style)?.note}>
          <StylePicker value={settings.style} onPick={(style) => pick({ style })} />
        </SettingField>
      )}
      <SettingField label="Pauses" changed={isChanged('silence')} note={silenceSettingOf(settings.silence)?.note}>
        <Segmented
          label="Pauses"
          value={settings.silence}
          options={optionsOf<string>(silenceSettings, was?.silence)}
          onChange={(silence) => pick({ silence })}
        />
      </SettingField>
      <SettingField
        label="Ums and false starts"
        changed={isChanged('fillers')}
        note={fillerSettings[settings.fillers].note}
      >
        <Segmented
          label="Ums and false starts"
          value={settings.fillers}
          options={optionsOf(fillerSettings, was?.fillers)}
          onChange={(fillers) => pick({ fillers })}
        />
      </SettingField>
      {!isFootage && status.mics >= 2 && (
        <SwitchRow
          label="Cut setup talk"
          note="“Shall we start?” and the like"
          checked={settings.production === 'cut'}
          changed={isChanged('production')}
          onCommit={(isCut) => pick({ production: isCut ? 'cut' : 'keep' })}
        />
      )}
      {!isFootage && cleansNoise && (
        <>
          <SwitchRow
            label="Clean the sound"
            note={settings.noise === 'keep' ? 'Takes the room’s noise out' : ''}
            checked={settings.noise === 'clean'}
            changed={isChanged('noise')}
            onCommit={(isClean) => pick({ noise: isClean ? 'clean' : 'keep' })}
          />
          {settings.noise === 'clean' && <p className="mb-2 text-ink-3">{noiseHint('clean', length, pace)}</p>}
        </>
      )}
      {children}
    </>
  );
}

/**
 * The contract of a row that keeps no state: the parent owns `checked` and has to update it when
 * `onCommit` reports a new value.
 */
interface SwitchRowProps {
  label: string;
  note: string;
  checked: boolean;
  /**
   * Left out where there is nothing to compare with, as for the colour row in `CutQuestion`; it
   * then counts as false.
   */
  changed?: boolean;
  onCommit: (checked: boolean) => void;
}

export function SwitchRow({ changed = false, checked, label, note, onCommit }: SwitchRowProps) {
  // The height is fixed and the note is cut off when it is too long, so a long note cannot push
  // the switch out of the row.
  return (
    <div className="flex h-[30px] items-center gap-2.5">
      <b className="flex-none font-strong">{label}</b>
      {changed && <Changed />}
      <span className="min-w-0 flex-1 truncate text-ink-3">{note}</span>
      <Switch label={label} checked={checked} onCommit={onCommit} />
    </div>
  );
}

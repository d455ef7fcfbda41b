/*
 * Offers to take over the settings kept from the last episode, or says that they are in use
 * already. It compares those settings with the current ones on every render, so changing a single
 * one brings the button back.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { silenceSettingOf } from '@vantora/studio-contracts/podcast/cutSettings.data.ts';
import { cutStyleOf } from '@vantora/studio-contracts/podcast/cutStyles.data.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { track } from '../../frame/reports.ts';
import { Problem } from '../Told.tsx';
import { useAct } from '../useAct.ts';
import { useCutSettings } from './cutSettings.ts';
import { applyLastSettings, settingsOf, useLastSettings } from './lastSettings.ts';
import type { DoneStatus } from '../podcastStore.ts';

/** Whoever makes a series cuts every episode alike. */
export function LastSettingsButton({ project, status }: { project: Folder; status: DoneStatus }) {
  const last = useLastSettings();
  const { settings } = useCutSettings(project);
  const { act, busy, problem } = useAct();
  // Nothing is offered before there are last settings. The check stands below the hooks so that
  // their order stays the same.
  if (!last) return null;
  const wanted = settingsOf(last);
  // Checks only the fields that `settingsOf` gives; other current settings may differ and the last
  // ones still count as used. The comparison is by `===`, so a field holding an object would match
  // only the very same object.
  const isUsed = Object.entries(wanted).every(([name, value]) => settings[name as keyof typeof settings] === value);
  // Sums up what the button would bring. A style that is no longer known drops out through
  // `filter(Boolean)`, while an unknown silence value is shown as it stands. Caption colours are
  // mentioned only if at least one is set.
  const line = [
    cutStyleOf(last.style)?.label,
    `${(silenceSettingOf(last.silence)?.label ?? last.silence).toLowerCase()} pauses`,
    Object.keys(last.captionColors).length > 0 && 'caption colours',
  ]
    .filter(Boolean)
    .join(', ');
  return (
    <div data-podcast-last className="mt-2">
      {isUsed ? (
        <p className="flex h-row items-center gap-2 text-ink-3">
          <Icon name="history" size={15} />
          Using the last episode's settings.
        </p>
      ) : (
        <button
          type="button"
          data-podcast-last-apply
          disabled={busy !== null}
          onClick={() => {
            track('podcast_ui:apply_last_settings');
            // Run through `act` so that `busy` disables the button meanwhile and a problem can be
            // shown below it.
            void act('last', () => applyLastSettings(project, status, last));
          }}
          className="flex h-row w-full items-center gap-2 rounded-control text-left font-[520] text-ink-2 transition-colors hover:text-ink disabled:text-ink-off"
        >
          <Icon name="history" size={15} />
          <span className="flex-none">Use last episode’s settings</span>
          <span className="min-w-0 truncate font-plain text-ink-3">{line}</span>
        </button>
      )}
      <Problem>{problem}</Problem>
    </div>
  );
}

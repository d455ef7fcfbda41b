/*
 * Lets the person pick a backend and confirm the pick with a button. Picking alone changes
 * nothing: the bridge is told only on confirmation, and its answer becomes the new state.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Select } from '@vantora/kit/controls/Select.tsx';
import type { BackendState } from '@vantora/studio-contracts/bridge/areas/backend.ts';
import { useEffect, useState } from 'react';
import { SettingRow } from '../rows/SettingRow.tsx';

const choices = [
  { value: 'prod', label: 'Production' },
  { value: 'dev', label: 'Development' },
] as const;

/** For builds that try things out: which services they use. */
export function BackendRow() {
  const [state, setState] = useState<BackendState | null>(null);
  // Undefined until something is picked; the select then shows the chosen backend.
  const [pick, setPick] = useState<BackendState['chosen']>();
  const [isBusy, setBusy] = useState(false);
  useEffect(() => {
    // Where the bridge has no `get`, the state stays null and the row is not drawn.
    if ('get' in desktop.backend) desktop.backend.get().then(setState, console.warn);
  }, []);
  if (!state) return null;
  const wanted = pick ?? state.chosen;

  async function change() {
    setBusy(true);
    // On failure the state and the pick both stay, so the button remains for another try.
    const next = await desktop.backend.set(wanted).catch(() => null);
    if (next) setState(next);
    setBusy(false);
  }

  // With 'dev' chosen while 'prod' still runs, the hint asks for a restart.
  const hint = !state.devAvailable
    ? 'This build knows the production services alone.'
    : state.chosen === state.running
      ? 'Vantora signs out and starts again to change it.'
      : 'Restart Vantora to finish switching.';
  return (
    <SettingRow stacked label="Backend" hint={hint}>
      <div className="flex items-center gap-2">
        <Select
          label="Sign in to"
          value={wanted}
          options={choices}
          disabled={!state.devAvailable || isBusy}
          onChange={setPick}
        />
        {wanted !== state.chosen && (
          <Button kind="line" busy={isBusy} onClick={() => void change()}>
            Sign out and restart
          </Button>
        )}
      </div>
    </SettingRow>
  );
}

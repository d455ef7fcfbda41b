/*
 * Shows a switch that mirrors a setting held on the desktop side. It listens for changes and also
 * asks once for the present value; a click only sends the wish, and the switch moves when a change
 * is reported.
 */
import { Switch } from '@vantora/kit/controls/Switch.tsx';
import { useEffect, useState } from 'react';

/**
 * Taken from the bridge's own answer, so the type follows it. Null means there is nothing to show,
 * and it is also the state before the first answer.
 */
type Vodi = Awaited<ReturnType<typeof desktop.vodi.get>>;

/** Only for accounts that have them. */
export function VodiSwitch() {
  const [vodi, setVodi] = useState<Vodi>(null);
  useEffect(() => {
    // Set by the first change event or on unmount. A slower answer from get is then ignored, so it
    // cannot overwrite newer news.
    let isTold = false;
    const stop = desktop.vodi.onChanged((now) => {
      isTold = true;
      setVodi(now);
    });
    desktop.vodi.get().then(
      (now) => isTold || setVodi(now),
      () => {},
    );
    return () => {
      isTold = true;
      stop();
    };
  }, []);
  if (!vodi) return null;
  return (
    <span className="flex items-center gap-2 text-read text-ink-2">
      Use Vodi
      <Switch
        label="Use Vodi"
        checked={vodi.on}
        disabled={vodi.viewingAsUser}
        onCommit={(on) => void desktop.vodi.set(on).catch(() => {})}
      />
    </span>
  );
}

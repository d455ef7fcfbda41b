import { writeJson } from '../files/jsonFile.ts';
import { readKeptNow } from '../files/keptRecord.ts';
import { noteError } from '../reports/noteError.ts';

/** Null for everybody who is not of the makers. */
export type VodiStatus = { on: boolean; viewingAsUser: boolean } | null;

/** With it agents get tools that the makers still try out. The choice outlives the launch. */
export function createVodiSwitch(file: string, onChange: (status: VodiStatus) => void) {
  let on = readKeptNow(file, {}).on === true;
  let isStaff = false;
  let viewingAsUser = false;
  let told = 'null';
  const status = (): VodiStatus => (isStaff ? { on, viewingAsUser } : null);
  function tell() {
    const now = JSON.stringify(status());
    if (now !== told) onChange(status());
    told = now;
  }

  return {
    status,
    isOn: () => isStaff && on && !viewingAsUser,
    /** Somebody of the makers is signed in, and does not look at the app as others see it. */
    isStaff: () => isStaff && !viewingAsUser,
    signedInAs(staff: boolean): void {
      isStaff = staff;
      tell();
    },
    viewAsUser(viewing: boolean): void {
      viewingAsUser = viewing;
      tell();
    },
    async set(next: boolean): Promise<void> {
      if (!isStaff || next === on) return;
      on = next;
      tell();
      await writeJson(file, { on }).catch((failure: unknown) => noteError(failure, 'vodiSwitch'));
    },
  };
}

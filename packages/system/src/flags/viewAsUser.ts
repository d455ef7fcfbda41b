import { readJsonOr, writeJson } from '../files/jsonFile.ts';
import { noteError } from '../reports/noteError.ts';

/** Null for everybody who is not of the makers. `switching`: the flags are still those of the other view. */
export type ViewStatus = { on: boolean; switching?: true } | null;

export interface ViewParts {
  file: string;
  isStaff: (email: string) => boolean;
  /** Asks the flags anew: for an ordinary person, or for that account. */
  askFlags: (as: { ordinary: true } | { email: string | undefined }) => Promise<void>;
  /** The flags that hold now are an ordinary person's. */
  flagsAreOrdinary: () => boolean;
  onChange: (status: ViewStatus) => void;
  onSwitched: (change: { on: boolean; via: string }) => void;
}

/** Lets the makers see the app as everybody else does. The choice outlives the launch, but not the account. */
export async function createViewAsUser({ file, isStaff, askFlags, flagsAreOrdinary, onChange, onSwitched }: ViewParts) {
  let on = ((await readJsonOr(file, null).catch(() => null)) as { on?: unknown } | null)?.on === true;
  let email: string | undefined;
  let told = 'null';

  function status(): ViewStatus {
    if (email === undefined || !isStaff(email)) return null;
    return { on, ...(on !== flagsAreOrdinary() && { switching: true }) };
  }

  function publish(): ViewStatus {
    const now = status();
    if (JSON.stringify(now) !== told) onChange(now);
    told = JSON.stringify(now);
    return now;
  }

  function ask(): ViewStatus {
    askFlags(status()?.on ? { ordinary: true } : { email }).then(publish, publish);
    return publish();
  }

  async function keep(next: boolean) {
    on = next;
    await writeJson(file, { on }).catch((failure: unknown) => noteError(failure, 'viewAsUser'));
  }

  return {
    /** How it stands now. Where that has changed, those who listen hear of it. */
    read: publish,
    async signedInAs(account: string | undefined): Promise<void> {
      email = account;
      if (on && account !== undefined && !isStaff(account)) await keep(false);
      ask();
    },
    async set(next: boolean, via: string): Promise<ViewStatus> {
      if (!status()) return null;
      if (next !== on) {
        onSwitched({ on: next, via });
        await keep(next);
      }
      return ask();
    },
  };
}
